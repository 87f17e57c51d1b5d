// What the density programs share: the content of a subject's voxels, carried along a field into
// the model's space without loss.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "lib/field/pieces.h"
#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"

struct Carrying {
  bool header = false, soft = true;
  int s = 1, side = 256;
};

inline OptionLines carryOptions(Carrying &c) {
  return {{switchWithValue('h', &c.header), "the field file begins with its sizes"},
          {'s', "along each axis a voxel is carried in 2 s + 1 pieces", &c.s},
          {'H', "pieces go to the nearest voxel as a whole, not in shares to those around", &c.soft,
           false},
          {'X', "side of the slices, in voxels", &c.side}};
}

// Spreads every piece's share over the voxels around the position that the piece moves to.
inline void DistributingVolume(PieceScatter<float> &scatter, const Pieces &pieces, float share) {
  scatter.add(
      pieces, [=](float r, float c, float s) { return share * s * r * c; },
      [](int) { return 1.0f; });
}

// Gives it whole to the nearest voxel.
inline void DistributingVolume_HardCase(Volume<float> &map, const Pieces &pieces, float share) {
  for (int p = 0; p < pieces.count; p++) {
    const int i = nearestIndex(pieces.row[p] + pieces.x[p], map.rows());
    const int j = nearestIndex(pieces.column[p] + pieces.y[p], map.columns());
    const int k = nearestIndex(pieces.slice[p] + pieces.z[p], map.slices());
    if (i >= 0 && j >= 0 && k >= 0) map[k][i][j] += share;
  }
}

// Carries content(voxel) of every voxel in (2s + 1)^3 pieces. Voxels without content stay out.
template <class T, class Content>
Volume<float> carryContent(const Volume<T> &subject, const Volume<Fvector3d> &field,
                           const Carrying &carrying, Content content) {
  const int s = carrying.s;
  printf("interval=%f SampleNum=%d\n", pieceInterval(s), s);
  auto map = Volume<float>::like(subject);
  PieceWalk walk(field, s);
  PieceScatter<float> scatter(map, 0, true, walk.paddedPieces());
  const double pieceShare = 8 / std::pow(4 * s + 2, 3);
  for (int z = 0; z < subject.slices(); z++) {
    printf("z=%d\n", z);
    walk.slice(
        z, [&](int i, int j) { return content(subject[z][i][j]) != 0; },
        [&](int i, int j, const Pieces &pieces) {
          const float share = float(pieceShare * content(subject[z][i][j]));
          if (carrying.soft)
            DistributingVolume(scatter, pieces, share);
          else
            DistributingVolume_HardCase(map, pieces, share);
        });
  }
  return map;
}

// The map's extremes, above 0 and below 10000.
inline void printExtremes(const Volume<float> &map) {
  float largest = 0, smallest = 10000;
  for (float density : map) {
    if (density > largest) largest = density;
    if (density < smallest) smallest = density;
  }
  printf("max=%f  min=%f\n", largest, smallest);
}
