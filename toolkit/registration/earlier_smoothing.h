// Earlier versions of the smoothing of a sequence's fields.
#pragma once

#include "registration/tissue-series/sequence_smoothing.h"

// For brain sequences. Both move each vector towards a mean over its neighbours in space and time.
// _Dec30 uses a Gaussian over time, or PredictBasedSmooth if UsePredictMdlAsSmoothFilter is set.
// _Dec2 gives the frames before and after the weight T_weig.
void SmoothDeformationField_Dec30(const SmoothedSequence &sequence,
                                  const SequenceSmoothing &smoothing);
void SmoothDeformationField_Dec2(const SmoothedSequence &sequence,
                                 const SequenceSmoothing &smoothing);

// For heart cycles whose fields lead from the first frame to each other frame. With
// AdaptiveSmoothing, vectors on edges change 15 times less.
void SmoothDeformationField_record(const FieldFrames &fields,
                                   const AttributeFrames<ImgAttribute> &models,
                                   const SeriesSmoothing &smoothing);
// For heart cycles whose fields each lead to the next frame. In the last fifth of a run it also
// smooths over time, which closes the cycle. Fields at equal distance from both ends of the cycle
// are pulled towards each other's inverse, except early in a run at rate 4.
void SmoothDeformationField_Record(const FieldFrames &fields, float rate, float ratio,
                                   const SeriesSmoothing &smoothing);
