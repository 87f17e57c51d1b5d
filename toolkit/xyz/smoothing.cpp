/*
 * Smooths displacement fields in two ways. The simple functions blend each displacement with the
 * mean of its neighbours, in place or into a new field. The Markov functions repeatedly lower an
 * energy that weighs closeness to the starting field u0 against smoothness; u supplies the first
 * estimate and receives the result. In each round they compute all steps from the same field and
 * only then add them. Neighbourhoods are offset lists built once per call.
 */
#include "toolkit/xyz/smoothing.h"

#include <cmath>
#include <numeric>

#include "lib/field/field_files.h"
#include "lib/volume/neighbourhood.h"

namespace xyz {

points generate_hood_byIncreasingRadius(int n, float rx, float ry, float rz) {
  return offsetsByShell(n, {rx, ry, rz},
                        [](float offset) { return int(std::floor(offset + 0.5)); });
}

namespace {

// Offsets of a cube with this radius, as (row, column, slice) for forEachNeighbour.
points cubeAround(int radius) {
  // A radius of 2 gives a cube with a side of 5, and negative radii count as 0.
  points cube = generate_hood_byIncreasingRadius(2 * std::max(radius, 0) + 1, 1, 1, 1);
  for (Ivector3d &offset : cube) std::swap(offset.x, offset.y);
  return cube;
}

Fvector3d neighbourMean(const deformationfield &f, const points &hood, int x, int y, int z) {
  Fvector3d sum{0, 0, 0};
  const int count = forEachNeighbour(f, hood, z, y, x, [&](const Fvector3d &v) { sum = sum + v; });
  // Ends the program before a division by 0.
  if (count == 0) stop("why? there is something wrong in smooth field\n");
  return sum / count;
}

// Moves each displacement in turn towards the mean of its neighbours, and clamps its target to the
// volume.
template <class Strength>
void relax(deformationfield &f, const points &hood, float weight, Strength strength) {
  puts("begin smoothing ...");
  // Works in place, so later voxels see neighbours that have already moved. The result therefore
  // depends on the voxels being visited one after another.
  forEachVoxel(extent(f), [&](int x, int y, int z) {
    Fvector3d &v = f[z][y][x];
    // A weight of 0 keeps the displacement and 1 replaces it with the mean, if the strength is 1.
    // With weight 0.5, a component of 2 and a mean of 4 give 3.
    v = v + (neighbourMean(f, hood, x, y, z) - v) * weight * strength(x, y, z);
    clampToVolume(v, {x, y, z}, f.columns(), f.rows(), f.slices());
  });
}

}  // namespace

void Smooth_DeformationField(deformationfield &f, float weight) {
  puts("smoothing ...");
  relax(f, cubeAround(2), weight, [](int, int, int) { return 1; });
}

void Smooth_DeformationField_With_Edge_Preserving(deformationfield &f, const bbox &edges,
                                                  const bbox &targets, float weight) {
  puts("smoothing with edge preserving");
  const Box grid = extent(targets);
  dbox strength = new_dbox(f.columns(), f.rows(), f.slices());
  forEachVoxelAtOnce(extent(f), [&](int x, int y, int z) {
    // Looks up the edge at the place where the field moves the voxel. The position can lie outside
    // `targets`, so each index is clamped. The strengths come from the field as it is on entry and
    // are not updated while it is smoothed.
    const Ivector3d t = nearestVoxel(get_deformation_point(f, x, y, z));
    strength[z][y][x] = targets[std::clamp(t.z, 0, grid.z1)][std::clamp(t.y, 0, grid.y1)]
                               [std::clamp(t.x, 0, grid.x1)] *
                        edges[z][y][x];
  });
  const float largest = std::accumulate(strength.begin(), strength.end(), 0.0f, fmaxf);
  // The start value only has to exceed any product of two 8-bit values, which is at most 65025.
  // Both extremes must be known before the loop below overwrites the products. For products from 0
  // to 100, a voxel with 100 gets strength 0 and stays put, one with 25 gets 0.75, and one with 0
  // gets 1.
  const float smallest = std::accumulate(strength.begin(), strength.end(), 65535.0f, fminf);
  // If there are no edges, all voxels are smoothed equally.
  for (float &s : strength) s = largest == 0 ? 1 : 1 - (s - smallest) / largest;
  relax(f, cubeAround(1), weight, [&](int x, int y, int z) { return strength[z][y][x]; });
}

void Smooth_DeformationField_Without_BoundaryConstraints(deformationfield &f, float weight) {
  puts("smoothing ...\nbegin smoothing ...");
  const points hood = cubeAround(1);
  deformationfield smoothed = new_deformationfield(f.columns(), f.rows(), f.slices());
  forEachVoxel(extent(f), [&](int x, int y, int z) {
    // Here the weight is the share of the old displacement, the opposite of its role in `relax`: 1
    // leaves the field as it is. Means come from the unchanged input, and targets are not clamped
    // to the volume.
    smoothed[z][y][x] = neighbourMean(f, hood, x, y, z) * (1 - weight) + f[z][y][x] * weight;
  });
  f = std::move(smoothed);
}

namespace {

float squaredLength(const Fvector3d &v) {
  return v.x * v.x + v.y * v.y + v.z * v.z;
}

deformationfield sum(const deformationfield &a, const deformationfield &b) {
  deformationfield result = new_deformationfield(a.columns(), a.rows(), a.slices());
  std::transform(a.begin(), a.end(), b.begin(), result.begin(),
                 [](const Fvector3d &v, const Fvector3d &w) { return v + w; });
  return result;
}

// Lowers the sum over all voxels of |v - u0|^2 + weight * (mean squared difference from the
// neighbours), in at most 30 rounds.
template <class Weight>
void minimise(const deformationfield &u0, deformationfield &u, int radius, Weight weightAt) {
  const points hood = cubeAround(radius);
  deformationfield steps = new_deformationfield(u.columns(), u.rows(), u.slices());
  dbox energies = new_dbox(u.columns(), u.rows(), u.slices());
  float previous = 0;
  for (int iteration = 0; iteration < 30; iteration++) {
    forEachVoxelAtOnce(extent(u), [&](int x, int y, int z) {
      const Fvector3d v = u[z][y][x];
      Fvector3d pull{0, 0, 0};
      float roughness = 0;
      const int n = forEachNeighbour(u, hood, z, y, x, [&](const Fvector3d &neighbour) {
        pull = pull + (v - neighbour);
        roughness += squaredLength(v - neighbour);
      });
      // Leaves only this voxel, before the divisions by n.
      if (n == 0) return;
      const float weight = weightAt(x, y, z);
      const Fvector3d deviation = v - u0[z][y][x];
      // This is half the derivative of the voxel's energy with the neighbours held fixed. For u0 =
      // 0, a neighbour mean of 4 and weight 3, the divisor 1 + weight leads to (3 * 4 + 0) / 4 = 3
      // from any v.
      const Fvector3d gradient = pull * weight / n + deviation;
      // With a weight above 2.4, the usual divisor would make each step overshoot further than the
      // last one. With 1 + weight, the step leads to the lowest energy for unchanged neighbours.
      const double curvature = weight > 2.4f ? 1.0 + weight : 2 + 2.0 * weight / n;
      energies[z][y][x] = squaredLength(deviation) + weight * roughness / n;
      steps[z][y][x] = {float(-gradient.x / curvature), float(-gradient.y / curvature),
                        float(-gradient.z / curvature)};
    });
    u = sum(u, steps);
    // The energies were computed before the steps were added, so this value belongs to the
    // previous state of the field.
    const float energy = std::accumulate(energies.begin(), energies.end(), 0.0);
    printf("iteration: %d, value %f\n", iteration, energy);
    // Stops when the energy changes by less than 0.01 percent, from the third round on. If the
    // energy stays 0, the quotient is NaN and the loop runs to its end.
    if (iteration > 1 && std::fabs(energy - previous) / energy < 1e-4) break;
    previous = energy;
  }
}

}  // namespace

void Markov_Smoothing(const deformationfield &u0, deformationfield &u, int radius, float lambda) {
  minimise(u0, u, radius, [=](int, int, int) { return lambda; });
}

void Markov_Smoothing_Weights(const deformationfield &u0, deformationfield &u, int radius,
                              const dbox &W, float lambda) {
  double total = 0;
  long long count = 0;
  forEachVoxel(extent(u), [&](int x, int y, int z) {
    // Written as a negation so that NaN is skipped as well.
    if (!(W[z][y][x] > 1e-4)) return;
    total += std::sqrt(W[z][y][x]);
    count++;
  });
  // Without any counted voxel this is NaN, which is why `count` is tested again below.
  const float mean = total / count;
  dbox weights = new_dbox(W.columns(), W.rows(), W.slices());
  forEachVoxelAtOnce(extent(u), [&](int x, int y, int z) {
    // Larger values of W mean less smoothing. Where sqrt(W) equals the mean, the weight is
    // exp(-1/9), about 0.89 of lambda; at three times the mean it is exp(-1), about 0.37.
    weights[z][y][x] = count ? std::exp(-W[z][y][x] / (mean * mean) / 9) * lambda : lambda;
  });
  // A side effect of each call: the weights go to a file with a fixed relative name.
  write_dbox(weights, "temp.weight", "float", 1);
  minimise(u0, u, radius, [&](int x, int y, int z) { return weights[z][y][x]; });
}

void Markov_Smoothing_Prior(const deformationfield &u0, deformationfield &u, int radius, dbox &V,
                            float lambda) {
  // Changes the caller's volume. The lower limit keeps the divisions by the variance below from
  // blowing up.
  for (float &variance : V) variance = std::max(variance, 0.005f);
  const points hood = cubeAround(radius);
  float stepLength = 0.05f;
  deformationfield steps = new_deformationfield(u.columns(), u.rows(), u.slices());
  dbox energies = new_dbox(u.columns(), u.rows(), u.slices());

  // Returns the energy of the field, and stores a descent step for each voxel in `steps`.
  const auto evaluate = [&](const deformationfield &field) {
    forEachVoxelAtOnce(extent(field), [&](int x, int y, int z) {
      Fvector3d mean{0, 0, 0};
      const int n = forEachNeighbour(field, hood, z, y, x,
                                     [&](const Fvector3d &neighbour) { mean = mean + neighbour; });
      if (n == 0) return;
      mean = mean / n;
      const Fvector3d fromMean = field[z][y][x] - mean, fromStart = field[z][y][x] - u0[z][y][x];
      const float variance = V[z][y][x];
      float energy = 0;
      const auto component = [&](float a, float e) {
        // The smoothness cost levels off at lambda, so large jumps are hardly pulled towards the
        // mean. With variance 0.005 and a = 0.1, the exponent is -1 and the cost is 0.63 * lambda.
        const float bell = std::exp(-a * a / (2 * variance));
        energy += lambda * (1 - bell) + e * e;
        // The negative derivative of both terms times the step length, with the neighbour mean
        // treated as constant.
        return -stepLength * (2 * e + lambda * a * bell / variance);
      };
      steps[z][y][x] = {component(fromMean.x, fromStart.x), component(fromMean.y, fromStart.y),
                        component(fromMean.z, fromStart.z)};
      energies[z][y][x] = energy;
    });
    return std::accumulate(energies.begin(), energies.end(), 0.0);
  };

  // The energy of a trial is compared with the energy before the last accepted step, not with the
  // current one. The first step is always taken.
  double before = 0;
  int accepted = 0, rejectedInARow = 0;
  // Ends after 11 rejections in a row, each of which halves the step length.
  while (rejectedInARow <= 10) {
    // Must run in each round: evaluating a trial overwrites `steps`, and after a rejection they
    // have to be recomputed with the shorter step length.
    const double energy = evaluate(u);
    deformationfield trial = sum(u, steps);
    if (accepted == 0 || evaluate(trial) < before) {
      if (accepted > 0) stepLength *= 1.01f;
      u = std::move(trial);
      before = energy;
      accepted++;
      rejectedInARow = 0;
    } else {
      stepLength *= 0.5f;
      rejectedInARow++;
      if (accepted > 1 && std::fabs(energy - before) / energy < 1e-4) break;
    }
  }
}

}  // namespace xyz
