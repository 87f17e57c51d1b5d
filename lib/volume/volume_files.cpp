#include "lib/volume/volume_files.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cstdlib>
#include <string_view>
#include <utility>

void refuseImageFile(const InputFile &file) {
  constexpr std::pair<size_t, std::string_view> marks[] = {
      {344, {"n+1", 4}}, {0, "\x1f\x8b\x08"}, {0, "ObjectType"}, {0, "NDims"}, {128, "DICM"}};
  const std::string start = file.start(348);
  for (const auto &[position, mark] : marks)
    if (start.size() > position && start.compare(position, mark.size(), mark) == 0)
      fail(
          "%s: this is an image file with a header. Convert it to a raw file first, see "
          "guide/files.md",
          file.path().c_str());
}

int sliceCount(const InputFile &file, int rows, int columns, size_t voxelBytes, long long skip,
               bool warns) {
  if (rows < 1 || columns < 1)
    fail("%s: a slice cannot have %d x %d voxels", file.path().c_str(), rows, columns);
  const long long sliceBytes = (long long)rows * columns * voxelBytes;
  const long long slices = (file.length() - skip) / sliceBytes;
  if (slices > INT_MAX) fail("%s: too many slices", file.path().c_str());
  if (slices < 1) return 0;
  if (const long long rest = (file.length() - skip) % sliceBytes; rest > 0 && warns)
    warn("%s: the last %lld bytes are ignored: not a whole slice of %d x %d voxels",
         file.path().c_str(), rest, rows, columns);
  return int(slices);
}

int volumeCount(const std::string &path, int held, int slices) {
  if (held < slices)
    fail("%s: has only %d slices, but a volume has %d", path.c_str(), held, slices);
  if (const int rest = held % slices)
    warn("%s: the last %d slices are ignored: not a whole volume of %d slices", path.c_str(), rest,
         slices);
  return held / slices;
}

void warnAboutShortFile(const InputFile &file, size_t bytes, size_t wanted) {
  warn("%s: the file ends after %zu of %zu bytes; the missing voxels are set to 0",
       file.path().c_str(), bytes, wanted);
}

void warnIfLonger(const InputFile &file, long long used) {
  if (file.length() > used)
    warn("%s: only the first %lld of %lld bytes are used; check sizes and voxel types",
         file.path().c_str(), used, file.length());
}

void warnIfMoreVolumes(const std::string &prefix, int count, char option) {
  const std::string next = prefix + std::to_string(count + 1);
  if (canOpen(next))
    warn("%s is not used: without -%c, there are %d volumes", next.c_str(), option, count);
}

void warnIfSlicesDiffer(const std::string &path, int slices, int expected) {
  if (slices != expected)
    warn("%s: has %d slices instead of %d; check sizes and voxel types", path.c_str(), slices,
         expected);
}

// Whether the bytes of voxels differ systematically: in 16-bit labels, for example, every second
// one is 0. Lines in a volume of bytes can look the same. To exclude them, only the bytes of two
// voxels on each side of the border between two rows are used. In a volume of bytes, the image ends
// there, and its edges are usually empty. A row of wider voxels fills several rows of bytes, which
// puts many borders in the middle of the image. Voxels have `width` bytes, or a fraction of that.
static bool hasWiderVoxels(const Volume<unsigned char> &volume, size_t width, int lowest,
                           int highest) {
  const size_t columns = volume.columns(), rows = size_t(volume.rows()) * volume.slices(),
               half = 2 * width;
  if (columns < half) return false;
  // Bytes at a distance of `width` have the same place in their voxels. The counters are the
  // numbers of borders at which all bytes of a place are in the range, or at least one.
  std::array<size_t, 8> all{}, any{};
  for (size_t row = 1; row < rows; row++)
    for (size_t first = row * columns - half; first < row * columns - half + width; first++) {
      int found = 0;
      for (size_t i = first; i < first + 2 * half; i += width)
        found += volume.data()[i] >= lowest && volume.data()[i] <= highest;
      all[first % width] += found == 4;
      any[first % width] += found > 0;
    }
  std::sort(all.begin(), all.end());
  const size_t unused = std::count(any.begin(), any.begin() + width, 0);
  // Labels in integers of 32 or 64 bits use only one place.
  const size_t borders = all[unused == width - 1 ? 7 : 6];
  return unused > 0 && borders >= 50 && all[7] < 0.95 * rows;  // not the same lines in all rows
}

void warnIfVoxelsAreWider(const std::string &path, const Volume<unsigned char> &volume) {
  for (const size_t width : {4, 8})
    // The highest byte is rarely in the first range for 16-bit voxels and positive floats, nor in
    // the second for negative floats. For integer labels, it is never in the third.
    for (const auto &[lowest, highest] : {std::pair(72, 239), {72, 175}, {1, 255}})
      if (hasWiderVoxels(volume, width, lowest, highest)) {
        warn(
            "%s: seems to have voxels of 16 bits or more, but is read as bytes; check the voxel "
            "type",
            path.c_str());
        return;
      }
}

size_t readVoxels(InputFile &file, void *voxels, size_t bytes) {
  const size_t held = file.read(voxels, bytes);
  if (held < bytes) warnAboutShortFile(file, held, bytes);
  return held;
}

void warnWithoutSlice(const InputFile &file, int rows, int columns, long long skip) {
  const std::string header = skip ? " after the " + std::to_string(skip) + "-byte header" : "";
  warn("%s: has only %lld bytes%s, less than one slice of %d x %d voxels", file.path().c_str(),
       std::max(0LL, file.length() - skip), header.c_str(), rows, columns);
}

void failWithoutSlice(const InputFile &file, int rows, int columns, long long skip) {
  warnWithoutSlice(file, rows, columns, skip);
  exit(1);
}
