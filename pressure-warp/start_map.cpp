#include "pressure-warp/start_map.h"

#include <algorithm>
#include <cstdio>

namespace {

Box boxAround(const Settings &s, const std::vector<Landmark> &landmarks, Ivector3d Landmark::*end) {
  Box box = {{s.gridSide - 1, s.gridSide - 1, 10000 + s.offset}, {0, 0, s.offset}};
  for (const Landmark &landmark : landmarks)
    for (int Ivector3d::*axis : {&Ivector3d::x, &Ivector3d::y, &Ivector3d::z}) {
      box.low.*axis = std::min(box.low.*axis, (landmark.*end).*axis);
      box.high.*axis = std::max(box.high.*axis, (landmark.*end).*axis);
    }
  return box;
}

// The places of n grid points, of which the first and the last move by these.
std::vector<float> spread(int n, int first, int last) {
  std::vector<float> places(n);
  for (int at = 0; at < n; at++) places[at] = first + at * double(n - 1 + last - first) / (n - 1);
  return places;
}

}  // namespace

StartMap makeStartMap(const Settings &s, const std::vector<Landmark> &landmarks) {
  StartMap map;
  const Box source = map.source = boxAround(s, landmarks, &Landmark::source),
            target = map.target = boxAround(s, landmarks, &Landmark::target);
  const int sourceHeight = source.high.z - source.low.z,
            targetHeight = target.high.z - target.low.z;
  // Landmarks on a single slice say nothing about the scale.
  map.sliceScale = sourceHeight && targetHeight ? float(targetHeight) / sourceHeight : 1;
  if (s.boundary != 1) {
    map.rows = map.columns = spread(s.gridSide, 0, 0);
    map.slices = spread(s.gridSlices, 0, 0);
    return map;
  }
  map.rows = spread(s.gridSide, target.low.x - source.low.x, target.high.x - source.high.x);
  map.columns = spread(s.gridSide, target.low.y - source.low.y, target.high.y - source.high.y);
  const float first = target.low.z - map.sliceScale * source.low.z;
  for (int k = 0; k < s.gridSlices; k++) map.slices.push_back(map.sliceScale * k + first);
  return map;
}

void printStartMap(const Settings &s, const StartMap &map) {
  printf("INITIALIZING VECTOR FIELD\nBC=%d\n", s.boundary);
  if (s.boundary != 1) {
    puts("Not using bounding boxes");
    return;
  }
  const Box &from = map.source, &to = map.target;
  printf("x1up=%d,  x1down=%d,   y1left=%d,    y1right=%d\n", from.low.x, from.high.x, from.low.y,
         from.high.y);
  printf("x2up=%d,  x2down=%d,   y2left=%d,    y2right=%d\n", to.low.x, to.high.x, to.low.y,
         to.high.y);
  printf(
      "Left boundary:%f,     Right Boundary:%f,          Upper Boundary:%f,         Lower "
      "boundary:%f\n",
      map.columns.front(), map.columns.back(), map.rows.front(), map.rows.back());
}
