#include "toolkit/field/jacobian_check.h"

#include "tests/support/support.h"

TEST(FindJacobian, TellsWhereTheBodyIsFolded) {
  Volume<Fvector3d> displacement(3, 3, 3);
  Volume<float> weights(3, 3, 3);
  for (float &weight : weights) weight = 2;
  // Move this point beyond the one in the next row, so that the field folds.
  displacement[0][1][1].x = 1.5f;
  const auto report = [&] { return runHere([&] { find_jacobian(displacement, weights); }).out; };
  EXPECT_EQ(report(), "OOOps!: -1.000000\n");
  weights[0][1][1] = 0;
  EXPECT_EQ(report(), "");
}
