// A synthetic brain: folded shells of cerebrospinal fluid, grey matter and white matter around an
// off-centre ventricle. Its labels are those that the registrations of segmented volumes expect.
#pragma once

#include <cmath>
#include <vector>

// Returns the label at a position. The brain extends from about -0.9 to 0.9 along x and z, and from
// about -0.8 to 0.8 along y.
inline unsigned char phantomLabel(double x, double y, double z, double folding,
                                  double ventricle = 1, double loss = 0) {
  if (std::hypot(1.6 * (x - 0.08), y + 0.05, 1.3 * z) < 0.26 * ventricle) return 50;
  const double folds = 0.12 * std::sin(24 * folding * x) * std::sin(21 * folding * y + 1) *
                       std::sin(18 * folding * z + 1);
  const double depth = std::hypot(x, 1.15 * y, z) + folds;
  const double cortex = z < 0 ? 0.18 * (1 - loss) : 0.18;
  return depth < 0.6 ? 250 : depth < 0.6 + cortex ? 150 : depth < 0.88 ? 10 : 0;
}

struct PhantomShape {
  double rowShift = 0;   // in voxels
  double bend = 0;       // how strongly the brain is bent: 0 = not at all, 1 = strongly
  double folding = 1;    // fineness of the folds; small volumes need smaller values
  double ventricle = 1;  // relative size of the ventricle
  double loss = 0;       // fraction by which the cortex is thinner in the first half of the slices
  bool upright = false;  // bent without tilting the brain. Otherwise, a rigid alignment with the
                         // straight brain turns a strongly bent one by up to 20 degrees.
};

struct PhantomPlace {
  double x, y, z;
};

// Maps a position in the bent brain to the corresponding one in the straight brain.
inline PhantomPlace straightened(const PhantomPlace &p, const PhantomShape &shape) {
  const double reach = 0.08 * shape.bend;
  if (shape.upright)
    return {p.x + reach * (std::cos(3 * p.y) - 0.5), p.y + reach * (std::cos(4 * p.z) - 0.5),
            p.z + reach * (std::cos(3 * p.x) - 0.5)};
  return {p.x + reach * std::sin(3 * p.y + 1), p.y + reach * std::cos(4 * p.x),
          p.z + reach * std::sin(3 * p.x - p.y)};
}

// Converts a voxel's index on an axis with n voxels to the position of its centre, from -1 to 1.
inline double phantomPosition(double at, int n) {
  return (2 * at + 1) / n - 1;
}
// The inverse of phantomPosition.
inline double phantomVoxel(double position, int n) {
  return ((position + 1) * n - 1) / 2;
}

inline std::vector<unsigned char> phantom(int side, int slices, const PhantomShape &shape = {}) {
  std::vector<unsigned char> voxels;
  voxels.reserve(size_t(side) * side * slices);
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < side; i++)
      for (int j = 0; j < side; j++) {
        const auto [x, y, z] = straightened({phantomPosition(i - shape.rowShift, side),
                                             phantomPosition(j, side), phantomPosition(k, slices)},
                                            shape);
        voxels.push_back(phantomLabel(x, y, z, shape.folding, shape.ventricle, shape.loss));
      }
  return voxels;
}
