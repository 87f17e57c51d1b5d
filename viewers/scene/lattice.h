// Deformation fields as grids of lines, whose nodes stand where the field carries them. A line is a
// face with one end twice.
#pragma once

#include "lib/volume/volume.h"
#include "viewers/scene/surface_scene.h"

struct Lattice {
  std::vector<Fvector3d> positions;
  Faces faces;
};

// Grids in planes of slices: nodes every `step` rows and columns, planes every `sliceStep` slices.
// Every line is there twice, once from each end.
Lattice GenerateMeshZviews(const Volume<Fvector3d> &field, int step, int sliceStep);

// The point itself when it lies inside a volume of that size, else the other one.
Ivector3d Constraint(const Ivector3d &point, const Ivector3d &size, const Ivector3d &other);

// Without voxels the grey image colours nothing.
SurfaceScene latticeScene(const Volume<Fvector3d> &field, const Volume<unsigned char> &greyImage,
                          const SurfaceOptions &options);

// Offered: no viewer here shows it. Three planes at right angles through one voxel, with true
// triangles between their nodes.
Lattice GenerateMeshCrossView(const Volume<Fvector3d> &field, const Ivector3d &voxel, int step);
