// The operations of the multitool. Each one reads the input file (AverageOfSamples: numbered
// files), and most write the output file.
#pragma once

#include "volume-tools/multitool/multitool.h"

// Operations call this themselves, which is why they do not build on each other's output. Set
// tool.rows and tool.columns first.
ByteVolume readInput(const Tool &tool);

// smoothing.cpp
void Smoothing3DimageWithGuassian(Tool &tool);
// Takes sigma and the number of passes from the tool, and the focus only if the build has one;
// otherwise the limit is 0.
void Smoothing3DimageWithShapeBasedGuassian(Tool &tool);
// Averages up to 2 * halfWidth + 1 slices and divides by the number really included: with a
// half-width of 2, slice 0 is the mean of slices 0 to 2. A negative half-width is an error.
void UrethraSmooth(Tool &tool, int halfWidth);
// Stops early when a pass clears nothing. With 0 times, the volume is written unchanged.
void EroseImageFrom0Background(Tool &tool, int times);

// edges.cpp
void CannyLikedEdgeDetectionWithGuassianSmoothing(Tool &tool, float sigma);
void findEdgesInSlices(Tool &tool, float sigma);
void findEdgesAlongAllAxes(Tool &tool, float sigma);
void GetEdgeFrom3DimageWithoutSmoothing(Tool &tool, int threshold);
void Denoising3DedgeImage(Tool &tool, int halfWidth);

// intensities.cpp
void binarize(Tool &tool, int threshold);
// Has no parameter for the value, so the caller must set tool.pickedValue first.
void ExtractInterestingPart(Tool &tool);
void ExtractInterestingPartWithVariation(Tool &tool);
void SelectCertainRangeIntensities(Tool &tool, int min, int max);
void SelectCertainRangeIntensities_KeepOriginalIntensities(Tool &tool, int min, int max);
void BlackReversedToWhiteInImg(Tool &tool);
void HalfGreyLevelOfImg(Tool &tool);
void DoubleGreyLevelOfImg(Tool &tool);
void MappingIntensitiesOfImage(Tool &tool);
void MappingIntensitiesBasedOnNearestDistance(Tool &tool);
void IncreaseIntensityAtEachVoxel(Tool &tool, int level, float gamma);
void MappingIntensityAtEachVoxel(Tool &tool, int offset, float gamma);
void AddNoiseTo3Dimage(Tool &tool, float factor);
void AverageOfSamples(Tool &tool, int samples);

// geometry.cpp
void Reflect3DImageByHalfY(Tool &tool, int column);
void Scale3DsegmentedImage(Tool &tool, float ratio);
// Called once at the end of runMultitool, not from the option table.
void Dig3DpartANDscaleIt(Tool &tool);
void CropPartOfImgAroundCenterOfImg(Tool &tool, int rows, int columns, int slices);
void CropCertainSliceAndZoomItOutputIt(Tool &tool, char axis, int index, float zoom);
void SampleDownImg(Tool &tool, float rate, float sliceRate);
void AddBlankSlice(Tool &tool, int slices);
void RemoveCertainSliceOfImg(Tool &tool, int slice);

// measurements.cpp
void FindMaxMinFromImg(Tool &tool);
void TaotalValuesInImage(Tool &tool);
void GetVolumeOfVoxelsWithCertainLabel(Tool &tool, int label);
void FindTheSizeOfHead(Tool &tool);
void Histogram_Distribution(Tool &tool);
void PicKBrainRegionSaveIt(Tool &tool);
void TestInReadingFloat(Tool &tool, int row, int column, int slice);
