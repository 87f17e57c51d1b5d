#include "tests/support/support.h"
#include "volume-tools/plane.h"
#include "volume-tools/routines.h"

TEST(Plane, IsCutAlongEveryAxis) {
  Volume<int> volume(3, 4, 2);
  for (int k = 0; k < 2; k++)
    for (int i = 0; i < 3; i++)
      for (int j = 0; j < 4; j++) volume[k][i][j] = 100 * k + 10 * i + j;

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

TEST(Routines, RationalInterpolation) {
  const float xa[] = {0, 1, 2, 4, 5}, ya[] = {0, 1 / 2.0f, 1 / 3.0f, 1 / 5.0f, 1 / 6.0f};
  float y, dy;
  ratint(xa, ya, 4, 3, &y, &dy);  // 1 / (1 + x) is such a function
  EXPECT_NEAR(y, 0.25, 1e-6);
  EXPECT_NEAR(dy, 0, 1e-6);
  ratint(xa, ya, 4, 4, &y, &dy);
  EXPECT_EQ(y, ya[3]);
  EXPECT_EQ(dy, 0);

  const Outcome pole = runHere([] {
    const float points[] = {0, 1, -1};  // 1 / x
    float y, dy;
    ratint(points, points, 2, 0, &y, &dy);
  });
  EXPECT_EQ(pole.status, 1);
  EXPECT_NE(pole.err.find("\nError in routine RATINT\n"), std::string::npos);

  EXPECT_EQ(runHere([&] { PrintVector(xa, 2); }).out, "0.000000 \n1.000000 \n\n");
}
