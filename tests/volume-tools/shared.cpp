/*
 * Checks that planeOf cuts a volume at a given row, column or slice and lays out the result as
 * expected.
 */
#include "tests/support/support.h"
#include "volume-tools/plane.h"

TEST(Plane, IsTakenAcrossEveryAxis) {
  Volume<int> volume(3, 4, 2);
  for (int k = 0; k < 2; k++)
    for (int i = 0; i < 3; i++)
      for (int j = 0; j < 4; j++) volume[k][i][j] = 100 * k + 10 * i + j;

  // For x and y the slices become the rows of the plane. Thus y = 3 gives 103 at [1][0], from
  // slice 1, row 0.
  const struct {
    char axis;
    int index, rows, columns, at10, at12;
  } cases[] = {{'x', 2, 2, 4, 120, 122}, {'y', 3, 2, 3, 103, 123}, {'z', 1, 3, 4, 110, 112}};
  for (const auto &c : cases) {
    const auto plane = planeOf(volume, c.axis, c.index);
    EXPECT_EQ(plane.slices(), 1);
    EXPECT_EQ(plane.rows(), c.rows) << c.axis;
    EXPECT_EQ(plane.columns(), c.columns) << c.axis;
    EXPECT_EQ(plane[0][1][0], c.at10) << c.axis;
    EXPECT_EQ(plane[0][1][2], c.at12) << c.axis;
  }
}
