#include "registration/engine/earlier_searches.h"

#include <cmath>

SearchArea::SearchArea(int search_resolution, const VoxelProportions &proportions)
    : side_(std::max(1, search_resolution / 2 * 2 + 13)) {
  MyHood = calculate_hood_byIncreasingRadius(side_, proportions);
  pixelNumIn_MyHood = MyHood.size();
}

void SearchArea::narrow(float ratio) {
  const int side = std::exp(-(ratio * ratio) / 2.0 / 0.36) * side_;
  const int least = MyHood.size() < 125 ? 0 : 125;
  pixelNumIn_MyHood = std::max(side * side * side, least);
}

std::vector<int> everyFewVoxels(int n) {
  const int step = n / 20000 + 1;
  printf("StepDesign=%d\n", step);
  std::vector<int> voxels;
  for (int k = 0; k < n; k += step) voxels.push_back(k);
  return voxels;
}
