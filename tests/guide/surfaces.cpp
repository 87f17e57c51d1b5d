// Tests guide/surfaces.md: turns a mask into a mesh and fits it to the same structure in another
// brain.
#include "lib/numeric/vector_geometry.h"
#include "lib/volume/extent.h"
#include "lib/volume/volume_files.h"
#include "tests/guide/pages.h"

// The centre of the voxels labelled 50.
static Fvector3d ventricleCentre(const char *name) {
  auto volume = ReadImg<unsigned char>(name, 256, 256);
  for (unsigned char &voxel : volume) voxel = voxel == 50;
  return contentCentroid(volume, 0).mean();
}

TEST(Guide, FitsASurfaceAndMeasuresIt) {
  const Page page("guide/surfaces.md");

  // Mean and maximum distance from the true surface, for the result and then for the unfitted
  // model.
  expectFigures("../distances.txt", {0.15, 0.96, 5.00, 15.24}, 0.01);
  expectFigures("../overlaps.txt", {0.32, 0.037}, 0.005);
  // The surface must not be shifted relative to the ventricles.
  EXPECT_LT(Fvector3dmag(ventricleCentre("../found") - ventricleCentre("../subject")), 0.03);
  EXPECT_EQ(readText("../surfaces.png").substr(1, 3), "PNG");

  // Checks the fit that started at the model's own position. -h 10 is the value of `room` on the
  // page.
  const Outcome any = run("mesh-distance-stats", {"../model.mesh", "Tulv.ver.norm.nbr24",
                                                  "../truth", "-h", "10", "-p", "1,1"});
  EXPECT_NEAR(printed(any, "boundary distance="), 0.02, 0.005);
}
