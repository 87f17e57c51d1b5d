// From a mask to a mesh that finds the same structure in another brain.
#include "tests/guide/pages.h"

TEST(Guide, FitsASurfaceAndMeasuresIt) {
  const Page page("guide/surfaces.md");

  // The result, then the model: mean and greatest distance from the truth.
  expectFigures("../distances.txt", {0.04, 0.9, 5, 15}, 0.3);
  expectFigures("../overlaps.txt", {0.32, 0.04}, 0.015);
  EXPECT_EQ(readText("../surfaces.png").substr(1, 3), "PNG");

  // The fit from where the model lies: 10 neighbours, as the page has measured.
  const Outcome any = run("mesh-distance-stats", {"../model.mesh", "Tulv.ver.norm.nbr24",
                                                  "../truth", "-h", "10", "-p", "1,1"});
  EXPECT_LT(printed(any, "boundary distance="), 0.1);
}
