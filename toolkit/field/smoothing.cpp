/*
 * Smooths displacement fields in place, either with running means along the axes or with a
 * neighbourhood rule that respects tissue boundaries, and interpolates a field on a finer grid.
 * The functions that respect boundaries first turn the caller's labels into an edge map, which
 * then decides in every pass which vectors may move.
 */
#include "toolkit/field/smoothing.h"

#include <cstdio>

#include "lib/field/jacobian.h"
#include "lib/field/tissue_smoother.h"
#include "lib/volume/tissue_edges.h"
#include "lib/volume/trilinear.h"

namespace {

using Labels = Volume<unsigned char>;

// Smooths along each axis in turn: moves each vector by the fraction `factor` towards the mean of
// the vectors at most `reach` voxels away on the same line. Only voxels for which changes(voxel) is
// true are changed.
template <class Changes>
void smoothAlongAxes(Volume<Fvector3d> &field, int reach, float factor, Changes changes) {
  const int rows = field.rows(), columns = field.columns(), slices = field.slices();
  // Handles one line in any direction; `stride` is the distance in memory between its neighbours.
  // The window is cut off at both ends of the line, and `count` follows its size, so the mean
  // stays a mean. It always includes the current vector, so `count` is at least 1.
  const auto smoothLine = [&](Fvector3d *line, int n, size_t stride) {
    Lanes sum = {};
    int count = 0;
    const auto add = [&](int at) {
      if (at >= n) return;
      sum += toLanes(line[at * stride]);
      count++;
    };
    // Loads the first `reach` vectors; the loop below adds one more before each mean. With a reach
    // of 3, the first mean covers vectors 0 to 3.
    for (int at = 0; at < reach; at++) add(at);
    for (int at = 0; at < n; at++) {
      // Remove the vector that leaves the window. It has been smoothed in the meantime, so this is
      // not the value that was added, and the sum is only approximate.
      const int passed = at - reach - 1;
      if (passed >= 0) {
        sum -= toLanes(line[passed * stride]);
        count--;
      }
      add(at + reach);
      Fvector3d &v = line[at * stride];
      const Lanes old = toLanes(v);
      if (changes(&v - field.data())) v = toVector(old + (sum / float(count) - old) * factor);
    }
  };
#pragma omp parallel for
  // Each thread works within its own slice. Lines across slices need the second loop, which starts
  // after all slices are done.
  for (int k = 0; k < slices; k++) {
    for (int i = 0; i < rows; i++) smoothLine(field[k][i], columns, 1);
    for (int j = 0; j < columns; j++) smoothLine(field[k][0] + j, rows, columns);
  }
#pragma omp parallel for
  for (int i = 0; i < rows; i++)
    for (int j = 0; j < columns; j++) smoothLine(field[0][i] + j, slices, size_t(rows) * columns);
}

// The rule that TissueSmoother applies. It holds references, so it sees the volume changes that
// are recomputed before each pass.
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

}  // namespace

void SmoothDeformationField_FastImplementation(Volume<Fvector3d> &field) {
  puts("smoothing ...");
  smoothAlongAxes(field, 3, 0.5f, [](size_t) { return true; });
  clampToVolume(field);
  puts("End");
}

void smoothWithinTissues(Labels &labels, Volume<Fvector3d> &field, int passes, float step,
                         bool edgesAlso) {
  // Keeps the original labels, as the next line replaces the caller's volume with the edge map.
  // From here on `tissues` says where tissue is and `labels` where its boundaries are.
  const Labels tissues = std::move(labels);
  labels = findTissueEdges(tissues);
  puts("smoothing ...");
  const auto offsets = calculate_hood_byIncreasingRadius(3);
  auto changesOfVolume = Volume<float>::like(field);
  const WithinTissues rule{tissues, labels, changesOfVolume, step, edgesAlso};
  const TissueSmoother smoother(tissues, offsets, rule);
  const auto onTissue = [&](int k, int i, int j) { return labels[k][i][j] > tissue::fluid; };
  Volume<Fvector3d> next = field.copy();
  for (int pass = 0; pass < passes; pass++) {
    printf("The %dth time ...\n", pass);
    // Must come before the pass, because the rule lets boundary vectors move according to these
    // volume changes.
    Jacobians(field, onTissue,
              [&](int k, int i, int j, float change) { changesOfVolume[k][i][j] = change; });
    smoother.pass(field, next, rule);
    // The result of the pass becomes the current field, and the old one is the buffer for the next
    // pass.
    std::swap(field, next);
    int changed = 0;
    for (size_t voxel = 0; voxel < field.size(); voxel++) changed += rule.changes(voxel);
    printf("                          %d points changed!\n\n", changed);
  }
  puts("End");
  Jacobians(field, onTissue, [](int, int, int, float) {});
}

void smoothWithinTissuesAlongAxes(Labels &labels, Volume<Fvector3d> &field, int passes,
                                  bool edgesAlso) {
  labels = findTissueEdges(labels);
  puts("smoothing ...");
  for (int pass = 0; pass < passes; pass++) {
    printf("The %dth time ...\n", pass);
    // Without `edgesAlso`, any voxel off the boundaries may change, including background, unlike
    // in smoothWithinTissues. Vectors on boundaries stay but still count in the means of their
    // neighbours.
    smoothAlongAxes(field, 1, 0.75f,
                    [&](size_t voxel) { return edgesAlso || labels.data()[voxel] == 0; });
  }
  clampToVolume(field);
  puts("End");
}

Volume<Fvector3d> UpsampleDeformationField(const Volume<Fvector3d> &field, int factor) {
  Volume<Fvector3d> fine(field.rows() * factor, field.columns() * factor, field.slices() * factor);
  const float ratio = 1.0f / factor;
  CellRules rules;
  rules.lastPlane = false;
#pragma omp parallel for
  // Fine voxel 3 reads position 1.5 of the field for a factor of 2. With 4 rows, fine rows 6 and 7
  // map to 3 and 3.5, at or beyond the last row, and get 0.
  for (int k = 0; k < fine.slices(); k++)
    for (int i = 0; i < fine.rows(); i++)
      for (int j = 0; j < fine.columns(); j++)
        InterpolatedDisplacement(fine[k][i][j], field, i * ratio, j * ratio, k * ratio, rules);
  return fine;
}
