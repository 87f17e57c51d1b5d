// Parts that no program's option reaches.
#include <sstream>

#include "surface-models/display_probe.h"
#include "surface-models/grey_centres.h"
#include "surface-models/shape_training.h"
#include "surface-models/zoomed_edges.h"
#include "tests/surface-models/meshes.h"

TEST(Training, FindsTheSameModesFromBothCovariances) {
  const Shape shape = sphere(1, 0, {0, 0, 0}, 20).positions;
  std::vector<Shape> samples(5, shape);
  for (int j = 0; j < 5; j++)
    for (Fvector3d &p : samples[j])
      p = p + Fvector3d{p.y * p.y * j, p.x * p.z * (j % 2) * 3, p.x * (j % 3) * 8} / 200;
  const ShapeModel plain = Training_3D_BasedOnEigenVector(samples),
                   improved = Training_3D_BasedOnEigenVector_ImprovedAgain(
                       samples, std::vector<float>(shape.size(), 1));
  for (int k = 0; k < plain.A.rows; k++) {
    EXPECT_NEAR(plain.mean[k], improved.mean[k], 1e-3);
    for (int q = 0; q < 3; q++)
      EXPECT_NEAR(std::fabs(plain.A[k][q]), std::fabs(improved.A[k][q]), 1e-3);
  }
}

TEST(EdgeMap, IsSmoothedAwayFromItsBorders) {
  Volume<unsigned char> volume(9, 8, 7);
  std::fill(volume.begin(), volume.end(), 100);
  volume[3][4][4] = 200;
  const auto smooth = Get3dGradientFrom3dEdgeMap(volume, 1);
  const double sum = std::pow(1 + 2 * std::exp(-0.5) + 2 * std::exp(-2.0), 3);
  EXPECT_EQ(smooth[3][4][4], int(100 + 100 / sum));
  EXPECT_EQ(smooth[3][4][5], int(100 + 100 * std::exp(-0.5) / sum));
  EXPECT_EQ(smooth[1][4][4] + smooth[3][1][4] + smooth[3][4][6], 0);
}

TEST(DisplayProbe, MovesNeighbourhoodsToAndFro) {
  const TestMesh mesh = sphere(2, 0, {0, 0, 0}, 20);
  const int n = int(mesh.positions.size());
  Surface surface = {{mesh.positions, mesh.positions, rowsOf(mesh, 6)}, mesh.faces};
  std::vector<float> brightness;
  std::istringstream answers("1 1");
  int shown = 0, moved = 0;
  DisplayTheSelectPart(
      surface, brightness,
      [&] {
        shown++;
        for (int v = 0; v < n; v++) {
          const bool away = Fvector3dmag(surface.mesh.positions[v] - mesh.positions[v]) > 0;
          moved += away;
          EXPECT_TRUE(!away || brightness[v] == 0.5f);
        }
      },
      answers);
  EXPECT_EQ(shown, 27 * n);
  EXPECT_EQ(moved, 26 * (n + 2 * int(mesh.faces.size()) * 3 / 2));
  for (int v = 0; v < n; v++) EXPECT_EQ(surface.mesh.positions[v].x, mesh.positions[v].x);
}

TEST(GreyCentres, WidenUntilTheyHaveEnough) {
  Volume<unsigned char> volume(20, 18, 16);
  volume[8][10][11] = 100;                     // two columns from the first vertex
  volume[8][14][9] = volume[8][10][13] = 199;  // four rows or columns from it
  volume[8][9][9] = 200;
  const std::vector<Fvector3d> vertices = {{10.5f, 9.5f, 8.5f}, {2, 2, 2}};
  const auto narrow = calculate_cmass(vertices, volume, 100, 200, false),
             wide = calculate_cmass(vertices, volume, 100, 200, true);
  ASSERT_TRUE(narrow[0] && wide[0]);
  EXPECT_EQ(narrow[0]->y, 11.5f);
  EXPECT_FLOAT_EQ(wide[0]->x, 10.5f + 4 / 3.0f);
  EXPECT_FLOAT_EQ(wide[0]->y, 9.5f + 2);
  EXPECT_FALSE(narrow[1] || wide[1]);
}

TEST(ConnectionColours, TellVerticesWithAPartner) {
  WorkingFolder folder;
  SaveConnectionTypeAsSurfaceColor({{PartLinks::none, 0, 7, PartLinks::dropped}, {}});
  EXPECT_EQ(readFile<float>("Boundary.Strong.Color"), (std::vector<float>{1, 0.5f, 0.5f, 1}));
}
