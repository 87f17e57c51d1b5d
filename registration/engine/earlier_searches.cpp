/*
 * Prepares what the older force search walks through: the offsets around a subject voxel, and a
 * thinned list of driving voxels that limits the work.
 */
#include "registration/engine/earlier_searches.h"

#include <algorithm>

SearchArea makeSearchArea(int search_resolution) {
  SearchArea area;
  // The rounding keeps the argument odd: resolutions 12 and 13 both give 25.
  area.MyHood = offsetsByShell(std::max(1, search_resolution / 2 * 2 + 13));
  area.pixelNumIn_MyHood = area.MyHood.size();
  return area;
}

void printSearchArea(const std::vector<Ivector3d> &offsets) {
  printf("total %d in the search area!\n", int(offsets.size()));
}

void SearchArea::sortByDistance() {
  const auto squaredLength = [](const Ivector3d &o) { return o.x * o.x + o.y * o.y + o.z * o.z; };
  std::stable_sort(MyHood.begin(), MyHood.end(), [&](const Ivector3d &a, const Ivector3d &b) {
    return squaredLength(a) < squaredLength(b);
  });
}

// For n = 50000 the step is 3, which gives 16667 numbers; n = 0 gives none.
std::vector<int> everyFewVoxels(int n) {
  const int step = n / 20000 + 1;
  printf("StepDesign=%d\n", step);
  std::vector<int> voxels;
  for (int k = 0; k < n; k += step) voxels.push_back(k);
  return voxels;
}
