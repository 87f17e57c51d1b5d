/*
 * Smooths a displacement field in repeated passes, each starting from the result of the one
 * before. Both functions hand smoothInPlace a rule object that scales the step towards the
 * neighbours' mean, and the rules differ in how they treat ventricle edges and background. The
 * model is only read, and its Edge codes must already be set for those edges to be recognised.
 */
#include "registration/engine/tissue_smoothing.h"

#include <cstdio>

#include "registration/engine/tissue_attributes.h"

namespace {

// GMVN_EDGE must equal the code with which grey matter next to ventricles was marked, or those
// voxels are smoothed like any others.
bool isVentricleEdge(const ImgAttribute &a, const SmoothingSettings &settings) {
  return a.Edge == settings.GMVN_EDGE || a.Edge == tissue::whiteNextToVentricle;
}

// Each pass changes displacements on ventricle edges by at most 3 voxels.
struct VentricleEdgesLimited : PlainSmoothing {
  const Volume<ImgAttribute> &model;
  const SmoothingSettings &settings;

  Lanes step(size_t voxel, Lanes toMean) const {
    const Lanes step = toMean * factor;
    if (!isVentricleEdge(model.data()[voxel], settings)) return step;
    const float length = Fvector3dmag(toVector(step));
    // Dividing by length / 3 keeps the direction: a step of (0, 6, 8) has length 10 and becomes
    // (0, 1.8, 2.4), of length 3.
    return length > 3 ? step / (length / 3) : step;
  }
};

struct InsideBrain : PlainSmoothing {
  const Volume<ImgAttribute> &model;

  bool changes(size_t voxel) const { return model.data()[voxel].Tiss != 0; }
};

// Displacements on ventricle edges hardly change, and have double weight as neighbours.
struct VentricleEdgesHeld : InsideBrain {
  const SmoothingSettings &settings;

  // This hides the inherited step and is not virtual, so smoothInPlace must receive the rule as
  // its own type. With factor 0.75, a distance of 4 to the mean gives a step of 3, or 0.03 on a
  // ventricle edge.
  Lanes step(size_t voxel, Lanes toMean) const {
    const Lanes step = toMean * factor;
    return isVentricleEdge(model.data()[voxel], settings) ? step / 100.0f : step;
  }
  static constexpr bool weighted = true;
  int timesCounted(size_t voxel) const {
    return isVentricleEdge(model.data()[voxel], settings) ? 2 : 1;
  }
};

}  // namespace

void SmoothDeformationField(Volume<Fvector3d> &field, const Volume<ImgAttribute> &model,
                            const SmoothingSettings &settings) {
  const PlainSmoothing plain{settings.DfmSmthCoeff};
  puts("\n\nsmoothing ...");
  printf("smoothing factor = %f\n", plain.factor);
  const auto offsets = calculate_hood_byIncreasingRadius(3);
  for (int pass = 0; pass < settings.DfmSmthTimes; pass++) {
    printf("The %d-th time of smoothing deformation field, without edge-preserving!\n", pass);
    // SmoothingTimes only chooses the rule here; the number of passes is DfmSmthTimes.
    if (settings.SmoothingTimes < 2)
      smoothInPlace(field, offsets, plain);
    else
      smoothInPlace(field, offsets, VentricleEdgesLimited{plain, model, settings});
  }
  puts("End");
}

void SmoothDeformationFieldWithEdgePreserving(Volume<Fvector3d> &field,
                                              const Volume<ImgAttribute> &model, float ratio,
                                              const SmoothingSettings &settings) {
  puts("\nEdge preserving smoothing ...");
  // The factor falls from 0.75 at ratio 0 to 0.6875 at 0.5 and 0.5 at 1.
  const InsideBrain insideBrain{{float(0.75 - 0.25 * ratio * ratio)}, model};
  printf("Hierarchical ratio in edge-preserving smoothing : %f\n", insideBrain.factor);
  const auto offsets = calculate_hood_byIncreasingRadius(3);
  for (int pass = 0; pass < settings.SmoothingTimes; pass++) {
    printf("The %dth time ...\n", pass);
    if (settings.SmoothingTimes < 2)
      smoothInPlace(field, offsets, insideBrain);
    else
      smoothInPlace(field, offsets, VentricleEdgesHeld{insideBrain, settings});
  }
  puts("End");
}
