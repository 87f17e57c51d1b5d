// Neighbourhoods of a voxel: tables of offsets (x is the row, y the column, z the slice), and the
// six face neighbours.
//
// Each offset is divided by the voxel proportion of its axis, so that a neighbourhood has the same
// size in millimetres along each axis even if slices are thicker. After rounding to whole voxels,
// offsets can occur several times; duplicates are kept.
#pragma once

#include <vector>

#include "lib/volume/volume.h"

struct VoxelProportions {
  float x = 1, y = 1, z = 1;
};

// Returns the offsets within a ball, not rounded, ordered by x, then y, then z.
std::vector<Fvector3d> calculate_hood_special(int radius, const VoxelProportions &proportions = {});

inline int truncated(float offset) {
  return int(offset);
}

// Returns the integer offsets of a cube, centre first, then shell by shell. An even side is rounded
// up to the next odd one. If all proportions are 1, entries 1 to 26 are the direct neighbours. The
// table of a larger cube begins with that of a smaller one.
std::vector<Ivector3d> offsetsByShell(int side, const VoxelProportions &proportions = {},
                                      int (*wholeVoxels)(float offset) = truncated);

// The same, but prints the number of offsets.
std::vector<Ivector3d> calculate_hood_byIncreasingRadius(int side,
                                                         const VoxelProportions &proportions = {});

// Calls use(voxel) for all neighbours inside the volume, in the order of `offsets`, and returns
// their number. The first offset, the voxel itself, is skipped.
template <class Grid, class Use>
int forEachNeighbour(Grid &volume, const std::vector<Ivector3d> &offsets, int slice, int row,
                     int column, Use use) {
  int count = 0;
  for (size_t n = 1; n < offsets.size(); n++) {
    const Ivector3d voxel = Ivector3d{row, column, slice} + offsets[n];
    if (!volume.contains(voxel)) continue;
    use(volume[voxel]);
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

// Returns a volume in which each voxel has the value classify(label, neighbours). label(voxel)
// converts a voxel to its label. The outermost voxels of the volume are 0.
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
