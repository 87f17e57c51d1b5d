#include "lib/volume/volume_files.h"

#include <algorithm>
#include <climits>
#include <cstdlib>

int sliceCount(const InputFile &file, int rows, int columns, size_t voxelBytes, long long skip,
               bool warns) {
  if (rows < 1 || columns < 1)
    fail("%s: a slice cannot have %d x %d voxels", file.path().c_str(), rows, columns);
  const long long sliceBytes = (long long)rows * columns * voxelBytes;
  const long long slices = (file.length() - skip) / sliceBytes;
  if (slices > INT_MAX) fail("%s: too many slices", file.path().c_str());
  if (slices < 1) return 0;
  if (const long long rest = (file.length() - skip) % sliceBytes; rest > 0 && warns)
    fprintf(stderr, "%s: the last %lld bytes are ignored: not a whole slice of %d x %d voxels\n",
            file.path().c_str(), rest, rows, columns);
  return int(slices);
}

int volumeCount(const std::string &path, int held, int slices) {
  if (held < slices)
    fail("%s: has only %d slices, but a volume has %d", path.c_str(), held, slices);
  if (const int rest = held % slices)
    fprintf(stderr, "%s: the last %d slices are ignored: not a whole volume of %d slices\n",
            path.c_str(), rest, slices);
  return held / slices;
}

void warnAboutShortFile(const InputFile &file, size_t bytes, size_t wanted) {
  fprintf(stderr, "%s: the file ends after %zu of %zu bytes; the missing voxels are set to 0\n",
          file.path().c_str(), bytes, wanted);
}

void warnIfLonger(const InputFile &file, long long used) {
  if (file.length() > used)
    fprintf(stderr, "%s: only the first %lld of %lld bytes are used; check sizes and voxel types\n",
            file.path().c_str(), used, file.length());
}

void warnIfSlicesDiffer(const std::string &path, int slices, int expected) {
  if (slices != expected)
    fprintf(stderr, "%s: has %d slices instead of %d; check sizes and voxel types\n", path.c_str(),
            slices, expected);
}

size_t readVoxels(InputFile &file, void *voxels, size_t bytes) {
  const size_t held = file.read(voxels, bytes);
  if (held < bytes) warnAboutShortFile(file, held, bytes);
  return held;
}

void warnWithoutSlice(const InputFile &file, int rows, int columns, long long skip) {
  const std::string header = skip ? " after the " + std::to_string(skip) + "-byte header" : "";
  fprintf(stderr, "%s: has only %lld bytes%s, less than one slice of %d x %d voxels\n",
          file.path().c_str(), std::max(0LL, file.length() - skip), header.c_str(), rows, columns);
}

void failWithoutSlice(const InputFile &file, int rows, int columns, long long skip) {
  fflush(stdout);
  warnWithoutSlice(file, rows, columns, skip);
  exit(1);
}
