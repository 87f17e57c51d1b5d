/*
 * Tests three calculations on points: the correction of a mesh by a shape model, the scaling
 * estimated from driving voxels, and the affine map fitted to pairs of points. The inputs are
 * small enough for the right result to be known beforehand, such as an identity map, a volume's
 * last voxel or a given shift. The shape model reaches the code through files, so that test works
 * in a folder of its own and writes them first. Refused fits end with an exit status, which is why
 * they run through runHere.
 */
#include <random>

#include "lib/mesh/mesh_files.h"
#include "lib/numeric/alignment.h"
#include "lib/program/files.h"
#include "lib/volume/volume.h"
#include "registration/engine/deformation_step.h"
#include "registration/engine/scale_estimate.h"
#include "registration/engine/shape_correction.h"
#include "tests/support/support.h"

namespace {

std::vector<Fvector3d> randomPoints(int n, int seed) {
  std::mt19937 random(seed);
  std::uniform_real_distribution<float> coordinate(0, 40);
  std::vector<Fvector3d> points(n);
  for (Fvector3d &p : points) p = {coordinate(random), coordinate(random), coordinate(random)};
  return points;
}

}  // namespace

// The shape model contains only one shape, so that the correction pulls all points towards it.
TEST(ShapeCorrection, HasNoAffinePart) {
  WorkingFolder folder;
  const int n = 12;
  const std::vector<Fvector3d> mesh = randomPoints(n, 1), mean = randomPoints(n, 2);
  ShapeSettings settings;
  writeMeshVertices(modelVertexFile, mesh, mesh, NeighbourRows(n, settings.max_nbr));
  const std::vector<double> modes(18 * n);
  OutputFile shapes("TraningResults.3D");
  shapes.write(modes.data(), modes.size());
  // The mean shape follows the modes in the same file, so the order of the two writes matters. The
  // file must be closed before the correction reads it.
  shapes.write(mean.data(), n);
  shapes.close();

  settings.Statistical_factor = 0.5f;
  // One point more than the mesh has. It lies beyond the shape model and must keep its place.
  const std::vector<Fvector3d> before = randomPoints(n + 1, 3);
  std::vector<Fvector3d> points = before;
  ShapeCorrection(settings).StatisticalMapping(points);
  EXPECT_EQ(points[n].x, before[n].x);
  float farthest = 0;
  AffineFit fit;
  for (int i = 0; i < n; i++) {
    farthest = std::max(farthest, std::abs(points[i].x - before[i].x));
    // The fit maps the corrected points back to the original ones. If the correction contains no
    // shift, rotation, scaling or shear, this map is the identity.
    fit.add(points[i], before[i]);
  }
  // Without this check, a correction that moves nothing would pass as well.
  EXPECT_GT(farthest, 1);
  const DenseMatrix map = fit.map();
  for (int i = 0; i < 3; i++)
    for (int j = 0; j < 4; j++) EXPECT_NEAR(map[i][j], i == j, j == 3 ? 0.05 : 0.002);
}

// The subject's corners are a third farther from the centre than the model's, so that scaled
// positions near the faces would leave the volume.
TEST(ScaleEstimate, LimitsPositionsToTheVolume) {
  // beyond is the number of voxels by which positions may pass the last voxel.
  for (int beyond : {0, 1}) {
    Registration<ImgAttribute> run;
    run.field = Volume<Fvector3d>(40, 44, 36);
    run.subject = Volume<ImgAttribute>(40, 44, 36);
    for (int x : {-1, 1})
      for (int y : {-1, 1})
        for (int z : {-1, 1})
          for (int copy = 0; copy < 3; copy++) {
            // The model's corners are 12 voxels from the centre (20, 22, 18) and the subject's 16,
            // a scale of 4/3. Points are given as row, column and slice, whereas the volume is
            // indexed by slice, row and column.
            const Ivector3d p = {20 + 12 * x, 22 + 12 * y, 18 + 12 * z};
            run.subject[18 + 16 * z][20 + 16 * x][22 + 16 * y].Edge = 100;
            run.MdlVer.voxels.push_back(p);
            run.MdlVer.attributes.push_back({100, 0, 0, 0, 0});
            run.MdlVer.positions.push_back(toFloat(p));
          }
    EstimatingScalingAndShiftOf3DSurfaceFromImg(run, "MaxDegree", beyond);
    const Fvector3d &last = run.field[35][39][43], &first = run.field[0][0][0];
    // Row 39 would move to 20 + 19 * 4/3 = 45.3 and is held at 39, or at 40 with beyond. Row 0
    // would move to -6.7 and is held at 0 in both cases.
    EXPECT_EQ(39 + last.x, 39 + beyond);
    EXPECT_EQ(43 + last.y, 43 + beyond);
    EXPECT_EQ(35 + last.z, 35 + beyond);
    EXPECT_EQ(first.x + first.y + first.z, 0);
  }
}

TEST(AffineMovement, RefusesCoplanarAndCollinearPoints) {
  std::vector<Fvector3d> cube, tilted, line;
  for (const Ivector3d &o : offsetsByShell(5)) {
    const Fvector3d p = {100.0f + o.x, 120.0f + o.y, 60.0f + o.z};
    cube.push_back(p);
    // z depends on x and y, so these points lie in one plane. They determine no map in three
    // dimensions, but they do in two, where z is ignored.
    tilted.push_back({p.x, p.y, (p.x + p.y) / 7});
    line.push_back({p.x, p.x / 3, 0});
  }
  const struct {
    std::vector<Fvector3d> points;
    int dimensions;
    bool refused;
  } cases[] = {{cube, 3, false},   {tilted, 3, true}, {{}, 3, true}, {{cube[0], cube[1]}, 3, true},
               {tilted, 2, false}, {line, 2, true}};
  for (const auto &c : cases) {
    std::vector<Fvector3d> moved = c.points;
    for (Fvector3d &p : moved) p = p + Fvector3d{1, 2, 0};
    const Outcome outcome = runHere([&] {
      const DenseMatrix map = affineMovement(c.points, moved, c.dimensions);
      // The shift is in the last column, whose index equals the number of dimensions. Rounding
      // hides the small errors of the fit.
      printf("%.0f %.0f", map[0][c.dimensions], map[1][c.dimensions]);
    });
    // refused compares as 0 or 1, the expected exit status.
    EXPECT_EQ(outcome.status, c.refused) << c.points.size() << " in " << c.dimensions;
    EXPECT_EQ(outcome.out, c.refused ? "" : "1 2");
  }
}
