// Warps the content of a subject's voxels into the model's space. Content is moved, not resampled,
// so that its total is kept, except for content that leaves the volume.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <string>

#include "lib/field/field_files.h"
#include "lib/field/pieces.h"
#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"

inline const std::string fieldDirection =
    "\n\tThe field must map the subject to the model: invert the field of the registration with "
    "warp-inverter.\n\tThe result has as many slices as the subject. If the model has more, first "
    "enlarge the subject with box-cut-* -D, or content is lost.";

struct Carrying {
  bool header = false, soft = true;
  int s = 1, side = 256;
};

inline OptionLines carryOptions(Carrying &c) {
  return {{switchWithValue('h', &c.header), startsWithSize},
          {'s', "split each voxel into 2 s + 1 pieces along each axis", &c.s},
          {'H',
           "add each piece to the nearest voxel, instead of distributing it among the eight voxels "
           "around it",
           &c.soft, false},
          {'X', "width and height of the slices, in voxels", &c.side}};
}

// Distributes the content of each piece, `share`, among the eight voxels around its new position.
inline void DistributingVolume(PieceScatter<float> &scatter, const Pieces &pieces, float share) {
  scatter.add(
      pieces, [=](float r, float c, float s) { return share * s * r * c; },
      [](int) { return 1.0f; });
}

// Adds the content of each piece to the voxel nearest to its new position.
inline void DistributingVolume_HardCase(Volume<float> &map, const Pieces &pieces, float share) {
  for (int p = 0; p < pieces.count; p++) {
    const int i = nearestIndex(pieces.row[p] + pieces.x[p], map.rows());
    const int j = nearestIndex(pieces.column[p] + pieces.y[p], map.columns());
    const int k = nearestIndex(pieces.slice[p] + pieces.z[p], map.slices());
    if (i >= 0 && j >= 0 && k >= 0) map[k][i][j] += share;
  }
}

// Returns a map of the subject's content after the field has moved it, in (2s + 1)^3 pieces per
// voxel. content(value) returns the content of a voxel with this value.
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

// Prints the map's maximum (at least 0) and its minimum (at most 10000).
inline void printExtremes(const Volume<float> &map) {
  float largest = 0, smallest = 10000;
  for (float density : map) {
    if (density > largest) largest = density;
    if (density < smallest) smallest = density;
  }
  printf("max=%f  min=%f\n", largest, smallest);
}
