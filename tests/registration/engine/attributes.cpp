/*
 * Checks the voxel attributes derived from tissue labels, the similarity of two attributes and the
 * rules that choose among candidate displacements. The attribute tests first have the boundary
 * codes computed from the labels, because the statistics of the surrounding ball are only expected
 * at voxels with a nonzero code. Expected statistics come from a direct loop over the ball; the
 * other tests use small cases worked out by hand.
 */
#include <random>

#include "registration/engine/choices.h"
#include "registration/engine/similarity.h"
#include "registration/engine/tissue_attributes.h"
#include "tests/support/support.h"

namespace {

// Random patches of the five labels, so that every kind of boundary occurs.
Volume<ImgAttribute> randomTissue(int side, int slices) {
  Volume<ImgAttribute> volume(side, side, slices);
  // The seed is fixed, so every run sees the same volume.
  std::mt19937 random(7);
  const unsigned char labels[] = {0, 10, 50, 150, 250, 250, 150};
  // About two thirds of the voxels copy the label to their left, which makes runs along a row. The
  // first column has no left neighbour and draws a new label.
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < side; i++)
      for (int j = 0; j < side; j++)
        volume[k][i][j].Tiss = random() % 3 && j ? volume[k][i][j - 1].Tiss : labels[random() % 7];
  return volume;
}

}  // namespace

TEST(TissueAttributes, BoundaryCodesDependOnTheNeighbours) {
  const struct {
    unsigned char label;
    std::vector<unsigned char> neighbours;  // all others have the voxel's own label
    // The number of neighbours matters: a voxel of 250 next to two of 50 expects 180, but with a
    // single 50 it expects 255.
    int edge;
  } cases[] = {
      {250, {150, 150, 50, 50}, 180},
      {250, {150}, 255},
      {250, {150, 150, 50}, 255},
      {250, {10, 0}, 0},
      {150, {10}, 120},
      {150, {10, 50}, 77},
      {150, {0, 250}, 120},
      {150, {250}, 0},
      {50, {150, 10}, 0},
  };
  for (const auto &c : cases) {
    Volume<ImgAttribute> volume(3, 3, 3);
    for (ImgAttribute &a : volume) a.Tiss = c.label;
    // The six voxels that share a face with the centre. A case fills them from the front, so the
    // order of its labels decides their places.
    unsigned char *around[] = {&volume[0][1][1].Tiss, &volume[1][0][1].Tiss, &volume[1][1][0].Tiss,
                               &volume[2][1][1].Tiss, &volume[1][2][1].Tiss, &volume[1][1][2].Tiss};
    for (size_t i = 0; i < c.neighbours.size(); i++) *around[i] = c.neighbours[i];
    // The 77 is expected back as the code of a 150 voxel that touches both 10 and 50. No other
    // case expects it.
    Get_WMedge_GmVnEdge_FromSegmentedImg(volume, 77);
    EXPECT_EQ(volume[1][1][1].Edge, c.edge) << int(c.label) << " " << int(c.neighbours[0]);
    // This voxel lies on the border of the volume, where no code is expected.
    EXPECT_EQ(volume[1][1][0].Edge, 0);
  }
}

TEST(TissueAttributes, BallStatisticsEqualThoseOfAPlainLoop) {
  const struct {
    int radius;
    VoxelProportions proportions;
  } cases[] = {{3, {1, 1, 1.5}}, {4, {1, 1, 1}}, {5, {1, 2, 1.5}}};
  for (const auto &c : cases) {
    auto volume = randomTissue(16, 14);
    Get_WMedge_GmVnEdge_FromSegmentedImg(volume, 100);
    Compute_GeometricFeatures(volume, c.radius, c.proportions);
    const auto ball = calculate_hood_special(c.radius, c.proportions);
    // The margin is converted to slices and truncated: radius 5 with slices 1.5 times as thick
    // gives 3.
    const int sliceMargin = int(c.radius / c.proportions.z), n = ball.size();
    int described = 0;
    for (int k = 0; k < volume.slices(); k++)
      for (int i = 0; i < volume.rows(); i++)
        for (int j = 0; j < volume.columns(); j++) {
          int other = 0, ventricle = 0, fluid = 0;
          // For voxels without a code, or whose ball could leave the volume, the counts stay 0 and
          // so do the expected attributes.
          if (volume[k][i][j].Edge && std::min(k, volume.slices() - 1 - k) >= sliceMargin &&
              std::min({i, j, volume.rows() - 1 - i, volume.columns() - 1 - j}) >= c.radius) {
            described++;
            for (const Fvector3d &o : ball) {
              // The x of an offset counts rows and its y columns.
              const int label = volume[k + int(o.z)][i + int(o.x)][j + int(o.y)].Tiss;
              other += label != 250;
              ventricle += label == 50;
              fluid += label <= 10;
            }
          }
          const ImgAttribute &a = volume[k][i][j];
          // The order of the operations matters: truncation can turn a rounding difference in the
          // last bit into a difference of one.
          EXPECT_EQ(a.Geom, std::min(255, int(float(other) / n * 255 * 1.2)));
          EXPECT_EQ(a.VNvlm, std::min(255, int(ventricle * 255 * 1.2 / n)));
          EXPECT_EQ(a.CSFBG, std::min(255, int(fluid * 255 * 1.2 / n)));
        }
    // Guards against a volume in which hardly any voxel was compared with a real count.
    EXPECT_GT(described, 50);
  }
  // By the formula above, 1200 gives 258.8, which is capped at 255, and 700 gives 150.95, which is
  // truncated to 150.
  EXPECT_EQ(roundedShare(1200, 1419), 255);
  EXPECT_EQ(roundedShare(700, 1419), 150);
}

TEST(Similarity, IsTheProductOfTheAgreementsOfAllBytes) {
  // The first byte must be equal, or the similarity is 0. Each other compared byte contributes 1 -
  // difference / 255.
  const ImgAttribute a = {120, 250, 30, 40, 50}, otherKind = {100, 250, 30, 40, 50},
                     grey = {120, 150, 30, 40, 50}, far = {120, 250, 0, 40, 50};
  EXPECT_EQ(similarity(a, a), 1);
  EXPECT_EQ(similarity(a, otherKind), 0);
  EXPECT_EQ(similarity(a, grey), float(1 - 100 / 255.0));
  EXPECT_EQ(similarity(grey, a), similarity(a, grey));
  EXPECT_EQ(similarity(a, far), float(1 - 30 / 255.0));
  EXPECT_EQ(similarity(ImgAttribute{0, 0, 255, 0, 0}, ImgAttribute{}), 0);
  // The last byte, the fraction of ventricles, is not compared.
  EXPECT_EQ(similarity(HeadImgAttribute{1, 2, 3, 4, 5, 6}, HeadImgAttribute{1, 2, 3, 4, 5, 200}),
            1);
}

TEST(Choices, CombineCandidatesAsDescribed) {
  const std::pair<Fvector3d, float> candidates[] = {
      {{1, 0, 0}, 0.4f}, {{0, 2, 0}, 0.95f}, {{0, 0, 3}, 0.99f}};
  BestCandidate best, enough(0.9f);
  MeanOfCandidates mean(2, 0.5f);
  // The candidate of 0.95 passes 0.9 and ends the search, but misses the 0.97 that a pull
  // requires. The one of 0.99 is then never offered.
  BestPull pull(0.97f, 0.9f);
  PullsOnAll pulls(2, 0.5f);
  int voxel = 0;
  for (const auto &[displacement, degree] : candidates) {
    best.offer(displacement, {degree, 0});
    // The caller has to ask done() first. This is why the better third candidate does not replace
    // the second here.
    if (!enough.done()) enough.offer(displacement, {degree, 0});
    mean.offer(displacement, {degree, 0});
    if (!pull.done()) pull.offer(voxel, displacement, degree);
    pulls.offer(voxel++, displacement, degree);
  }
  EXPECT_EQ(best.match().displacement.z, 3);
  EXPECT_EQ(enough.match().displacement.y, 2);
  EXPECT_EQ(enough.match().goodEnough, 1);
  // The longer displacement has less weight: 0.95 exp(-1/18) and 0.99 exp(-1/8).
  const float weights[] = {0.95f * std::exp(-1 / 18.0f), 0.99f * std::exp(-1 / 8.0f)};
  // The first candidate, at 0.4, is below the limit of 0.5. The third has y = 0 but still counts
  // in the divisor, so the mean is about 1.01.
  EXPECT_FLOAT_EQ(mean.match().displacement.y, 2 * weights[0] / (weights[0] + weights[1]));
  EXPECT_EQ(mean.match().goodEnough, 2);
  EXPECT_TRUE(pull.pulls().empty());  // good enough to end the search, but not for a pull
  // Stops the test if there are fewer pulls, because the next line reads the second one.
  ASSERT_EQ(pulls.pulls().size(), 2u);
  EXPECT_FLOAT_EQ(pulls.pulls()[1].weight, weights[1]);
}
