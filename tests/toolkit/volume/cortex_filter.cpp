#include "toolkit/volume/cortex_filter.h"

#include "tests/support/support.h"

TEST(CortexFilter, KeepsThinSheetsWithinOtherTissue) {
  // A thin sheet and a solid block of grey matter in white matter.
  Volume<unsigned char> labels(40, 40, 9), kept(40, 40, 9);
  for (int k = 0; k < 9; k++)
    for (int i = 0; i < 40; i++)
      for (int j = 0; j < 40; j++) labels[k][i][j] = i == 10 || i > 24 ? 150 : 250;
  FilterOut_NonCortex(labels, kept, 3);
  EXPECT_EQ(kept[4][10][20], 150);
  EXPECT_EQ(kept[4][12][20], 250);
  EXPECT_EQ(kept[4][35][20], 0);
}
