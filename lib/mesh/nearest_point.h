// Finds the nearest of many points.
//
// The points are stored in a k-d tree, which only excludes points that are certainly too far away.
// The caller's own distance function, with its rounding, then selects one of the remaining points;
// ties go to the first. The result is therefore the same as if all points had been compared.
#pragma once

#include <cmath>
#include <limits>
#include <vector>

#include "lib/numeric/vectors.h"

class NearestPoints {
 public:
  // As `reach`: no limit. As the result of a distance function: the point is excluded.
  static constexpr float anywhere = std::numeric_limits<float>::infinity();

  // Uses every step-th point.
  explicit NearestPoints(const std::vector<Fvector3d> &points, int step = 1);
  // The same, but skips points whose entry in `kinds` is not `kind`.
  NearestPoints(const std::vector<Fvector3d> &points, int step,
                const std::vector<unsigned char> &kinds, int kind);

  struct Found {
    int index = -1;  // -1 if no point was found
    double distance = anywhere;
  };
  // Returns the point with the smallest distance(index), which may be a squared distance. Points
  // farther from p than `reach` may be ignored.
  template <class Distance>
  Found nearest(const Fvector3d &p, double reach, Distance distance) const {
    Found found;
    reach *= roundingMargin;
    visit(0, int(nodes_.size()), p, reach, found, distance);
    return found;
  }

 private:
  struct Node {
    Fvector3d position;
    int index;
    int axis;  // the axis along which the node divides its range
  };
  static constexpr int leafSize = 8;
  // Allows for rounding errors in the callers' single-precision distances.
  static constexpr double roundingMargin = 1 + 1e-5;

  static float coordinate(const Fvector3d &p, int axis) {
    return axis == 0 ? p.x : axis == 1 ? p.y : p.z;
  }
  void arrange(int begin, int end);

  template <class Distance>
  void visit(int begin, int end, const Fvector3d &p, double &reach, Found &found,
             Distance &distance) const {
    if (end - begin <= leafSize) {
      for (int i = begin; i < end; i++) compare(nodes_[i], p, reach, found, distance);
      return;
    }
    const int middle = begin + (end - begin) / 2;
    const Node &node = nodes_[middle];
    compare(node, p, reach, found, distance);
    const double beyond = double(coordinate(p, node.axis)) - coordinate(node.position, node.axis);
    if (beyond < 0) {
      visit(begin, middle, p, reach, found, distance);
      if (-beyond <= reach) visit(middle + 1, end, p, reach, found, distance);
    } else {
      visit(middle + 1, end, p, reach, found, distance);
      if (beyond <= reach) visit(begin, middle, p, reach, found, distance);
    }
  }

  template <class Distance>
  void compare(const Node &node, const Fvector3d &p, double &reach, Found &found,
               Distance &distance) const {
    const double x = double(node.position.x) - p.x, y = double(node.position.y) - p.y,
                 z = double(node.position.z) - p.z, squared = x * x + y * y + z * z;
    if (squared > reach * reach) return;
    const double d = distance(node.index);
    if (!(d < found.distance || (d == found.distance && node.index < found.index))) return;
    found = {node.index, d};
    reach = std::sqrt(squared) * roundingMargin;
  }

  std::vector<Node> nodes_;
};
