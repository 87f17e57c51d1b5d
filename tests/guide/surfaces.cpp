// From a mask to a mesh that finds the same structure in another brain.
#include "tests/guide/pages.h"

TEST(Guide, FitsASurfaceAndMeasuresIt) {
  const Page page("guide/surfaces.md");

  // The result, then the model: mean and greatest distance from the truth.
  expectFigures("../distances.txt", {0.05, 1.5, 4.4, 14.2}, 0.05);
  expectFigures("../overlaps.txt", {0.34, 0.05}, 0.005);
  EXPECT_EQ(readText("../surfaces.png").substr(1, 3), "PNG");

  // The fit from where the model lies: 10 neighbours, as the page has measured.
  const Outcome any = run("mesh-distance-stats", {"../model.mesh", "Tulv.ver.norm.nbr24",
                                                  "../truth", "-h", "10", "-p", "1,1"});
  EXPECT_LT(printed(any, "boundary distance="), 0.1);
}
