// Smoothing of a series' fields whose first frame stays in place: within each frame, and over time
// at every voxel.
#pragma once

#include "lib/field/field_files.h"
#include "registration/engine/attribute_volumes.h"
#include "registration/engine/settings.h"

// `ratio` is the share of iterations done. With `residuals`, one for each frame, a vector is not
// pulled to the mean of its neighbours but to a place that differs from it by as much.
template <class Attribute>
void SmoothDeformationField(const FieldFrames &fields, const AttributeFrames<Attribute> &attributes,
                            float ratio, const SeriesSmoothing &smoothing,
                            const std::vector<Volume<Fvector3d>> &residuals = {});

// What all smoothing of series prints first. The result are the offsets of a voxel's neighbours.
std::vector<Ivector3d> beginSmoothing(const GuassianSmooth &filter, bool printsWeights);
