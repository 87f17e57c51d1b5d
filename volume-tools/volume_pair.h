// Shared by the programs that combine two byte volumes. Both files can start with a header.
#pragma once

#include <algorithm>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"

struct VolumePair {
  int image_size = 256, head_data1 = 0, head_data2 = 0;
  Volume<unsigned char> first, second;

  // Adds the shared options to those of the program.
  OptionLines options(OptionLines table = {}) {
    table.push_back({'s', "width and height of the slices, in voxels", &image_size});
    table.push_back({'h', "size of the first file's header, in bytes", &head_data1, 0});
    table.push_back({'t', "size of the second file's header, in bytes", &head_data2, 0});
    return table;
  }

  void printSettings() const {
    printf(" image_size=%d\n head_data1=%d\n head_data2=%d", image_size, head_data1, head_data2);
  }

  void read(const char *path1, const char *path2) {
    first = ReadImg<unsigned char>(path1, image_size, image_size, slicesByLength, head_data1);
    printf("z_size1=%d\n", first.slices());
    second = ReadImg<unsigned char>(path2, image_size, image_size, slicesByLength, head_data2);
    printf("z_size2=%d\n", second.slices());
    warnIfSlicesDiffer(path2, second.slices(), first.slices());
  }

  // Writes combine(a, b) for each pair of voxels. Slices that only one volume has are left out.
  template <class Combine>
  void writeCombined(const char *path, Combine combine) const {
    Volume<unsigned char> result(image_size, image_size, std::min(first.slices(), second.slices()));
    std::transform(first.begin(), first.begin() + result.size(), second.begin(), result.begin(),
                   combine);
    puts(path);
    WriteImg(path, result);
  }
};
