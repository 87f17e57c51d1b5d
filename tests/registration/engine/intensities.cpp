/*
 * Checks edge detection in planes of a volume, the grey value statistics around a voxel and the
 * thresholds that select a given share of the voxels. The volumes are artificial: a single step
 * between two grey values, a few voxels set by hand, or known counts of each strength. The
 * expected numbers can therefore be worked out directly.
 */
#include "lib/volume/plane_edges.h"
#include "registration/engine/intensity_attributes.h"
#include "tests/support/support.h"

namespace {

// The value is called with slice, row and column, in this order. The copy relies on both
// containers storing voxels in the same order.
template <class T, class Value>
Volume<T> volumeOf(int rows, int columns, int slices, Value value) {
  Volume<T> volume(rows, columns, slices);
  const auto voxels = makeVolume<T>(rows, columns, slices, value);
  std::copy(voxels.begin(), voxels.end(), volume.begin());
  return volume;
}

}  // namespace

// An edge between two rows, columns or slices is only detected in planes that contain voxels from
// both sides of it.
TEST(EdgeVolumes, EdgesAreDetectedInThePlanesThatTheyCross) {
  for (int axis : {0, 1, 2}) {
    const auto step = volumeOf<unsigned char>(26, 24, 22, [=](int k, int i, int j) {
      const int at[] = {i, j, k};
      return at[axis] < 11 ? 0 : 60;
    });
    // Counts the voxels with an edge and checks where they lie: at 10 or 11, on either side of the
    // step, since both halve to 5.
    auto edgeVoxels = [=](const Volume<unsigned char> &strengths) {
      int n = 0;
      for (int k = 0; k < strengths.slices(); k++)
        for (int i = 0; i < strengths.rows(); i++)
          for (int j = 0; j < strengths.columns(); j++) {
            if (strengths[k][i][j] == 0) continue;
            const int at[] = {i, j, k};
            EXPECT_EQ(at[axis] / 2, 5);
            EXPECT_NEAR(strengths[k][i][j], 180, 10);  // 1.5 times the gradient, which is 2 x 60
            n++;
          }
      return n;
    };
    const int inSlices = edgeVoxels(Cubic_edgeDetectionBy2DcannyMethod(step, 1)),
              inBoth = edgeVoxels(Cubic_edgeDetectionBythree2DcannyMethod(step, 1));
    // A step between slices leaves every single slice uniform, so detection within slices cannot
    // see it.
    EXPECT_EQ(inSlices > 100, axis != 2);
    EXPECT_GT(inBoth, 100);
    for (Planes planes : {Planes::slices, Planes::rows, Planes::columns}) {
      // The planes parallel to the step for each axis. Each of them has a single grey value and
      // must show no edge.
      const Planes along[] = {Planes::rows, Planes::columns, Planes::slices};
      auto strengths = Volume<unsigned char>::like(step);
      detectInPlanes(step, planes, strengths, ByteEdges(1));
      // The step covers at least 22 x 24 = 528 voxels, so 100 separates a detected edge clearly
      // from none.
      EXPECT_EQ(edgeVoxels(strengths) > 100, planes != along[axis]) << axis << int(planes);
    }
  }
}

TEST(IntensityAttributes, AreStatisticsOfTheBallAroundAVoxel) {
  // The centre counts twice, and the offset 1.4 is truncated to 1. For 10, 10, 200 and 20 the mean
  // is 240 / 4 = 60 and the deviation is the root of 6550, 80.9, truncated to 80.
  const std::vector<Fvector3d> pair = {{0, 0, 0}, {0, 0, 0}, {1, 0, 0}, {0, 0, 1.4f}};
  const struct {
    int here, below, behind;
    int mean, deviation, contrast, contrastInSeries;
  } cases[] = {{100, 100, 100, 100, 0, 156, 0},
               {100, 101, 100, 100, 0, 1, 1},
               {10, 200, 20, 60, 80, 186, 186},
               {0, 200, 20, 0, 0, 0, 0}};  // background
  for (const auto &c : cases)
    for (bool inSeries : {false, true}) {
      Volume<IntensityAttribute> attributes(4, 3, 5);
      attributes[2][1][1].grey = c.here;
      attributes[2][2][1].grey = c.below;
      attributes[3][1][1].grey = c.behind;
      describeGreyValues(attributes, pair, {1, 1}, Background::leftOut, inSeries);
      // The mean and the deviation must be the same in both modes. Only the contrast depends on
      // the series.
      const IntensityAttribute &a = attributes[2][1][1];
      EXPECT_EQ(a.mean, c.mean);
      EXPECT_EQ(a.deviation, c.deviation);
      EXPECT_EQ(a.contrast, inSeries ? c.contrastInSeries : c.contrast);
      EXPECT_EQ(attributes[2][0][1].mean, 0);  // in the margins
    }
}

TEST(IntensityAttributes, ThresholdsSelectTheRequiredFraction) {
  // There are 100 voxels outside the background: 30 with an edge strength of 41 or 42, and 20
  // others with a standard deviation of 7.
  Volume<IntensityAttribute> attributes(10, 10, 2);
  // The other 100 of the 200 voxels stay background. Of the 30 edges, 25 have strength 42 and 5
  // have 41.
  for (int i = 0; i < 100; i++)
    attributes.data()[i] = {1, 0, static_cast<unsigned char>(i >= 30 && i < 50 ? 7 : 0), 0,
                            static_cast<unsigned char>(i < 25   ? 42
                                                       : i < 30 ? 41
                                                                : 0)};
  // A voxel must exceed a threshold. A share of 0.2 needs 20 voxels, and the 25 above 41 suffice.
  // A share of 0.26 needs 26, so the edge threshold drops to 40. If it may not go below 41, voxels
  // with a deviation above 6 are added. A deviation threshold of 255 selects none.
  const struct {
    float share;
    int least, edge, deviation;
  } cases[] = {{0.2f, 0, 41, 255}, {0.26f, 0, 40, 255}, {0.26f, 41, 41, 6}, {0.4f, 30, 30, 6}};
  for (const auto &c : cases) {
    IntensityThresholds thresholds;
    thresholds.CannyMinimalRequiredEdgeValue = c.least;
    SearchThresholdForObtainingTopXPercentOfDrivingVoxels({&attributes}, thresholds, c.share);
    EXPECT_EQ(thresholds.CannyEdge_UP, c.edge) << c.share;
    EXPECT_EQ(thresholds.Variance_UP, c.deviation) << c.share;
  }
  // 30 of 100 voxels, or 30 of 200 if the background counts.
  EXPECT_FLOAT_EQ(CannyEdgePercentInImg({&attributes}), 0.3f);
  EXPECT_FLOAT_EQ(CannyEdgePercentInImg({&attributes}, Background::counts), 0.15f);

  // Values 1 to 100 occur three times each, 300 in all, and a quarter of them, 75, lies at 25 or
  // below. The 1000 zeros must not count. If there are only zeros, the result is 0.
  ValueCounts even = {1000};
  for (int v = 1; v <= 100; v++) even[v] = 3;
  EXPECT_EQ(weakestEdgeKept(even, 0.25f), 25);
  EXPECT_EQ(weakestEdgeKept({1000}, 0.25f), 0);
}
