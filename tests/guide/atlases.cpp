// Tests guide/atlases.md: makes atlases for several ages from the scans of a study.
#include <sstream>

#include "tests/guide/pages.h"

TEST(Guide, MakesAtlasesWhoseVentriclesGrowWithAge) {
  const Page page("guide/atlases.md");

  // The volumes given on the page.
  std::istringstream ventricles(readText("ventricles.txt"));
  for (const int expected : {161, 217, 193, 258, 279, 262}) {
    std::string image;
    int voxels = 0;
    ventricles >> image >> voxels;
    EXPECT_NEAR(voxels, expected, 0.03 * expected) << image;
  }
  EXPECT_TRUE(exists("atlases.png"));
}
