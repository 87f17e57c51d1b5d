#include "pressure-warp/start_map.h"

#include <algorithm>
#include <cstdio>

namespace {

Box boxAround(const Settings &s, const std::vector<Landmark> &landmarks, Fvector3d Landmark::*end) {
  const float last = s.gridSide - 1, offset = s.offset;
  Box box = {{last, last, 10000 + offset}, {0, 0, offset}};
  for (const Landmark &landmark : landmarks)
    for (float Fvector3d::*axis : {&Fvector3d::x, &Fvector3d::y, &Fvector3d::z}) {
      box.low.*axis = std::min(box.low.*axis, (landmark.*end).*axis);
      box.high.*axis = std::max(box.high.*axis, (landmark.*end).*axis);
    }
  return box;
}

// Returns the start positions of n grid points in a line whose end points move by `first` and
// `last`. Uses doubles: in single precision, n - 1 + last - first is not always n - 1 if both
// movements are equal, and the line would be stretched slightly.
std::vector<float> spread(int n, double first, double last) {
  std::vector<float> places(n);
  for (int at = 0; at < n; at++) places[at] = first + at * (n - 1 + last - first) / (n - 1);
  return places;
}

}  // namespace

StartMap makeStartMap(const Settings &s, const std::vector<Landmark> &landmarks) {
  StartMap map;
  const Box source = map.source = boxAround(s, landmarks, &Landmark::source),
            target = map.target = boxAround(s, landmarks, &Landmark::target);
  const float sourceHeight = source.high.z - source.low.z,
              targetHeight = target.high.z - target.low.z;
  // The scale applies to the whole volume, so it cannot be estimated from landmarks that lie in
  // nearly the same slice.
  map.sliceScale = sourceHeight >= 1 && targetHeight >= 1 ? targetHeight / sourceHeight : 1;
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
  printf("x1up=%d,  x1down=%d,   y1left=%d,    y1right=%d\n", int(from.low.x), int(from.high.x),
         int(from.low.y), int(from.high.y));
  printf("x2up=%d,  x2down=%d,   y2left=%d,    y2right=%d\n", int(to.low.x), int(to.high.x),
         int(to.low.y), int(to.high.y));
  printf(
      "Left boundary:%f,     Right Boundary:%f,          Upper Boundary:%f,         Lower "
      "boundary:%f\n",
      map.columns.front(), map.columns.back(), map.rows.front(), map.rows.back());
}
