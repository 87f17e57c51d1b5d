#include "fields/regularization.h"

#include <algorithm>
#include <cstdio>

#include "lib/field/field_smoothing.h"
#include "lib/field/jacobian.h"
#include "lib/volume/tissue_edges.h"
#include "lib/volume/trilinear.h"
#include "lib/volume/volume_files.h"

namespace {

using Labels = Volume<unsigned char>;

void capTissue(Labels &labels, const std::vector<Ivector3d> &offsets) {
  for (int k = 0; k < labels.slices(); k++)
    for (int i = 0; i < labels.rows(); i++)
      for (int j = 0; j < labels.columns(); j++)
        if (labels[k][i][j] > 1)
          forEachNeighbour(labels, offsets, k, i, j, [](unsigned char &neighbour) {
            if (neighbour == 0) neighbour = 1;
          });
}

// 100 on voxels with more than 9 others around them, 0 elsewhere.
Labels findEdges(const Labels &labels) {
  puts("\nfinding edges ...");
  auto edges = Labels::like(labels);
#pragma omp parallel for
  for (int k = 1; k < labels.slices() - 1; k++)
    for (int i = 1; i < labels.rows() - 1; i++)
      for (int j = 1; j < labels.columns() - 1; j++) {
        int others = 0;
        for (int z = k - 1; z <= k + 1; z++)
          for (int x = i - 1; x <= i + 1; x++)
            for (int y = j - 1; y <= j + 1; y++) others += labels[z][x][y] != labels[k][i][j];
        if (others > 9) edges[k][i][j] = 100;
      }
  return edges;
}

// Makes passes over the labelled voxels, given a rule with
//   timesCounted(voxel)      1 for neighbours that take part in the mean, 0 for others
//   changes(voxel)           and
//   pull(voxel, old, mean)   the new vector of a voxel that changes
class TissueSmoother {
 public:
  template <class Rule>
  TissueSmoother(const Labels &labels, const std::vector<Ivector3d> &offsets, const Rule &rule)
      : offsets_(offsets),
        surrounded_(Labels::like(labels)),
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
      clampToVolume(v, i, j, k, rows, columns, slices);
    }
  }

  const std::vector<Ivector3d> &offsets_;
  Labels surrounded_;
  Volume<Span> spans_;
};

struct Regularization {
  const Labels &labels, &edges;
  const Volume<Fvector3d> &target;
  const RegularizationSettings &settings;

  int timesCounted(size_t voxel) const { return labels.data()[voxel] != 0; }
  bool changes(size_t voxel) const { return labels.data()[voxel] != 0; }
  Lanes pull(size_t voxel, Lanes old, Lanes mean) const {
    const float c = edges.data()[voxel] ? settings.BoundaryConfd : settings.NonBndConfd,
                s = settings.DeformationStep;
    // The usual confidence of 0 spares the reading of the target.
    const Lanes held = c == 0 ? old : old + c * s * (toLanes(target.data()[voxel]) - old);
    return held + (1 - c) * s * (mean - old);
  }
};

struct WithinTissues {
  const Labels &labels, &edges;
  const Volume<float> &changesOfVolume;
  float step;
  bool edgesAlso;

  int timesCounted(size_t) const { return 1; }
  bool changes(size_t voxel) const {
    const double change = changesOfVolume.data()[voxel];
    return labels.data()[voxel] != 0 &&
           (edges.data()[voxel] == 0 || edgesAlso || change <= 0.3 || change > 3);
  }
  Lanes pull(size_t, Lanes old, Lanes mean) const { return old + (mean - old) * step; }
};

void reportJacobians(const Volume<Fvector3d> &field, const Labels &labels) {
  Jacobians(
      field, [&](int k, int i, int j) { return labels[k][i][j] > tissue::fluid; },
      [](int, int, int, float) {});
}

}  // namespace

void SmoothDeformationFieldByRegularization(Labels &labels, Volume<Fvector3d> &field,
                                            const RegularizationSettings &settings) {
  puts("smoothing ...");
  const auto offsets = calculate_hood_byIncreasingRadius(3);
  capTissue(labels, offsets);
  WriteImg("cap.img", labels);

  printf("initial scale=%d\n", 1);
  Volume<Fvector3d> current = DownsampleDeformationField(field, 1), next = current.copy();
  const Labels edges = findEdges(labels);
  printf("start ... scale=%d\n", 1);
  const Regularization rule{labels, edges, field, settings};
  const TissueSmoother smoother(labels, offsets, rule);
  for (int pass = 0; pass < settings.passes; pass++) {
    printf("The %dth time ...\n", pass);
    reportJacobians(current, labels);
    smoother.pass(current, next, rule);
    std::swap(current, next);
    puts("");
  }
  puts("End");
  reportJacobians(current, labels);
  field = std::move(current);
}

void smoothWithinTissues(Labels &labels, Volume<Fvector3d> &field, int passes, float step,
                         bool edgesAlso) {
  const Labels tissues = std::move(labels);
  labels = findEdges(tissues);
  puts("smoothing ...");
  const auto offsets = calculate_hood_byIncreasingRadius(3);
  auto changesOfVolume = Volume<float>::like(field);
  const WithinTissues rule{tissues, labels, changesOfVolume, step, edgesAlso};
  const TissueSmoother smoother(tissues, offsets, rule);
  Volume<Fvector3d> next = field.copy();
  for (int pass = 0; pass < passes; pass++) {
    printf("The %dth time ...\n", pass);
    Jacobians(
        field, [&](int k, int i, int j) { return labels[k][i][j] > tissue::fluid; },
        [&](int k, int i, int j, float change) { changesOfVolume[k][i][j] = change; });
    smoother.pass(field, next, rule);
    std::swap(field, next);
    int changed = 0;
    for (size_t voxel = 0; voxel < field.size(); voxel++) changed += rule.changes(voxel);
    printf("                          %d points changed!\n\n", changed);
  }
  puts("End");
  reportJacobians(field, labels);
}

void smoothWithinTissuesAlongAxes(Labels &labels, Volume<Fvector3d> &field, int passes,
                                  bool edgesAlso) {
  labels = findEdges(labels);
  puts("smoothing ...");
  for (int pass = 0; pass < passes; pass++) {
    printf("The %dth time ...\n", pass);
    smoothAlongAxes(field, 1, 0.75f,
                    [&](size_t voxel) { return edgesAlso || labels.data()[voxel] == 0; });
  }
  clampToVolume(field);
  puts("End");
}

Volume<Fvector3d> DownsampleDeformationField(const Volume<Fvector3d> &field, int factor) {
  Volume<Fvector3d> coarse(field.rows() / factor, field.columns() / factor,
                           field.slices() / factor);
#pragma omp parallel for
  for (int k = 0; k < coarse.slices(); k++)
    for (int i = 0; i < coarse.rows(); i++)
      for (int j = 0; j < coarse.columns(); j++) {
        Lanes sum = {};
        int count = 0;
        for (int z = factor * (k - 1); z < factor * (k + 1); z++)
          for (int x = factor * (i - 1); x < factor * (i + 1); x++)
            for (int y = factor * (j - 1); y < factor * (j + 1); y++)
              if (field.contains(z, x, y)) {
                sum += toLanes(field[z][x][y]);
                count++;
              }
        coarse[k][i][j] = toVector(sum / float(count));
      }
  return coarse;
}

Volume<Fvector3d> UpsampleDeformationField(const Volume<Fvector3d> &field, int factor) {
  Volume<Fvector3d> fine(field.rows() * factor, field.columns() * factor, field.slices() * factor);
  const float ratio = 1.0f / factor;
  CellRules rules;
  rules.lastPlane = false;
#pragma omp parallel for
  for (int k = 0; k < fine.slices(); k++)
    for (int i = 0; i < fine.rows(); i++)
      for (int j = 0; j < fine.columns(); j++)
        InterpolatedDisplacement(fine[k][i][j], field, i * ratio, j * ratio, k * ratio, rules);
  return fine;
}
