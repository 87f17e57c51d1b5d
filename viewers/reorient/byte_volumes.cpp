/*
 * Converts volumes of bytes, shorts, unsigned shorts and floats to bytes by stretching a range of
 * intensities to 0 to 255, finds extremes, and reads raw files. The public functions pick a type
 * for the shared templates: fit settles the range, given or searched, and scale applies it.
 * read_short_image chains read and fit, and mread_short_image copies its result to the caller's
 * memory. Sizes are passed as columns, rows, slices, whereas Volume takes rows first.
 */
#include "viewers/reorient/byte_volumes.h"

#include <cstdio>
#include <limits>

#include "lib/volume/volume_files.h"

namespace {

// Special modes; other numbers are the intensity itself, so 1 cannot be given as one. keepLowBytes
// is recognised as maxmode in fitOrKeepLowBytes alone: read_short_image takes -1 as an intensity.
constexpr int search = 1, keepLowBytes = -1;
constexpr float rounded = 0.5f, truncated = 0;  // added before the fraction is dropped

size_t voxels(int columns, int rows, int slices) {
  // The first factor is widened before multiplying, because 2048 x 2048 x 2048 does not fit into
  // an int.
  return size_t(columns) * rows * slices;
}

template <class T>
T largest(const T *v, size_t n, T start) {
  // start is the result for an empty volume and a lower bound otherwise.
  return n ? std::max(start, *std::max_element(v, v + n)) : start;
}

template <class T>
T smallest(const T *v, size_t n, T start) {
  return n ? std::min(start, *std::min_element(v, v + n)) : start;
}

// Extremes of whole numbers are subtracted as such.
template <class T, class Extreme>
void scale(const T *src, unsigned char *dst, size_t n, Extreme max, Extreme min,
           float rounding = rounded) {
  // With min = 100 and max = 610 the factor is 0.5, and 301 gives 100.5: rounding makes it 101,
  // truncating 100. max and min must differ.
  const float factor = 255 / float(max - min);
  for (size_t i = 0; i < n; i++) {
    const float x = float(src[i] - min) * factor;
    // Limited before the cast, because a float outside the byte range has no defined conversion.
    // Not-a-number fails both tests and gives 0.
    dst[i] = x > 255 ? 255 : x > 0 ? static_cast<unsigned char>(x + rounding) : 0;
  }
}

template <class T>
void fit(const T *src, unsigned char *dst, size_t n, int maxmode, int minmode, float rounding) {
  using Limits = std::numeric_limits<T>;
  long long max = maxmode, min = minmode;
  if (maxmode == search) {
    max = largest(src, n, Limits::min());
    printf("Scaling image according to the maximum intensity: %lld\n", max);
  }
  if (minmode == search) {
    min = smallest(src, n, Limits::max());
    printf("Scaling image according to the minimum intensity: %lld\n", min);
  }
  // Equal limits would divide by zero, so a volume of one intensity fails if both are searched. A
  // given maximum below a given minimum is accepted and inverts the picture: with maximum 0 and
  // minimum 255, 255 becomes 0.
  if (max == min || (maxmode == search && max < min))
    fail("the intensities cannot be scaled: their minimum is %lld, their maximum %lld", min, max);
  scale(src, dst, n, max, min, rounding);
}

template <class T>
void fitOrKeepLowBytes(const T *src, unsigned char *dst, size_t n, int maxmode, int minmode) {
  if (maxmode != keepLowBytes) {
    fit(src, dst, n, maxmode, minmode, rounded);
    return;
  }
  puts("Truncating to one byte at 255.");
  // The conversion keeps the value modulo 256: 300 becomes 44, and -1 becomes 255. minmode has no
  // effect here.
  std::copy(src, src + n, dst);
}

template <class T>
Volume<T> read(const std::string &path, int columns, int rows, int slices, int header) {
  InputFile file(path);
  const long long sliceBytes = (long long)(sizeof(T)) * columns * rows;
  // 1 means that whatever exceeds whole slices is the header: 100 x 100 shorts take 20000 bytes,
  // so a file of 200512 bytes has a header of 512.
  const long long skip = header == 1 ? file.length() % sliceBytes : header;
  if (slices == 0) slices = sliceCount(file, rows, columns, sizeof(T), skip);
  Volume<T> volume(rows, columns, slices);
  file.seek(skip);
  // A short file is reported, but the volume is still returned at its full size.
  if (file.read(volume.data(), volume.size() * sizeof(T)) < volume.size() * sizeof(T))
    fprintf(stderr, "read: %s holds fewer than %d slices\n", path.c_str(), slices);
  return volume;
}

}  // namespace

void fit_short2byte(const short *src, unsigned char *dst, int columns, int rows, int slices,
                    int maxmode, int minmode) {
  fitOrKeepLowBytes(src, dst, voxels(columns, rows, slices), maxmode, minmode);
}

void fit_ushort2byte(const unsigned short *src, unsigned char *dst, int columns, int rows,
                     int slices, int maxmode, int minmode) {
  fitOrKeepLowBytes(src, dst, voxels(columns, rows, slices), maxmode, minmode);
}

void imscale_byte(const unsigned char *src, unsigned char *dst, int columns, int rows, int slices,
                  int max, int min) {
  using Byte = unsigned char;
  // The limits are first reduced to the type of the voxels, so -1 becomes 255 here.
  scale(src, dst, voxels(columns, rows, slices), int(Byte(max)), int(Byte(min)));
}

void imscale_short(const short *src, unsigned char *dst, int columns, int rows, int slices, int max,
                   int min) {
  scale(src, dst, voxels(columns, rows, slices), int(short(max)), int(short(min)));
}

void imscale_ushort(const unsigned short *src, unsigned char *dst, int columns, int rows,
                    int slices, int max, int min) {
  using Ushort = unsigned short;
  scale(src, dst, voxels(columns, rows, slices), int(Ushort(max)), int(Ushort(min)));
}

void imscale_float(const float *src, unsigned char *dst, int columns, int rows, int slices,
                   const float *max, const float *min) {
  printf("Scaling factor is %f\n", 255 / (*max - *min));
  scale(src, dst, voxels(columns, rows, slices), *max, *min);
}

unsigned char find_maxbyte(const unsigned char *volume, int columns, int rows, int slices) {
  return largest<unsigned char>(volume, voxels(columns, rows, slices), 0);
}
unsigned char find_minbyte(const unsigned char *volume, int columns, int rows, int slices) {
  return smallest<unsigned char>(volume, voxels(columns, rows, slices), 255);
}
short find_maxshort(const short *volume, int columns, int rows, int slices) {
  return largest<short>(volume, voxels(columns, rows, slices), -32768);
}
short find_minshort(const short *volume, int columns, int rows, int slices) {
  return smallest<short>(volume, voxels(columns, rows, slices), 32767);
}
unsigned short find_maxushort(const unsigned short *volume, int columns, int rows, int slices) {
  return largest<unsigned short>(volume, voxels(columns, rows, slices), 0);
}
unsigned short find_minushort(const unsigned short *volume, int columns, int rows, int slices) {
  return smallest<unsigned short>(volume, voxels(columns, rows, slices), 65535);
}
float find_maxfloat(const float *volume, int columns, int rows, int slices) {
  return largest<float>(volume, voxels(columns, rows, slices), 0);
}
float find_minfloat(const float *volume, int columns, int rows, int slices) {
  return smallest<float>(volume, voxels(columns, rows, slices), 1000000);
}

Volume<unsigned char> read_image8(const std::string &path, int columns, int rows, int slices,
                                  int header) {
  return read<unsigned char>(path, columns, rows, slices, header);
}

Volume<unsigned char> read_short_image(const std::string &path, int columns, int rows, int slices,
                                       int header, int maxmode, int minmode) {
  const auto values = read<short>(path, columns, rows, slices, header);
  auto bytes = Volume<unsigned char>::like(values);
  // An empty volume would fail in fit, where the searched maximum starts below the searched
  // minimum. Fractions are dropped here, whereas fit_short2byte rounds, so their results can
  // differ by 1.
  if (values.size()) fit(values.data(), bytes.data(), values.size(), maxmode, minmode, truncated);
  return bytes;
}

int mread_short_image(const std::string &path, unsigned char *dst, int columns, int rows,
                      int slices, int header, int maxmode, int minmode) {
  const auto bytes = read_short_image(path, columns, rows, slices, header, maxmode, minmode);
  // dst must have room for all voxels; with slices = 0, their number depends on the file.
  std::copy(bytes.begin(), bytes.end(), dst);
  return bytes.size() > 0;
}
