#include "lib/volume/flood.h"

#include "tests/support/support.h"

namespace {

// Open voxels: in slice 0, two that only touch at a corner, and one that is two rows further down;
// in slice 1, one next to the second voxel of slice 0.
const std::vector<std::vector<std::string>> plan = {
    {"#...", ".#..", "....", ".#.."},
    {"....", ".#..", "....", "...."},
};
bool isOpen(int slice, int row, int column) {
  return plan[slice][row][column] == '#';
}

}  // namespace

TEST(Flood, FindsConnectedRegions) {
  const struct {
    FloodReach reach;
    std::vector<size_t> sizes;  // of the regions, in the order of their first voxels
  } cases[] = {
      {{}, {1, 2, 1}},           {{1, 1, 0}, {1, 1, 1, 1}},
      {{2, 2, 2}, {1, 3}},       {{1, 1, 1, false}, {3, 1}},
      {{9, 0, 9, true}, {1, 3}},
  };
  for (const auto &c : cases) {
    Flood flood({0, 0, 0}, {3, 3, 1}, c.reach, isOpen);
    std::vector<size_t> sizes;
    for (int k = 0; k < 2; k++)
      for (int i = 0; i < 4; i++)
        for (int j = 0; j < 4; j++)
          if (const size_t size = flood.from(k, i, j)) sizes.push_back(size);
    EXPECT_EQ(sizes, c.sizes);
  }
}

TEST(Flood, StaysInItsBoxAndVisitsItsVoxels) {
  Flood flood({1, 1, 0}, {3, 2, 1}, {1, 1, 1, false}, isOpen);
  ASSERT_EQ(flood.from(1, 1, 1), 2u);
  std::vector<std::vector<int>> voxels;
  flood.visit([&](int slice, int row, int column) { voxels.push_back({slice, row, column}); });
  EXPECT_EQ(voxels, (std::vector<std::vector<int>>{{1, 1, 1}, {0, 1, 1}}));
  EXPECT_EQ(flood.from(0, 1, 1), 0u);
}
