#pragma once

#include <string>

#include "lib/program/files.h"
#include "lib/volume/volume.h"

// Reads a raw volume of the size that the user has given. If the file is too short, this size must
// be wrong, so the program ends. Filling up with zeros would hide the mistake.
template <class T>
Volume<T> readWholeVolume(const std::string &path, int rows, int columns, int slices) {
  InputFile file(path);
  Volume<T> volume(rows, columns, slices);
  const size_t bytes = volume.size() * sizeof(T);
  if (file.read(volume.data(), bytes) < bytes)
    fail("%s: the file is shorter than %d x %d x %d voxels", path.c_str(), rows, columns, slices);
  return volume;
}
