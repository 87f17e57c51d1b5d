// Reads the point lists of the landmark programs.
#pragma once

#include <vector>

#include "lib/field/field_files.h"

inline void printInvalidList(const char *path) {
  printf("\n\nThis is invalidate file: %s\n", path);
}

// Returns false if the file cannot be opened. Ends the program if it is a text file.
inline bool readPoints(const char *path, std::vector<Fvector3d> &points) {
  if (!canOpen(path)) {
    printInvalidList(path);
    return false;
  }
  points = readPointList(path);
  printf("there are totoally %d landmarks!\n", int(points.size()));
  return true;
}

// Reads the targets of the points in the first list, `from`. Ends the program if one is missing.
inline std::vector<Fvector3d> readTargets(const char *path, const std::vector<Fvector3d> &points,
                                          const char *from) {
  if (!canOpen(path)) printInvalidList(path);
  const std::vector<Fvector3d> targets = readPointList(path);
  if (targets.size() < points.size()) printInvalidList(path);
  requireTargets(points, from, targets, path);
  return targets;
}

inline void printPointAtOrigin(int n, const Fvector3d &p, const Ivector3d &voxel) {
  if (voxel.x == 0 && voxel.y == 0 && voxel.z == 0)
    printf("position %d: (%f,%f,%f)\n", n, p.x, p.y, p.z);
}
