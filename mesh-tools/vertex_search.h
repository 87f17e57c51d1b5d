// Finds a suitable voxel close to a vertex.
#pragma once

#include "lib/mesh/mesh_files.h"
#include "mesh-tools/box_around.h"

// Calls use(slice, row, column) for the first voxel that satisfies found(slice, row, column). The
// search starts at the vertex position, truncated to a voxel, and continues in growing boxes that
// extend up to `reach` voxels from the vertex.
template <class T, class Found, class Use>
void searchAround(const Fvector3d &vertex, int reach, const Volume<T> &volume, Found found,
                  Use use) {
  for (int radius = 0; radius <= reach; radius++) {
    const BoxAround<T> box(volume, vertex, radius, radius);
    for (int k = box.slices.first; k <= box.slices.last; k++)
      for (int i = box.rows.first; i <= box.rows.last; i++)
        for (int j = box.columns.first; j <= box.columns.last; j++)
          if (found(k, i, j)) return use(k, i, j);
  }
}
