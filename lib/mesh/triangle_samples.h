// Samples triangles at regularly spaced points, for example to mark a surface in a volume.
#pragma once

#include "lib/mesh/mesh_files.h"

// Calls use(point) for points on a regular grid in the triangle. Each edge is divided into `steps`
// steps, which need not be a whole number. The weights must be rounded to single precision:
// with other rounding, some points would fall into the next voxel, and others, on the edge from a
// to b, would be left out or added.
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

// Calls use(neighbour, next neighbour) for each triangle around the vertex. Each pair of
// consecutive entries in its neighbour row forms a triangle with the vertex.
template <class Use>
void forEachFanTriangle(const NeighbourRows &neighbours, int vertex, Use use) {
  const auto row = neighbours[vertex];
  for (int k = 0; k < row.size(); k++) use(row[k], row.after(k));
}
