// Turns edges and landmarks into target voxels, and places a model on them before the fit.
#pragma once

#include "surface-models/pose_search.h"
#include "surface-models/targets.h"

// The bits of a voxel. Edges and landmarks have at least the threshold value; strong ones are above
// it. `suitable` means edge or landmark.
namespace place {
constexpr unsigned char suitable = 1, edge = 2, landmark = 4, strongEdge = 8, strongLandmark = 16;
}

// Returns edges and landmarks as targets. With option -t, a surface that has reached a voxel with
// one of the `keeping` bits stays near it.
Targets edgesAndLandmarks(const Volume<unsigned char> &edges,
                          const Volume<unsigned char> &landmarks, float threshold,
                          unsigned char keeping);

struct LandmarkPlacing {
  int radius;  // radius of the ball around a vertex in which edges and landmarks are counted
  int every;   // only every n-th vertex is evaluated
  std::vector<Fvector3d> scalings;
  unsigned char edge, landmark;  // bits of the voxels to count, for vertices of kind 0
};
// Scales and shifts the model so that its vertices are close to landmarks and edges. A landmark has
// 30 times the weight of an edge voxel.
void EstimatingScalingAndShiftOf3DSurfaceFromImg(std::vector<Fvector3d> &positions,
                                                 const Targets &targets,
                                                 const std::vector<unsigned char> &kinds,
                                                 const LandmarkPlacing &placing);
std::vector<Fvector3d> scalingsPerAxis();  // all combinations of 0.95, 0.975, 1 and 1.025
