/*
 * Converts, searches and reads raw volumes, mostly by choosing types and limits for the shared
 * templates of the scaling library. The readers go through one template that works out the header
 * and the number of slices before it allocates the volume. 16-bit files are read completely in
 * their own type and then scaled to bytes, since a search for the extremes needs all values.
 */
#include "toolkit/volume/byte_volumes.h"

#include "lib/volume/byte_scaling.h"
#include "lib/volume/volume_files.h"

namespace {

// Converting the first factor makes the whole product use size_t, so that large volumes do not
// overflow int.
size_t voxels(int columns, int rows, int slices) {
  return size_t(columns) * rows * slices;
}

template <class T>
Volume<T> read(const std::string &path, int columns, int rows, int slices, int header) {
  InputFile file(path);
  const long long sliceBytes = (long long)(sizeof(T)) * columns * rows;
  // With 256 x 256 voxels of 2 bytes, a slice has 131072 bytes; a file of 1311068 bytes holds 10
  // slices and leaves 348 bytes to skip. This works only if the file has no incomplete slice.
  const long long skip = header == 1 ? file.length() % sliceBytes : header;
  // The skipped bytes must be known first, because the count covers just the data after them.
  if (slices == 0) slices = sliceCount(file, rows, columns, sizeof(T), skip);
  Volume<T> volume(rows, columns, slices);
  file.seek(skip);
  // A short file causes a warning, not a failure: the volume keeps its requested size and holds
  // what could be read.
  if (file.read(volume.data(), volume.size() * sizeof(T)) < volume.size() * sizeof(T))
    warn("%s: the file has fewer than %d slices", path.c_str(), slices);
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
  // The limits wrap around when they do not fit into a byte: 300 becomes 44 and 256 becomes 0.
  // They are passed on as int after that.
  scaleToBytes(src, dst, voxels(columns, rows, slices), int(Byte(max)), int(Byte(min)));
}

void imscale_short(const short *src, unsigned char *dst, int columns, int rows, int slices, int max,
                   int min) {
  // Limits beyond the range of short wrap around as well: 40000 becomes -25536.
  scaleToBytes(src, dst, voxels(columns, rows, slices), int(short(max)), int(short(min)));
}

void imscale_ushort(const unsigned short *src, unsigned char *dst, int columns, int rows,
                    int slices, int max, int min) {
  using Ushort = unsigned short;
  // Negative limits wrap to large values: -1 becomes 65535.
  scaleToBytes(src, dst, voxels(columns, rows, slices), int(Ushort(max)), int(Ushort(min)));
}

// Both limits are read through their pointers, so neither may be null. No search for the extremes
// takes place here.
void imscale_float(const float *src, unsigned char *dst, int columns, int rows, int slices,
                   const float *max, const float *min) {
  printf("Scaling factor is %f\n", 255 / (*max - *min));
  scaleToBytes(src, dst, voxels(columns, rows, slices), *max, *min);
}

// In the integer versions, the last argument is the lowest value of the type for a maximum and the
// highest for a minimum, so it cannot distort the result.
unsigned char find_maxbyte(const unsigned char *volume, int columns, int rows, int slices) {
  return largestOf<unsigned char>(volume, voxels(columns, rows, slices), 0);
}
unsigned char find_minbyte(const unsigned char *volume, int columns, int rows, int slices) {
  return smallestOf<unsigned char>(volume, voxels(columns, rows, slices), 255);
}
short find_maxshort(const short *volume, int columns, int rows, int slices) {
  return largestOf<short>(volume, voxels(columns, rows, slices), -32768);
}
short find_minshort(const short *volume, int columns, int rows, int slices) {
  return smallestOf<short>(volume, voxels(columns, rows, slices), 32767);
}
unsigned short find_maxushort(const unsigned short *volume, int columns, int rows, int slices) {
  return largestOf<unsigned short>(volume, voxels(columns, rows, slices), 0);
}
unsigned short find_minushort(const unsigned short *volume, int columns, int rows, int slices) {
  return smallestOf<unsigned short>(volume, voxels(columns, rows, slices), 65535);
}
// The bound of 0 matters for volumes with negative values throughout: from -5 to -2, the result is
// 0, not -2.
float find_maxfloat(const float *volume, int columns, int rows, int slices) {
  return largestOf<float>(volume, voxels(columns, rows, slices), 0);
}
float find_minfloat(const float *volume, int columns, int rows, int slices) {
  return smallestOf<float>(volume, voxels(columns, rows, slices), 1000000);
}

Volume<unsigned char> read_image8(const std::string &path, int columns, int rows, int slices,
                                  int header) {
  return read<unsigned char>(path, columns, rows, slices, header);
}

Volume<unsigned char> read_short_image(const std::string &path, int columns, int rows, int slices,
                                       int header, int maxmode, int minmode) {
  const auto values = read<short>(path, columns, rows, slices, header);
  auto bytes = Volume<unsigned char>::like(values);
  constexpr float truncated = 0;
  // A volume without voxels has no maximum or minimum to search for, and is returned as it is.
  if (values.size())
    fitToBytes(values.data(), bytes.data(), values.size(), maxmode, minmode, truncated);
  return bytes;
}

int mread_short_image(const std::string &path, unsigned char *dst, int columns, int rows,
                      int slices, int header, int maxmode, int minmode) {
  const auto bytes = read_short_image(path, columns, rows, slices, header, maxmode, minmode);
  // `dst` must have room for the whole volume. If `slices` is 0, its size depends on the file, so
  // the caller has to know it beforehand.
  std::copy(bytes.begin(), bytes.end(), dst);
  // A file that is too short for the requested slices still counts as success.
  return bytes.size() > 0;
}

std::vector<unsigned char> stretch_nn(const unsigned char *samples, int n, float factor) {
  // The extra entry holds the final 0, which the vector's initialisation provides and the loop
  // leaves alone.
  std::vector<unsigned char> result(int(1 + n * factor));
  // For 3 samples and a factor of 2, the six entries take the samples 0, 1, 1, 2, 2, 2. The last
  // would be index 3 without the limit to n - 1.
  for (int t = 0; t + 1 < int(result.size()); t++)
    result[t] = samples[std::min(int(0.5f + t / factor), n - 1)];
  return result;
}
