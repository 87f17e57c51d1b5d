// Closed surfaces as solid volumes: placed, carved into voxels and filled.
#pragma once

#include "lib/mesh/mesh_files.h"
#include "lib/program/option_lines.h"
#include "lib/volume/extent.h"

constexpr int solidSide = 256;  // of the slices

struct SolidSettings {
  int max_nbr = 9;
  float XY_Enlarge = 1, Z_THICKINK = 1;
  // How near to a voxel's centre a point of the surface must lie to mark it: 0.5 takes all.
  float Compactness = 0.5;

  OptionLines options();
  // For after the options have been read.
  void check() const;
};

struct ClosedSurface {
  std::string path;
  std::vector<Fvector3d> positions;
  Faces faces;
};
ClosedSurface readClosedSurface(const char *vertexPath, const char *facePath,
                                const SolidSettings &settings);

// The mean vertex in whole voxels.
Fvector3d centerOf(const ClosedSurface &surface);

struct Solid {
  Volume<unsigned char> volume;  // 255 on 0
  Extent box;                    // of the surface's vertices, within the volume
};

// The voxels through which the surface passes, with the centre in the volume's middle. The surface
// is sampled `step` times a voxel.
Solid carveSurface(ClosedSurface surface, const Fvector3d &center, const SolidSettings &settings,
                   int slices, float step);

// Marks all that a carved surface encloses.
void fillInterior(Volume<unsigned char> &volume);
