// Building blocks for label fusion programs of your own: patch similarity, label priors, conversion
// and resampling of volume files, morphology, and deformation fields.
#pragma once

#include <string>
#include <vector>

#include "lib/volume/grey_landmarks.h"
#include "lib/volume/neighbourhood.h"
#include "lib/volume/volume.h"

using Bytes = Volume<unsigned char>;

// Functions for lists of numbers.

using Numbers = std::vector<float>;

float NormalizeVector(Numbers &v);
float VectorMean(const Numbers &v);
float ComputeMeanDiff(const Numbers &a, const Numbers &b);
float FindMaxInQueue(const Numbers &v, int &index);
float FindMinInQueue(const Numbers &v, int &index);
// Repeated values can distort the median: see mysort() in lib/volume/histogram_match.h.
float medianvalue(Numbers v);
void RescalePatch(Numbers &v);
// Rescales the values to the range 0 to 1. If all values are equal, divides them by the number of
// values instead.
void NormalizeDistance(Numbers &v);
// The second largest value minus the largest. Missing values and values below -1 count as -1.
float ComputeFirstSecondDifference(Numbers v);
// Whether the sums of the two patches differ by less than the fraction `threshold` of the first
// sum. The difference is first rounded down to an integer.
bool Preselection(const Numbers &a, const Numbers &b, float threshold);
std::vector<int> RandPermutation(int count);

// Functions for patches and their labels.

float ComputeSSD(const Numbers &a, const Numbers &b);
float CalculatePopulationPrior(const Numbers &a, const Numbers &b, unsigned char labelA,
                               unsigned char labelB);
float CalculateIndividualPrior(const Numbers &target, unsigned char targetLabel, const Numbers &a,
                               const Numbers &b, unsigned char labelA, unsigned char labelB);
// Mean distance to the patches with the same label, divided by the mean distance to the others;
// 0.001 if there are no others.
float CalculatePopulationPrior2(const Numbers &patch, unsigned char label,
                                const std::vector<Numbers> &patches,
                                const std::vector<unsigned char> &labels);
// Subtracts the mean vector from all vectors. Returns c'Sc for each resulting vector c, where S is
// the scatter matrix.
Numbers CalculatePopulationPrior3(std::vector<Numbers> vectors);

// Functions for volumes.

Volume<float> UCImg2FImg(const Bytes &image, bool normalise);
Bytes FImg2UCImg(const Volume<float> &image, bool scale);
void ConvertUCImg2FImg(const std::string &input, const std::string &output, int X, int Y, int Z);
void ConvertFImg2UCImg(const std::string &input, const std::string &output, int X, int Y, int Z);

// Pads the volume with zeros after its last row, column and slice.
void EnlargeImage(const std::string &input, const std::string &output, int rows, int columns,
                  int slices, int newRows, int newColumns, int newSlices);

// Nearest-neighbour resampling: index i of the result is copied from index i * step / division of
// the image.
Bytes pickVoxels(const Bytes &image, int step, int division);
void DownSampleImage(const std::string &input, const std::string &output, int X, int Y, int Z,
                     int factor);
void NearestUpSampleImage(const std::string &input, const std::string &output, int X, int Y, int Z,
                          int factor);

// Strength of the intensity changes around each voxel, from 0 to 1. Voxels with the value 0 are
// ignored.
Volume<float> ComputeGradients(const Bytes &image);

long long GetNonZeroPointNum(const Volume<float> &map);
// All voxels above 0, sorted by descending value.
std::vector<Ivector3d> SortConfidenceMap(const Volume<float> &map);

// Morphological operations on the voxels with the value `object`. Voxels are only changed from
// `object` to `background` or vice versa.

using Neighbourhood = std::vector<Ivector3d>;

Bytes Dilation(const Bytes &in, unsigned char background, unsigned char object,
               const Neighbourhood &neighbourhood);
Bytes Erosion(const Bytes &in, unsigned char background, unsigned char object,
              const Neighbourhood &neighbourhood);
Bytes Opening(const Bytes &in, unsigned char background, unsigned char object,
              const Neighbourhood &neighbourhood);
Bytes Closing(const Bytes &in, unsigned char background, unsigned char object,
              const Neighbourhood &neighbourhood);

// Opens each label with a 3 x 3 x 3 cube plus the six voxels two steps away along the axes, and
// draws the results over the content of `out`.
void LabelOpening(const Bytes &map, Bytes &out, const std::vector<unsigned char> &labels);

// Functions for deformation fields. Slices need not be square.

// If `header` is set, the file starts with two integers that give the size. ReadDeformationField
// prints them, but does not use them.
Volume<Fvector3d> ReadDeformationField(const std::string &path, int X, int Y, int Z, bool header);
void WriteDeformationField(const std::string &path, const Volume<Fvector3d> &field, bool header);

void SmoothDeformationField(Volume<Fvector3d> &field, int iterations, float factor);

// Offsets in a ball of this radius, except those whose squared length is `inner` or less. The
// results are divided by the voxel proportions.
std::vector<Fvector3d> calculate_ring(int inner, int radius,
                                      const VoxelProportions &proportions = {});

// Computes the mean of the intensities between the two landmarks, then the mean of the upper part,
// from that value to the upper landmark. Rescales the second mean linearly, so that the landmarks
// map to scaleLow and scaleHigh, and stores it in `landmarks`.
void GetProjectedMeanValue(const GreyCounts &counts, float scaleLow, float scaleHigh,
                           HistogramLandmark &landmarks);
