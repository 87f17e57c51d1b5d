// Computes the centroid and the second moments of a volume's content.
#pragma once

#include <cstdio>

#include "lib/numeric/matrix_numeric.h"
#include "lib/program/files.h"
#include "lib/volume/extent.h"
#include "lib/volume/volume.h"

struct MomentRules {
  int threshold = 10;             // only brighter voxels are used
  bool weighByValue = false;      // false: all voxels have the same weight
  double sliceDistance = 1;       // slice spacing divided by voxel width
  double unit = 1;                // the moments are divided by this
  const char *format = "%5.3f ";  // for printing a moment

  // The value 204 marks voxels that are only half filled.
  int weight(unsigned char value) const { return value == 204 ? 128 : weighByValue ? value : 255; }
};

// Calls use(voxel, weight) for all voxels above the threshold.
template <class Use>
void forEachWeight(const Volume<unsigned char> &volume, const MomentRules &rules, Use use) {
  for (int k = 0; k < volume.slices(); k++)
    for (int i = 0; i < volume.rows(); i++)
      for (int j = 0; j < volume.columns(); j++)
        if (volume[k][i][j] > rules.threshold)
          use(Ivector3d{i, j, k}, rules.weight(volume[k][i][j]));
}

// Returns the centroid of the voxels above the threshold. If there are none, ends the program with
// an error message that contains `name`, the file name.
inline Fvector3d CenterOf3DImage(const Volume<unsigned char> &volume, const MomentRules &rules,
                                 const char *name) {
  Centroid centroid;
  forEachWeight(volume, rules, [&](const Ivector3d &p, int weight) { centroid.add(p, weight); });
  if (centroid.empty()) fail("%s: no voxel is brighter than %d", name, rules.threshold);
  const Fvector3d center = centroid.mean();
  printf("center=(%f, %f, %f)\n", center.x, center.y, center.z);
  return center;
}

// Returns the second moments about the centre, in the order row, column, slice, and prints them.
inline DenseMatrix MomentsOf3DImage(const Volume<unsigned char> &volume, const Fvector3d &center,
                                    const MomentRules &rules) {
  long double sums[3][3] = {}, total = 0;
  forEachWeight(volume, rules, [&](const Ivector3d &p, int weight) {
    const long double offset[3] = {p.x - center.x, p.y - center.y,
                                   (p.z - center.z) * rules.sliceDistance};
    const long double w = weight / rules.unit;
    for (int a = 0; a < 3; a++)
      for (int b = a; b < 3; b++) sums[a][b] += w * offset[a] * offset[b];
    total += weight;
  });
  DenseMatrix moments(3, 3);
  puts("moments:");
  for (int a = 0; a < 3; a++) {
    for (int b = 0; b < 3; b++) {
      moments[a][b] = sums[std::min(a, b)][std::max(a, b)] / total;
      printf(rules.format, moments[a][b]);
    }
    puts("");
  }
  return moments;
}
