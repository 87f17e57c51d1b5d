// Tests the compiler's arithmetic, on which the results of all programs depend.
#include "tests/support/support.h"

namespace {

__attribute__((noipa)) void roundToSingle(double *to, const double *from) {
  const float a = from[0], b = from[1];
  to[0] = a;
  to[1] = b;
}

}  // namespace

TEST(Compiler, RoundsToSinglePrecision) {
  const double numbers[] = {0.1, 0.7};
  double rounded[2];
  roundToSingle(rounded, numbers);
  EXPECT_EQ(rounded[0], 0.1f);
  EXPECT_EQ(rounded[1], 0.7f);
}
