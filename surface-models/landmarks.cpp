/*
 * Turns marked voxels into points, finds nearest points of one kind, and can centre a model on the
 * landmarks. The PointsByKind constructor builds one search structure per kind, and nearestTo asks
 * only the one that belongs to the kind of the starting point. A starting point whose kind has no
 * structure keeps its initial entry.
 */
#include "surface-models/landmarks.h"

#include <cmath>
#include <cstdio>

#include "lib/mesh/mesh_files.h"

Landmarks Stack3DlandmarksTO1D(const Volume<unsigned char> &image) {
  Landmarks landmarks;
  for (int k = 0; k < image.slices(); k++)
    for (int i = 0; i < image.rows(); i++)
      for (int j = 0; j < image.columns(); j++)
        if (image[k][i][j]) landmarks.add({float(i), float(j), float(k)});
  printf("There are %d landmarks!\n", landmarks.count());
  return landmarks;
}

PointsByKind::PointsByKind(const std::vector<Fvector3d> &points,
                           const std::vector<unsigned char> &kinds, int step)
    : points_(points) {
  for (unsigned char kind : kinds)
    if (!ofKind_.count(kind)) ofKind_.emplace(kind, NearestPoints(points, step, kinds, kind));
}

std::vector<NearestPoints::Found> PointsByKind::nearestTo(const std::vector<Fvector3d> &from,
                                                          const std::vector<unsigned char> &kinds,
                                                          int step, float beyond) const {
  // Each pass writes only its own entry and the map is only read, so the threads need no lock.
  // `beyond` is a square while the search takes a length, hence the root; candidates are still
  // compared by their squares.
  std::vector<NearestPoints::Found> found(from.size());
#pragma omp parallel for schedule(dynamic, 64)
  for (int p = 0; p < int(from.size()); p += step)
    if (const auto points = ofKind_.find(kinds[p]); points != ofKind_.end())
      found[p] = points->second.nearest(from[p], std::sqrt(beyond), [&](int other) {
        return squaredLength(from[p] - points_[other]);
      });
  return found;
}

void printWithoutLandmark(int vertex) {
  printf("HERE!!! i=%d %d\n", vertex, -1);
}

void MoveModel2CenterOfSubject(std::vector<Fvector3d> &positions, const Landmarks &landmarks) {
  if (landmarks.count() == 0) return;
  const auto printed = [](const char *name, const Fvector3d &centre) {
    printf("%s: (%f,%f,%f)\n", name, centre.x, centre.y, centre.z);
    return centre;
  };
  const Fvector3d subject = printed("subject", meanPosition(landmarks.points));
  const Fvector3d way = subject - printed("model", meanPosition(positions));
  for (Fvector3d &p : positions) p = p + way;
  printed("model", meanPosition(positions));
}
