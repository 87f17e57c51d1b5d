// What a deformation step works on, and the comparison at its core: how well the neighbourhood of a
// model voxel, moved by a trial displacement, agrees with the subject.
#pragma once

#include <cmath>
#include <cstdio>
#include <vector>

#include "lib/numeric/matrix_numeric.h"
#include "lib/volume/neighbourhood.h"
#include "lib/volume/trilinear.h"

// Voxels distinctive enough to drive the registration, in the order of the volume.
template <class Attribute>
struct DrivingVoxels {
  std::vector<Ivector3d> voxels;
  std::vector<Attribute> attributes;
  std::vector<Fvector3d> positions;  // of model voxels: where the field has moved them
  std::vector<Fvector3d> forces;     // and the mean pull of the subject's voxels on them

  int size() const { return voxels.size(); }
};

// The subject is matched to the model.
enum class Role { model, subject };
// How the names of the files begin that show what a run knows of it.
inline const char *filePrefix(Role role) {
  return role == Role::model ? "MdlImg" : "ObjImg";
}

// A model volume, a subject volume and the field between them, all of one size. A pair registration
// has one frame, a sequence one for each of its times.
template <class Attribute>
struct Frame {
  Volume<Attribute> model, subject;
  Volume<Fvector3d> field;
  Volume<Fvector3d> startField;  // the field as the current step found it
  DrivingVoxels<Attribute> MdlVer, ObjVer;

  void keepField() {
    if (startField.size() == 0) startField = Volume<Fvector3d>::like(field);
    std::copy(field.begin(), field.end(), startField.begin());
  }

  // Where the field has moved the model's driving voxels.
  void updatePositions() {
    for (int i = 0; i < MdlVer.size(); i++) {
      const Ivector3d &p = MdlVer.voxels[i];
      const Fvector3d &u = field[p.z][p.x][p.y];
      MdlVer.positions[i] = {p.x + u.x, p.y + u.y, p.z + u.z};
    }
  }
};

// All frames of a registration. Their driving voxels are numbered through, frame after frame.
template <class Attribute>
using Frames = std::vector<Frame<Attribute> *>;

template <class Attribute>
int countVoxels(const Frames<Attribute> &frames,
                DrivingVoxels<Attribute> Frame<Attribute>::*voxels) {
  int count = 0;
  for (const Frame<Attribute> *frame : frames) count += (frame->*voxels).size();
  return count;
}

// Ascending numbers of such voxels as those that they have in their own frames.
template <class Attribute>
std::vector<std::vector<int>> splitByFrame(const std::vector<int> &numbers,
                                           const Frames<Attribute> &frames,
                                           DrivingVoxels<Attribute> Frame<Attribute>::*voxels) {
  std::vector<std::vector<int>> result;
  auto number = numbers.begin();
  int first = 0;
  for (const Frame<Attribute> *frame : frames) {
    const int next = first + (frame->*voxels).size();
    result.emplace_back();
    for (; number != numbers.end() && *number < next; number++)
      result.back().push_back(*number - first);
    first = next;
  }
  return result;
}

// The state of a pair registration.
template <class Attribute>
struct Registration : Frame<Attribute> {
  float ratio_iteration = 0;   // the share of the iterations already begun
  int Start_Search_Point = 0;  // the driving voxel that the next step visits first
  DenseMatrix Transform;       // the affine part of the last step
};

// exp(-d^2 / (2 sigma^2)), the square of the distance in single precision.
inline float bellCurve(float distance, float sigma) {
  return std::exp(-(distance * distance) / (2.0 * sigma * sigma));
}

// The same for distance and sigma cut to whole numbers, as long as they are below 500 and 100. A
// sigma below 1 gives 0. Beyond, the log says that the surroundings have become very large.
inline float GuassianWeight(float distance, float sigma) {
  if (!(sigma < 100 && distance < 500)) {
    fputs("\n\n\n\nWatch here!!!\n\n", stdout);
    return bellCurve(distance, sigma);
  }
  return sigma < 1 ? 0 : bellCurve(int(distance), int(sigma));
}

// The displacements to try. Every component is one of `steps`; `order` lists them by the steps'
// indices.
struct Candidates {
  std::vector<float> steps;
  std::vector<Ivector3d> order;

  Fvector3d operator[](const Ivector3d &e) const { return {steps[e.x], steps[e.y], steps[e.z]}; }
};

// Multiples of the increment, the smallest displacements first.
Candidates candidatesByShell(int reach, int increment);
// From -reach upwards, x outermost.
Candidates candidatesInRaster(int reach, int increment);
// The same within a slice.
Candidates candidatesInPlane(int reach, int increment);

// An offset as the distance within a volume's data.
template <class T>
ptrdiff_t placeOf(const Ivector3d &offset, const Volume<T> &volume) {
  return (ptrdiff_t(offset.z) * volume.rows() + offset.x) * volume.columns() + offset.y;
}

// Whether all voxels at most `reach` away along each axis are inside.
template <class T>
bool isInner(const Ivector3d &voxel, int reach, const Volume<T> &volume) {
  return volume.contains(voxel.z - reach, voxel.x - reach, voxel.y - reach) &&
         volume.contains(voxel.z + reach, voxel.x + reach, voxel.y + reach);
}

// A voxel near a driving voxel, as comparisons see it.
struct Sample {
  Ivector3d offset;
  Fvector3d shift;  // the same as floats
  ptrdiff_t place;
  float weight;
};
inline Fvector3d toFloat(const Ivector3d &v) {
  return {float(v.x), float(v.y), float(v.z)};
}

// The voxels around a driving voxel that follow its displacement, the voxel itself first.
struct Surroundings {
  int side;
  std::vector<Ivector3d> offsets;
  std::vector<Ivector3d> neighbours;  // the 26 offsets whose mean holds a voxel back
  std::vector<float> weights;         // the share of the displacement that each follows
  int stride;                         // comparisons look at every stride-th, about 20 in all:
  std::vector<Sample> samples;        // these
};

// `volume` stands for all volumes of the run, which have one size.
template <class Rules, class T>
Surroundings surroundingsOf(int side, const Rules &rules, const Volume<T> &volume,
                            const VoxelProportions &proportions = {}) {
  Surroundings around{side, rules.offsets(side, proportions), offsetsByShell(3, proportions), {}, 1,
                      {}};
  around.neighbours.erase(around.neighbours.begin());
  for (const Ivector3d &offset : around.offsets)
    around.weights.push_back(rules.weight(rules.distance(offset), side));
  around.stride = std::max(1, int(around.offsets.size()) / 20);
  for (size_t n = 0; n < around.offsets.size(); n += around.stride) {
    const Ivector3d &o = around.offsets[n];
    around.samples.push_back({o, toFloat(o), placeOf(o, volume), around.weights[n]});
  }
  return around;
}

struct Agreement {
  float degree;         // the mean over the samples, those on model edges counting 1.2 times
  float dissimilarity;  // the sum that can end a comparison early
};

// Compares the samples in turn. sample(i, model, subject) finds the two voxels of the i-th: the
// model's is null outside the volume, the subject's where the displacement leads to none. The
// comparison ends when the dissimilarity exceeds the bound; what it has found until then counts.
//
// Only a degree above `needed` matters to the caller: a comparison that cannot reach it any more,
// rounding allowed for, is given up.
template <class Attribute, class Rules, class Sample>
Agreement compare(const Surroundings &around, const Rules &rules, float bound, float needed,
                  Sample sample) {
  const float share = int(around.offsets.size()) / around.stride;
  const int samples = around.samples.size();
  float sum = 0, weight = 0, dissimilarity = 0, rest = 1.2f * samples;
  needed -= 0.001f;
  for (int i = 0; i < samples; i++) {
    rest -= 1.2f;
    const Attribute *model, *subject;
    sample(i, model, subject);
    if (!model) continue;
    float h = 0;
    if (subject) {
      const bool more = rules.countsMore(*model);
      h = rules.agreement(*model, *subject);
      if (more) h = 1.2 * h;
      weight = rules.addWeight(weight, more);
    }
    if (bound < INFINITY) {
      dissimilarity += (1 - h) / share;
      if (dissimilarity > bound) break;
    }
    sum += h;
    if (sum + rest < needed * (weight + rest)) return {0, dissimilarity};
  }
  return {weight > 0 ? sum / weight : sum, dissimilarity};
}
