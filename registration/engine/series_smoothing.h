// Smoothing of a series' fields whose first frame stays in place: within each frame, and over time
// at every voxel.
#pragma once

#include "lib/field/field_files.h"
#include "lib/field/frame_filters.h"
#include "registration/engine/intensity_attributes.h"

struct SeriesSmoothing {
  float Laplacian_SmoothCoeff_Spatial = 0.58f, Laplacian_SmoothCoeff_Temporal = 0.58f;
  bool AdaptiveSmoothing = false;            // weaker on edges once a tenth of the run is done,
  int SmoothingTimes = 1;                    // the more so, the more often the field is smoothed
  bool UsePredictMdlAsSmoothFilter = false;  // only keeps the weights out of the log

  // In which the programs differ.
  bool fadesLate = false;  // smooths less within the frames in the last fifth of the run
  Ends ends = Ends::open;  // an open series leaves the first frame out
  bool holdsFaces = true;  // vectors on the volume's faces stay 0
  bool withinSlices = false;
};

// How much weaker edges are smoothed.
float adaptiveFactor(const SeriesSmoothing &smoothing);

// `ratio` is the share of iterations done. With `residuals`, one for each frame, a vector is not
// pulled to the mean of its neighbours but to a place that differs from it by as much.
void SmoothDeformationField(const FieldFrames &fields, const AttributeFrames &attributes,
                            float ratio, const SeriesSmoothing &smoothing,
                            const std::vector<Volume<Fvector3d>> &residuals = {});

// What all smoothing of series prints first. The result are the offsets of a voxel's neighbours.
std::vector<Ivector3d> beginSmoothing(const GuassianSmooth &filter, bool printsWeights);
