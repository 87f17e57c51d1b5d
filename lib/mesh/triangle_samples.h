// Points spread over triangles, to carve surfaces into volumes.
#pragma once

#include "lib/mesh/mesh_files.h"

// Calls use(point) for the points of a triangle that lie `steps` steps apart along each edge; the
// number of steps need not be whole. The weights are rounded one by one: it decides which voxel a
// point falls into, and whether a point on the last edge counts.
template <class Use>
void sampleTriangle(const Fvector3d &a, const Fvector3d &b, const Fvector3d &c, float steps,
                    Use use) {
  for (int i = 0; i <= steps; i++) {
    const float u = i / steps;
    for (int j = 0; j <= steps; j++) {
      const float v = j / steps, sum = u + v;
      if (!(sum <= 1)) break;
      const float w = float(1.0 - u - v);
      use(a * u + b * v + c * w);
    }
  }
}

// Calls use(neighbour, next neighbour) for the triangles that a vertex's row describes.
template <class Use>
void forEachFanTriangle(const NeighbourRows &neighbours, int vertex, Use use) {
  const auto row = neighbours[vertex];
  for (int k = 0; k < row.size(); k++) use(row[k], row.after(k));
}
