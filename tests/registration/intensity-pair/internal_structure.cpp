#include "registration/intensity-pair/internal_structure.h"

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
