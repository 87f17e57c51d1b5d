// Voxels cut into pieces that a field moves one by one.
//
// What carries content along a field cuts every voxel into (2s + 1)^3 equal pieces and moves each
// by the field at its own centre. Results depend on the order of the pieces, so it is fixed:
// slices, rows, columns, and within a voxel the same again.
#pragma once

#include <vector>

#include "lib/numeric/lanes.h"
#include "lib/volume/trilinear.h"

// The pieces of one voxel, each coordinate in a row of its own, so that a loop over them works on
// several at a time. Entries from `count` to `padded` fill the last group up.
struct Pieces {
  explicit Pieces(int count)
      : count(count),
        padded((count + 3) / 4 * 4),
        row(padded),
        column(padded),
        slice(padded),
        x(padded),
        y(padded),
        z(padded) {}

  int count, padded;
  std::vector<float> row, column, slice;  // centres
  std::vector<float> x, y, z;             // displacements
};

// The distance between the centres of a voxel's pieces.
float pieceInterval(int s);

class PieceWalk {
 public:
  PieceWalk(const Volume<Fvector3d> &field, int s);

  int paddedPieces() const { return pieces_.padded; }

  // Calls visit(row, column, pieces) for every voxel of the slice for which chosen(row, column)
  // holds. Slices must be visited in order: where the field has no value a piece moves like the one
  // before it.
  template <class Chosen, class Visit>
  void slice(int slice, Chosen chosen, Visit visit) {
    bool loaded = false;
    for (int i = 0; i < field_.rows(); i++)
      for (int j = 0; j < field_.columns(); j++) {
        if (!chosen(i, j)) continue;
        if (!loaded) loadSlices(slice);
        loaded = true;
        movePieces(slice, i, j);
        visit(i, j, pieces_);
      }
  }

 private:
  // A piece's place along one axis, the same for all voxels with that index.
  struct Place {
    float coordinate, fraction;
    int index;
    bool last;
  };
  std::vector<Place> placesAlong(int n) const;
  void loadSlices(int slice);
  void movePieces(int slice, int row, int column);

  const Volume<Fvector3d> &field_;
  Volume<Lanes> slicesAround_;  // the current slice in the middle
  const int side_;              // pieces along an axis
  const std::vector<Place> rows_, columns_, slices_;
  Pieces pieces_;
  Lanes displacement_ = {};
};

// Spreads what the pieces carry over the eight voxels around the position that each moves to.
template <class T>
class PieceScatter {
 public:
  // `margin` voxels of the grid lie in front of the field's first voxel on every axis. On the
  // grid's last planes a piece goes whole to one voxel or, without `lastPlanes`, is dropped.
  PieceScatter(Volume<T> &grid, int margin, bool lastPlanes, int paddedPieces)
      : PieceScatter(grid, margin, lastPlanes, paddedPieces, 0, grid.slices()) {}
  // The same where the grid in memory is a part of one with more slices, from `firstSlice` on.
  PieceScatter(Volume<T> &part, int margin, bool lastPlanes, int paddedPieces, int firstSlice,
               int slices)
      : grid_(part),
        margin_(margin),
        firstSlice_(firstSlice),
        slices_(slices),
        lastPlanes_(lastPlanes),
        row_(paddedPieces),
        column_(row_),
        slice_(row_) {
    for (std::vector<float> &share : shares_) share.resize(row_.size());
  }

  // A voxel with the weights r, c and s along the axes takes the share weigh(r, c, s) of
  // content(piece).
  template <class Weigh, class Content>
  void add(const Pieces &pieces, Weigh weigh, Content content) {
    land(pieces, weigh);
    const unsigned lastRow = grid_.rows() - 1, lastColumn = grid_.columns() - 1,
                   lastSlice = grid_.slices() - 1;
    const size_t nextRow = grid_.columns(), nextSlice = nextRow * grid_.rows();
    for (int p = 0; p < pieces.count; p++) {
      // Negative indices are large as unsigned ones.
      const unsigned i = row_[p], j = column_[p], k = slice_[p];
      if (i > lastRow || j > lastColumn || k > lastSlice) continue;
      T *const below = &grid_[k][i][j], *const above = below + nextSlice;
      const T carried = content(p);
      const int last = (i == lastRow) + (j == lastColumn) + (k == lastSlice);
      if (last == 0) {
        below[0] += carried * shares_[0][p];
        below[nextRow] += carried * shares_[1][p];
        below[1] += carried * shares_[2][p];
        below[nextRow + 1] += carried * shares_[3][p];
        above[0] += carried * shares_[4][p];
        above[nextRow] += carried * shares_[5][p];
        above[1] += carried * shares_[6][p];
        above[nextRow + 1] += carried * shares_[7][p];
      } else if (last == 1 && lastPlanes_) {
        *below += carried * weigh(1.0f, 1.0f, 1.0f);
      }
    }
  }

 private:
  // Finds each piece's cell, and the shares of its voxels in CellWeights' order.
  template <class Weigh>
  void land(const Pieces &pieces, Weigh weigh) {
    const float rows = grid_.rows(), columns = grid_.columns(), slices = slices_;
    const float margin = margin_;
    const int firstSlice = firstSlice_;
#pragma omp simd
    for (int p = 0; p < pieces.padded; p++) {
      const float row = within(pieces.row[p] + pieces.x[p] + margin, rows);
      const float column = within(pieces.column[p] + pieces.y[p] + margin, columns);
      const float slice = within(pieces.slice[p] + pieces.z[p] + margin, slices);
      const int i = int(row), j = int(column), k = int(slice);
      row_[p] = i;
      column_[p] = j;
      slice_[p] = k - firstSlice;
      const float r1 = row - i, c1 = column - j, s1 = slice - k;
      const float r0 = 1 - r1, c0 = 1 - c1, s0 = 1 - s1;
      const float inSlice = r0 * c0 + r1 * c0 + r0 * c1 + r1 * c1;
      const float sum = inSlice * s1 + inSlice * s0;
      shares_[0][p] = weigh(r0, c0, s0) / sum;
      shares_[1][p] = weigh(r1, c0, s0) / sum;
      shares_[2][p] = weigh(r0, c1, s0) / sum;
      shares_[3][p] = weigh(r1, c1, s0) / sum;
      shares_[4][p] = weigh(r0, c0, s1) / sum;
      shares_[5][p] = weigh(r1, c0, s1) / sum;
      shares_[6][p] = weigh(r0, c1, s1) / sum;
      shares_[7][p] = weigh(r1, c1, s1) / sum;
    }
  }

  // Keeps the conversion to an index defined; what lay outside stays outside.
  static float within(float coordinate, float n) {
    coordinate = coordinate > -2 ? coordinate : -2;
    return coordinate < n ? coordinate : n;
  }

  Volume<T> &grid_;
  const int margin_, firstSlice_, slices_;
  const bool lastPlanes_;
  std::vector<int> row_, column_, slice_;  // each piece's cell
  std::vector<float> shares_[8];           // of the cell's voxels
};
