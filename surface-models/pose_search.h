// Initial placement of a surface: tries combinations of a shift and a scaling about the surface's
// centre, and applies the best one.
#pragma once

#include <cstdio>
#include <vector>

#include "lib/numeric/vectors.h"

// Returns first, first + step, first + 2 * step ..., up to but not including `below`. The values
// are summed in single precision, so rounding can add or remove the last one.
std::vector<float> valuesFrom(float first, float step, float below);
// Returns all combinations (x, y, z); z changes fastest.
std::vector<Fvector3d> combinations(const std::vector<float> &x, const std::vector<float> &y,
                                    const std::vector<float> &z);

struct PoseGrid {
  std::vector<Fvector3d> scalings, shifts;
  bool showsShift = false;  // print the best shift along with the best score
};

// Applies the pose with the highest total score over the sampled vertices; ties go to the first
// pose. score(vertex, point) returns how well the point matches the vertex. Several threads call it
// at the same time.
template <class Score>
void EstimatingScalingAndShiftOf3DSurfaceFromImg(std::vector<Fvector3d> &positions,
                                                 const PoseGrid &grid,
                                                 const std::vector<int> &sampled, Score score) {
  puts("Estimating the scaling and the shifting");
  Fvector3d centre = {0, 0, 0};
  for (const Fvector3d &p : positions) centre = centre + p / float(positions.size());
  const auto scaled = [&](int vertex, const Fvector3d &scaling) {
    const Fvector3d d = positions[vertex] - centre;
    return Fvector3d{scaling.x * d.x, scaling.y * d.y, scaling.z * d.z};
  };

  struct Pose {
    float degree = -1;
    Fvector3d scaling = {1, 1, 1}, shift = {0, 0, 0};
  };
  std::vector<Pose> bestOfScalings(grid.scalings.size());
#pragma omp parallel for schedule(dynamic)
  for (int s = 0; s < int(grid.scalings.size()); s++) {
    std::vector<Fvector3d> offsets;
    for (int vertex : sampled) offsets.push_back(scaled(vertex, grid.scalings[s]));
    Pose best;
    for (const Fvector3d &shift : grid.shifts) {
      float degree = 0;
      for (size_t i = 0; i < sampled.size(); i++)
        degree += score(sampled[i], shift + offsets[i] + centre);
      if (degree > best.degree) best = {degree, grid.scalings[s], shift};
    }
    bestOfScalings[s] = best;
  }

  Pose best;
  for (const Pose &pose : bestOfScalings) {
    if (pose.degree > best.degree) best = pose;
    printf("scaling.x=%f  scaling.y=%f  scaling.z=%f\n", pose.scaling.x, pose.scaling.y,
           pose.scaling.z);
    printf("      MaxDegree=%f", best.degree);
    if (grid.showsShift) printf(": (%f, %f, %f)", best.shift.x, best.shift.y, best.shift.z);
    printf("\n");
  }
  printf(
      " estimated_shift.x=%f\n estimated_shift.y=%f\n estimated_shift.z=%f\n"
      " estimated_scaling.x=%f\n estimated_scaling.y=%f\n estimated_scaling.z=%f\n",
      best.shift.x, best.shift.y, best.shift.z, best.scaling.x, best.scaling.y, best.scaling.z);
  for (int v = 0; v < int(positions.size()); v++)
    positions[v] = best.shift + scaled(v, best.scaling) + centre;
}
