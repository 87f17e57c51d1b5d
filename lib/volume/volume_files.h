// Reads and writes raw volumes: voxels in [slice][row][column] order, without a header.
#pragma once

#include <initializer_list>
#include <type_traits>

#include "lib/program/files.h"
#include "lib/volume/volume.h"

// Appended to the usage text of programs that have no option for the size.
inline const std::string slicesOf256 = "\n\tSlices must have 256 x 256 voxels.";

// Returns the number of whole slices in the file after the first `skip` bytes. With `warns`,
// left-over bytes cause a warning, as the slice size may be wrong.
int sliceCount(const InputFile &file, int rows, int columns, size_t voxelBytes, long long skip = 0,
               bool warns = true);

// Returns the number of whole volumes, each of `slices` slices, in a file with `held` slices. Ends
// the program if there is none. Left-over slices cause a warning.
int volumeCount(const std::string &path, int held, int slices);

// Special values for `slices`: the number of slices is taken from the file's length. With
// slicesByLength, a file without a single whole slice ends the program; with slicesIfAny, it gives
// a warning and a volume without voxels.
constexpr int slicesByLength = -1, slicesIfAny = -2;

// Returns the path of a model file. `folder` must end in /. The default folder, ./, is not added to
// absolute paths.
inline std::string modelPath(const std::string &folder, const std::string &name) {
  return folder == "./" && name[0] == '/' ? name : folder + name;
}

// Reads a raw volume, after the first `skip` bytes. Missing voxels are 0. Prints a warning if the
// file is shorter or longer than `slices`.
template <class T>
Volume<T> ReadImg(const std::string &path, int rows, int columns, int slices = slicesByLength,
                  long long skip = 0);

// Writes a raw volume. Some formats start with a header of 32-bit integers.
template <class T>
void WriteImg(const std::string &path, const Volume<T> &volume,
              std::initializer_list<int> header = {}) {
  OutputFile file(path);
  file.write(header.begin(), header.size());
  file.write(volume.data(), volume.size());
  file.close();
}

void warnAboutShortFile(const InputFile &file, size_t bytes, size_t wanted);
// Prints a warning if the file has more than this many bytes.
void warnIfLonger(const InputFile &file, long long used);
// Warns if a numbered series of volumes has more than the default number, `count`. To be called if
// the option that sets this number was not given.
void warnIfMoreVolumes(const std::string &prefix, int count, char option);
// Prints a warning if a volume does not have as many slices as the one that it is used with.
void warnIfSlicesDiffer(const std::string &path, int slices, int expected);
// Ends the program if the file is an image with a header, which would be read as voxels.
void refuseImageFile(const InputFile &file);
// Prints a warning if the volume, read as bytes, seems to have voxels of 16 bits or more.
void warnIfVoxelsAreWider(const std::string &path, const Volume<unsigned char> &volume);
// Reads this many bytes, and returns how many of them the file contained. Prints a warning if there
// were fewer.
size_t readVoxels(InputFile &file, void *voxels, size_t bytes);
void warnWithoutSlice(const InputFile &file, int rows, int columns, long long skip);
[[noreturn]] void failWithoutSlice(const InputFile &file, int rows, int columns,
                                   long long skip = 0);

template <class T>
Volume<T> ReadImg(const std::string &path, int rows, int columns, int slices, long long skip) {
  InputFile file(path);
  if (skip == 0) refuseImageFile(file);
  const int held = sliceCount(file, rows, columns, sizeof(T), skip, slices < 0);
  if (slices == slicesByLength && held == 0) failWithoutSlice(file, rows, columns, skip);
  if (slices == slicesIfAny && held == 0) warnWithoutSlice(file, rows, columns, skip);
  Volume<T> volume(rows, columns, slices < 0 ? held : slices);
  file.seek(skip);
  readVoxels(file, volume.data(), volume.size() * sizeof(T));
  if (slices >= 0) warnIfLonger(file, skip + volume.size() * sizeof(T));
  if constexpr (std::is_same_v<T, unsigned char>) warnIfVoxelsAreWider(path, volume);
  return volume;
}
