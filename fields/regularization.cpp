/*
 * Smooths a field of vectors by repeated averaging, restricted to voxels with a label. The labels
 * are first extended by a thin layer, then missing vectors inside them are filled and the field is
 * averaged onto a grid of the same size. After that, passes read one buffer and write another,
 * which are swapped each time. The labels decide which voxels count and change, while the tissue
 * edges select how firmly a voxel is held to the filled field. Extending comes first, since both
 * the filling and the edges work on the extended labels.
 */
#include "fields/regularization.h"

#include <cstdio>

#include "lib/field/field_files.h"
#include "lib/field/jacobian.h"
#include "lib/field/tissue_smoother.h"
#include "lib/volume/tissue_edges.h"

namespace {

using Labels = Volume<unsigned char>;

// Label 1 does not spread itself, so voxels that were added earlier in the same scan do not make
// the layer thicker.
void capTissue(Labels &labels, const std::vector<Ivector3d> &offsets) {
  for (int k = 0; k < labels.slices(); k++)
    for (int i = 0; i < labels.rows(); i++)
      for (int j = 0; j < labels.columns(); j++)
        if (labels[k][i][j] > 1)
          forEachNeighbour(labels, offsets, k, i, j, [](unsigned char &neighbour) {
            // Changes background only; existing tissue labels stay as they are.
            if (neighbour == 0) neighbour = 1;
          });
}

// Gives labelled voxels without an inverse the mean vector of their neighbours, from the edges of
// each gap inwards.
void fillGaps(const Labels &labels, const std::vector<Ivector3d> &offsets,
              Volume<Fvector3d> &field) {
  // Tells sumOfNeighbours() to count a neighbour once if it has a vector and not at all if it
  // lacks one.
  const struct {
    const Volume<Fvector3d> &field;
    int timesCounted(size_t voxel) const { return !lacksInverse(field.data()[voxel]); }
  } rule{field};
  // Scans until nothing more can be filled. Vectors are written in place, so a voxel filled early
  // in a scan already counts for later ones. A gap that touches no valid vector stays open, and
  // the loop still ends.
  for (bool filled = true; filled;) {
    filled = false;
    for (int k = 0; k < field.slices(); k++)
      for (int i = 0; i < field.rows(); i++)
        for (int j = 0; j < field.columns(); j++) {
          Fvector3d &v = field[k][i][j];
          if (labels[k][i][j] == 0 || !lacksInverse(v)) continue;
          const auto [sum, weight] = sumOfNeighbours(field, k, i, j, offsets, rule);
          // No neighbour has a vector yet. A later scan may find one; dividing now would be a
          // division by zero.
          if (weight == 0) continue;
          v = toVector(sum / float(weight));
          filled = true;
        }
  }
}

struct Regularization {
  const Labels &labels, &edges;
  const Volume<Fvector3d> &target;
  const RegularizationSettings &settings;

  int timesCounted(size_t voxel) const { return labels.data()[voxel] != 0; }
  bool changes(size_t voxel) const { return labels.data()[voxel] != 0; }
  // For one component with step 0.5, old value 2, mean 4 and target 0: a confidence of 0 gives 2 +
  // 0.5 * 2 = 3; a confidence of 0.5 gives 2 - 0.5 + 0.5 = 2.
  Lanes pull(size_t voxel, Lanes old, Lanes mean) const {
    const float c = edges.data()[voxel] ? settings.BoundaryConfd : settings.NonBndConfd,
                s = settings.DeformationStep;
    // With a confidence of 0, the default, there is no need to read the target.
    const Lanes held = c == 0 ? old : old + c * s * (toLanes(target.data()[voxel]) - old);
    return held + (1 - c) * s * (mean - old);
  }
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
  fillGaps(labels, offsets, field);
  // The second buffer starts as a copy, so that voxels outside the labels have the same vector in
  // both, whichever is current after a swap.
  Volume<Fvector3d> current = DownsampleDeformationField(field, 1), next = current.copy();
  const Labels edges = findTissueEdges(labels);
  printf("start ... scale=%d\n", 1);
  // Refers to the filled field, which must stay unchanged until the passes are over. That is why
  // the result is moved into it only at the end.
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

Volume<Fvector3d> DownsampleDeformationField(const Volume<Fvector3d> &field, int factor) {
  Volume<Fvector3d> coarse(field.rows() / factor, field.columns() / factor,
                           field.slices() / factor);
#pragma omp parallel for
  for (int k = 0; k < coarse.slices(); k++)
    for (int i = 0; i < coarse.rows(); i++)
      for (int j = 0; j < coarse.columns(); j++) {
        Lanes sum = {};
        int count = 0;
        // With a factor of 2, slice 3 averages the old slices 4 to 7. Slice 0 would start at -2;
        // contains() leaves only 0 and 1.
        for (int z = factor * (k - 1); z < factor * (k + 1); z++)
          for (int x = factor * (i - 1); x < factor * (i + 1); x++)
            for (int y = factor * (j - 1); y < factor * (j + 1); y++)
              if (field.contains(z, x, y) && !lacksInverse(field[z][x][y])) {
                sum += toLanes(field[z][x][y]);
                count++;
              }
        // If no vector in the block is valid, the coarse voxel is marked as lacking an inverse
        // too.
        coarse[k][i][j] = count ? toVector(sum / float(count)) : noInverse;
      }
  return coarse;
}
