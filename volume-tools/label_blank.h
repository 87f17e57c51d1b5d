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
             "clear all voxels with one of these three labels, 0 to 255; to clear only one, repeat "
             "it: 50,50,50",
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
    const auto mask = ReadImg<Label>(labels, image_size, image_size, volume.slices());
    for (size_t i = 0; i < volume.size(); i++)
      if (std::count(MaskValue, MaskValue + 3, mask.data()[i])) volume.data()[i] = Voxel();
    return volume;
  }
};
