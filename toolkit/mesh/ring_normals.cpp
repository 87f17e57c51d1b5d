/*
 * Sums a unit normal per triangle, so large triangles weigh no more than small ones.
 */
#include "toolkit/mesh/ring_normals.h"

#include "lib/numeric/vector_geometry.h"

std::vector<Fvector3d> find_norms(const std::vector<Fvector3d> &positions,
                                  const NeighbourRows &neighbours) {
  std::vector<Fvector3d> normals(positions.size());
  for (int v = 0; v < int(positions.size()); v++) {
    const auto row = neighbours[v];
    Fvector3d sum = {0, 0, 0};
    for (int k = 0; k < row.size(); k++) {
      // The later neighbour comes first: {1, 0, 0} followed by {0, 1, 0} around the origin gives
      // {0, 0, -1}.
      const Fvector3d n =
          crossProduct(positions[row.after(k)] - positions[v], positions[row[k]] - positions[v]);
      sum = sum + dividedByLength(n, Fvector3dmag(n));
    }
    normals[v] = dividedByLength(sum, Fvector3dmag(sum));
  }
  return normals;
}
