// One plane of a vector field as lines: the grid as the field deforms it, or an arrow at each node.
// Positions are in voxels. They and the field's vectors have x along columns, y along rows.
#pragma once

#include <vector>

#include "lib/volume/volume.h"

struct PlaneSettings {
  Fvector3d meshColour = {110 / 255.0f, 180 / 255.0f, 110 / 255.0f};
  int GAP = 5;           // voxels between nodes
  float THRESH_LEN = 0;  // shorter arrows become points
  Fvector3d undefined = {-5000, -5000, -5000};
  bool ABSOLUTE_POS = true;  // the vectors are places, not displacements
  float ZOOMS = 1.5;         // of arrows
  char VIEW = 'Z';           // the axis across the plane
  int zSlice = 0;
};

struct ColouredPoint {
  Fvector3d position, colour;
};
using Stroke = std::vector<ColouredPoint>;

// Both move a plane number that lies outside the volume to the nearest plane.
std::vector<Stroke> meshStrokes(const Volume<Fvector3d> &field, PlaneSettings &settings);
std::vector<Stroke> arrowStrokes(const Volume<Fvector3d> &field, PlaneSettings &settings);

// The edges of a volume.
std::vector<Stroke> boxStrokes(const Fvector3d &size);
