// Smooths the fields of a brain sequence, within each frame and over time. Over time, smoothing can
// follow the subject's own motion from frame to frame.
#pragma once

#include <cstdint>

#include "lib/field/field_smoothing.h"
#include "registration/engine/series_smoothing.h"
#include "registration/engine/tissue_smoothing.h"

// The paths of the first frame's voxels through the other frames. They are computed from the files
// Field.1.img.RigSubj1ToNext and so on in the current folder.
class Correspondences {
 public:
  Correspondences(int frames, int side, int slices);

  // Prints the name and size of each file, as if it had just been read.
  void print() const;
  // The position in frame t of the path that starts at voxel `start` of the first frame. Both are
  // indices into the volumes' data.
  uint32_t voxel(int t, size_t start) const { return voxels_[t - 1][start]; }
  // The largest distance, in rows, between the start of a path and any later position.
  int reach() const { return reach_; }

 private:
  int side_, reach_ = 0;
  std::vector<int> storedSlices_;  // number of slices in each file
  std::vector<std::vector<uint32_t>> voxels_;
};

struct SequenceSmoothing {
  float Laplacian_SmoothCoeff = 0.58f;
  // Laplacian_SmoothCoeff is multiplied by this inside the masks, in the second half of a run.
  float Hippo_Weight = 1 / 0.9;
  float T_weig = 1;  // weight of the neighbouring frames in toolkit/; the programs only print it
  bool UsePredictMdlAsSmoothFilter = false;  // leaves the weights out of the log; no other effect
  bool NoCorrespondence = false;  // smooth over time at fixed voxel positions, with any subsampling
};

// The data for a smoothing pass.
struct SmoothedSequence {
  FieldFrames fields;
  AttributeFrames<ImgAttribute> models;
  const std::vector<Volume<unsigned char>> &masks;  // one per frame of the model, or none
  float ratio;                                      // fraction of the iterations done
  const Correspondences *correspondences;           // null if there are none
};

// The rule for smoothing within a frame. Inside the mask, the factor is `inMask`.
struct WithMask : PlainSmoothing {
  float inMask;
  const unsigned char *mask;  // null: no mask, or too early in the run

  bool isMasked(size_t voxel) const { return mask && mask[voxel]; }
  Lanes step(size_t voxel, Lanes toMean) const {
    return toMean * (isMasked(voxel) ? inMask : factor);
  }
};
// Returns one rule per frame. Masks are used in the second half of a run; the factor inside them is
// limited to `most`.
std::vector<WithMask> rulesWithMasks(const SmoothedSequence &sequence,
                                     const SequenceSmoothing &smoothing, float most = 1);

void SmoothDeformationField(const SmoothedSequence &sequence, const SequenceSmoothing &smoothing);

// Like SmoothDeformationField, but repeated `edges.SmoothingTimes` times. Smoothing within the
// frames only changes vectors inside the brain, and hardly those on ventricle edges outside the
// masks.
void SmoothDeformationField_edgePreseving(const SmoothedSequence &sequence,
                                          const SequenceSmoothing &smoothing,
                                          const SmoothingSettings &edges);
