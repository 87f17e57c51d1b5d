// Raw images of five voxel types, handled as floats, with an error exit of their own.
//
// A slice image is indexed [row][column]. It is what a volume holds for each slice.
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

// A zeroed image, as a volume of one slice, and zeroed volumes.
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

// Asks for another name while the file cannot be opened, and hands that name back. For a file to be
// written no existing one is an answer: in a loop over scans the next scan's name would be read.
void open_file(std::string &name, const char *mode);

// One raw slice. Voxels that the file lacks are 0. Values are rounded and kept within the range of
// the type that is written.
void read_matrix(InputFile &file, float **image, int rows, int cols, int type);
void write_matrix(OutputFile &file, const float *const *image, int rows, int cols, int type);
