// The data of a deformation step, and the comparison on which it is based: how well the
// neighbourhood of a model voxel agrees with the subject after a trial displacement.
#pragma once

#include <cmath>
#include <cstdio>
#include <vector>

#include "lib/numeric/matrix_numeric.h"
#include "lib/volume/neighbourhood.h"
#include "lib/volume/trilinear.h"

// The driving voxels of a volume: voxels distinctive enough to be matched. They are in the order of
// the volume's data.
template <class Attribute>
struct DrivingVoxels {
  std::vector<Ivector3d> voxels;
  std::vector<Attribute> attributes;
  std::vector<Fvector3d> positions;  // model only: voxels displaced by the field
  std::vector<Fvector3d> forces;     // model only: mean pull from the subject's driving voxels

  int size() const { return voxels.size(); }
};

// The field is defined on the model's grid and maps the model's voxels to the subject.
enum class Role { model, subject };
// The prefix of the files to which a volume's attributes are written.
inline const char *filePrefix(Role role) {
  return role == Role::model ? "MdlImg" : "ObjImg";
}

// A model volume, a subject volume and the field from the model to the subject, all of the same
// size. A pair registration has one frame, a sequence registration one per time point.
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

  // Recomputes the positions of the model's driving voxels from the field.
  void updatePositions() {
    for (int i = 0; i < MdlVer.size(); i++) {
      const Ivector3d &p = MdlVer.voxels[i];
      const Fvector3d &u = field[p];
      MdlVer.positions[i] = {p.x + u.x, p.y + u.y, p.z + u.z};
    }
  }
};

// All frames of a registration. Driving voxels are numbered consecutively across frames.
template <class Attribute>
using Frames = std::vector<Frame<Attribute> *>;

template <class Attribute>
int countVoxels(const Frames<Attribute> &frames,
                DrivingVoxels<Attribute> Frame<Attribute>::*voxels) {
  int count = 0;
  for (const Frame<Attribute> *frame : frames) count += (frame->*voxels).size();
  return count;
}

// Splits a sorted list of driving-voxel indices by frame, and renumbers them from 0 within each
// frame.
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
  float ratio_iteration = 0;   // fraction of the iterations done
  int Start_Search_Point = 0;  // number of the driving voxel that the next step visits first
  DenseMatrix Transform;       // affine map of the last step
};

// exp(-d^2 / (2 sigma^2)), with d^2 computed in single precision.
inline float bellCurve(float distance, float sigma) {
  return std::exp(-(distance * distance) / (2.0 * sigma * sigma));
}

// Like bellCurve, but truncates distance and sigma to integers, and returns 0 if sigma is below 1.
// If the distance is 500 or more, or sigma 100 or more, prints "Watch here!!!" and truncates
// nothing.
inline float GuassianWeight(float distance, float sigma) {
  if (!(sigma < 100 && distance < 500)) {
    fputs("\n\n\n\nWatch here!!!\n\n", stdout);
    return bellCurve(distance, sigma);
  }
  return sigma < 1 ? 0 : bellCurve(int(distance), int(sigma));
}

// The displacements to try, in the order given by `order`. Each entry of `order` holds three
// indices into `steps`: for the row, column and slice displacement.
struct Candidates {
  std::vector<float> steps;
  std::vector<Ivector3d> order;

  Fvector3d operator[](const Ivector3d &e) const { return {steps[e.x], steps[e.y], steps[e.z]}; }
};

// All displacements whose components are multiples of the increment, up to the multiple nearest to
// `reach`. They are ordered in cubic shells, from zero outwards.
Candidates candidatesByShell(int reach, int increment);
// All displacements whose components are -reach, -reach + increment and so on, up to `reach`, in
// raster order with x outermost.
Candidates candidatesInRaster(int reach, int increment);
// Like candidatesInRaster, but without displacements across slices.
Candidates candidatesInPlane(int reach, int increment);
// Sorts candidates by length, and adds 0 if it is missing. Along a flat face, many displacements
// match equally well, and the first one wins: this order keeps the face in place.
Candidates shortestFirst(Candidates candidates);

// Converts an offset between voxels to the difference of their indices in the volume's data.
template <class T>
ptrdiff_t placeOf(const Ivector3d &offset, const Volume<T> &volume) {
  return (ptrdiff_t(offset.z) * volume.rows() + offset.x) * volume.columns() + offset.y;
}

// Whether the volume contains all voxels within `reach` of this one along each axis.
template <class T>
bool isInner(const Ivector3d &voxel, int reach, const Volume<T> &volume) {
  const Ivector3d diagonal = {reach, reach, reach};
  return volume.contains(voxel - diagonal) && volume.contains(voxel + diagonal);
}

// A voxel near a driving voxel, prepared for comparisons.
struct Sample {
  Ivector3d offset;
  Fvector3d shift;  // offset as floats
  ptrdiff_t place;  // offset as a difference of indices
  float weight;     // fraction of the driving voxel's displacement applied to this voxel
};
inline Fvector3d toFloat(const Ivector3d &v) {
  return {float(v.x), float(v.y), float(v.z)};
}

// The neighbourhood of a driving voxel. It includes the driving voxel itself, which comes first,
// and moves along with it.
struct Surroundings {
  int side;
  std::vector<Ivector3d> offsets;
  std::vector<Ivector3d> neighbours;  // offsets of the 26 neighbours used for smoothing
  std::vector<float> weights;         // fraction of the displacement applied to each voxel
  int stride;                         // comparisons use every stride-th voxel, about 20 in all
  std::vector<Sample> samples;        // the voxels that comparisons use
};

// Returns a neighbourhood that is `side` voxels wide. `volume` can be any volume of the run, as all
// have the same size.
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
  float degree;  // mean agreement of the samples; model voxels on edges have weight 1.2
  // Roughly the mean of 1 - agreement, unweighted. If it becomes too large, the comparison ends
  // early.
  float dissimilarity;
};

// Compares the samples one by one. sample(i, model, subject) sets the two pointers to the voxels of
// the i-th sample. `model` is null outside the volume, `subject` is null if there is nothing to
// compare with.
//
// The comparison ends early in two cases. If the dissimilarity exceeds `bound`, the result so far
// is returned. If the degree can no longer exceed `needed`, even allowing for rounding, the
// returned degree is 0.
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
      // Uses the agreement without its weight, so that the sum never decreases. A weighted sum
      // could become negative. As a bound it would then reject every later candidate, however good.
      dissimilarity += (1 - agreement) / share;
      if (dissimilarity > bound) break;
    }
    sum += weighted;
    if (sum + rest < needed * (weight + rest)) return {0, dissimilarity};
  }
  return {weight > 0 ? sum / weight : sum, dissimilarity};
}
