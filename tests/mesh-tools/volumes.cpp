// Tools that convert meshes to volumes or compare them with volumes.
#include <algorithm>
#include <random>

#include "tests/support/support.h"
#include "tests/support/surface.h"

namespace {

// Checks the tools that draw a mesh into a volume, fill its inside, compare it with a painted
// volume or measure its distance to edge voxels. Tests write synthetic meshes and volumes into a
// WorkingFolder, run a program there and check the voxels or the numbers it prints. The fill
// helper leaves its mesh and the solid volume in that folder, and several tests pass these files
// on to the next program, so a later call of fill replaces what they read. Expected counts come
// from geometry, where a solid includes the voxels on its surface, or from constants.
constexpr int side = 256;

TEST(Burn, DrawsVerticesTrianglesAndFans) {
  WorkingFolder folder;
  constexpr int small = 24;
  writeFile("volume", std::vector<unsigned char>(small * small * small, 101));
  // A triangle that extends across slices 10 and 11. Its second corner is halfway between them.
  const Surface triangle = {{{4, 4, 10.2f}, {4, 12, 10.5f}, {12, 4, 10.8f}}, {{0, 1, 2}}};
  // writeMesh returns the number of neighbour slots per vertex in the file. The programs have to
  // be told this number with -h to read the mesh.
  const std::string slots = std::to_string(writeMesh("ver", "faces", triangle));
  writeFile("Boundary.Strong.Color", std::vector<float>{0.5, 2, 0});
  // The triangle has legs of 8 voxels, so it covers 9 + 8 + ... + 1 = 45 positions when seen along
  // the slices. The last case gets no faces file and must still draw the same area from the
  // neighbour lists in the mesh. The value 263 does not fit into a byte and wraps to 263 - 256 =
  // 7, and the colour 0.5 becomes 127.
  const struct {
    std::vector<std::string> options;
    int columns, value, row, column, slice;
  } cases[] = {{{"-s"}, 2, 255, 12, 4, 11},
               {{"-f", "faces", "-v", "263"}, 45, 7, 4, 4, 10},
               {{"-c", "-f", "faces"}, 45, 127, 4, 4, 10},
               {{}, 45, 255, 4, 4, 10}};
  for (const auto &c : cases) {
    const Outcome outcome =
        run("mesh-burn-volume",
            with({"volume", "ver", "burnt", "-r", "2", "-h", slots, "-x", std::to_string(small)},
                 c.options));
    ASSERT_EQ(outcome.status, 0);
    // Only the case with -v 263 may produce this warning, and there it has to be the first output.
    EXPECT_EQ(outcome.err.find("option -v: 263 "), c.value == 7 ? 0 : std::string::npos);
    EXPECT_EQ(outcome.err.find("vertices lie outside"), std::string::npos);
    const auto voxels = readFile<unsigned char>("burnt");
    EXPECT_EQ(voxels[(c.slice * small + c.row) * small + c.column], c.value);
    int columns = 0;  // number of (row, column) positions at which the surface is drawn
    // The volume is 101 everywhere and the program halves it, so 50 means that nothing was drawn.
    // A position drawn in both slices counts once.
    for (int at = 0; at < small * small; at++)
      columns += voxels[10 * small * small + at] != 50 || voxels[11 * small * small + at] != 50;
    EXPECT_EQ(columns, c.columns);
  }
}

TEST(Burn, OmitsTrianglesParallelToTheSlicesOnRequest) {
  WorkingFolder folder;
  writeFile("volume", std::vector<unsigned char>(24 * 24 * 24));
  const int slots =
      writeMesh("ver", "faces", {{{4, 4, 10}, {4, 12, 10}, {12, 4, 10}}, {{0, 1, 2}}});
  MeshVertices mesh = readMeshVertices("ver", slots);
  for (const bool level : {false, true}) {
    // Only the stored normals change, while the triangle stays flat in slice 10. This shows that
    // -d decides by the normals in the file and not by the geometry. The normal (0, 0, -1) also
    // shows that the sign does not matter.
    mesh.normals.assign(3, level ? Fvector3d{0, 0, -1} : Fvector3d{0.6f, 0, 0.8f});
    writeMeshVertices("ver", mesh);
    ASSERT_EQ(run("mesh-burn-volume",
                  {"volume", "ver", "burnt", "-x", "24", "-h", std::to_string(slots), "-d"})
                  .status,
              0);
    const auto voxels = readFile<unsigned char>("burnt");
    // Without -d the triangle marks 45 voxels. With -d, only points close to the centre of a voxel
    // are drawn.
    const int drawn = int(std::count(voxels.begin(), voxels.end(), 255));
    EXPECT_EQ(drawn > 0, !level);
    EXPECT_LT(drawn, 45);
  }
}

TEST(Burn, WarnsIfNothingIsDrawn) {
  WorkingFolder folder;
  writeFile("volume", std::vector<unsigned char>(24 * 24 * 24));
  const std::vector<std::string> command = {"volume", "cleaned", "burnt", "-x", "24", "-h", "6"};
  writeMesh("ver", "faces", octahedronBall(2, {{12, 12, 12}, 8}));
  // The cleaned mesh has normals of zero, so -d finds no usable direction and has to mention the
  // normals. With -c the normals are not needed, and the message must not appear.
  ASSERT_EQ(run("mesh-fold-cleaner", {"ver", "faces", "cleaned", "faces2", "-h", "6"}).status, 0);
  for (const char *option : {"-d", "-c"}) {
    // One colour for each of the 66 vertices.
    writeFile("Boundary.Strong.Color", std::vector<float>(66, 1));
    const Outcome outcome = run("mesh-burn-volume", with(command, {option}));
    EXPECT_EQ(outcome.status, 0);
    EXPECT_EQ(outcome.err.find("normals") != std::string::npos, option == std::string("-d"));
  }
  // This ball starts at row 42, well beyond the 24 rows of the volume.
  writeMesh("ver", "faces", octahedronBall(2, {{50, 12, 12}, 8}));
  EXPECT_NE(run("mesh-burn-volume", {"volume", "ver", "burnt", "-x", "24", "-h", "6"}).err, "");
}

TEST(Burn, ZoomsVolumeAndMeshTogether) {
  WorkingFolder folder;
  const BallShape shape = {{30, 26, 20}, 8};
  // A ball whose intensities decrease with the distance from its centre.
  writeFile("volume", makeVolume<unsigned char>(64, 64, 40, [&](int k, int i, int j) {
              // The limit of 50 keeps the result at 0 or above, so it fits into a byte. Since no
              // intensity exceeds 200, the value 255 can only come from the drawn surface.
              return 200 - 4 * std::min(50.0, std::hypot(i - 30, j - 26, k - 20));
            }));
  writeMesh("ver", "faces", octahedronBall(5, shape));
  ASSERT_EQ(run("mesh-burn-volume", {"volume", "ver", "burnt", "-f", "faces", "-h", "6", "-x", "64",
                                     "-z", "2,1.5", "-v", "255"})
                .status,
            0);
  const auto voxels = readFile<unsigned char>("burnt");
  int surface = 0;
  for (int k = 1; k < 39; k++)
    for (int i = 0; i < 64; i++)
      for (int j = 0; j < 64; j++) {
        // Undoes the zoom. The centre of the ball, (30, 26) in the input, appears in the middle of
        // the output at (32, 32), and slice 20 stays in place. A voxel at row 48 is therefore (48
        // - 32) / 2 = 8 from the centre, on the surface.
        const double distance = std::hypot((i - 32) / 2.0, (j - 32) / 2.0, (k - 20) / 1.5);
        const int voxel = voxels[(k * 64 + i) * 64 + j];
        if (voxel == 255) {
          EXPECT_NEAR(distance, 8, 1);
          surface++;
        } else if (distance < 12) {
          EXPECT_NEAR(voxel, 200 - 4 * distance, 3);
        }
      }
  // Without this, the test would pass even if no surface voxel had been drawn.
  EXPECT_GT(surface, 1000);
}

// Returns the solid volume that shell-interior-raster writes for a surface.
std::vector<unsigned char> fill(const Surface &surface,
                                const std::vector<std::string> &options = {}) {
  const std::string slots = std::to_string(writeMesh("ver", "faces", surface));
  const Outcome outcome =
      run("shell-interior-raster", with({"ver", "faces", "solid", "-h", slots}, options));
  // This has to be EXPECT, because ASSERT contains a plain return and cannot be used in a function
  // that returns a value.
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  return readFile<unsigned char>("solid");
}

TEST(InteriorRaster, IncludesAllVoxelsThatABallTouches) {
  WorkingFolder folder;
  for (double r : {10.0, 31.3}) {
    const auto solid = fill(octahedronBall(5, {{90.4f, 70.3f, 50.2f}, float(r)}));
    ASSERT_EQ(solid.size(), size_t(side) * side * 124);
    // Counts the unit cubes around grid points that the ball touches, that is, the volume of the
    // ball widened by one voxel cube: its own volume, three times its circular cross-section,
    // three times its diameter, and 1. For r = 10 this is 4188.8 + 942.5 + 60 + 1 = 5192, and the
    // result may differ by 1 percent.
    const double expected = 4 / 3.0 * M_PI * r * r * r + 3 * M_PI * r * r + 6 * r + 1;
    EXPECT_NEAR(std::count(solid.begin(), solid.end(), 255), expected, expected / 100);
  }
}

// A cube with edges of length 20 and vertices only at its corners.
Surface cube(const Fvector3d &corner) {
  Surface cube = {{{0, 0, 0},
                   {20, 0, 0},
                   {20, 20, 0},
                   {0, 20, 0},
                   {0, 0, 20},
                   {20, 0, 20},
                   {20, 20, 20},
                   {0, 20, 20}},
                  {{0, 2, 1},
                   {0, 3, 2},
                   {4, 5, 6},
                   {4, 6, 7},
                   {0, 1, 5},
                   {0, 5, 4},
                   {1, 2, 6},
                   {1, 6, 5},
                   {2, 3, 7},
                   {2, 7, 6},
                   {3, 0, 4},
                   {3, 4, 7}}};
  for (Fvector3d &p : cube.positions) p = p + corner;
  return cube;
}

TEST(InteriorRaster, FillsAnyShape) {
  WorkingFolder folder;
  auto solid = fill(cube({0, 0, 0}));
  // Both end positions of an edge are included, so an edge of length 20 spans 21 voxels.
  EXPECT_EQ(std::count(solid.begin(), solid.end(), 255), 21 * 21 * 21);
  // Two faces of this cube are halfway between voxels. With -c 0.4, these faces mark no voxels, so
  // the cube is open and not filled.
  const Surface openCube = cube({0.5, 0, 0});
  solid = fill(openCube, {"-c", "0.4"});
  // The four remaining walls have at most 4 * 21 * 21 = 1764 voxels. A filled cube would have more
  // than 8000, so this limit tells the two apart.
  EXPECT_LT(std::count(solid.begin(), solid.end(), 255), 4 * 21 * 21);
  const std::string slots = std::to_string(writeMesh("ver", "faces", openCube));
  // The program runs again because fill returns only the volume, and the message is needed here.
  const Outcome outcome =
      run("shell-interior-raster", {"ver", "faces", "solid", "-h", slots, "-c", "0.4"});
  EXPECT_NE(outcome.err.find("nothing is filled"), std::string::npos);

  // A nearly round prism. The corners of its bounding box must not be filled.
  Surface prism = {{{0, 0, 0}, {0, 0, 20}}, {}};
  constexpr int corners = 36;
  for (int n = 0; n < corners; n++) {
    const float x = 20 * std::cos(2 * M_PI * n / corners),
                y = 20 * std::sin(2 * M_PI * n / corners);
    // Vertices 0 and 1 are the centres of the two caps. After them, each corner adds its bottom
    // vertex and then its top vertex, so the top one is always here + 1. The remainder closes the
    // ring: for n = 35, next is 2 again.
    const int here = 2 + 2 * n, next = 2 + 2 * ((n + 1) % corners);
    prism.positions.insert(prism.positions.end(), {{x, y, 0}, {x, y, 20}});
    prism.faces.insert(prism.faces.end(), {{0, here, next},
                                           {1, here + 1, next + 1},
                                           {here, next, here + 1},
                                           {next, next + 1, here + 1}});
  }
  solid = fill(prism);
  // The expected count is about 27700. The bounding box has 41 * 41 * 21 = 35301 voxels, so
  // filling its corners would exceed the tolerance of 600 by far.
  EXPECT_NEAR(std::count(solid.begin(), solid.end(), 255), M_PI * 20.5 * 20.5 * 21, 600);

  // The volume has too few slices to contain the poles of the ball.
  solid = fill(octahedronBall(5, {{50, 50, 50}, 30}), {"-Z", "20"});
  // The 20 slices reach 10 to either side of the centre, where the ball still has a radius of
  // sqrt(900 - 100) = 28.3. The count is only reached if the slices are filled although the ball
  // is cut open at both ends.
  EXPECT_GT(std::count(solid.begin(), solid.end(), 255), 20 * M_PI * 28 * 28);
}

TEST(InteriorRaster, LaterSurfacesUseTheFirstCentre) {
  WorkingFolder folder;
  fill(octahedronBall(3, {{50.7f, 60.3f, 70.3f}, 9}));
  // The stored centre has its fractions cut off: 50.7 becomes 50.
  EXPECT_EQ(readText("CenterOfFirstSurface.txt"), "50.000000 60.000000 70.000000\n");
  const auto shifted = fill(octahedronBall(3, {{80.7f, 60.3f, 70.3f}, 9}), {"-R"});
  // The stored centre is mapped to row 128, column 128 and slice 62. The second ball is 30 rows
  // further on, so with -R it must appear around row 158 and leave row 128 empty. If it used its
  // own centre, it would be at row 128.
  auto at = [&](int row) { return shifted[(62 * side + row) * side + 128]; };
  EXPECT_EQ(at(128), 0);
  EXPECT_EQ(at(158), 255);

  // This centre moves the surface out of the volume, which causes a warning.
  writeText("CenterOfFirstSurface.txt", "-500 0 0\n");
  const Outcome outcome = run("shell-interior-raster", {"ver", "faces", "solid", "-h", "6", "-R"});
  EXPECT_EQ(outcome.status, 0);
  EXPECT_NE(outcome.err.find("no voxel"), std::string::npos);
}

TEST(TracingAgreement, IsPerfectForTheSurfacesOwnVolume) {
  WorkingFolder folder;
  for (const bool zoomed : {false, true}) {
    // The zoomed ball must be smaller to fit. A radius of 25 becomes 50, which is inside the 62
    // slices on either side of the centre, whereas 40 would become 80.
    const float radius = zoomed ? 25 : 40;
    const auto painting = fill(octahedronBall(5, {{128.2f, 128.2f, 62.2f}, radius}));
    // One half of the volume is grey matter. The other half has a label that counts as a hole.
    writeFile("labels", makeVolume<unsigned char>(
                            side, side, 124, [](int, int i, int) { return i < 128 ? 150 : 10; }));
    const Outcome outcome =
        run("mesh-tracing-agreement",
            with({"ver", "faces", "solid", "labels", "-h", "6", "-W"},
                 zoomed ? std::vector<std::string>{"-z", "2,2"} : std::vector<std::string>{}));
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    const double volume = std::count(painting.begin(), painting.end(), 255);
    // Zooming makes the comparison coarser, so it gets ten times the tolerance. The printed errors
    // are percentages: the limit is 0.5 without zoom and 5 with it.
    const double tolerance = zoomed ? 0.05 : 0.005;
    // The volumes are expected in voxels of the original size, even if the program worked on a
    // zoomed grid.
    EXPECT_NEAR(printed(outcome, "Paint: "), volume, volume * tolerance);
    EXPECT_NEAR(printed(outcome, "Surf: "), volume, volume * tolerance * 2);
    EXPECT_NEAR(printed(outcome, "SurfMinusHoleVolume: "), volume / 2, volume * 0.05);
    EXPECT_LT(printed(outcome, "volume size error: "), 1000 * tolerance / 10);
    EXPECT_LT(printed(outcome, "volume overlapping error: "), 1000 * tolerance / 10);
    // The volume of the surface is written because of -W, and it has the size of the painting.
    EXPECT_EQ(readText("Surf.Volume.raw").size(), painting.size());
  }
}

TEST(TracingAgreement, CountsVoxelsNearTheSurface) {
  WorkingFolder folder;
  const std::string slots =
      std::to_string(writeMesh("ver", "faces", cube({118, 118, 52})));  // centred in the volume
  // Within the slices and columns of the cube, the labels and the painting depend only on the row.
  // The painting extends beyond the rows that are compared.
  auto byRow = [](auto value) {
    return makeVolume<unsigned char>(side, side, 124, [&](int k, int i, int j) {
      return k >= 52 && k <= 72 && j >= 118 && j <= 138 ? value(i) : 0;
    });
  };
  // The values 100 and 101 are on either side of the threshold, so only rows from 130 onwards
  // count as painted.
  writeFile("painting", byRow([](int i) { return i >= 130 ? 101 : 100; }));
  writeFile("labels", byRow([](int i) { return i <= 120 ? 50 : i <= 132 ? 150 : 10; }));
  const Outcome outcome =
      run("mesh-tracing-agreement", {"ver", "faces", "painting", "labels", "-h", slots});
  ASSERT_EQ(outcome.status, 0) << outcome.err;
  // One row of the cube's area has 21 * 21 = 441 voxels. The painting covers 126 rows (130 to
  // 255), and 107 of them are not compared. This leaves 19 rows, up to 148, which is 10 beyond the
  // cube.
  EXPECT_NE(outcome.err.find("47187 of 55566 painted voxels"), std::string::npos);
  // The cube covers rows 118 to 138. Rows from 133 onwards are holes, which leaves 15 rows of the
  // surface and 3 of the painting. The plain intersection would be rows 130 to 138, only 9, but 12
  // rows count as overlap. Together with the 19 rows of difference they make up the 31 rows from
  // 118 to 148 that either volume covers.
  const struct {
    const char *label;
    int rows;
  } counts[] = {{"Paint: ", 19},      {"PaintingMinusHoleVolume: ", 3},
                {"Surf: ", 21},       {"SurfMinusHoleVolume: ", 15},
                {"Difference: ", 19}, {"Overlap: ", 12}};
  for (const auto &c : counts) EXPECT_EQ(printed(outcome, c.label), c.rows * 21 * 21) << c.label;
  // The difference between the two sizes is taken relative to their mean: 21 and 19 rows differ by
  // 2, which is 10 percent of 20.
  EXPECT_NEAR(printed(outcome, "volume size error: "), 100 * 2 * 2 / 40.0, 1e-4);
  // Twice the overlap divided by the sum of both sizes is 24 / 40, so the error is 40 percent.
  EXPECT_NEAR(printed(outcome, "volume overlapping error: "), 100 * (1 - 24 / 40.0), 1e-4);
}

TEST(DistanceStats, CompareTwoBallsWithTheEdgesOfOne) {
  WorkingFolder folder;
  writeMesh("a", "faces", octahedronBall(4, {{128, 128, 62}, 30}));
  writeMesh("b", "faces", octahedronBall(4, {{128, 128, 62}, 34}));
  writeFile("edges", makeVolume<unsigned char>(side, side, 124, [](int k, int i, int j) {
              return std::abs(std::hypot(i - 128, j - 128, k - 62) - 30) < 0.6;
            }));
  const std::vector<std::string> arguments = {"a", "b", "edges", "-h", "6", "-p", "1,1"};
  const Outcome outcome = run("mesh-distance-stats", arguments);
  ASSERT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_EQ(outcome.err, "");
  // One mesh lies on the shell of edges and the other is 4 outside it, so one mean is near 0 and
  // the other a little below 4, because the shell has some thickness. With -s, the large value
  // comes second.
  EXPECT_NEAR(printed(outcome, "boundary distance="), 3.7, 0.2);
  EXPECT_NEAR(printed(outcome, "boundary distance=", 1), 0.1, 0.1);
  // Vertices with the same index lie in the same direction from the common centre, so their
  // distance is the difference of the radii, 34 - 30.
  EXPECT_NEAR(printed(outcome, "correspondence average distance="), 4, 1e-4);
  EXPECT_NEAR(printed(outcome, "Max Correspondence Distance="), 4, 1e-4);

  const Outcome back = run("mesh-distance-stats", with(arguments, {"-s"}));
  EXPECT_NEAR(printed(back, "boundary distance="), 0.3, 0.1);
  EXPECT_NEAR(printed(back, "boundary distance=", 1), 3.5, 0.3);
  // A voxel size of 0 is refused.
  expectRefusal("mesh-distance-stats", {"a", "b", "edges", "-h", "6", "-p", "0,1"});
}

TEST(DistanceStats, EqualThoseOfASimpleSearch) {
  WorkingFolder folder;
  writeMesh("a", "faces", octahedronBall(2, {{60, 90, 14}, 20, {1, 1.2f, 0.4f}}));
  writeMesh("b", "faces", octahedronBall(2, {{63, 86, 13}, 15, {1.3f, 1, 0.5f}}));
  // A few edge voxels, some of them far from the meshes.
  std::mt19937 random(4);
  std::vector<unsigned char> edges(side * side * 30);
  // The edges lie in rows 30 to 99, columns 50 to 139 and all 30 slices, the region around both
  // meshes. The same voxel may be drawn twice, so there can be fewer than 40.
  for (int n = 0; n < 40; n++)
    edges[(random() % 30 * side + 30 + random() % 70) * side + 50 + random() % 90] = 1;
  writeFile("edges", edges);
  const struct {
    std::vector<std::string> options;
    double mean[2], maximum[2];  // computed by a separate, simpler program
  } cases[] = {{{"-d"}, {3.696464, 3.854697}, {7.792670, 7.683302}},
               {{"-d", "-p", "0.6,1.3"}, {7.769980, 7.605898}, {14.997919, 17.148844}},
               {{"-s"}, {5.667539, 7.822258}, {14.938145, 21.437536}},
               {{"-s", "-p", "0.6,1.3"}, {10.407015, 13.173696}, {25.358702, 32.506512}}};
  for (const auto &c : cases) {
    const Outcome outcome =
        run("mesh-distance-stats", with({"a", "b", "edges", "-h", "6"}, c.options));
    // The program prints one mean and one maximum for each of its two passes, and the last
    // argument of printed selects the pass.
    for (int pass : {0, 1}) {
      EXPECT_NEAR(printed(outcome, "boundary distance=", pass), c.mean[pass], 1e-5);
      EXPECT_NEAR(printed(outcome, "Maximun distance=", pass), c.maximum[pass], 1e-5);
    }
  }
}

TEST(DistanceStats, AverageManyVoxels) {
  WorkingFolder folder;
  writeMesh("far", "faces", octahedronBall(2, {{900, 900, 1}, 10}));
  writeFile("edges", std::vector<unsigned char>(side * side, 1));
  const Outcome outcome = run("mesh-distance-stats", {"far", "far", "edges", "-h", "6", "-s"});
  // No voxel is further than about 1270 from the mesh, so 10000 is not a measured distance but the
  // value for a voxel without a vertex in reach. The sum over 65536 voxels also tests precision:
  // above 2^29, floats are 64 apart, so adding 10000 to a float would add only 9984 and the mean
  // would come out too low.
  EXPECT_EQ(printed(outcome, "boundary distance="), 10000);
}

TEST(MeshAndVolume, ErrorsNameTheirCause) {
  WorkingFolder folder;
  writeMesh("ver", "faces", octahedronBall(2, {{30, 30, 1}, 10}));
  writeFile("volume", std::vector<unsigned char>(side * side * 2));
  writeFile("solid volume", std::vector<unsigned char>(side * side * 3, 1));
  writeText("small", "abc");
  const struct {
    const char *program;
    std::vector<std::string> arguments;
    // True for commands with too few arguments.
    bool usage = false;
  } cases[] = {
      {"mesh-burn-volume", {"volume", "ver"}, true},
      {"mesh-burn-volume", {"volume", "ver", "out"}},  // the mesh has room for 6 neighbours, not 10
      {"mesh-burn-volume", {"small", "ver", "out", "-h", "6"}},
      {"mesh-burn-volume", {"volume", "ver", "out", "-h", "6", "-z", "1,0"}},
      {"mesh-burn-volume", {"volume", "ver", "out", "-h", "6", "-r", "0"}},
      {"mesh-burn-volume", {"volume", "ver", "out", "-h", "6", "-c"}},
      {"mesh-burn-volume", {"volume", "ver", "folder/out", "-h", "6"}},
      {"shell-interior-raster", {"ver", "faces"}, true},
      {"shell-interior-raster", {"ver", "faces", "out", "-h", "6", "-z", "0,1"}},
      {"shell-interior-raster", {"ver", "faces", "out", "-h", "6", "-z", "5000,1"}},
      {"shell-interior-raster", {"ver", "volume", "out", "-h", "5"}},
      {"mesh-tracing-agreement", {"ver", "faces", "volume"}, true},
      {"mesh-tracing-agreement", {"ver", "faces", "small", "volume", "-h", "6"}},
      {"mesh-distance-stats", {"ver", "ver", "small", "-h", "6"}},
  };
  for (const auto &c : cases) expectRefusal(c.program, c.arguments, c.usage);

  // Without thin edges or painted voxels, the programs only warn.
  for (const std::vector<std::string> &command :
       {std::vector<std::string>{"mesh-tracing-agreement", "ver", "faces", "volume", "volume"},
        {"mesh-distance-stats", "ver", "ver", "volume", "-s"},
        {"mesh-distance-stats", "ver", "ver", "solid volume"}}) {
    // The first element of a command is the program and the rest are its arguments.
    const Outcome outcome =
        run(command[0], with({command.begin() + 1, command.end()}, {"-h", "6"}));
    EXPECT_EQ(outcome.status, 0);
    // This also matches messages about the file "solid volume", because its name ends in the same
    // word.
    EXPECT_NE(outcome.err.find("volume: "), std::string::npos) << command[0] << outcome.err;
  }
}

}  // namespace
