// Splits voxels into pieces and moves each piece along a displacement field.
//
// To carry volumes along a field, every voxel is split into (2s + 1)^3 equal pieces. Each piece is
// moved by the field at its own centre. Results depend on the order of the pieces, so it is fixed:
// by slice, row and column, and in the same way within a voxel.
#pragma once

#include <vector>

#include "lib/numeric/lanes.h"
#include "lib/volume/trilinear.h"

// The pieces of one voxel. Each coordinate has its own array, so that loops can process four pieces
// at a time. `padded` is `count` rounded up to a multiple of four.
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

// The distance between the centres of adjacent pieces, in voxels.
float pieceInterval(int s);

class PieceWalk {
 public:
  PieceWalk(const Volume<Fvector3d> &field, int s);

  int paddedPieces() const { return pieces_.padded; }

  // Calls visit(row, column, pieces) for every voxel of the slice for which chosen(row, column) is
  // true. Slices must be visited in order: if the field cannot be interpolated at a piece, this
  // piece moves like the one before it.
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
  // The position of a piece along one axis. It is the same for all voxels with the same index.
  struct Place {
    float coordinate, fraction;
    int index;
    bool last;
  };
  std::vector<Place> placesAlong(int n) const;
  void loadSlices(int slice);
  void movePieces(int slice, int row, int column);

  const Volume<Fvector3d> &field_;
  Volume<Lanes> slicesAround_;  // the slices before, at and after the current one
  const int side_;              // number of pieces along each axis of a voxel
  const std::vector<Place> rows_, columns_, slices_;
  Pieces pieces_;
  Lanes displacement_ = {};
};

// Distributes the content of each piece among the eight voxels around its new position.
template <class T>
class PieceScatter {
 public:
  // The field's first voxel is at index `margin` of the grid, along every axis. If `lastPlanes` is
  // set, a piece that lands on the grid's last row, column or slice is added to a single voxel;
  // otherwise it is left out. A piece that lands on two or three of these is always left out.
  PieceScatter(Volume<T> &grid, int margin, bool lastPlanes, int paddedPieces)
      : PieceScatter(grid, margin, lastPlanes, paddedPieces, 0, grid.slices()) {}
  // The same, but only part of the grid is in memory: the whole grid has `slices` slices, and
  // `part` starts at `firstSlice`. The first and last slices of `part` are incomplete
  // unless the grid starts or ends there: they lack the pieces that reach beyond `part`.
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

  // Adds content(piece) for each piece. weigh(r, c, s) returns the fraction of the content that
  // goes to a voxel with the weights r, c and s along the axes.
  template <class Weigh, class Content>
  void add(const Pieces &pieces, Weigh weigh, Content content) {
    land(pieces, weigh);
    const unsigned lastRow = grid_.rows() - 1, lastColumn = grid_.columns() - 1,
                   lastSlice = grid_.slices() - 1;
    const size_t nextRow = grid_.columns(), nextSlice = nextRow * grid_.rows();
    for (int p = 0; p < pieces.count; p++) {
      // Unsigned, so that negative indices become large and fail the same test.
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
  // Finds the eight voxels around each piece's new position, and the share of each, in the order of
  // CellWeights.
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

  // Limits coordinates so that they can be converted to int. Those outside the grid stay outside.
  static float within(float coordinate, float n) {
    coordinate = coordinate > -2 ? coordinate : -2;
    return coordinate < n ? coordinate : n;
  }

  Volume<T> &grid_;
  const int margin_, firstSlice_, slices_;
  const bool lastPlanes_;
  std::vector<int> row_, column_, slice_;  // for each piece, the first of its eight voxels
  std::vector<float> shares_[8];           // for each piece, the shares of the eight voxels
};
