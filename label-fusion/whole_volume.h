#pragma once

#include <string>

#include "lib/program/files.h"
#include "lib/volume/volume.h"

// Reads a raw volume whose sizes the user has given. A file that is too short for them ends the
// program: with zeros in place of what it lacks, wrong sizes would pass for a result.
template <class T>
Volume<T> readWholeVolume(const std::string &path, int rows, int columns, int slices) {
  InputFile file(path);
  Volume<T> volume(rows, columns, slices);
  const size_t bytes = volume.size() * sizeof(T);
  if (file.read(volume.data(), bytes) < bytes)
    fail("%s: the file is shorter than %d x %d x %d voxels", path.c_str(), rows, columns, slices);
  return volume;
}
