// Smooths the fields of a series, within each frame and over time. The first frame's field becomes
// 0.
#pragma once

#include "lib/field/field_files.h"
#include "registration/engine/attribute_volumes.h"
#include "registration/engine/settings.h"

// `ratio` is the share of the iterations done. With `residuals`, one volume per frame, each vector
// is pulled to the mean of its neighbours minus its residual.
template <class Attribute>
void SmoothDeformationField(const FieldFrames &fields, const AttributeFrames<Attribute> &attributes,
                            float ratio, const SeriesSmoothing &smoothing,
                            const std::vector<Volume<Fvector3d>> &residuals = {});

// Prints the first lines of every series smoothing. Returns the offsets of a voxel and its 26
// neighbours.
std::vector<Ivector3d> beginSmoothing(const GuassianSmooth &filter, bool printsWeights);
