/*
 * Builds the candidates for a placement search: one function lists evenly spaced values for an
 * axis, the other crosses three such lists into vectors.
 */
#include "surface-models/pose_search.h"

std::vector<float> valuesFrom(float first, float step, float below) {
  std::vector<float> values;
  for (float value = first; value < below; value += step) values.push_back(value);
  return values;
}

std::vector<Fvector3d> combinations(const std::vector<float> &x, const std::vector<float> &y,
                                    const std::vector<float> &z) {
  std::vector<Fvector3d> all;
  for (float a : x)
    for (float b : y)
      for (float c : z) all.push_back({a, b, c});
  return all;
}
