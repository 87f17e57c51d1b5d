#include <cmath>

#include "lib/numeric/vectors.h"
#include "tests/support/support.h"

namespace {

constexpr int side = 256, slices = 124;

size_t voxel(int slice, int row, int column) {
  return (size_t(slice) * side + row) * side + column;
}

}  // namespace

TEST(SyntheticSqueeze, PushesAroundItsCentre) {
  WorkingFolder folder;
  ASSERT_EQ(run("synthetic-squeeze-warp", {"-s", "9"}).status, 0);
  std::string bytes = readText("DeformationStrategy.float.256x256x124.img");
  ASSERT_EQ(bytes.size(), 97517576u);
  EXPECT_EQ(bytes.substr(0, 8), std::string("\0\1\0\0\x7c\0\0\0", 8));
  writeText("bare", bytes.substr(8));
  const auto field = readFile<Fvector3d>("bare");
  const struct {
    int slice, row, column;
    double squared;
  } cases[] = {
      {64, 40, 69, 0},
      {60, 40, 69, 68 * 4},
      {64, 50, 60, 181},
      {100, 40, 69, 0},
      {100, 70, 69, 900 - 28 * 36},  // negative sum: full strength
      {100, 80, 69, 1600 - 1008},
      {0, 255, 255, 1e9},
  };
  for (const auto &c : cases) {
    const double w = std::exp(-std::max(c.squared, 0.0) / 9 / (0.5 * 81));
    const Fvector3d &v = field[voxel(c.slice, c.row, c.column)];
    EXPECT_NEAR(v.x, -128 * w / 6, 1e-4) << c.slice << " " << c.row;
    EXPECT_NEAR(v.y, 128 * w / 6, 1e-4) << c.slice << " " << c.row;
    EXPECT_EQ(v.z, 0);
  }
}

// The field shifts the grid lines by two rows, but only covers the first 60 slices. Nothing is
// drawn in the last row, column and slice.
TEST(GridRender, DrawsDisplacedLines) {
  WorkingFolder folder;
  writeFile("field", std::vector<Fvector3d>(size_t(side) * side * 60, {2, 0, 0}));
  ASSERT_EQ(run("warp-grid-render", {"field", "grid"}).status, 0);
  const auto grid = readFile<unsigned char>("grid");
  ASSERT_EQ(grid.size(), size_t(side) * side * slices);
  for (const int k : {0, 122, 123})
    for (int i = 3; i < side; i++)
      for (int j = 0; j < side; j++) {
        const bool last = k == slices - 1 || i == side - 1 || j == side - 1;
        const bool line = (k < 60 ? i - 2 : i) % 10 == 0 || j % 10 == 0;
        ASSERT_EQ(grid[voxel(k, i, j)], line && !last ? 255 : 0) << k << " " << i << " " << j;
      }

  writeFile("field", std::vector<Fvector3d>(128 * 128 * 62));
  expectRefusal("warp-grid-render", {"field", "out"});

  // This field has the wrong slice size, but the length of two whole slices.
  writeFile("field", std::vector<Fvector3d>(64 * 64 * 32));
  EXPECT_NE(run("warp-grid-render", {"field", "out"}).err.find("2 slices of 256 x 256 vectors"),
            std::string::npos);
  // With a header, the slice size is certain.
  writeText("field", std::string("\0\1\0\0\2\0\0\0", 8) + readText("field"));
  EXPECT_EQ(run("warp-grid-render", {"field", "out"}).err.find("another size"), std::string::npos);
}
