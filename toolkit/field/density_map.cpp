/*
 * Builds a density map by sending the weight of each labelled voxel to the place its displacement
 * points to, summing in floats and converting to bytes at the end.
 */
#include "toolkit/field/density_map.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "lib/field/pieces.h"
#include "lib/volume/volume_files.h"

void TESSALmap_DirectWay(const Volume<unsigned char> &subject, const Volume<Fvector3d> &field,
                         int label, const std::string &path) {
  auto map = Volume<float>::like(subject);
  Pieces whole(1);
  PieceScatter<float> scatter(map, 0, true, whole.padded);
  for (int k = 0; k < subject.slices(); k++)
    for (int i = 0; i < subject.rows(); i++)
      for (int j = 0; j < subject.columns(); j++) {
        if (subject[k][i][j] != label) continue;
        const Fvector3d &v = field[k][i][j];
        whole.row[0] = i;
        whole.column[0] = j;
        whole.slice[0] = k;
        whole.x[0] = v.x;
        whole.y[0] = v.y;
        whole.z[0] = v.z;
        // The share of a target voxel is the product of its weights along the three axes, times a
        // constant mass of 1.
        scatter.add(
            whole, [](float r, float c, float s) { return s * r * c; }, [](int) { return 1.0f; });
      }
  // Prints the raw sums, before the factor of 100 below: a density of 1.5 is printed as 1.5 but
  // stored as 150.
  printf("max=%f  min=%f\n", std::accumulate(map.begin(), map.end(), 0.0f, fmaxf),
         std::accumulate(map.begin(), map.end(), 10000.0f, fminf));
  auto percent = Volume<unsigned char>::like(map);
  std::transform(map.begin(), map.end(), percent.begin(),
                 [](float density) { return limitToVoxel<unsigned char>(density * 100); });
  WriteImg(path, percent);
}
