#include "registration/engine/matching.h"

#include <cstdio>

Candidates candidatesByShell(int reach, int increment) {
  const int side = 2 * reach / increment + 1, half = side / 2;
  Candidates candidates;
  for (int step = -half; step <= half; step++) candidates.steps.push_back(step * increment);
  candidates.order = calculate_hood_byIncreasingRadius(side);
  for (Ivector3d &e : candidates.order) e = {e.x + half, e.y + half, e.z + half};
  printf("search nbr num:%d with rad %d\n", int(candidates.order.size()), side);
  return candidates;
}

Candidates candidatesInRaster(int reach, int increment) {
  Candidates candidates;
  for (int step = -reach; step <= reach; step += increment) candidates.steps.push_back(step);
  const int n = candidates.steps.size();
  for (int x = 0; x < n; x++)
    for (int y = 0; y < n; y++)
      for (int z = 0; z < n; z++) candidates.order.push_back({x, y, z});
  return candidates;
}

Candidates candidatesInPlane(int reach, int increment) {
  Candidates candidates;
  for (int step = -reach; step <= reach; step += increment) candidates.steps.push_back(step);
  const int n = candidates.steps.size();
  for (int x = 0; x < n; x++)
    for (int y = 0; y < n; y++) candidates.order.push_back({x, y, n});
  candidates.steps.push_back(0);  // across the slice
  return candidates;
}
