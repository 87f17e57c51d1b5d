// Smooths the fields of a series, within each frame and over time. The field of the first frame is
// set to 0.
#pragma once

#include "lib/field/field_files.h"
#include "registration/engine/attribute_volumes.h"
#include "registration/engine/settings.h"

// `ratio` is the fraction of the iterations done. `residuals` is empty or has one volume per frame.
// Each vector is pulled towards the mean of its neighbours minus its residual, if there is one.
template <class Attribute>
void SmoothDeformationField(const FieldFrames &fields, const AttributeFrames<Attribute> &attributes,
                            float ratio, const SeriesSmoothing &smoothing,
                            const std::vector<Volume<Fvector3d>> &residuals = {});

// Prints the log lines with which every smoothing of a series starts. Returns the offsets of the
// voxel itself and its 26 neighbours.
std::vector<Ivector3d> beginSmoothing(const GuassianSmooth &filter, bool printsWeights);
