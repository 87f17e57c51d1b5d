#include "lib/volume/volume_files.h"

#include <algorithm>
#include <array>
#include <climits>
#include <cstdlib>
#include <string_view>
#include <utility>

void refuseImageFile(const InputFile &file) {
  constexpr std::pair<size_t, std::string_view> marks[] = {
      {344, "n+1"}, {0, "\x1f\x8b\x08"}, {0, "ObjectType"}, {0, "NDims"}, {128, "DICM"}};
  const std::string start = file.start(348);
  for (const auto &[position, mark] : marks)
    if (start.size() > position && start.compare(position, mark.size(), mark) == 0)
      fail(
          "%s: this is an image file with a header. Convert it to a raw volume first, see GUIDE.md",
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

void warnIfSlicesDiffer(const std::string &path, int slices, int expected) {
  if (slices != expected)
    warn("%s: has %d slices instead of %d; check sizes and voxel types", path.c_str(), slices,
         expected);
}

void warnIfVoxelsAreWider(const std::string &path, const Volume<unsigned char> &volume) {
  // Bytes that are voxels have the same values at all four positions. In 16-bit voxels, the high
  // bytes are almost always near 0, or near 255 in negative ones, and 0 in masks. In whole numbers
  // stored as floats, the two low bytes are 0.
  std::array<size_t, 4> between{}, filled{};
  for (size_t i = 0; i < volume.size(); i += 13) {  // a sample that covers all positions
    const unsigned char voxel = volume.data()[i];
    between[i % 4] += voxel >= 16 && voxel < 240;
    filled[i % 4] += voxel != 0;
  }
  const auto areOnlyAt = [&](int a, int b) {
    for (const auto &counts : {between, filled})
      if (counts[a] >= 50 && counts[b] >= 50 &&
          counts[a] + counts[b] == counts[0] + counts[1] + counts[2] + counts[3])
        return true;
    return false;
  };
  if (areOnlyAt(0, 2) || areOnlyAt(1, 3))
    warn("%s: seems to have 16-bit voxels, but is read as bytes", path.c_str());
  if (areOnlyAt(2, 3)) warn("%s: seems to have float voxels, but is read as bytes", path.c_str());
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
