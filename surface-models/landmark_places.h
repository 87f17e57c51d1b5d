// Where vertices may come to lie in an image with edges and landmarks, and placing a model there.
#pragma once

#include "surface-models/pose_search.h"
#include "surface-models/targets.h"

// The bits of a voxel: an edge or a landmark, at the threshold or above it.
namespace place {
constexpr unsigned char suitable = 1, edge = 2, landmark = 4, strongEdge = 8, strongLandmark = 16;
}

// A surface stays near the voxels that have one of the `keeping` bits.
Targets edgesAndLandmarks(const Volume<unsigned char> &edges,
                          const Volume<unsigned char> &landmarks, float threshold,
                          unsigned char keeping);

struct LandmarkPlacing {
  int radius;  // of the ball around a vertex in which edges and landmarks count
  int every;   // so many vertices one is looked at
  std::vector<Fvector3d> scalings;
  unsigned char edge, landmark;  // the bits that tell them, for vertices of kind 0
};
// Scales and shifts the model so that it lies near landmarks above all, and on edges.
void EstimatingScalingAndShiftOf3DSurfaceFromImg(std::vector<Fvector3d> &positions,
                                                 const Targets &targets,
                                                 const std::vector<unsigned char> &kinds,
                                                 const LandmarkPlacing &placing);
std::vector<Fvector3d> scalingsPerAxis();  // from 0.95 to 1.025, 64 combinations
