// What a label fusion of your own may need beside lib/: similarity of patches and priors of their
// labels, conversions and samples of volume files, morphology of labels, fields on any grid.
#pragma once

#include <string>
#include <vector>

#include "lib/volume/grey_landmarks.h"
#include "lib/volume/neighbourhood.h"
#include "lib/volume/volume.h"

using Bytes = Volume<unsigned char>;

// Numbers.

using Numbers = std::vector<float>;

float NormalizeVector(Numbers &v);
float VectorMean(const Numbers &v);
float ComputeMeanDiff(const Numbers &a, const Numbers &b);
float FindMaxInQueue(const Numbers &v, int &index);
float FindMinInQueue(const Numbers &v, int &index);
float medianvalue(Numbers v);
void RescalePatch(Numbers &v);
// Onto 0 ... 1; equal values are divided by their number.
void NormalizeDistance(Numbers &v);
// What the greatest value is ahead of the next, with a negative sign. Values below -1 do not count.
float ComputeFirstSecondDifference(Numbers v);
// Whether the sums of two patches differ by less than a share.
bool Preselection(const Numbers &a, const Numbers &b, float threshold);
std::vector<int> RandPermutation(int count);

// Patches and their labels.

float ComputeSSD(const Numbers &a, const Numbers &b);
float CalculatePopulationPrior(const Numbers &a, const Numbers &b, unsigned char labelA,
                               unsigned char labelB);
float CalculateIndividualPrior(const Numbers &target, unsigned char targetLabel, const Numbers &a,
                               const Numbers &b, unsigned char labelA, unsigned char labelB);
// The mean distance to the patches of the same label over that to the others.
float CalculatePopulationPrior2(const Numbers &patch, unsigned char label,
                                const std::vector<Numbers> &patches,
                                const std::vector<unsigned char> &labels);
// For each vector c, once their mean is taken off, c'Sc with the scatter matrix S of all.
Numbers CalculatePopulationPrior3(std::vector<Numbers> vectors);

// Volumes.

Volume<float> UCImg2FImg(const Bytes &image, bool normalise);
Bytes FImg2UCImg(const Volume<float> &image, bool scale);
void ConvertUCImg2FImg(const std::string &input, const std::string &output, int X, int Y, int Z);
void ConvertFImg2UCImg(const std::string &input, const std::string &output, int X, int Y, int Z);

// Pads the volume behind its last rows, columns and slices.
void EnlargeImage(const std::string &input, const std::string &output, int rows, int columns,
                  int slices, int newRows, int newColumns, int newSlices);

// The result's voxel (slice, row, column) is the image's at each index times `step` / `division`.
Bytes pickVoxels(const Bytes &image, int step, int division);
void DownSampleImage(const std::string &input, const std::string &output, int X, int Y, int Z,
                     int factor);
void NearestUpSampleImage(const std::string &input, const std::string &output, int X, int Y, int Z,
                          int factor);

// How much the grey values change around each voxel, from 0 to 1. Voxels of 0 do not count.
Volume<float> ComputeGradients(const Bytes &image);

int GetNonZeroPointNum(const Volume<float> &map);
// The voxels above 0, the highest first.
std::vector<Ivector3d> SortConfidenceMap(const Volume<float> &map);

// Morphology of one value against another, over any neighbourhood.

using Neighbourhood = std::vector<Ivector3d>;

Bytes Dilation(const Bytes &in, unsigned char background, unsigned char object,
               const Neighbourhood &neighbourhood);
Bytes Erosion(const Bytes &in, unsigned char background, unsigned char object,
              const Neighbourhood &neighbourhood);
Bytes Opening(const Bytes &in, unsigned char background, unsigned char object,
              const Neighbourhood &neighbourhood);
Bytes Closing(const Bytes &in, unsigned char background, unsigned char object,
              const Neighbourhood &neighbourhood);

// Opens each of the labels by the cube of side 3 and the points two voxels away along the axes.
// They lie on what `out` holds already.
void LabelOpening(const Bytes &map, Bytes &out, const std::vector<unsigned char> &labels);

// Deformation fields whose slices need not be square.

// With `header` there are two size words, which are printed and not used.
Volume<Fvector3d> ReadDeformationField(const std::string &path, int X, int Y, int Z, bool header);
void WriteDeformationField(const std::string &path, const Volume<Fvector3d> &field, bool header);

void SmoothDeformationField(Volume<Fvector3d> &field, int iterations, float factor);

// The offsets of a ball without those whose squared length is at most `inner`.
std::vector<Fvector3d> calculate_ring(int inner, int radius,
                                      const VoxelProportions &proportions = {});

// Grey values of 16 bits: the mean of those between the landmarks, projected onto a scale, that are
// not below the mean of them all.
void GetProjectedMeanValue(const GreyCounts &counts, float scaleLow, float scaleHigh,
                           HistogramLandmark &landmarks);
