// Clears the voxels that have one of three labels in a label volume.
#pragma once

#include <algorithm>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"

struct LabelBlanking {
  int image_size = 256;
  unsigned char MaskValue[3] = {0, 0, 0};

  OptionLines options() {
    // Some scripts give labels above 255. Only their lowest eight bits are used.
    const auto readLabels = [this](const char *value) {
      int labels[3];
      if (readNumbers(value, &labels[0], &labels[1], &labels[2]) != 3) failForOption('v', value);
      std::copy(labels, labels + 3, MaskValue);
      for (int label : labels) warnIfWrapped<unsigned char>('v', label);
    };
    return {{'s', "width and height of the slices, in voxels", &image_size},
            {Option('v', readLabels),
             "clear all voxels with one of these three labels; to clear only one, repeat "
             "it (50,50,50), as 0 clears all voxels without a label",
             {"<int,int,int>", "0,0,0"}}};
  }

  void print() const {
    printf(" image_size=%d\n", image_size);
    printf(" MaskValue.v1=%d MaskValue.v2=%d\n MaskValue.v3=%d\n", MaskValue[0], MaskValue[1],
           MaskValue[2]);
  }

  // Reads a volume and its labels, and returns the volume with the chosen labels cleared. If the
  // label file is too short, the missing labels are 0.
  template <class Voxel, class Label>
  Volume<Voxel> read(const char *input, const char *labels) const {
    auto volume = ReadImg<Voxel>(input, image_size, image_size);
    printf("z_size=%d\n", volume.slices());
    refuseFloats(labels, volume.size());
    if (sizeof(Label) == 1) refuseWords(labels, volume.size());
    const auto mask = ReadImg<Label>(labels, image_size, image_size, volume.slices());
    for (size_t i = 0; i < volume.size(); i++)
      if (std::count(MaskValue, MaskValue + 3, mask.data()[i])) volume.data()[i] = Voxel();
    return volume;
  }

 private:
  // Ends the program if the label file contains floats. Read as integers, they would clear the
  // wrong voxels or none. An integer volume with more slices can have the same length, but its
  // voxels, read as floats, are not plausible labels.
  static void refuseFloats(const char *labels, size_t voxels) {
    if (InputFile(labels).length() != (long long)(voxels * sizeof(float))) return;
    const std::vector<float> values = readItems<float>(labels);
    if (std::all_of(values.begin(), values.end(),
                    [](float v) { return v == 0 || (v > 0.001f && v < 65536); }) &&
        std::any_of(values.begin(), values.end(), [](float v) { return v > 0; }))
      fail(
          "%s: the labels are floats. Convert them to bytes first, for example with "
          "labels_in_bytes from guide/scans",
          labels);
  }

  // Ends the program if labels that should be bytes have 16 bits. The two bytes of a label mostly
  // differ, but neighbouring voxels of a byte volume with more slices are mostly equal.
  static void refuseWords(const char *labels, size_t voxels) {
    if (InputFile(labels).length() != (long long)(voxels * sizeof(short))) return;
    long long different = 0;
    for (const unsigned short v : readItems<unsigned short>(labels))
      if (v != 0) different += v >> 8 == (v & 255) ? -1 : 1;
    if (different > 0)
      fail("%s: the labels have 16 bits. Convert them to bytes first, with header-16to8-cast",
           labels);
  }
};
