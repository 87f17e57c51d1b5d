// Converts closed surfaces to solid volumes.
#pragma once

#include "lib/mesh/mesh_files.h"
#include "lib/program/option_lines.h"
#include "lib/volume/extent.h"

constexpr int solidSide = 256;  // width and height of the slices

struct SolidSettings {
  int max_nbr = 9;
  float XY_Enlarge = 1, Z_THICKINK = 1;
  // A point of the surface marks a voxel if it is at most this far from the voxel's centre along
  // each axis. At 0.5, every point marks a voxel.
  float Compactness = 0.5;

  OptionLines options();
  // Call this after reading the options. Ends the program if a value is invalid. Prints max_nbr and
  // Compactness.
  void check() const;
};

struct ClosedSurface {
  std::string path;
  std::vector<Fvector3d> positions;
  Faces faces;
};
ClosedSurface readClosedSurface(const char *vertexPath, const char *facePath,
                                const SolidSettings &settings);

// Returns the mean position of the vertices, truncated to whole voxels.
Fvector3d centerOf(const ClosedSurface &surface);

struct Solid {
  Volume<unsigned char> volume;  // 255 if marked, otherwise 0
  Extent box;                    // bounding box of the vertices, clipped to the volume
};

// Moves `center` to the middle of a new volume and marks the voxels through which the surface
// passes. `step` is the number of samples per voxel along each triangle's longest edge.
Solid carveSurface(ClosedSurface surface, const Fvector3d &center, const SolidSettings &settings,
                   int slices, float step);

// Also marks all voxels that the marked surface encloses. Warns if there are none. `path` names the
// surface in the warning.
void fillInterior(const std::string &path, Volume<unsigned char> &volume);
