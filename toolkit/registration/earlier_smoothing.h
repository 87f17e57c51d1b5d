// Earlier versions of the functions that smooth the fields of a sequence.
#pragma once

#include "registration/tissue-series/sequence_smoothing.h"

// For brain sequences. Both move each vector towards a mean over its neighbours in space and time.
// _Dec30 uses a Gaussian over time, or PredictBasedSmooth if UsePredictMdlAsSmoothFilter is set. In
// _Dec2, the previous and the next frame have the weight T_weig.
void SmoothDeformationField_Dec30(const SmoothedSequence &sequence,
                                  const SequenceSmoothing &smoothing);
void SmoothDeformationField_Dec2(const SmoothedSequence &sequence,
                                 const SequenceSmoothing &smoothing);

// For heart cycles whose fields map the first frame to each of the others. With AdaptiveSmoothing,
// smoothing is 15 times weaker on edges.
void SmoothDeformationField_record(const FieldFrames &fields,
                                   const AttributeFrames<ImgAttribute> &models,
                                   const SeriesSmoothing &smoothing);
// For heart cycles whose fields each map a frame to the next one. In the last fifth of a run, also
// smooths over time and closes the cycle. Pairs of fields at equal distance from the two ends of
// the cycle are pulled towards each other's inverse; at rate 4, this only happens in the last fifth
// of a run.
void SmoothDeformationField_Record(const FieldFrames &fields, float rate, float ratio,
                                   const SeriesSmoothing &smoothing);
