// Creates subject folders and images for the tests of the atlas programs.
#pragma once

#include "lib/image/float_image.h"
#include "tests/support/stand_ins.h"

inline std::string text(int number) {
  return std::to_string(number);
}

// The lists of a subject's scans that are selected for an age.
struct Selected {
  std::string images, fields, weights;  // every entry ends with a line break
};
inline void writeSelection(const std::string &parent, int subject, const std::string &age,
                           const Selected &selected) {
  const std::string start = parent + "S" + text(subject) + "/" + age + "S" + text(subject);
  writeText(start + "SelectedGrowthList.txt", selected.images);
  writeText(start + "SelectedFieldList.txt", selected.fields);
  writeText(start + "NorWeight.txt", selected.weights);
  writeText(start + "Num.txt",
            text(std::count(selected.images.begin(), selected.images.end(), '\n')));
}

// Writes an image in which all voxels have the same value.
inline void writeImageOf(const std::string &name, float value,
                         std::array<int, 3> size = {6, 6, 3}) {
  ImageGrid<3> grid;
  grid.size = size;
  FloatImage<3> image(grid);
  std::fill(image.voxels.begin(), image.voxels.end(), value);
  writeFloatImage(name, image);
}

// The commands that the stand-ins have logged, with spaces between the words.
inline std::string logged() {
  std::string log = exists("log") ? readText("log") : "";
  std::replace(log.begin(), log.end(), '|', ' ');
  return log;
}
