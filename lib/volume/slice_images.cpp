/*
 * Converts raw images between the voxel type of a file and rows of floats. forType turns a type
 * code known only at run time into a C++ type: it passes a zero of that type to a generic lambda,
 * whose decltype selects readAs or writeAs. Rows go through a line buffer one at a time, so they
 * need not be adjacent in memory.
 */
#include "lib/volume/slice_images.h"

#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <iostream>
#include <vector>

#include "lib/volume/voxel_value.h"

void err_msg(const char *message) {
  printf("\n <<< ERROR <<< %s \n", message);
  exit(255);
}

void open_file(std::string &name, const char *mode) {
  std::error_code none;
  // The initial name is not checked for an existing file; only typed answers are. A refused answer
  // skips canOpen, because isTaken is tested first.
  for (bool isTaken = false; isTaken || !canOpen(name, mode);) {
    printf("%s %s. Enter a new file name: ", isTaken ? "Will not overwrite" : "Cannot open",
           name.c_str());
    // The prompt has no newline, so it must be flushed to appear before the program waits.
    fflush(stdout);
    if (!(std::cin >> name)) err_msg("a file name is needed, but standard input has ended.");
    isTaken = mode[0] != 'r' && std::filesystem::is_regular_file(name, none);
  }
}

namespace {

template <class T>
void readAs(InputFile &file, float **image, int rows, int cols) {
  std::vector<T> line(cols);
  for (int i = 0; i < rows; i++) {
    const size_t count = file.read(line.data(), cols * sizeof(T)) / sizeof(T);
    // The buffer still holds the previous row, so the part that was not read must be cleared.
    std::fill(line.begin() + count, line.end(), T(0));
    std::copy(line.begin(), line.end(), image[i]);
  }
}

template <class T>
void writeAs(OutputFile &file, const float *const *image, int rows, int cols) {
  std::vector<T> line(cols);
  for (int i = 0; i < rows; i++) {
    for (int j = 0; j < cols; j++) {
      // Adding half away from zero before the conversion truncates rounds to the nearest integer:
      // 2.5 becomes 3 and -2.5 becomes -3.
      const double value = image[i][j];
      line[j] = std::is_floating_point_v<T> ? T(value)
                                            : limitToVoxel<T>(value + (value < 0 ? -0.5 : 0.5));
    }
    file.write(line.data(), cols);
  }
}

// Calls work(zero) with a zero of the C++ type that belongs to `type`.
template <class Work>
void forType(int type, Work work) {
  // An unlisted type calls nothing, and isImageType relies on this.
  switch (type) {
    case byteType:
      return work((unsigned char)0);
    case ushortType:
      return work((unsigned short)0);
    case intType:
      return work(0);
    case shortType:
      return work(short(0));
    case floatType:
      return work(0.0f);
  }
}

}  // namespace

bool isImageType(int type) {
  bool known = false;
  forType(type, [&](auto) { known = true; });
  return known;
}

void read_matrix(InputFile &file, float **image, int rows, int cols, int type) {
  forType(type, [&](auto number) { readAs<decltype(number)>(file, image, rows, cols); });
}

void write_matrix(OutputFile &file, const float *const *image, int rows, int cols, int type) {
  if (!isImageType(type)) err_msg("(write_matrix): unknown image type.");
  forType(type, [&](auto number) { writeAs<decltype(number)>(file, image, rows, cols); });
}
