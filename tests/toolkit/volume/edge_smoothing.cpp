/*
 * Checks the Gaussian smoothing of a volume and the filling of gaps between edge strengths, each
 * with one or two bright voxels.
 */
#include "toolkit/volume/edge_smoothing.h"

#include <cmath>

#include "tests/support/support.h"

TEST(EdgeMap, IsSmoothedAwayFromItsBorders) {
  Volume<unsigned char> volume(9, 8, 7);
  std::fill(volume.begin(), volume.end(), 100);
  volume[3][4][4] = 200;
  const auto smooth = Get3dGradientFrom3dEdgeMap(volume, 1);
  const double sum = std::pow(1 + 2 * std::exp(-0.5) + 2 * std::exp(-2.0), 3);
  EXPECT_EQ(smooth[3][4][4], int(100 + 100 / sum));
  EXPECT_EQ(smooth[3][4][5], int(100 + 100 * std::exp(-0.5) / sum));
  // The kernel reaches two voxels, so results closer than that to a border are 0.
  EXPECT_EQ(smooth[1][4][4] + smooth[3][1][4] + smooth[3][4][6], 0);
}

TEST(EdgeMap, GapsTakeTheMeanAroundThem) {
  Volume<unsigned char> strengths(5, 6, 4);
  strengths[1][1][1] = 90;
  strengths[2][3][3] = 30;
  BluringCannyEdge(strengths);
  // Only nonzero neighbours count: (90 + 30) / 2, not 120 / 27.
  EXPECT_EQ(strengths[2][2][2], 60);
  EXPECT_EQ(strengths[1][1][1], 90);
  EXPECT_EQ(strengths[1][1][2], 90);
  EXPECT_EQ(strengths[2][3][4], 30);
  EXPECT_EQ(strengths[0][1][1], 0);  // on the border
  EXPECT_EQ(strengths[1][1][4], 0);  // too far away
}
