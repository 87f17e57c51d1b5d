/*
 * Checks arrays with freely chosen index bounds: they can be filled from a file in one read, are
 * freed with their first lower bound, and end the process when memory runs out.
 */
#include "toolkit/numeric/bounded_arrays.h"

#include "tests/support/support.h"

TEST(BoundedArrays, HoldTheirElementsInOneRun) {
  WorkingFolder folder;
  writeText("volume", "abcdefghijklmnopqrstuvwx");
  unsigned char ***cube = bndBcube(1, 2, -1, 1, 5, 8);
  EXPECT_EQ(bndReadByte(&cube[1][-1][5], 24, "volume"), 0);
  // Rows start at -1 and columns at 5, so this is element 1 * 4 + 1 = 5 of the run.
  EXPECT_EQ(cube[1][0][6], 'f');
  EXPECT_EQ(cube[2][1][8], 'x');
  bndFreeBcube(cube, 1);
  double **matrix = bndDmatrix(3, 3, -2, 2);
  matrix[3][-2] = matrix[3][2] = 1;
  bndFreeDmatrix(matrix, 3);
  float *vector = bndFvector(1, 10);
  vector[1] = vector[10] = 1;
  bndFreeFvector(vector, 1);
  EXPECT_EQ(bndReadUshort(nullptr, 0, "absent"), -1);

  volatile long end = 1L << 30;
  const Outcome outcome = runHere([&] { bndD3dmatrix(1, end, 1, end); });
  EXPECT_EQ(outcome.status, 1);
  EXPECT_NE(outcome.err.find("allocation failure 1 in bndD3dmatrix()\n"), std::string::npos);
}
