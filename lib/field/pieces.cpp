/*
 * Works out where the pieces of a voxel lie and which displacement each one gets. The constructor
 * tabulates the positions along each axis once, since they don't depend on the other two axes. For
 * a chosen voxel, movePieces() combines three table entries per piece and interpolates in
 * slicesAround_, so loadSlices() must have run for the same slice before.
 */
#include "lib/field/pieces.h"

#include <algorithm>

#include "lib/program/fail.h"

namespace {

int piecesAlongAxis(int s) {
  if (s < 0 || s > 100)
    fail("each voxel is split into 2 n + 1 pieces along each axis; n must be 0 to 100, not %d", s);
  return 2 * s + 1;
}

}  // namespace

float pieceInterval(int s) {
  return float(1.0 / piecesAlongAxis(s));
}

// The tables need side_, so it must stay declared before them.
PieceWalk::PieceWalk(const Volume<Fvector3d> &field, int s)
    : field_(field),
      slicesAround_(field.rows(), field.columns(), 3),
      side_(piecesAlongAxis(s)),
      rows_(placesAlong(field.rows())),
      columns_(placesAlong(field.columns())),
      slices_(placesAlong(field.slices())),
      pieces_(side_ * side_ * side_) {}

std::vector<PieceWalk::Place> PieceWalk::placesAlong(int n) const {
  std::vector<Place> places;
  const int s = side_ / 2;
  const float interval = pieceInterval(s);
  for (int i = 0; i < n; i++)
    for (int offset = -s; offset <= s; offset++) {
      const float coordinate = i + offset * interval;
      // With s = 1, voxel 2 has a piece at 1.667: index 1, fraction 0.667. Truncation goes towards
      // zero, so the piece at -0.333 gets index 0 and fraction -0.333, and is extrapolated.
      const int index = int(coordinate);
      places.push_back({coordinate, coordinate - index, index, index == n - 1});
    }
  return places;
}

void PieceWalk::loadSlices(int slice) {
  for (int k = 0; k < 3; k++) {
    const int from = slice + k - 1;
    // A slot outside the field keeps its old content. movePieces() doesn't read it, because no
    // index is below 0 and pieces in the last slice aren't interpolated.
    if (from < 0 || from >= field_.slices()) continue;
    const Fvector3d *begin = field_[from][0];
    std::transform(begin, begin + size_t(field_.rows()) * field_.columns(), slicesAround_[k][0],
                   toLanes);
  }
}

void PieceWalk::movePieces(int slice, int row, int column) {
  const Place *rows = &rows_[row * side_], *columns = &columns_[column * side_],
              *slices = &slices_[slice * side_];
  int p = 0;
  for (int k = 0; k < side_; k++)
    for (int l = 0; l < side_; l++)
      for (int m = 0; m < side_; m++, p++) {
        const Place &r = rows[l], &c = columns[m], &s = slices[k];
        const int last = r.last + c.last + s.last;
        const int near = s.index - slice + 1;  // index in slicesAround_
        if (last == 0) {
          const Cell cell{Cell::interior, r.index,    c.index,   near,
                          r.fraction,     c.fraction, s.fraction};
          displacement_ =
              cellMean(CellWeights(cell), cell, slicesAround_, [](Lanes v) { return v; });
        } else if (last == 1) {
          // With two or three last planes neither branch runs, and displacement_ carries over,
          // even from the previous voxel.
          displacement_ = slicesAround_[near][r.index][c.index];
        }
        pieces_.row[p] = r.coordinate;
        pieces_.column[p] = c.coordinate;
        pieces_.slice[p] = s.coordinate;
        pieces_.x[p] = displacement_[0];
        pieces_.y[p] = displacement_[1];
        pieces_.z[p] = displacement_[2];
      }
}
