#pragma once

#include <cmath>

// Computes normally distributed random numbers from uniform ones by the polar method.
class NormalDeviates {
 public:
  // uniform() must return a float between 0 and 1.
  template <class Uniform>
  float next(Uniform &&uniform) {
    // The method yields two numbers at a time; the second one is returned by the next call.
    if (held_) {
      held_ = false;
      return spare_;
    }
    float a, b, r;
    do {
      a = float(2.0 * uniform() - 1);
      b = float(2.0 * uniform() - 1);
      r = a * a + b * b;
    } while (r >= 1 || r == 0);
    const float factor = float(std::sqrt(-2 * std::log(double(r)) / r));
    spare_ = a * factor;
    held_ = true;
    return b * factor;
  }

 private:
  bool held_ = false;
  float spare_ = 0;
};
