// Sums for the two sides of a midplane. The midplane is given by its column.
#pragma once

struct Sides {
  float left = 0, right = 0;

  float &at(int column, float midplane) { return column - midplane > 0 ? right : left; }
  float total() const { return left + right; }
  float asymmetry() const { return total() == 0 ? 0 : (right - left) / total(); }
};
