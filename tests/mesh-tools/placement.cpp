// Tools that move the vertices of a mesh and leave the rest of the mesh file unchanged.
#include <filesystem>

#include "tests/support/support.h"
#include "tests/support/surface.h"

namespace {

// Writes small meshes, runs the tools that shift, scale, recentre or deform them, and reads the
// resulting mesh files back. Expected positions are computed by hand or by a plain search over all
// coarse vertices, and files that must stay the same are compared as whole texts. Later runs in a
// test often read what an earlier one wrote, so their order matters. Here scaling by 2 and then by
// 0.5 must restore the file exactly, which works because powers of two only change the exponent of
// a float.
TEST(ShiftRescale, ScalingBackRestoresTheFile) {
  WorkingFolder folder;
  writeMesh("ver", "faces", icosahedronBall(4, {{100, 90, 40}, 30}));
  ASSERT_EQ(run("mesh-shift-rescale", {"ver", "twice", "-h", "6", "-V", "2,2,2"}).status, 0);
  EXPECT_FALSE(readText("twice") == readText("ver"));
  ASSERT_EQ(run("mesh-shift-rescale", {"twice", "back", "-h", "6", "-V", "0.5,0.5,0.5"}).status, 0);
  EXPECT_TRUE(readText("back") == readText("ver"));
}

TEST(ShiftRescale, ShiftsAfterScalingAboutTheCentre) {
  WorkingFolder folder;
  writeMesh("ver", "faces", {{{11, 12, 13}, {0, 0, 0}, {1, 0, 0}}, {{0, 1, 2}}});
  ASSERT_EQ(run("mesh-shift-rescale",
                {"ver", "ver", "-h", "2", "-V", "2,2,1", "-c", "10,9,10", "-s", "0.5,1,-1"})
                .status,
            0);
  // The centre is subtracted and not added back, and the shift is not scaled: x = (11 - 10) * 2 +
  // 0.5 = 2.5, y = (12 - 9) * 2 + 1 = 7 and z = (13 - 10) * 1 - 1 = 2.
  const Fvector3d p = readMeshVertices("ver", 2).positions[0];
  EXPECT_EQ(p.x, 2.5);
  EXPECT_EQ(p.y, 7);
  EXPECT_EQ(p.z, 2);
}

TEST(RecenterScale, MovesTheMeshToTheTissue) {
  WorkingFolder folder;
  // The tissue is centred at (99.5, 30, 4). Voxels with the value 10 are background.
  writeFile("brain", makeVolume<unsigned char>(256, 256, 12, [](int k, int i, int j) {
              return (i == 99 || i == 100) && j == 30 && k == 4 ? 11 : 10;
            }));
  writeMesh("ver", "faces", {{{128, 128, 6}, {138, 128, 6}, {128, 130, 10}}, {{0, 1, 2}}});
  const std::string before = readText("ver");
  ASSERT_EQ(run("mesh-recenter-scale", {"brain", "ver", "-h", "2"}).status, 0);
  // The file starts with the vertex positions, so element 3 is the x of the second vertex. It lies
  // 10 rows from the first one, and the scale used without -s divides this by 1.8.
  EXPECT_FLOAT_EQ(readFile<float>("ver.transf")[3], 99.5 + 10 / 1.8);
  ASSERT_EQ(
      run("mesh-recenter-scale", {"brain", "ver", "-h", "2", "-s", "2", "-c", "0x0x0"}).status, 0);
  EXPECT_TRUE(readText("ver") == before);
  // The first vertex lands on the centre of the tissue. With -s 2, the offset of 10 rows shrinks
  // to 5 and that of 2 columns to 1, but the offset of 4 slices shrinks to 1.
  const auto placed = readFile<float>("ver.transf");
  EXPECT_EQ(std::vector<float>(placed.begin(), placed.begin() + 9),
            (std::vector<float>{99.5, 30, 4, 104.5, 30, 4, 99.5, 31, 5}));

  writeFile("dark", std::vector<unsigned char>(256 * 256, 10));
  for (const std::vector<std::string> &arguments :
       {std::vector<std::string>{"dark", "ver"}, {"brain", "ver", "-s", "0"}}) {
    // Even with -i, which replaces the mesh file itself, a volume without tissue or a scale of 0
    // must leave that file as it was.
    EXPECT_EQ(run("mesh-recenter-scale", with(arguments, {"-i", "-h", "2"})).status, 1);
    EXPECT_TRUE(readText("ver") == before);
  }
  ASSERT_EQ(run("mesh-recenter-scale", {"brain", "ver", "-h", "2", "-s", "2", "-i"}).status, 0);
  EXPECT_TRUE(readText("ver") == readText("ver.transf"));
}

TEST(DetailTransfer, FineMeshFollowsTheCoarseOne) {
  WorkingFolder folder;
  const Surface coarse = octahedronBall(2, {{50, 50, 50}, 20});
  writeMesh("high", "faces", icosahedronBall(9, {{50, 50, 50}, 20}));
  writeMesh("low", "faces", coarse);
  ASSERT_EQ(run("mesh-shift-rescale", {"low", "moved", "-h", "6", "-s", "4,-8,0.5"}).status, 0);
  ASSERT_EQ(
      run("mesh-detail-transfer", {"high", "out", "low", "moved", "-h", "6", "-H", "6"}).status, 0);
  // All coarse vertices moved by the same amount, so whichever of them a fine vertex follows, its
  // displacement must be (4, -8, 0.5).
  const MeshVertices before = readMeshVertices("high", 6), after = readMeshVertices("out", 6);
  for (int v = 0; v < before.count(); v++)
    EXPECT_LT(Fvector3dmag(after.positions[v] - before.positions[v] - Fvector3d{4, -8, 0.5}), 1e-4);
  EXPECT_TRUE(after.neighbours.table() == before.neighbours.table());

  // Now every coarse vertex has a different displacement.
  ASSERT_EQ(run("mesh-shift-rescale", {"low", "moved", "-h", "6", "-V", "1.5,0.5,2"}).status, 0);
  ASSERT_EQ(
      run("mesh-detail-transfer", {"high", "out", "low", "moved", "-h", "6", "-H", "6"}).status, 0);
  const auto moved = readMeshVertices("moved", 6).positions,
             ownWays = readMeshVertices("out", 6).positions;
  for (int v = 0; v < before.count(); v++) {
    const Fvector3d &p = before.positions[v];
    int nearest = 0;
    // A fine vertex takes over the whole displacement of the closest coarse vertex, without
    // blending several. Distances are measured to the coarse mesh before it moved.
    for (int u = 1; u < int(moved.size()); u++)
      if (Fvector3dmag(p - coarse.positions[u]) < Fvector3dmag(p - coarse.positions[nearest]))
        nearest = u;
    EXPECT_LT(Fvector3dmag(ownWays[v] - (p + moved[nearest] - coarse.positions[nearest])), 1e-4);
  }

  // The output of the earlier runs is deleted, so that it cannot be mistaken for output of the
  // refused commands. The first of them pairs coarse meshes with 66 and 18 vertices, which cannot
  // correspond one to one.
  std::filesystem::remove("out");
  writeMesh("other", "faces", octahedronBall(1));
  expectRefusal("mesh-detail-transfer", {"high", "out", "low", "other", "-h", "6", "-H", "6"});
  expectRefusal("mesh-detail-transfer", {"high", "out", "low", "moved"});
}

}  // namespace
