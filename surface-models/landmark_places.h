// The target voxels in an image with edges and landmarks, and the initial placement of a model
// there.
#pragma once

#include "surface-models/pose_search.h"
#include "surface-models/targets.h"

// The bits of a voxel. The value of an edge or landmark is at least the threshold, that of a strong
// one is above it. `suitable` means edge or landmark.
namespace place {
constexpr unsigned char suitable = 1, edge = 2, landmark = 4, strongEdge = 8, strongLandmark = 16;
}

// Edges and landmarks as targets. With option -t, a surface that has reached a voxel with one of
// the `keeping` bits stays near it.
Targets edgesAndLandmarks(const Volume<unsigned char> &edges,
                          const Volume<unsigned char> &landmarks, float threshold,
                          unsigned char keeping);

struct LandmarkPlacing {
  int radius;  // radius of the ball around a vertex in which edges and landmarks are counted
  int every;   // only every n-th vertex is evaluated
  std::vector<Fvector3d> scalings;
  unsigned char edge, landmark;  // their bits, for vertices of kind 0
};
// Scales and shifts the model so that its vertices are close to landmarks and edges. A landmark has
// 30 times the weight of an edge voxel.
void EstimatingScalingAndShiftOf3DSurfaceFromImg(std::vector<Fvector3d> &positions,
                                                 const Targets &targets,
                                                 const std::vector<unsigned char> &kinds,
                                                 const LandmarkPlacing &placing);
std::vector<Fvector3d> scalingsPerAxis();  // from 0.95 to 1.025, 64 combinations
