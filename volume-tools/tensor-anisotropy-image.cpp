// Computes an anisotropy map from diffusion tensors.
#include <algorithm>
#include <cmath>

#include "lib/program/option_lines.h"
#include "lib/volume/tensors.h"
#include "lib/volume/volume_files.h"

// From 0 (isotropic) to 208 (diffusion in one direction only).
unsigned char anisotropy(const DTItensor &tensor) {
  // Relates the spread of the eigenvalues around their mean to their size. For 1, 0 and 0 the
  // spread is 2/3 and the size 1, which gives 255 * 0.816, cut off to 208.
  const Fvector3d l = eigenvalues(tensor);
  const float mean = (l.x + l.y + l.z) / 3;
  const float spread =
      (l.x - mean) * (l.x - mean) + (l.y - mean) * (l.y - mean) + (l.z - mean) * (l.z - mean);
  const float size = l.x * l.x + l.y * l.y + l.z * l.z;
  // The small constant prevents a division by zero and hardly matters for eigenvalues around 1.
  // For 0.001, 0 and 0 it is as large as the size itself, and the result falls from 208 to 147.
  return std::min(255.0, 255 * std::sqrt(spread / (size + 1e-6)));
}

Volume<unsigned char> CalculateFAmapFromDTI(const Volume<DTItensor> &tensors) {
  auto map = Volume<unsigned char>::like(tensors);
  int begun = 0;  // so that the printed numbers ascend, whichever thread comes first
#pragma omp parallel for schedule(dynamic)
  // Each thread writes only to the slice it is working on, so the map itself needs no lock.
  for (int k = 0; k < map.slices(); k++) {
#pragma omp critical
    // Counting and printing share one critical section; otherwise two threads could print the same
    // number or swap the order.
    printf("z=%d\n", begun++);
    for (int i = 0; i < map.rows(); i++)
      for (int j = 0; j < map.columns(); j++)
        if (!isZero(tensors[k][i][j])) map[k][i][j] = anisotropy(tensors[k][i][j]);
  }
  return map;
}

int main(int argc, char **argv) {
  int side = 256;
  readOptionLines(argc, argv, 2,
                  "<tensors> <anisotropy>\n\tVoxels are the fractional anisotropy (0 to 1) times "
                  "208.\n\tTensors must have six floats per voxel: xx, yy, zz, xy, xz and yz, in "
                  "um^2/ms (values around 1). In mm^2/s they give results that are too low.",
                  {{'s', "width and height of the slices, in voxels", &side}});
  const auto tensors = ReadImg<DTItensor>(argv[1], side, side);
  checkTensors(argv[1], tensors);
  // Stays 0 if all tensors are zero, and then the warning is skipped.
  float largest = 0;  // three times the mean diffusivity; about 9 in water
  for (const DTItensor &t : tensors) largest = std::max(largest, t.Dxx + t.Dyy + t.Dzz);
  if (largest > 0 && largest < 0.1)
    warn("%s: the tensors are too small for um^2/ms; multiply them by 1000 if they are in mm^2/s",
         argv[1]);
  printf("image_size=%d,  z_size=%d\n", side, tensors.slices());
  puts("\n\ncalculating FA map...");
  WriteImg(argv[2], CalculateFAmapFromDTI(tensors));
}
