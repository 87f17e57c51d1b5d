// Raw volumes in files: voxels in [slice][row][column] order, no header.
#pragma once

#include <initializer_list>

#include "lib/program/files.h"
#include "lib/volume/volume.h"

// Behind the names in the usage text of programs that have no option for the size.
inline const std::string slicesOf256 = "\n\tSlices must have 256 x 256 voxels.";

// The slices that a file's own length gives, behind `skip` bytes. 0 when it holds none. A rest that
// fills no slice is told on the error stream: the slice side may be wrong.
int sliceCount(const InputFile &file, int rows, int columns, size_t voxelBytes, long long skip = 0);

// Slice counts that come from a file's length: at least one, or none, too.
constexpr int slicesByLength = -1, slicesIfAny = -2;

// The name of a model in its folder, which ends with a /. An absolute name needs no default folder.
inline std::string modelPath(const std::string &folder, const std::string &name) {
  return folder == "./" && name[0] == '/' ? name : folder + name;
}

// Reads a raw volume. A file that is no volume of this size is told on the error stream, and voxels
// that it lacks stay 0. Without the single slice that slicesByLength wants the program ends.
template <class T>
Volume<T> ReadImg(const std::string &path, int rows, int columns, int slices = slicesByLength,
                  long long skip = 0);

// Writes a raw volume behind the header's words, as a rule none.
template <class T>
void WriteImg(const std::string &path, const Volume<T> &volume,
              std::initializer_list<int> header = {}) {
  OutputFile file(path);
  file.write(header.begin(), header.size());
  file.write(volume.data(), volume.size());
  file.close();
}

void tellShortFile(const InputFile &file, size_t bytes, size_t wanted);
// Reads up to this many bytes and tells when the file holds fewer. Returns how many it held.
size_t readVoxels(InputFile &file, void *voxels, size_t bytes);
void tellWithoutSlice(const InputFile &file, int rows, int columns, long long skip);
[[noreturn]] void failWithoutSlice(const InputFile &file, int rows, int columns,
                                   long long skip = 0);

template <class T>
Volume<T> ReadImg(const std::string &path, int rows, int columns, int slices, long long skip) {
  InputFile file(path);
  const int held = sliceCount(file, rows, columns, sizeof(T), skip);
  if (slices == slicesByLength && held == 0) failWithoutSlice(file, rows, columns, skip);
  if (slices == slicesIfAny && held == 0) tellWithoutSlice(file, rows, columns, skip);
  Volume<T> volume(rows, columns, slices < 0 ? held : slices);
  file.seek(skip);
  readVoxels(file, volume.data(), volume.size() * sizeof(T));
  return volume;
}
