// Threads for programs that add up what the pieces of a field carry.
#pragma once

#include <omp.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "lib/field/pieces.h"
#include "lib/program/progress.h"

// Between which slices the pieces of a field's rows land. Only voxels that counts(slice, row,
// column) picks are cut into pieces.
class Landings {
 public:
  template <class Counts>
  Landings(const Volume<Fvector3d> &field, int s, Counts counts)
      : rows_(field.rows()), spans_(size_t(field.slices()) * field.rows()) {
#pragma omp parallel
    {
      PieceWalk walk(field, s);
#pragma omp for schedule(dynamic)
      for (int z = 0; z < field.slices(); z++)
        walk.slice(
            z, [&](int row, int column) { return counts(z, row, column); },
            [&](int row, int, const Pieces &pieces) {
              Span &span = spans_[z * rows_ + row];
              for (int p = 0; p < pieces.count; p++) {
                const float slice = pieces.slice[p] + pieces.z[p];
                span.lowest = std::min(span.lowest, slice);
                span.highest = std::max(span.highest, slice);
              }
            });
    }
  }

  bool touch(int slice, int row, int first, int end) const {
    const Span &span = spans_[slice * rows_ + row];
    return span.highest > first - 2 && span.lowest < end + 1;
  }

 private:
  struct Span {
    float lowest = INFINITY, highest = -INFINITY;
  };
  size_t rows_;
  std::vector<Span> spans_;
};

// Visits the voxels of a field in order, with their pieces. Those that chosen(slice, row, column)
// does not pick are left out.
template <class Chosen>
class VoxelWalk {
 public:
  VoxelWalk(const Volume<Fvector3d> &field, int s, Chosen chosen, Progress &progress)
      : slices_(field.slices()), pieces_(field, s), chosen_(chosen), progress_(progress) {}

  int paddedPieces() const { return pieces_.paddedPieces(); }
  // Calls visit(slice, row, column, pieces).
  template <class Visit>
  void visitAll(Visit visit) {
    for (int k = 0; k < slices_; k++) {
      pieces_.slice(
          k, [&](int i, int j) { return chosen_(k, i, j); },
          [&](int i, int j, const Pieces &pieces) { visit(k, i, j, pieces); });
      progress_.step();
    }
  }

 private:
  const int slices_;
  PieceWalk pieces_;
  Chosen chosen_;
  Progress &progress_;
};

// Calls fill(first, end, walk) for the slices of a result from `first` to before `end`; the walk
// leads through all of the field's voxels that count and matter there. Every thread owns some
// slices and adds to them in the order of the pieces, so that the sums are the same for any number
// of threads. Without `split` one thread does it all.
template <class Counts, class Fill>
void fillInThreads(const Volume<Fvector3d> &field, int s, int slices, bool split, Counts counts,
                   Fill fill) {
  const int threads = split ? std::min(omp_get_max_threads(), slices) : 1;
  Progress progress("moving the pieces of voxels", (long long)threads * field.slices());
  if (threads == 1) {
    fill(0, slices, VoxelWalk(field, s, counts, progress));
    return;
  }
  const Landings landings(field, s, counts);
#pragma omp parallel for schedule(static, 1)
  for (int t = 0; t < threads; t++) {
    const int first = (long long)slices * t / threads, end = (long long)slices * (t + 1) / threads;
    const auto matters = [&](int slice, int row, int column) {
      // In the last slice a piece can move like the one before it, be that in another row.
      return (slice == field.slices() - 1 || landings.touch(slice, row, first, end)) &&
             counts(slice, row, column);
    };
    fill(first, end, VoxelWalk(field, s, matters, progress));
  }
}
