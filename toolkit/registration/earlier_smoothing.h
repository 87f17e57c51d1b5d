// Earlier versions of the functions that smooth the fields of a sequence.
#pragma once

#include "registration/tissue-series/sequence_smoothing.h"

// For brain sequences. Both move each vector towards a mean over its neighbours in space and time.
// _Dec30 uses a Gaussian over time, or PredictBasedSmooth if UsePredictMdlAsSmoothFilter is set. In
// _Dec2, the previous and the next frame have the weight T_weig, and the frame itself 1.
void SmoothDeformationField_Dec30(const SmoothedSequence &sequence,
                                  const SequenceSmoothing &smoothing);
void SmoothDeformationField_Dec2(const SmoothedSequence &sequence,
                                 const SequenceSmoothing &smoothing);

// For heart cycles whose fields map the first frame to each of the others. Smooths within the
// frames, then over time. With AdaptiveSmoothing, smoothing within a frame is 15 times weaker at
// the edge voxels of its model.
void SmoothDeformationField_record(const FieldFrames &fields,
                                   const AttributeFrames<ImgAttribute> &models,
                                   const SeriesSmoothing &smoothing);
// For heart cycles in which each field maps a frame to the next one. Smooths within the frames. In
// the last fifth of a run (`ratio` above 0.8), also smooths over time and closes the cycle. Fields
// at equal distance from the two ends of the cycle are pulled towards each other's inverse:
// throughout the run, or only in its last fifth if `rate`, the subsampling factor, is 4.
void SmoothDeformationField_Record(const FieldFrames &fields, float rate, float ratio,
                                   const SeriesSmoothing &smoothing);
