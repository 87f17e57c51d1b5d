// Reads and writes raw images of five voxel types, as floats.
//
// An image is indexed [row][column], like one slice of a Volume.
#pragma once

#include <string>

#include "lib/program/files.h"
#include "lib/volume/volume.h"

// Prints the message on standard output and ends the program with status 255.
[[noreturn]] void err_msg(const char *message);

template <class T>
Volume<T> allocateOrEnd(int rows, int cols, int slices, const char *complaint) {
  auto volume = Volume<T>::tryMake(rows, cols, slices);
  if (volume.size() == 0) err_msg(complaint);
  return volume;
}

// Return a zero-filled image (a volume of one slice) and zero-filled volumes.
inline Volume<float> alloc_img(int rows, int cols) {
  return allocateOrEnd<float>(rows, cols, 1, " <<< ERROR (alloc_img) <<< Cannot allocate memory.");
}
inline Volume<float> alloc_3Dimg(int rows, int cols, int slices) {
  return allocateOrEnd<float>(rows, cols, slices,
                              " <<< ERROR (alloc_3Dimg) <<< Cannot allocate memory.");
}
inline Volume<unsigned char> alloc_3Dchar(int rows, int cols, int slices) {
  return allocateOrEnd<unsigned char>(rows, cols, slices,
                                      "alloc_3Dchar <<< Cannot allocate memory.");
}

enum ImageType { byteType = 1, ushortType = 2, intType = 4, shortType = -2, floatType = -4 };
bool isImageType(int type);

// Asks for another name until the file can be opened, and stores it in `name`. For output, an
// answer that names an existing file is refused: in a `while read` loop over scans, the program
// would read the next scan's name as the answer and overwrite that scan.
void open_file(std::string &name, const char *mode);

// Read and write one slice. Voxels missing from the file are 0. Integers are rounded when
// written, and clamped to the range of the voxel type.
void read_matrix(InputFile &file, float **image, int rows, int cols, int type);
void write_matrix(OutputFile &file, const float *const *image, int rows, int cols, int type);
