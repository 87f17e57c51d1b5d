/*
 * Turns grey levels into screen colours. The gamma curve is applied to the level itself for a
 * shade of grey, or to the three components of a colour map line. The last two functions serve a
 * display that can run out of colours: one gives the order in which to ask for them, the other
 * finds a substitute for a refused one.
 */
#include "viewers/reorient/display_colours.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "lib/program/files.h"

// 0 and 255 stay fixed whatever the gamma. With gamma 2, level 64 gives 255 / 15.97 * 8 + 0.5,
// about 128.2, so 128.
int transferred(float gamma, int level) {
  const double power = 1 / gamma;
  return int(255 / std::pow(255, power) * std::pow(level, power) + 0.5);
}

std::vector<UCvector3d> displayColours(const std::string &colourMap, float gamma) {
  const auto shown = [gamma](int level) {
    return static_cast<unsigned char>(transferred(gamma, std::clamp(level, 0, 255)));
  };
  std::vector<UCvector3d> colours;
  if (colourMap.empty() || !canOpen(colourMap)) {
    for (int i = 0; i < 256; i++) colours.push_back({shown(i), shown(i), shown(i)});
    return colours;
  }
  InputFile file(colourMap);
  int lines = 0, index, red, green, blue;
  if (fscanf(file.stream(), "%d", &lines) != 1)
    fail("%s: does not start with the number of colours", colourMap.c_str());
  // Reading stops at the first line without four numbers, so there can be fewer colours than
  // announced. The index is read but not used; the order of the lines counts.
  while (int(colours.size()) < std::min(lines, 256) &&
         fscanf(file.stream(), "%d %d %d %d", &index, &red, &green, &blue) == 4)
    colours.push_back({shown(red), shown(green), shown(blue)});
  return colours;
}

std::vector<int> levelsInHalvingSteps() {
  std::vector<int> levels = {0};
  for (int step = 128; step > 0; step /= 2)
    for (int level = step; level < 256; level += 2 * step) levels.push_back(level);
  return levels;
}

int nearestColour(const std::vector<UCvector3d> &colours, const UCvector3d &wanted) {
  const auto distance = [&](const UCvector3d &c) {
    const int red = c.x - wanted.x, green = c.y - wanted.y, blue = c.z - wanted.z;
    return red * red + green * green + blue * blue;
  };
  const auto nearest =
      std::min_element(colours.begin(), colours.end(),
                       [&](const auto &a, const auto &b) { return distance(a) < distance(b); });
  return int(nearest - colours.begin());
}
