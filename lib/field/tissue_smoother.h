// Smooths a field within labelled tissue, in passes. Each pass only uses the vectors from before
// the pass.
#pragma once

#include <algorithm>

#include "lib/field/field_smoothing.h"

// Returns 100 for voxels with more than 9 neighbours that have another label, and 0 for all others.
// The outermost voxels of the volume are always 0.
Volume<unsigned char> findTissueEdges(const Volume<unsigned char> &labels);

// Runs the passes. The rule needs these members, where `voxel` is an index into the field's data:
//   timesCounted(voxel)      1 for neighbours that are included in the mean, 0 for others
//   changes(voxel)           whether the voxel is smoothed
//   pull(voxel, old, mean)   the new vector of such a voxel
class TissueSmoother {
 public:
  template <class Rule>
  TissueSmoother(const Volume<unsigned char> &labels, const std::vector<Ivector3d> &offsets,
                 const Rule &rule)
      : offsets_(offsets),
        surrounded_(Volume<unsigned char>::like(labels)),
        spans_(labels.rows(), 1, labels.slices()) {
#pragma omp parallel for
    for (int k = 0; k < labels.slices(); k++)
      for (int i = 0; i < labels.rows(); i++) {
        const unsigned char *row = labels[k][i];
        const auto labelled = [](unsigned char label) { return label != 0; };
        Span &span = spans_[k][i][0];
        span.first = std::find_if(row, row + labels.columns(), labelled) - row;
        span.last = labels.columns();
        while (span.last > span.first && row[span.last - 1] == 0) span.last--;
        for (int j = span.first; j < span.last; j++) {
          int counted = 0;
          forEachNeighbour(labels, offsets, k, i, j, [&](const unsigned char &neighbour) {
            counted += rule.timesCounted(&neighbour - labels.data());
          });
          surrounded_[k][i][j] = counted == 26;
        }
      }
  }

  // Smooths `field` into `next`. In each row, only the voxels from the first to the last labelled
  // one are written, so `next` must already contain the vectors of the field or of an earlier pass.
  template <class Rule>
  void pass(const Volume<Fvector3d> &field, Volume<Fvector3d> &next, const Rule &rule) const {
#pragma omp parallel
    {
      std::vector<Fvector3d> sums(field.columns());
#pragma omp for schedule(dynamic)
      for (int k = 0; k < field.slices(); k++)
        for (int i = 0; i < field.rows(); i++) smoothRow(field, next, k, i, rule, sums);
    }
  }

 private:
  struct Span {
    int first, last;  // all labelled voxels of a row are in columns first to last - 1
  };

  template <class Rule>
  void smoothRow(const Volume<Fvector3d> &field, Volume<Fvector3d> &next, int k, int i,
                 const Rule &rule, std::vector<Fvector3d> &sums) const {
    const Span &span = spans_[k][i][0];
    const int rows = field.rows(), columns = field.columns(), slices = field.slices();
    // Sum the neighbours in other rows for the whole row at once. Only voxels whose 26 neighbours
    // are all included in the mean use these sums.
    if (k > 0 && k < slices - 1 && i > 0 && i < rows - 1)
      sumOtherRows(field, k, i, std::max(span.first, 1), std::min(span.last, columns - 1),
                   &sums[0].x);
    const Fvector3d *row = field[k][i];
    for (int j = span.first; j < span.last; j++) {
      const size_t voxel = &row[j] - field.data();
      Fvector3d &v = next[k][i][j];
      v = row[j];
      if (!rule.changes(voxel)) continue;
      const Lanes mean =
          surrounded_[k][i][j]
              ? (toLanes(sums[j]) + toLanes(row[j - 1]) + toLanes(row[j + 1])) / 26.0f
              : meanOfNeighbours(field, k, i, j, offsets_, rule);
      v = toVector(rule.pull(voxel, toLanes(row[j]), mean));
      clampToVolume(v, {i, j, k}, rows, columns, slices);
    }
  }

  const std::vector<Ivector3d> &offsets_;
  Volume<unsigned char> surrounded_;
  Volume<Span> spans_;
};
