#include "toolkit/registration/internal_structure.h"

#include <numeric>

#include "tests/registration/intensity-pair/slabs.h"
#include "tests/registration/waves.h"

TEST(InternalStructure, FeaturesKnowSymmetry) {
  WorkingFolder folder;
  const struct {
    Slabs slabs;
    int correlation, reversed, self;
  } cases[] = {{Slabs::flat, 254, 250, 250},
               {Slabs::ramp, 254, 99, 144},
               {Slabs::ridge, 254, 250, 250},
               {Slabs::nothing, 254, 0, 0}};
  for (const auto &c : cases) {
    // The slabs are constant within each slice, so their correlation within slices is always
    // perfect.
    InternalFeatures(pyramidOf(c.slabs), 2, 2);
    EXPECT_EQ(middle("Img_fea0"), c.correlation);
    Pyramid copy = pyramidOf(c.slabs);
    MutualInf_ReverseFeatures(copy, 1, 2);
    EXPECT_EQ(middle("Img_fea0"), c.reversed);
    copy = pyramidOf(c.slabs);
    MutualInf_SelfFeatures(copy, 1, 2);
    EXPECT_EQ(middle("Img_fea0"), c.self);
  }
}

// The expected sums were computed by plain loops over all samples, which agreed with these
// functions at every voxel.
TEST(InternalStructure, FeaturesEqualThoseOfPlainLoops) {
  WorkingFolder folder;
  const auto grey = waves(12, 124);
  Volume<unsigned char> volume(12, 12, 124);
  std::copy(grey.begin(), grey.end(), volume.begin());
  const struct {
    std::function<void(Pyramid &)> compute;
    int sums[2];  // sum of all features, for each of two spacings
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
