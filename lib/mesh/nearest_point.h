// The nearest of many points.
//
// The points stand in a tree that halves them along one axis after the other. It only leaves out
// what is certainly too far: which point is nearest is decided by the caller's own distance, with
// its rounding, and of equally near points the first one wins, as if all had been compared.
#pragma once

#include <cmath>
#include <limits>
#include <vector>

#include "lib/numeric/vectors.h"

class NearestPoints {
 public:
  // Also the distance of a point that does not count.
  static constexpr float anywhere = std::numeric_limits<float>::infinity();

  // Only every step-th point takes part.
  explicit NearestPoints(const std::vector<Fvector3d> &points, int step = 1);
  // And of these only those of one kind.
  NearestPoints(const std::vector<Fvector3d> &points, int step,
                const std::vector<unsigned char> &kinds, int kind);

  struct Found {
    int index = -1;  // -1 when no point counts
    double distance = anywhere;
  };
  // The point with the smallest distance(index), which may be squared. Points beyond the reach need
  // not be looked at.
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
    int axis;  // along which the node divides its range
  };
  static constexpr int leafSize = 8;
  // The callers' distances are rounded to single precision, several times over.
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
