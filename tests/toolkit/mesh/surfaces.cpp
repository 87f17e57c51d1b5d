// Tests the toolkit's routines for meshes: display helpers, intensity centres and normals.
#include <sstream>

#include "lib/mesh/vertex_colours.h"
#include "tests/surface-models/meshes.h"
#include "toolkit/mesh/connection_colours.h"
#include "toolkit/mesh/display_probe.h"
#include "toolkit/mesh/grey_centres.h"
#include "toolkit/mesh/ring_normals.h"

TEST(DisplayProbe, MovesNeighbourhoodsToAndFro) {
  const TestMesh mesh = sphere(2, 0, {0, 0, 0}, 20);
  const int n = int(mesh.positions.size());
  MeshVertices surface = {mesh.positions, mesh.positions, rowsOf(mesh, 6)};
  std::vector<float> brightness;
  std::istringstream answers("1 1");
  int shown = 0, moved = 0;
  DisplayTheSelectPart(
      surface, brightness,
      [&] {
        shown++;
        for (int v = 0; v < n; v++) {
          const bool away = Fvector3dmag(surface.positions[v] - mesh.positions[v]) > 0;
          moved += away;
          EXPECT_TRUE(!away || brightness[v] == 0.5f);
        }
      },
      answers);
  // Each vertex is shown with its neighbours at 3 x 3 x 3 places, one of which is where they
  // started, so 26 of them count as moved. Summed over all vertices, the neighbourhoods hold the n
  // vertices themselves and each edge twice; a closed mesh has 3 / 2 edges per face.
  EXPECT_EQ(shown, 27 * n);
  EXPECT_EQ(moved, 26 * (n + 2 * int(mesh.faces.size()) * 3 / 2));
  for (int v = 0; v < n; v++) EXPECT_EQ(surface.positions[v].x, mesh.positions[v].x);
}

TEST(GreyCentres, WidenUntilTheyHaveEnough) {
  Volume<unsigned char> volume(20, 18, 16);
  // The first vertex lies in the voxel [8][10][9].
  volume[8][10][11] = 100;                     // two columns away
  volume[8][14][9] = volume[8][10][13] = 199;  // four rows or columns away
  volume[8][9][9] = 200;
  const std::vector<Fvector3d> vertices = {{10.5f, 9.5f, 8.5f}, {2, 2, 2}};
  const auto narrow = calculate_cmass(vertices, volume, 100, 200, false),
             wide = calculate_cmass(vertices, volume, 100, 200, true);
  ASSERT_TRUE(narrow[0] && wide[0]);
  // The lower limit of 100 is included and the upper limit of 200 is not, so the voxel next to the
  // vertex is ignored and only column 11, with its centre at 11.5, counts.
  EXPECT_EQ(narrow[0]->y, 11.5f);
  // Three voxels count equally, whatever their intensity: the rows are off by 0, 4 and 0, the
  // columns by 2, 0 and 4.
  EXPECT_FLOAT_EQ(wide[0]->x, 10.5f + 4 / 3.0f);
  EXPECT_FLOAT_EQ(wide[0]->y, 9.5f + 2);
  // The second vertex has no voxel in range nearby, so it gets no centre rather than a made-up
  // one.
  EXPECT_FALSE(narrow[1] || wide[1]);
}

TEST(ConnectionColours, TellVerticesWithAPartner) {
  WorkingFolder folder;
  // Partner 0 is a real vertex and is coloured like 7; only the two special values mean that there
  // is no partner.
  SaveConnectionTypeAsSurfaceColor({{PartLinks::none, 0, 7, PartLinks::dropped}, {}});
  EXPECT_EQ(readFile<float>("Boundary.Strong.Color"), (std::vector<float>{1, 0.5f, 0.5f, 1}));
}

TEST(Normals, OfRowsThatRunAroundTheirVertex) {
  const std::vector<Fvector3d> positions = {
      {0, 0, 0}, {1, 0, 0}, {0, 1, 0}, {-1, 0, 0}, {0, -1, 0}};
  NeighbourRows rows(5, 4);
  for (int u : {1, 2, 3, 4}) rows.append(0, u);
  const auto normals = find_norms(positions, rows);
  // The neighbours run counterclockwise when seen from +z, and the normal points to the other
  // side. Reversing the row would flip it.
  EXPECT_EQ(normals[0].z, -1);
  EXPECT_EQ(normals[1].z, 0);  // no neighbours, so no direction
}
