// Smoothing of a field within labelled tissue, in passes. All voxels move at once: none sees
// another's new vector before the next pass.
#pragma once

#include <algorithm>

#include "lib/field/field_smoothing.h"

// 100 on voxels with more than 9 others around them, 0 elsewhere.
Volume<unsigned char> findTissueEdges(const Volume<unsigned char> &labels);

// Makes passes over the labelled voxels, given a rule with
//   timesCounted(voxel)      1 for neighbours that take part in the mean, 0 for others
//   changes(voxel)           and
//   pull(voxel, old, mean)   the new vector of a voxel that changes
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

  // `next` must hold the field's vectors or those of the pass before.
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
    int first, last;  // the labelled columns of a row lie from first to before last
  };

  template <class Rule>
  void smoothRow(const Volume<Fvector3d> &field, Volume<Fvector3d> &next, int k, int i,
                 const Rule &rule, std::vector<Fvector3d> &sums) const {
    const Span &span = spans_[k][i][0];
    const int rows = field.rows(), columns = field.columns(), slices = field.slices();
    // Where all neighbours count, most of the sum is made for the whole row at once.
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
