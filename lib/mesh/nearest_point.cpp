/*
 * Builds a balanced k-d tree without links. The constructors copy the chosen points with their
 * original indices into nodes_, then arrange partitions that array recursively, so a subtree is
 * just a range whose middle node divides it. The search computes the same middles, so the midpoint
 * formula and leafSize must agree in both.
 */
#include "lib/mesh/nearest_point.h"

#include <algorithm>

NearestPoints::NearestPoints(const std::vector<Fvector3d> &points, int step) {
  for (size_t i = 0; i < points.size(); i += step) nodes_.push_back({points[i], int(i), 0});
  arrange(0, int(nodes_.size()));
}

NearestPoints::NearestPoints(const std::vector<Fvector3d> &points, int step,
                             const std::vector<unsigned char> &kinds, int kind) {
  for (size_t i = 0; i < points.size(); i += step)
    if (kinds[i] == kind) nodes_.push_back({points[i], int(i), 0});
  arrange(0, int(nodes_.size()));
}

void NearestPoints::arrange(int begin, int end) {
  // A short range stays unordered and its axis unset, because visit compares all its nodes.
  if (end - begin <= leafSize) return;
  int axis = 0;
  float longest = -1;
  for (int candidate = 0; candidate < 3; candidate++) {
    const auto [low, high] = std::minmax_element(
        &nodes_[begin], &nodes_[begin] + (end - begin), [&](const Node &a, const Node &b) {
          return coordinate(a.position, candidate) < coordinate(b.position, candidate);
        });
    const float extent =
        coordinate(high->position, candidate) - coordinate(low->position, candidate);
    if (extent > longest) {
      longest = extent;
      axis = candidate;
    }
  }
  // For 9 nodes from 0, middle is 4. Coordinates equal to the middle one may land on either side.
  const int middle = begin + (end - begin) / 2;
  std::nth_element(nodes_.begin() + begin, nodes_.begin() + middle, nodes_.begin() + end,
                   [&](const Node &a, const Node &b) {
                     return coordinate(a.position, axis) < coordinate(b.position, axis);
                   });
  nodes_[middle].axis = axis;
  arrange(begin, middle);
  arrange(middle + 1, end);
}
