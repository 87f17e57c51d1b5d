// What the density programs share: the content of a subject's voxels, carried along a field into
// the model's space without loss.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "fields/landings.h"
#include "lib/volume/volume_files.h"

// Spreads every piece's share over the voxels around the position that the piece moves to.
inline void DistributingVolume(PieceScatter<float> &scatter, const Pieces &pieces, float share) {
  scatter.add(
      pieces, [=](float r, float c, float s) { return share * s * r * c; },
      [](int) { return 1.0f; });
}

// Gives it whole to the nearest voxel. Both fill a part of a map with this many slices.
inline void DistributingVolume_HardCase(Volume<float> &part, int firstSlice, int slices,
                                        const Pieces &pieces, float share) {
  for (int p = 0; p < pieces.count; p++) {
    const int i = nearestIndex(pieces.row[p] + pieces.x[p], part.rows());
    const int j = nearestIndex(pieces.column[p] + pieces.y[p], part.columns());
    const int k = nearestIndex(pieces.slice[p] + pieces.z[p], slices);
    if (k >= 0 && part.contains(k - firstSlice, i, j)) part[k - firstSlice][i][j] += share;
  }
}

// Carries content(voxel) of every voxel in (2s + 1)^3 pieces. Voxels without content stay out.
template <class T, class Content>
Volume<float> carryContent(const Volume<T> &subject, const Volume<Fvector3d> &field, int s,
                           bool soft, Content content) {
  const int rows = subject.rows(), columns = subject.columns(), slices = subject.slices();
  printf("interval=%f SampleNum=%d\n", pieceInterval(s), s);
  for (int z = 0; z < slices; z++) printf("z=%d\n", z);
  Volume<float> map(rows, columns, slices);
  const double pieceShare = 8 / std::pow(4 * s + 2, 3);
  // Without neighbours to look at, a piece can move like the one before it, wherever that was.
  const bool split = s > 0 && std::min({rows, columns, slices}) > 1;
  fillInThreads(
      field, s, slices, split, [&](int k, int i, int j) { return content(subject[k][i][j]) != 0; },
      [&](int first, int end, auto walk) {
        // A piece is spread over two slices, so there is one more on each side.
        const int from = std::max(first - 1, 0), to = std::min(end + 1, slices);
        Volume<float> part(rows, columns, to - from);
        PieceScatter<float> scatter(part, 0, true, walk.paddedPieces(), from, slices);
        walk.visitAll([&](int k, int i, int j, const Pieces &pieces) {
          const float share = float(pieceShare * content(subject[k][i][j]));
          if (soft)
            DistributingVolume(scatter, pieces, share);
          else
            DistributingVolume_HardCase(part, from, slices, pieces, share);
        });
        std::copy_n(part[first - from][0], size_t(end - first) * rows * columns, map[first][0]);
      });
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
