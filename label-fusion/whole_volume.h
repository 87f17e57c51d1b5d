#pragma once

#include <string>

#include "lib/volume/volume_files.h"

// Reads a raw volume whose size the user has given. The program ends if the file is too short: the
// size must be wrong, and filling the missing voxels with zeros would hide the mistake.
template <class T>
Volume<T> readWholeVolume(const std::string &path, int rows, int columns, int slices) {
  InputFile file(path);
  Volume<T> volume(rows, columns, slices);
  const size_t bytes = volume.size() * sizeof(T);
  if (file.read(volume.data(), bytes) < bytes)
    fail("%s: the file is shorter than %d x %d x %d voxels", path.c_str(), rows, columns, slices);
  warnIfLonger(file, bytes);
  return volume;
}
