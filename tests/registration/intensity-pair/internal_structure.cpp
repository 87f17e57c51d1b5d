#include "registration/intensity-pair/internal_structure.h"

#include <numeric>

#include "tests/registration/waves.h"
#include "tests/support/support.h"

namespace {

// Each slice has its own grey value; the volume reaches the slices that all functions look at.
template <class Grey>
Volume<unsigned char> slabs(Grey grey) {
  Volume<unsigned char> volume(9, 8, 70);
  for (int k = 0; k < 70; k++) std::fill(volume[k][0], volume[k][0] + 72, grey(k));
  return volume;
}

int middle(const char *file) {
  return readFile<unsigned char>(file)[62 * 72 + 4 * 8 + 4];
}

}  // namespace

TEST(InternalStructure, FeaturesKnowSymmetry) {
  WorkingFolder folder;
  const auto flat = [](int) { return 100; };
  const auto ramp = [](int k) { return 3 * k; };
  const auto ridge = [](int k) { return 200 - 9 * std::abs(k - 62) % 200; };
  const auto nothing = [](int) { return 0; };
  const struct {
    std::function<int(int)> grey;
    int inverse, correlation, reversed, self;
  } cases[] = {{flat, 254, 254, 250, 250},
               {ramp, 0, 254, 99, 144},
               {ridge, 254, 254, 250, 250},
               {nothing, 0, 254, 0, 0}};
  for (const auto &c : cases) {
    Pyramid pyramid = DownSampleImg(slabs(c.grey), 3, Coarser::everyFewVoxels, 2);
    InverseFeatures(pyramid, 3, 2);
    EXPECT_EQ(middle("Img_fea0"), c.inverse);
    EXPECT_EQ(middle("Img_fea1"), c.inverse);
    EXPECT_FALSE(exists("Img_fea2"));
    // Within a slice nothing changes.
    InternalFeatures(pyramid, 2, 2);
    EXPECT_EQ(middle("Img_fea0"), c.correlation);
    Pyramid copy = DownSampleImg(pyramid[0], 3, Coarser::everyFewVoxels, 2);
    MutualInf_ReverseFeatures(copy, 1, 2);
    EXPECT_EQ(middle("Img_fea0"), c.reversed);
    copy = DownSampleImg(pyramid[0], 3, Coarser::everyFewVoxels, 2);
    MutualInf_SelfFeatures(copy, 1, 2);
    EXPECT_EQ(middle("Img_fea0"), c.self);
  }
}

// The sums come from plain loops over all samples, which agreed in every voxel.
TEST(InternalStructure, FeaturesEqualThoseOfPlainLoops) {
  WorkingFolder folder;
  const auto grey = waves(12, 124);
  Volume<unsigned char> volume(12, 12, 124);
  std::copy(grey.begin(), grey.end(), volume.begin());
  const struct {
    std::function<void(Pyramid &)> compute;
    int sums[2];  // of the features at either spacing
  } cases[] = {{[](Pyramid &p) { InternalFeatures(p, 1, 2); }, {135933, 148023}},
               {[](Pyramid &p) { MutualInf_ReverseFeatures(p, 1, 2); }, {67818, 74698}},
               {[](Pyramid &p) { MutualInf_SelfFeatures(p, 1, 2); }, {79720, 102237}}};
  for (const auto &c : cases) {
    Pyramid pyramid = DownSampleImg(volume, 3, Coarser::everyFewVoxels, 2);
    c.compute(pyramid);
    for (int level : {0, 1}) {
      const auto feature = readFile<unsigned char>("Img_fea" + std::to_string(level));
      EXPECT_EQ(std::accumulate(feature.begin(), feature.end(), 0), c.sums[level]);
    }
  }
}

TEST(InternalStructure, CoarserLevelsLeaveOutPartialBlocks) {
  Volume<unsigned char> volume(5, 5, 4);
  for (int k = 0; k < 4; k++)
    for (int i = 0; i < 5; i++)
      for (int j = 0; j < 5; j++) volume[k][i][j] = 30 * k + 4 * i + j * j;
  const auto taken = DownSampleImg(volume, 3, Coarser::everyFewVoxels, 2),
             means = DownSampleImg(volume, 3, Coarser::blockMeans, 2);
  EXPECT_EQ(taken[1][1][0][1], 64);
  EXPECT_EQ(means[1][1][0][1], 83);  // of 60 or 90, and 0 or 4, and 4 or 9
  EXPECT_EQ(means[2][0][0][0], 54);
  EXPECT_EQ(means[1][1][1][2], 0);
  EXPECT_EQ(means[1][2][0][0], 0);
}
