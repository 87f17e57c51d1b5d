/*
 * Checks the contents and the order of the offset tables for balls, cubes and four-dimensional
 * cubes. The order matters as much as the size, since the tests address entries by index.
 */
#include "tests/support/support.h"
#include "toolkit/volume/neighbourhoods.h"

namespace {

// Both ends are included, so from 0 to 26 gives 27 offsets.
std::string text(const std::vector<Ivector3d> &offsets, size_t from, size_t to) {
  std::string result;
  for (size_t i = from; i <= to; i++)
    result += "(" + std::to_string(offsets[i].x) + " " + std::to_string(offsets[i].y) + " " +
              std::to_string(offsets[i].z) + ")";
  return result;
}

}  // namespace

TEST(Neighbourhood, BallsHaveTheRightSizeAndOrder) {
  // Entry i counts the grid points at a distance of at most i + 1 from the centre.
  const size_t counts[] = {7, 33, 123, 257, 515, 925, 1419, 2109, 3071, 4169};
  const auto balls = calculate_hood();
  ASSERT_EQ(balls.size(), 10u);
  for (int i = 0; i < 10; i++) EXPECT_EQ(balls[i].size(), counts[i]);
  const Fvector3d first[] = {{-1, 0, 0}, {0, -1, 0}, {0, 0, -1}, {0, 0, 0}};
  for (int i = 0; i < 4; i++) {
    EXPECT_EQ(balls[0][i].x, first[i].x);
    EXPECT_EQ(balls[0][i].y, first[i].y);
    EXPECT_EQ(balls[0][i].z, first[i].z);
  }
  // Offsets across slices are not rounded.
  const auto flat = calculate_hood_special(3, {1, 1, 1.5});
  // The last coordinate runs fastest, so the offsets with x = y = 0 surround the middle entry, 123
  // / 2 = 61.
  for (int z = -3; z <= 3; z++) EXPECT_EQ(flat[61 + z].z, z / 1.5f);
}

TEST(Neighbourhood, CubesAreOrderedByShell) {
  const auto cube = offsetsByShell(3);
  ASSERT_EQ(cube.size(), 27u);
  EXPECT_EQ(text(cube, 0, 1), "(0 0 0)(-1 -1 -1)");
  EXPECT_EQ(text(cube, 9, 10), "(1 1 -1)(-1 -1 1)");
  // Within a shell, both z faces come first, then the x sides, then what remains of the y sides.
  EXPECT_EQ(text(cube, 19, 26), "(-1 -1 0)(-1 0 0)(-1 1 0)(1 -1 0)(1 0 0)(1 1 0)(0 -1 0)(0 1 0)");
  EXPECT_EQ(offsetsByShell(1).size(), 1u);
  // An even size is raised to the next odd one: 4 gives 5 * 5 * 5 = 125 offsets.
  EXPECT_EQ(text(offsetsByShell(4), 0, 124), text(offsetsByShell(5), 0, 124));
  // Offsets divided by 2 are truncated, so several become 0.
  EXPECT_EQ(text(offsetsByShell(5, {2, 2, 2}), 0, 26), text(std::vector<Ivector3d>(27), 0, 26));
  EXPECT_EQ(runHere([] { calculate_hood_byIncreasingRadius(41); }).out,
            "total 68921 in the search area!\n");
}

TEST(Neighbourhood, FourDimensionalCubesIncludeOtherFrames) {
  testing::internal::CaptureStdout();
  const auto table = calculate_4D_hood(4, {1, 1, 1.5}, 2);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "total 625 in the 4D hood, with HoodSize=4!\n");
  ASSERT_EQ(table.size(), 625u);
  // The frame runs fastest, so entry 26 is one step in y and one in t from the first. Dividing by
  // 2 turns t from -2 into -1 and from -1 into 0.
  const Ivector4d &first = table.front(), &next = table[5 * 5 + 1];
  EXPECT_TRUE(first.x == -2 && first.y == -2 && first.z == -1 && first.t == -1);
  EXPECT_TRUE(next.x == -2 && next.y == -1 && next.z == -1 && next.t == 0);
}
