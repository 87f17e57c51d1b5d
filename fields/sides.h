// Sums for the two sides of a midplane. The midplane is given by its column. The sums are doubles:
// floats would be wrong by about a per cent after some hundred thousand voxels.
#pragma once

struct Sides {
  double left = 0, right = 0;

  double &at(int column, float midplane) { return column - midplane > 0 ? right : left; }
  double total() const { return left + right; }
  double asymmetry() const { return total() == 0 ? 0 : (right - left) / total(); }
};
