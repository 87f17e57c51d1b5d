// Smooths a displacement field in place: every vector is pulled towards the mean of its 26
// neighbours. Neighbours that come earlier in the volume have already been smoothed.
#pragma once

#include <vector>

#include "lib/field/field_files.h"
#include "lib/numeric/lanes.h"
#include "lib/numeric/vector_geometry.h"
#include "lib/program/ordered_pipeline.h"
#include "lib/volume/neighbourhood.h"

// The members that every smoothing rule needs. Their first parameter is the index of a voxel in the
// field's data.
struct PlainSmoothing {
  float factor;

  // Whether this voxel is smoothed. If not, it still counts as a neighbour of others.
  bool changes(size_t) const { return true; }
  // Returns what is added to a vector. `toMean` is the mean of its neighbours minus the vector.
  Lanes step(size_t, Lanes toMean) const { return toMean * factor; }

  // Whether neighbours can have different weights, and the weight of each: a whole number, 0 or
  // more.
  static constexpr bool weighted = false;
  int timesCounted(size_t) const { return 1; }
};

struct NeighbourSum {
  Lanes sum = {};
  int weight = 0;
};

// Returns the weighted sum of the vectors around a voxel, which may be at the border of the field.
template <class Rule>
NeighbourSum sumOfNeighbours(const Volume<Fvector3d> &field, int k, int i, int j,
                             const std::vector<Ivector3d> &offsets, const Rule &rule) {
  NeighbourSum result;
  forEachNeighbour(field, offsets, k, i, j, [&](const Fvector3d &neighbour) {
    for (int times = rule.timesCounted(&neighbour - field.data()); times > 0; times--) {
      result.sum += toLanes(neighbour);
      result.weight++;
    }
  });
  return result;
}

// Returns the weighted mean of these vectors, or 0 if none of them is included.
template <class Rule>
Lanes meanOfNeighbours(const Volume<Fvector3d> &field, int k, int i, int j,
                       const std::vector<Ivector3d> &offsets, const Rule &rule) {
  const auto [sum, weight] = sumOfNeighbours(field, k, i, j, offsets, rule);
  return weight ? sum / float(weight) : sum;
}

// For columns `first` to `last` - 1 of a row, sums the 24 neighbouring vectors in other rows, in
// the order of the offset table. These don't change while the row is smoothed, so the whole row can
// be summed at once. The row and these columns must not be at the border of the field.
inline void sumOtherRows(const Volume<Fvector3d> &field, int k, int i, int first, int last,
                         float *__restrict sums) {
  auto row = [&](int slice, int r) { return &field[slice][r][0].x; };
  const float *a = row(k - 1, i - 1), *b = row(k - 1, i), *c = row(k - 1, i + 1),
              *d = row(k + 1, i - 1), *e = row(k + 1, i), *f = row(k + 1, i + 1),
              *g = row(k, i - 1), *h = row(k, i + 1);
  for (int n = 3 * first; n < 3 * last; n++)
    sums[n] = 0.0f + a[n - 3] + a[n] + a[n + 3] + b[n - 3] + b[n] + b[n + 3] + c[n - 3] + c[n] +
              c[n + 3] + d[n - 3] + d[n] + d[n + 3] + e[n - 3] + e[n] + e[n + 3] + f[n - 3] + f[n] +
              f[n + 3] + g[n - 3] + g[n] + g[n + 3] + h[n - 3] + h[n] + h[n + 3];
}

// Smooths one row per call, and keeps displaced positions inside the volume.
template <class Rule>
class RowSmoother {
 public:
  RowSmoother(Volume<Fvector3d> &field, const std::vector<Ivector3d> &offsets, const Rule &rule)
      : field_(field), offsets_(offsets), rule_(rule), sums_(field.columns()) {}

  void operator()(int k, int i) {
    const int columns = field_.columns();
    const bool inner =
        k > 0 && k < field_.slices() - 1 && i > 0 && i < field_.rows() - 1 && !Rule::weighted;
    if (!inner) {
      for (int j = 0; j < columns; j++) smoothWithTests(k, i, j);
      return;
    }
    sumOtherRows(field_, k, i, 1, columns - 1, &sums_[0].x);
    smoothWithTests(k, i, 0);
    const Fvector3d *row = field_[k][i];
    Lanes left = toLanes(row[0]);
    for (int j = 1; j < columns - 1; j++)
      left = pull(k, i, j, (toLanes(sums_[j]) + left + toLanes(row[j + 1])) / 26.0f);
    if (columns > 1) smoothWithTests(k, i, columns - 1);
  }

 private:
  void smoothWithTests(int k, int i, int j) {
    pull(k, i, j, meanOfNeighbours(field_, k, i, j, offsets_, rule_));
  }

  // Pulls a vector towards the mean and returns its new value. The next voxel uses this value
  // directly, because reading it back from memory would take longer than everything else.
  Lanes pull(int k, int i, int j, Lanes mean) {
    Fvector3d &v = field_[k][i][j];
    const size_t voxel = &v - field_.data();
    const Lanes old = toLanes(v);
    if (!rule_.changes(voxel)) return old;
    const Lanes pulled = old + rule_.step(voxel, mean - old);
    v = toVector(pulled);
    const int rows = field_.rows(), columns = field_.columns(), slices = field_.slices();
    if (staysInVolume(v, {i, j, k}, rows, columns, slices)) return pulled;
    clampToVolume(v, {i, j, k}, rows, columns, slices);
    return toLanes(v);
  }

  Volume<Fvector3d> &field_;
  const std::vector<Ivector3d> &offsets_;
  const Rule &rule_;
  std::vector<Fvector3d> sums_;
};

// Smooths several fields of the same size once, the n-th one with the n-th rule. `offsets` must be
// those of a 3 x 3 x 3 cube.
template <class Rule>
void smoothInPlace(const FieldFrames &fields, const std::vector<Ivector3d> &offsets,
                   const std::vector<Rule> &rules) {
  if (fields.empty()) return;
  orderedPipelines(fields.size(), fields[0]->slices(), fields[0]->rows(), 1, [&] {
    std::vector<RowSmoother<Rule>> smoothers;
    for (size_t n = 0; n < fields.size(); n++)
      smoothers.emplace_back(*fields[n], offsets, rules[n]);
    return [smoothers = std::move(smoothers)](int n, int slice, int row) mutable {
      smoothers[n](slice, row);
    };
  });
}
template <class Rule>
void smoothInPlace(Volume<Fvector3d> &field, const std::vector<Ivector3d> &offsets,
                   const Rule &rule) {
  smoothInPlace(FieldFrames{&field}, offsets, std::vector<Rule>{rule});
}

// Smooths the field once: each vector moves halfway towards the mean of its neighbours.
void SmoothDeformationField(Volume<Fvector3d> &field);
