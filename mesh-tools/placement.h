// Places a mesh in a volume that is enlarged with it.
#pragma once

#include "lib/mesh/mesh_files.h"
#include "lib/volume/volume.h"

// Moves `center` to the middle of the volume and scales the mesh about it, just as the volume
// itself is enlarged. `path` names the mesh in error messages.
template <class T>
void placeInMiddle(const std::string &path, std::vector<Fvector3d> &positions,
                   const Fvector3d &center, const Volume<T> &volume, float XY_Enlarge,
                   float Z_THICKINK) {
  for (Fvector3d &p : positions)
    p = {volume.rows() / 2 + (p.x - center.x) * XY_Enlarge,
         volume.columns() / 2 + (p.y - center.y) * XY_Enlarge,
         volume.slices() / 2 + (p.z - center.z) * Z_THICKINK};
  checkPositions(path, positions, " after zooming");
}
