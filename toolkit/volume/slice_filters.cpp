/*
 * Smooths, rescales and thresholds images that are held as arrays of row pointers, and applies the
 * same steps to volumes slice by slice. Automatic thresholding runs in a fixed order: histogram3D
 * normalises the counts, select_threshold picks a level from them, MeanStd optionally supplies an
 * upper limit, and Threshold2Bin writes the mask. The histogram functions share one layout of 256
 * bins, in which bin 0 is a raw count and the others are fractions.
 */
#include "toolkit/volume/slice_filters.h"

#include <cmath>
#include <cstring>

#include "lib/volume/byte_values.h"
#include "lib/volume/voxel_value.h"

namespace {

// `weights` is indexed by the squared distance from the centre.
struct Kernel {
  // Number of pixels that the window extends to each side of its centre.
  int reach;
  // Sum of the weights over the whole window, so that flat areas keep their value. For the second
  // kernel: 1 + 4 * 0.5 + 4 * 0.25 = 4.
  double divisor;
  // The largest index is 18, for the corner of a window with reach 3: 3 * 3 + 3 * 3.
  double weights[19];
};
// Entry t - 1 belongs to smoothing type t. The zeros between weights stand at indices such as 3, 6
// and 7, which are not sums of two squares and so are never looked up.
constexpr Kernel kernels[] = {
    {1, 9, {1, 1, 1}},
    {1, 4, {1, 0.5, 0.25}},
    {2, 25, {1, 1, 1, 0, 1, 1, 0, 0, 1}},
    {2, 11.69092864, {1, 0.8, 0.64, 0, 0.4096, 0.32768, 0, 0, 0.16777216}},
    {3,
     23.88316952,
     {1, 0.9, 0.81, 0, 0.6561, 0.59049, 0, 0, 0.43046721, 0.387420489, 0.34867844, 0, 0,
      0.254186583, 0, 0, 0, 0, 0.150094635}},
};

struct Range {
  float min, max;
};

// Reads *begin before the loop, so the range must hold at least one value.
Range rangeOf(const float *begin, const float *end) {
  Range range = {*begin, *begin};
  for (const float *value = begin; value < end; value++) {
    if (*value < range.min)
      range.min = *value;
    else if (*value > range.max)
      range.max = *value;
  }
  return range;
}

// Adding 0.5 before the conversion rounds to the nearest whole number: 2.6 becomes 3.1 and then 3.
unsigned char scaled(float value, double factor) {
  return value < 0 ? 0 : limitToVoxel<unsigned char>(value * factor + 0.5);
}

// Starts at bin 1 because bin 0 holds a count, not a fraction. Relies on err_msg not returning,
// since there is no bin to return after it.
int firstBin(const float *histogram, const char *complaint) {
  for (int k = 1; k < 256; k++)
    if (histogram[k] != 0) return k;
  err_msg(complaint);
}

// The bins from `first` to `last`: `share` is the fraction of voxels in them, `sum` the sum of
// their values weighted by these fractions.
struct Bins {
  float share = 0, sum = 0;
  // The range is empty if `last` is less than `first`; both sums then stay 0.
  Bins(const float *histogram, int first, int last) {
    for (int k = first; k <= last; k++) add(histogram, k);
  }
  void add(const float *histogram, int k) {
    share += histogram[k];
    sum += k * histogram[k];
  }
};

}  // namespace

void get_matrix(std::string &name, float **image, int rows, int cols, int type) {
  open_file(name, "r");
  InputFile file(name);
  read_matrix(file, image, rows, cols, type);
}

void put_matrix(std::string &name, const float *const *image, int rows, int cols, int type) {
  open_file(name, "a");
  OutputFile file(name);
  write_matrix(file, image, rows, cols, type);
  file.close();
}

void smoothing(const float *const *in, float **out, int rows, int cols, int type) {
  // Copying first gives the border its values, as the loop below skips it. `in` and `out` must be
  // different images, because later pixels still need the unsmoothed neighbours.
  copy_matrix(in, out, rows, cols);
  if (type < 1 || type > 5) return;
  const Kernel &kernel = kernels[type - 1];
  const int reach = kernel.reach;
  for (int i = reach; i < rows - reach; i++)
    for (int j = reach; j < cols - reach; j++) {
      double sum = 0;
      for (int a = -reach; a <= reach; a++)
        for (int b = -reach; b <= reach; b++)
          sum += kernel.weights[a * a + b * b] * in[i + a][j + b];
      out[i][j] = sum / kernel.divisor;
    }
}

float Scale2Char(const float *const *in, float **out, int rows, int cols) {
  Range range = rangeOf(in[0], in[0] + cols);
  for (int i = 1; i < rows; i++) {
    const Range row = rangeOf(in[i], in[i] + cols);
    range = {std::min(range.min, row.min), std::max(range.max, row.max)};
  }
  printf("\nMaximum and Minimum values are: %f %f \n", range.max, range.min);
  // Values from -5 to 100 do not fit, so they are multiplied by 255 / 100. The test for a maximum
  // of 0 below avoids a division by zero.
  const bool fits = range.min >= 0 && range.max <= 255;
  for (int i = 0; i < rows; i++)
    for (int j = 0; j < cols; j++)
      out[i][j] = scaled(in[i][j], fits || range.max == 0 ? 1 : 255 / range.max);
  return range.max;
}

float Scale2Char3D(Volume<float> &volume, Volume<unsigned char> &bytes, int kernelType) {
  if (kernelType != 0) {
    // Each slice is smoothed into this buffer and copied back, as smoothing cannot work in place.
    auto smooth = alloc_img(volume.rows(), volume.columns());
    for (int k = 0; k < volume.slices(); k++) {
      smoothing(volume[k], smooth[0], volume.rows(), volume.columns(), kernelType);
      copy_matrix(smooth[0], volume[k], volume.rows(), volume.columns());
    }
  }
  // Measured after the smoothing, so the returned maximum is that of the smoothed volume.
  const Range range = rangeOf(volume.begin(), volume.end());
  printf("\nMaximum & Minimum values = (%f, %f)\n", range.max, range.min);
  for (size_t i = 0; i < volume.size(); i++)
    bytes.data()[i] = scaled(volume.data()[i], range.max < 256 ? 1 : 255 / range.max);
  return range.max;
}

int Threshold2Bin(const float *const *in, unsigned char **out, float low, float high, int rows,
                  int cols) {
  int count = 0;
  for (int i = 0; i < rows; i++)
    for (int j = 0; j < cols; j++) {
      const bool isBetween = in[i][j] >= low && in[i][j] <= high;
      out[i][j] = isBetween ? 255 : 0;
      count += isBetween;
    }
  return count;
}

long long histogram3D(const Volume<unsigned char> &volume, float *histogram) {
  const ValueCounts counts = countValues(volume);
  const long long nonzero = volume.size() - counts[0];
  if (nonzero == 0) err_msg("hisogram3D: input image is ZERO.");
  histogram[0] = counts[0];
  // Bins 1 to 255 add up to 1, which select_threshold and histo_mean depend on.
  for (int k = 1; k < 256; k++) histogram[k] = float(counts[k]) / nonzero;
  return nonzero;
}

float select_threshold(const float *histogram) {
  const int first = firstBin(histogram, "<<< ERROR (select_threshold) <<<: zero histogram.");
  int last = 255;
  while (histogram[last] == 0) last--;
  // The fractions add up to 1, so this sum is the mean of all non-zero voxels.
  const float total = Bins(histogram, first, 255).sum;
  float before = 0;
  // Starts out empty and grows by one bin per step, as the lower class.
  Bins bins(histogram, first, first - 1);
  for (int k = first; k < 256; k++) {
    bins.add(histogram, k);
    const float difference = total * bins.share - bins.sum;
    // Once k reaches the last non-empty bin, the upper class is empty.
    const float variance = k < last ? difference * difference / (bins.share * (1 - bins.share)) : 0;
    // Two equal peaks at 10 and 20 give a variance of 25 for k = 10 to 19 and 0 at k = 20, so the
    // result is 19. With a single filled bin the variance stays 0 and that bin is returned.
    if (k > first && variance < before) return k - 1;
    before = variance;
  }
  return first;
}

void MeanStd(const float *histogram, float threshold, float *mean, float *deviation) {
  *mean = *deviation = 0;
  // With a histogram from histogram3D, the threshold must be at least 1; otherwise the raw count
  // in bin 0 enters the share.
  const int first = limitToVoxel<unsigned char>(threshold);
  const Bins bins(histogram, first, 255);
  // Leaves both results at 0 if there are no voxels from the threshold up.
  if (!(bins.share > 1e-25)) return;
  *mean = bins.sum / bins.share;
  float squares = 0;
  for (int k = first; k < 256; k++) squares += (k - *mean) * (k - *mean) * histogram[k];
  *deviation = std::sqrt(squares / bins.share);
}

float histo_mean(const float *histogram, float threshold) {
  const int first = firstBin(histogram, "<<< ERROR (select_threshold) <<<: zero histogram.");
  const int last = limitToVoxel<unsigned char>(threshold);
  const Bins all(histogram, first, 255), lower(histogram, first, last);
  const float mean = lower.share > 0 ? lower.sum / lower.share : 0;
  const bool hasUpper = Bins(histogram, std::max(first, last + 1), 255).share > 0;
  if (!(mean > 1e-25) || !hasUpper) return 1e25;
  // The upper mean follows from the total and the lower class. Equal peaks at 10 and 20 with
  // threshold 15 give (15 - 0.5 * 10) / 0.5 / 10 = 2.
  return (all.sum - lower.share * mean) / (1 - lower.share) / mean;
}

void BinaryImg3D(const Volume<unsigned char> &in, Volume<unsigned char> &out, const char *flag) {
  float histogram[256];
  histogram3D(in, histogram);
  const float threshold = select_threshold(histogram);
  printf("\nOptimal Threshold for 3D image = %f\n", threshold);
  float upper = 255;
  if (strcmp(flag, "y") == 0) {
    float mean, deviation;
    MeanStd(histogram, threshold, &mean, &deviation);
    upper = mean + 2 * deviation;
    printf("Mean, STD & UpperT =: %f, %f, %f\n", mean, deviation, upper);
    // No byte exceeds 255, so the cap changes only the limit, not the mask. The line above prints
    // the uncapped value.
    upper = std::min(upper, 255.0f);
  }
  // Threshold2Bin takes float rows, so each byte slice is converted in this buffer, which is
  // reused for all slices.
  auto slice = alloc_img(in.rows(), in.columns());
  for (int k = 0; k < in.slices(); k++) {
    for (int i = 0; i < in.rows(); i++) std::copy_n(in[k][i], in.columns(), slice[0][i]);
    Threshold2Bin(slice[0], out[k], threshold, upper, in.rows(), in.columns());
  }
}

int fcompare(const void *a, const void *b) {
  const float first = *static_cast<const float *>(a), second = *static_cast<const float *>(b);
  // Yields -1, 0 or 1. Returning the difference itself would truncate 0.5 to 0 and make unequal
  // values look equal.
  return (first > second) - (first < second);
}
