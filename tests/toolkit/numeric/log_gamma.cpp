/*
 * Checks the logarithm of the gamma function, which is ln(sqrt(pi)) at 0.5, and that a
 * four-dimensional array lies in one run.
 */
#include "toolkit/numeric/log_gamma.h"

#include "tests/support/support.h"
#include "toolkit/numeric/arrays_outermost_first.h"

TEST(Numeric, gammaFunction) {
  EXPECT_NEAR(gammln(1), 0, 1e-6);
  EXPECT_NEAR(gammln(0.5f), 0.5723649, 1e-6);
  double ****array = outermostFirst::Dalloc4d(2, 3, 4, 5);
  array[1][2][3][4] = 1;
  EXPECT_EQ(array[0][0][0] + 2 * 3 * 4 * 5 - 1, &array[1][2][3][4]);
  freeArray(array);
}
