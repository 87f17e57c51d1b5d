// The surroundings of a voxel: its face neighbours (at the end), and tables of offsets, x along
// rows, y along columns, z along slices.
//
// Each offset is divided by the voxel proportion of its axis, so that a neighbourhood is round in
// millimetres on a grid with thicker slices. Offsets then repeat; none is left out.
#pragma once

#include <vector>

#include "lib/volume/volume.h"

struct VoxelProportions {
  float x = 1, y = 1, z = 1;
};

// The offsets within a ball, fractions included, ordered by x, then y, then z.
std::vector<Fvector3d> calculate_hood_special(int radius, const VoxelProportions &proportions = {});

inline int truncated(float offset) {
  return int(offset);
}

// The offsets of a cube in whole voxels, centre first and then shell by shell; a cube of
// even side n is that of side n + 1. Entries 1 to 26 are a voxel's neighbours. The table's start is
// the table of a smaller cube.
std::vector<Ivector3d> offsetsByShell(int side, const VoxelProportions &proportions = {},
                                      int (*wholeVoxels)(float offset) = truncated);

// The same with a line about the table's length.
std::vector<Ivector3d> calculate_hood_byIncreasingRadius(int side,
                                                         const VoxelProportions &proportions = {});

// Calls use(voxel) for the neighbours that lie in the volume, in the order of such a table, and
// returns how many there are. The table's first entry, the voxel itself, is passed over.
template <class Grid, class Use>
int forEachNeighbour(Grid &volume, const std::vector<Ivector3d> &offsets, int slice, int row,
                     int column, Use use) {
  int count = 0;
  for (size_t n = 1; n < offsets.size(); n++) {
    const Ivector3d &o = offsets[n];
    if (!volume.contains(slice + o.z, row + o.x, column + o.y)) continue;
    use(volume[slice + o.z][row + o.x][column + o.y]);
    count++;
  }
  return count;
}

// The labels of a voxel's six face neighbours.
struct FaceNeighbours {
  unsigned char labels[6];

  int count(unsigned char label) const {
    int n = 0;
    for (unsigned char neighbour : labels) n += neighbour == label;
    return n;
  }
};

// classify(label, neighbours) for every voxel, 0 on the volume's outer faces. label(voxel) is the
// label of a voxel.
template <class T, class Label, class Classify>
Volume<unsigned char> classifyByFaceNeighbours(const Volume<T> &volume, Label label,
                                               Classify classify) {
  auto classes = Volume<unsigned char>::like(volume);
#pragma omp parallel for
  for (int k = 1; k < volume.slices() - 1; k++)
    for (int i = 1; i < volume.rows() - 1; i++)
      for (int j = 1; j < volume.columns() - 1; j++)
        classes[k][i][j] =
            classify(label(volume[k][i][j]),
                     FaceNeighbours{{label(volume[k - 1][i][j]), label(volume[k + 1][i][j]),
                                     label(volume[k][i - 1][j]), label(volume[k][i + 1][j]),
                                     label(volume[k][i][j - 1]), label(volume[k][i][j + 1])}});
  return classes;
}
