/*
 * Averages the offsets of matching voxels around each vertex and adds the mean to its position.
 * The balls are built once and shared by all vertices.
 */
#include "toolkit/mesh/grey_centres.h"

#include "lib/volume/neighbourhood.h"
#include "lib/volume/trilinear.h"

std::vector<std::optional<Fvector3d>> calculate_cmass(const std::vector<Fvector3d> &positions,
                                                      const Volume<unsigned char> &volume,
                                                      float low, float high, bool widen) {
  std::vector<std::vector<Fvector3d>> balls;
  for (int radius = 3; radius <= (widen ? 6 : 3); radius++)
    balls.push_back(calculate_hood_special(radius));
  std::vector<std::optional<Fvector3d>> centres;
  for (const Fvector3d &p : positions) {
    Fvector3d sum = {0, 0, 0};
    int count = 0;
    for (const std::vector<Fvector3d> &ball : balls) {
      // Starts again for each ball, since a larger one contains the smaller and would count voxels
      // twice.
      sum = {0, 0, 0};
      count = 0;
      for (const Fvector3d &offset : ball)
        if (const unsigned char *grey = truncatedVoxel(volume, p + offset);
            grey && *grey >= low && *grey < high) {
          sum = sum + offset;
          count++;
        }
      if (count > 2) break;
    }
    // One or two voxels still give a centre if no ball held more.
    centres.push_back(count > 0 ? std::optional(p + sum / float(count)) : std::nullopt);
  }
  return centres;
}
