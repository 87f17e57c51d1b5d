// A synthetic textured volume: smooth waves inside an ellipsoid, and 0 outside.
#pragma once

#include <cmath>
#include <vector>

struct WaveShift {
  double row = 0, column = 0, slice = 0;
};

// Returns the intensities. `length` scales the wavelengths, which are about 8 to 21 voxels by
// default.
inline std::vector<unsigned char> waves(int side, int slices, const WaveShift &shift = {},
                                        double length = 1) {
  std::vector<unsigned char> voxels;
  voxels.reserve(size_t(side) * side * slices);
  const double middle = (side - 1) / 2.0, middleSlice = (slices - 1) / 2.0,
               turn = 2 * M_PI / length;
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < side; i++)
      for (int j = 0; j < side; j++) {
        const double x = i - shift.row, y = j - shift.column, z = k - shift.slice;
        const double radius = std::hypot((x - middle) / side, (y - middle) / side,
                                         slices > 1 ? (z - middleSlice) / slices : 0);
        const double grey = 130 + 30 * std::sin(turn * x / 17 + 1) + 30 * std::sin(turn * y / 21) +
                            25 * std::sin(turn * z / 13) + 20 * std::sin(turn * (x + y) / 11);
        voxels.push_back(radius < 0.42 ? (unsigned char)grey : 0);
      }
  return voxels;
}
