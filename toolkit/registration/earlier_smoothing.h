// Earlier forms of the smoothing of a sequence's fields.
#pragma once

#include "registration/tissue-series/sequence_smoothing.h"

// Of a brain sequence. Each vector is pulled to a mean over its neighbours in all frames: a
// Gaussian or a predicted one over time, or one that counts the frames next to it T_weig times.
void SmoothDeformationField_Dec30(const SmoothedSequence &sequence,
                                  const SequenceSmoothing &smoothing);
void SmoothDeformationField_Dec2(const SmoothedSequence &sequence,
                                 const SequenceSmoothing &smoothing);

// Of a heart cycle whose fields lead from the first frame to every other; edges are almost held.
void SmoothDeformationField_record(const FieldFrames &fields,
                                   const AttributeFrames<ImgAttribute> &models,
                                   const SeriesSmoothing &smoothing);
// Of one whose fields each lead to the next frame: late in a run this closes the cycle, and it
// draws fields to the inverse of their counterparts.
void SmoothDeformationField_Record(const FieldFrames &fields, float rate, float ratio,
                                   const SeriesSmoothing &smoothing);
