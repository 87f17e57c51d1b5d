// Smoothing of a brain sequence's fields: within each frame, and along the paths that the subject's
// voxels take from frame to frame.
#pragma once

#include <cstdint>

#include "lib/field/field_smoothing.h"
#include "registration/engine/series_smoothing.h"
#include "registration/engine/tissue_smoothing.h"

// The paths of the voxels of the first frame, from the correspondence field files in the working
// folder.
class Correspondences {
 public:
  Correspondences(int frames, int side, int slices);

  // Says of every file what reading it says.
  void print() const;
  // An index into the data of frame t.
  uint32_t voxel(int t, size_t start) const { return voxels_[t - 1][start]; }
  // The greatest distance in rows between a voxel and its start.
  int reach() const { return reach_; }

 private:
  int side_, reach_ = 0;
  std::vector<int> storedSlices_;  // of each file
  std::vector<std::vector<uint32_t>> voxels_;
};

struct SequenceSmoothing {
  float Laplacian_SmoothCoeff = 0.58f;
  float Hippo_Weight = 1 / 0.9;              // stronger in the mask's regions, late in a run
  float T_weig = 1;                          // printed; changes nothing
  bool UsePredictMdlAsSmoothFilter = false;  // only keeps the weights out of the log
  bool NoCorrespondence = false;  // smooth over time at every rate, each voxel for itself
};

// What a smoothing works on.
struct SmoothedSequence {
  FieldFrames fields;
  AttributeFrames<ImgAttribute> models;
  const std::vector<Volume<unsigned char>> &masks;  // of the model; empty without
  float ratio;                                      // of iterations done
  const Correspondences *correspondences;           // null without
};

// Of a frame within itself: another factor in the mask's regions.
struct WithMask : PlainSmoothing {
  float inMask;
  const unsigned char *mask;  // null while the regions don't count

  bool isMasked(size_t voxel) const { return mask && mask[voxel]; }
  Lanes step(size_t voxel, Lanes toMean) const {
    return toMean * (isMasked(voxel) ? inMask : factor);
  }
};
// One for each frame. The regions count from half of the run on, their factor is `most` at most.
std::vector<WithMask> rulesWithMasks(const SmoothedSequence &sequence,
                                     const SequenceSmoothing &smoothing, float most = 1);

void SmoothDeformationField(const SmoothedSequence &sequence, const SequenceSmoothing &smoothing);

// Passes inside the brain, in which ventricle edges are almost held.
void SmoothDeformationField_edgePreseving(const SmoothedSequence &sequence,
                                          const SequenceSmoothing &smoothing,
                                          const SmoothingSettings &edges);
