// Draws one plane of a vector field as lines: the deformed grid, or an arrow at each node.
// Positions are in voxels. In positions and vectors, x is the column and y the row.
#pragma once

#include <vector>

#include "lib/volume/volume.h"

struct PlaneSettings {
  Fvector3d meshColour = {110 / 255.0f, 180 / 255.0f, 110 / 255.0f};
  int GAP = 5;           // node spacing, in voxels
  float THRESH_LEN = 0;  // displacements shorter than this, in voxels, are drawn as points
  Fvector3d undefined = {-5000, -5000, -5000};  // marks voxels without a value
  bool ABSOLUTE_POS = true;                     // the vectors are positions, not displacements
  // Length of an arrow on either side of its voxel, as a multiple of the displacement. Not applied
  // across slices if VIEW is Z.
  float ZOOMS = 1.5;
  char VIEW = 'Z';  // the axis perpendicular to the plane
  int zSlice = 0;
};

struct ColouredPoint {
  Fvector3d position, colour;
};
using Stroke = std::vector<ColouredPoint>;

// Both functions change `zSlice` to the nearest existing plane if it is outside the volume.
std::vector<Stroke> meshStrokes(const Volume<Fvector3d> &field, PlaneSettings &settings);
std::vector<Stroke> arrowStrokes(const Volume<Fvector3d> &field, PlaneSettings &settings);

// The edges of the box around the volume.
std::vector<Stroke> boxStrokes(const Fvector3d &size);
