// Deformation fields as grids of lines. The field's displacements are added to the positions of the
// nodes. A line is stored as a face that names one of its ends twice.
#pragma once

#include "lib/volume/volume.h"
#include "viewers/scene/surface_scene.h"

struct Lattice {
  std::vector<Fvector3d> positions;
  Faces faces;
};

// One grid in every `sliceStep`-th slice, with a node every `step` rows and columns. Every line is
// stored twice, once from each end.
Lattice GenerateMeshZviews(const Volume<Fvector3d> &field, int step, int sliceStep);

// Returns `point` if it lies inside a volume of that size, otherwise `other`.
Ivector3d Constraint(const Ivector3d &point, const Ivector3d &size, const Ivector3d &other);

// Builds the scene for the grids of GenerateMeshZviews. If `greyImage` has voxels, their
// intensities set the brightness of the lines.
SurfaceScene latticeScene(const Volume<Fvector3d> &field, const Volume<unsigned char> &greyImage,
                          const SurfaceOptions &options);

// For your own programs; no viewer here shows it. Three orthogonal planes through one voxel, with
// real triangles between their nodes.
Lattice GenerateMeshCrossView(const Volume<Fvector3d> &field, const Ivector3d &voxel, int step);
