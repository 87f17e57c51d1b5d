/*
 * Checks that rational interpolation reproduces 1 / (1 + x), returns a given point exactly with no
 * error estimate, and ends the process at a pole.
 */
#include "toolkit/numeric/rational_interpolation.h"

#include "tests/support/support.h"

TEST(RationalInterpolation, GoesThroughItsPoints) {
  const float xa[] = {0, 1, 2, 4, 5}, ya[] = {0, 1 / 2.0f, 1 / 3.0f, 1 / 5.0f, 1 / 6.0f};
  float y, dy;
  // The points are elements 1 to n, so element 0 is not used; PrintVector below does start at
  // element 0.
  ratint(xa, ya, 4, 3, &y, &dy);  // the points lie on 1 / (1 + x)
  EXPECT_NEAR(y, 0.25, 1e-6);
  EXPECT_NEAR(dy, 0, 1e-6);
  ratint(xa, ya, 4, 4, &y, &dy);
  EXPECT_EQ(y, ya[3]);
  EXPECT_EQ(dy, 0);

  const Outcome pole = runHere([] {
    const float points[] = {0, 1, -1};  // (1, 1) and (-1, -1) lie on 1 / x, which has a pole at 0
    float y, dy;
    ratint(points, points, 2, 0, &y, &dy);
  });
  EXPECT_EQ(pole.status, 1);
  EXPECT_NE(pole.err.find("\nError in routine RATINT\n"), std::string::npos);

  EXPECT_EQ(runHere([&] { PrintVector(xa, 2); }).out, "0.000000 \n1.000000 \n\n");
}
