// Smoothing, scaling and automatic thresholds for slice images, and more functions to allocate,
// copy, read and write them.
#pragma once

#include <algorithm>

#include "lib/volume/slice_images.h"

inline Volume<double> alloc_imgdouble(int rows, int cols) {
  return allocateOrEnd<double>(rows, cols, 1, " <<< ERROR (alloc_img) <<< Cannot allocate memory.");
}
inline Volume<unsigned char> alloc_char(int rows, int cols) {
  return allocateOrEnd<unsigned char>(rows, cols, 1, "alloc_char <<< Cannot allocate memory.");
}

template <class T>
int copy_matrix(const T *const *source, T **target, int rows, int cols) {
  for (int i = 0; i < rows; i++) std::copy_n(source[i], cols, target[i]);
  return rows * cols;
}

// Read and write files with a single slice.
void get_matrix(std::string &name, float **image, int rows, int cols, int type);
void put_matrix(std::string &name, const float *const *image, int rows, int cols, int type);

// Smooths everything except the border with one of five kernels (type 1 to 5); any other type only
// copies.
void smoothing(const float *const *in, float **out, int rows, int cols, int type);

// Convert the values to whole numbers from 0 to 255 and return the maximum before the conversion.
// Negative values become 0. Scale2Char rescales the maximum to 255 if any value is outside this
// range, Scale2Char3D only if the maximum is 256 or more. Scale2Char3D first smooths the volume in
// place, slice by slice, unless kernelType is 0.
float Scale2Char(const float *const *in, float **out, int rows, int cols);
float Scale2Char3D(Volume<float> &volume, Volume<unsigned char> &bytes, int kernelType);

// Sets pixels with values from `low` to `high` to 255, and all others to 0. Returns the number of
// pixels set to 255.
int Threshold2Bin(const float *const *in, unsigned char **out, float low, float high, int rows,
                  int cols);

// Fills 256 bins: bin 0 with the number of zeros, bin v with the fraction of the non-zero voxels
// that have the value v. Returns the number of non-zero voxels.
long long histogram3D(const Volume<unsigned char> &volume, float *histogram);
// Returns the threshold at which the variance between the two classes has its first local maximum.
float select_threshold(const float *histogram);
// Mean and standard deviation of the values from the threshold up.
void MeanStd(const float *histogram, float threshold, float *mean, float *deviation);
// Mean of the values above the threshold, divided by the mean of the other non-zero values; 1e25 if
// either class is empty.
float histo_mean(const float *histogram, float threshold);

// Writes 255 for all voxels from the automatic threshold up, and 0 for the others. With the flag
// "y", voxels more than two standard deviations above the mean of the bright class also become 0.
void BinaryImg3D(const Volume<unsigned char> &in, Volume<unsigned char> &out, const char *flag);

// Comparison function for qsort, in ascending order.
int fcompare(const void *a, const void *b);
