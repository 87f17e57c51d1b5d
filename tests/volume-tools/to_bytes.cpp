#include <cmath>

#include "tests/support/support.h"

namespace {

using Bytes = std::vector<unsigned char>;

}  // namespace

TEST(ToBytes, StretchesTheVolumesOwnRange) {
  WorkingFolder folder;
  const struct {
    std::vector<float> voxels;
    Bytes expected;
  } floats[] = {
      {{0, 0.5, 1, 0.25}, {0, 127, 255, 63}},    // truncated
      {{2e6, 3e6, 4e6, 2e6}, {0, 127, 255, 0}},  // a range far from 0
      {{-4, -3, NAN, -2}, {0, 127, 0, 255}},     //
      {{7, 7, 7, 7}, {0, 0, 0, 0}},              // no range
  };
  for (const auto &c : floats) {
    writeFile("in", c.voxels);
    const Outcome outcome = run("scaled-8bit-export", {"in", "out", "-d", "1,2"});
    EXPECT_EQ(outcome.status, 0);
    EXPECT_EQ(outcome.out,
              "Reading input image < in >\nInput image size (1, 2, 2)\nwrite image < out > \n");
    EXPECT_EQ(readFile<unsigned char>("out"), c.expected) << c.voxels[0];
  }

  const struct {
    std::vector<unsigned short> voxels;
    Bytes expected;
  } shorts[] = {
      {{0, 1, 2, 2}, {0, 128, 255, 255}},  // rounded
      {{60000, 65000, 65535, 60000}, {0, 230, 255, 0}},
      {{9, 9, 9, 9}, {0, 0, 0, 0}},
  };
  for (const auto &c : shorts) {
    writeFile("in", c.voxels);
    EXPECT_EQ(run("sixteen-to-eight", {"in", "out", "-d", "2,2"}).status, 0);
    EXPECT_EQ(readFile<unsigned char>("out"), c.expected) << c.voxels[0];
  }
}
