// From a head to its tissues.
#include "tests/guide/pages.h"

TEST(Guide, StripsAHeadAndFindsItsTissues) {
  const Page page("guide/tissues.md");
  expectFigures("overlaps.txt", {0.09, 0.10}, 0.005);
  EXPECT_EQ(readText("tissues.png").substr(1, 3), "PNG");

  // The scalp is gone and the brain is whole, with its ventricles.
  const auto labels = readFile<unsigned char>("labels"), brain = readFile<unsigned char>("brain");
  ASSERT_EQ(brain.size(), labels.size());
  int all[256] = {}, kept[256] = {};
  for (size_t i = 0; i < labels.size(); i++) {
    all[labels[i]]++;
    kept[labels[i]] += brain[i] != 0;
  }
  EXPECT_EQ(kept[255], 0);
  EXPECT_GT(kept[250], 0.99 * all[250]);
  EXPECT_GT(kept[150], 0.9 * all[150]);
  EXPECT_EQ(kept[50], all[50]);
}
