// The data of a deformation step, and the comparison at its core: how well the neighbourhood of a
// model voxel, moved by a trial displacement, agrees with the subject.
#pragma once

#include <cmath>
#include <cstdio>
#include <vector>

#include "lib/numeric/matrix_numeric.h"
#include "lib/volume/neighbourhood.h"
#include "lib/volume/trilinear.h"

// Voxels distinctive enough to drive the registration, in volume order.
template <class Attribute>
struct DrivingVoxels {
  std::vector<Ivector3d> voxels;
  std::vector<Attribute> attributes;
  std::vector<Fvector3d> positions;  // model only: where the field has moved them
  std::vector<Fvector3d> forces;     // model only: mean pull of the subject's voxels

  int size() const { return voxels.size(); }
};

// The subject is matched to the model.
enum class Role { model, subject };
// Prefix of the files with a volume's attributes.
inline const char *filePrefix(Role role) {
  return role == Role::model ? "MdlImg" : "ObjImg";
}

// A model volume, a subject volume and the field between them, all of the same size. A pair
// registration has one frame, a sequence one for each time.
template <class Attribute>
struct Frame {
  Volume<Attribute> model, subject;
  Volume<Fvector3d> field;
  Volume<Fvector3d> startField;  // the field at the start of the current step
  DrivingVoxels<Attribute> MdlVer, ObjVer;

  void keepField() {
    if (startField.size() == 0) startField = Volume<Fvector3d>::like(field);
    std::copy(field.begin(), field.end(), startField.begin());
  }

  // Updates the positions to which the field has moved the model's driving voxels.
  void updatePositions() {
    for (int i = 0; i < MdlVer.size(); i++) {
      const Ivector3d &p = MdlVer.voxels[i];
      const Fvector3d &u = field[p];
      MdlVer.positions[i] = {p.x + u.x, p.y + u.y, p.z + u.z};
    }
  }
};

// All frames of a registration. Their driving voxels are numbered consecutively across frames.
template <class Attribute>
using Frames = std::vector<Frame<Attribute> *>;

template <class Attribute>
int countVoxels(const Frames<Attribute> &frames,
                DrivingVoxels<Attribute> Frame<Attribute>::*voxels) {
  int count = 0;
  for (const Frame<Attribute> *frame : frames) count += (frame->*voxels).size();
  return count;
}

// Splits ascending numbers of this kind by frame and renumbers them from 0 within each.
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
  float ratio_iteration = 0;   // share of the iterations done
  int Start_Search_Point = 0;  // driving voxel that the next step visits first
  DenseMatrix Transform;       // affine map of the last step
};

// exp(-d^2 / (2 sigma^2)), with d^2 in single precision.
inline float bellCurve(float distance, float sigma) {
  return std::exp(-(distance * distance) / (2.0 * sigma * sigma));
}

// The same with distance and sigma truncated to integers, and 0 for a sigma below 1. From a
// distance of 500 or a sigma of 100 on nothing is truncated, and the log says "Watch here!!!".
inline float GuassianWeight(float distance, float sigma) {
  if (!(sigma < 100 && distance < 500)) {
    fputs("\n\n\n\nWatch here!!!\n\n", stdout);
    return bellCurve(distance, sigma);
  }
  return sigma < 1 ? 0 : bellCurve(int(distance), int(sigma));
}

// The displacements to try. Every component is one of `steps`; `order` lists them by step indices.
struct Candidates {
  std::vector<float> steps;
  std::vector<Ivector3d> order;

  Fvector3d operator[](const Ivector3d &e) const { return {steps[e.x], steps[e.y], steps[e.z]}; }
};

// Multiples of the increment, smallest displacements first.
Candidates candidatesByShell(int reach, int increment);
// In raster order from -reach on, x outermost.
Candidates candidatesInRaster(int reach, int increment);
// The same within a slice.
Candidates candidatesInPlane(int reach, int increment);

// An offset as the distance between indices into the volume's data.
template <class T>
ptrdiff_t placeOf(const Ivector3d &offset, const Volume<T> &volume) {
  return (ptrdiff_t(offset.z) * volume.rows() + offset.x) * volume.columns() + offset.y;
}

// Whether all voxels up to `reach` away along each axis are inside.
template <class T>
bool isInner(const Ivector3d &voxel, int reach, const Volume<T> &volume) {
  return volume.contains(voxel.z - reach, voxel.x - reach, voxel.y - reach) &&
         volume.contains(voxel.z + reach, voxel.x + reach, voxel.y + reach);
}

// A voxel near a driving voxel, prepared for comparisons.
struct Sample {
  Ivector3d offset;
  Fvector3d shift;  // offset as floats
  ptrdiff_t place;
  float weight;
};
inline Fvector3d toFloat(const Ivector3d &v) {
  return {float(v.x), float(v.y), float(v.z)};
}

// The neighbourhood of a driving voxel, which follows its displacement. The voxel itself comes
// first.
struct Surroundings {
  int side;
  std::vector<Ivector3d> offsets;
  std::vector<Ivector3d> neighbours;  // the 26 offsets to whose mean a voxel is pulled
  std::vector<float> weights;         // share of the displacement that each voxel follows
  int stride;                         // comparisons use every stride-th voxel, about 20 in all:
  std::vector<Sample> samples;        // these
};

// `volume` is any volume of the run: all have the same size.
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
  float degree;         // mean over the samples; those on model edges count 1.2 times
  float dissimilarity;  // unweighted sum that can end a comparison early
};

// Compares the samples in turn. sample(i, model, subject) finds the two voxels of the i-th. The
// model's is null outside the volume, the subject's if there is nothing to compare with. The
// comparison ends when the dissimilarity exceeds `bound`, and returns the result so far.
//
// It also ends, with degree 0, when it cannot reach a degree above `needed` any more, with a margin
// for rounding.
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
    float agreement = 0, weighted = 0;
    if (subject) {
      const bool more = rules.countsMore(*model);
      weighted = agreement = rules.agreement(*model, *subject);
      if (more) weighted = 1.2 * agreement;
      weight = rules.addWeight(weight, more);
    }
    if (bound < INFINITY) {
      // Unweighted, so that the sum never falls. With weights it could become negative, and as a
      // bound it would then cut off every later candidate, however good.
      dissimilarity += (1 - agreement) / share;
      if (dissimilarity > bound) break;
    }
    sum += weighted;
    if (sum + rest < needed * (weight + rest)) return {0, dissimilarity};
  }
  return {weight > 0 ? sum / weight : sum, dissimilarity};
}
