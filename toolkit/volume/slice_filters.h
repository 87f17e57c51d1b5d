// Smoothing, scaling and automatic thresholds for slice images, and more ways to make, copy, read
// and write them.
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

// Files with one slice.
void get_matrix(std::string &name, float **image, int rows, int cols, int type);
void put_matrix(std::string &name, const float *const *image, int rows, int cols, int type);

// Smooths all but the border by one of five kernels; another type copies.
void smoothing(const float *const *in, float **out, int rows, int cols, int type);

// Scale values to the range of bytes when they exceed it, and return the largest. Negative values
// become 0.
float Scale2Char(const float *const *in, float **out, int rows, int cols);
float Scale2Char3D(Volume<float> &volume, Volume<unsigned char> &bytes, int kernelType);

// 255 from `low` to `high`, 0 elsewhere. Returns the number of voxels between them.
int Threshold2Bin(const float *const *in, unsigned char **out, float low, float high, int rows,
                  int cols);

// Histograms of 256 bins: the shares of the values from 1 to 255, and the count of 0.
int histogram3D(const Volume<unsigned char> &volume, float *histogram);
// The first bin up to which the variance between two classes grows.
float select_threshold(const float *histogram);
// Of the bins from the threshold up.
void MeanStd(const float *histogram, float threshold, float *mean, float *deviation);
// The mean of the bins above the threshold over that of the bins up to it.
float histo_mean(const float *histogram, float threshold);

// 255 above the automatic threshold; with the flag "y" not where a voxel is brighter than two
// deviations above the mean.
void BinaryImg3D(const Volume<unsigned char> &in, Volume<unsigned char> &out, const char *flag);

// An ascending order for sorting.
int fcompare(const void *a, const void *b);
