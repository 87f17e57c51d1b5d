// What the tissue segmentation is built on: its option scanner, its error exit, and raw images of
// five voxel types, which it handles as floats.
//
// A slice image is indexed [row][column]. It is what a volume holds for each slice.
#pragma once

#include <algorithm>
#include <string>

#include "lib/program/files.h"
#include "lib/volume/volume.h"

// Finds options before the last word, skipping other words; returns a letter, '?' for an unknown
// one and -1 at the end. The letters that take a value are followed by a colon.
int getopts(int argc, char **argv, const char *letters);
extern int optsind;          // the word to look at next
extern std::string optsarg;  // the value of the last option

// Prints the message on standard output and ends the program with status 255.
[[noreturn]] void err_msg(const char *message);

template <class T>
Volume<T> allocateOrEnd(int rows, int cols, int slices, const char *complaint) {
  auto volume = Volume<T>::tryMake(rows, cols, slices);
  if (volume.size() == 0) err_msg(complaint);
  return volume;
}

// Zeroed images, as volumes of one slice, and zeroed volumes.
inline Volume<float> alloc_img(int rows, int cols) {
  return allocateOrEnd<float>(rows, cols, 1, " <<< ERROR (alloc_img) <<< Cannot allocate memory.");
}
inline Volume<double> alloc_imgdouble(int rows, int cols) {
  return allocateOrEnd<double>(rows, cols, 1, " <<< ERROR (alloc_img) <<< Cannot allocate memory.");
}
inline Volume<unsigned char> alloc_char(int rows, int cols) {
  return allocateOrEnd<unsigned char>(rows, cols, 1, "alloc_char <<< Cannot allocate memory.");
}
inline Volume<float> alloc_3Dimg(int rows, int cols, int slices) {
  return allocateOrEnd<float>(rows, cols, slices,
                              " <<< ERROR (alloc_3Dimg) <<< Cannot allocate memory.");
}
inline Volume<unsigned char> alloc_3Dchar(int rows, int cols, int slices) {
  return allocateOrEnd<unsigned char>(rows, cols, slices,
                                      "alloc_3Dchar <<< Cannot allocate memory.");
}

template <class T>
int copy_matrix(const T *const *source, T **target, int rows, int cols) {
  for (int i = 0; i < rows; i++) std::copy_n(source[i], cols, target[i]);
  return rows * cols;
}

enum ImageType { byteType = 1, ushortType = 2, intType = 4, shortType = -2, floatType = -4 };
bool isImageType(int type);

// Asks for another name while the file cannot be opened, and hands that name back.
void open_file(std::string &name, const char *mode);

// One raw slice. Voxels that the file lacks are 0. Values are rounded and kept within the range of
// the type that is written.
void read_matrix(InputFile &file, float **image, int rows, int cols, int type);
void write_matrix(OutputFile &file, const float *const *image, int rows, int cols, int type);

// The same for a file with one slice.
void get_matrix(std::string &name, float **image, int rows, int cols, int type);
void put_matrix(std::string &name, const float *const *image, int rows, int cols, int type);
