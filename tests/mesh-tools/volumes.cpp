// Tools between meshes and volumes.
#include "tests/support/support.h"
#include "tests/support/surface.h"

namespace {

constexpr int side = 256;

// The number behind this label in a program's output.
double printed(const Outcome &outcome, const std::string &label, int which = 0) {
  size_t at = 0;
  for (int n = 0; n <= which; n++) at = outcome.out.find(label, at) + label.size();
  return atof(outcome.out.c_str() + at);
}

TEST(Burn, DrawsVerticesTrianglesAndFans) {
  WorkingFolder folder;
  constexpr int small = 24;
  writeFile("volume", std::vector<unsigned char>(small * small * small, 101));
  // A triangle across slices, with corners at 10.2, between slices, and at 10.8.
  const Surface triangle = {{{4, 4, 10.2f}, {4, 12, 10.5f}, {12, 4, 10.8f}}, {{0, 1, 2}}};
  const std::string slots = std::to_string(writeMesh("ver", "faces", triangle));
  writeFile("Boundary.Strong.Color", std::vector<float>{0.5, 2, 0});
  const struct {
    std::vector<std::string> options;
    int columns, value, row, column, slice;
  } cases[] = {{{"-s"}, 2, 255, 12, 4, 11},
               {{"-f", "faces", "-v", "7"}, 45, 7, 4, 4, 10},
               {{"-c", "-f", "faces"}, 45, 127, 4, 4, 10},
               {{}, 45, 255, 4, 4, 10}};
  for (const auto &c : cases) {
    ASSERT_EQ(run("mesh-burn-volume", with({"volume", "ver", "burnt", "-r", "2", "-h", slots, "-x",
                                            std::to_string(small)},
                                           c.options))
                  .status,
              0);
    const auto voxels = readFile<unsigned char>("burnt");
    EXPECT_EQ(voxels[(c.slice * small + c.row) * small + c.column], c.value);
    int columns = 0;  // that the surface passes through
    for (int at = 0; at < small * small; at++)
      columns += voxels[10 * small * small + at] != 50 || voxels[11 * small * small + at] != 50;
    EXPECT_EQ(columns, c.columns);
  }
}

TEST(Burn, ZoomsVolumeAndMeshTogether) {
  WorkingFolder folder;
  const BallShape shape = {{30, 26, 20}, 8};
  // A ball whose grey values fall with the distance from its centre.
  writeFile("volume", makeVolume<unsigned char>(64, 64, 40, [&](int k, int i, int j) {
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
        const double distance = std::hypot((i - 32) / 2.0, (j - 32) / 2.0, (k - 20) / 1.5);
        const int voxel = voxels[(k * 64 + i) * 64 + j];
        if (voxel == 255) {
          EXPECT_NEAR(distance, 8, 1);
          surface++;
        } else if (distance < 12) {
          EXPECT_NEAR(voxel, 200 - 4 * distance, 3);
        }
      }
  EXPECT_GT(surface, 1000);
}

TEST(DistanceStats, OfTwoBallsAndTheEdgesOfOne) {
  WorkingFolder folder;
  writeMesh("a", "faces", octahedronBall(4, {{128, 128, 62}, 30}));
  writeMesh("b", "faces", octahedronBall(4, {{128, 128, 62}, 34}));
  writeFile("edges", makeVolume<unsigned char>(side, side, 124, [](int k, int i, int j) {
              return std::abs(std::hypot(i - 128, j - 128, k - 62) - 30) < 0.6;
            }));
  const std::vector<std::string> arguments = {"a", "b", "edges", "-h", "6", "-p", "1,1"};
  const Outcome outcome = run("mesh-distance-stats", arguments);
  ASSERT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_NEAR(printed(outcome, "boundary distance="), 3.7, 0.2);
  EXPECT_NEAR(printed(outcome, "boundary distance=", 1), 0.1, 0.1);
  EXPECT_NEAR(printed(outcome, "correspondence average distance="), 4, 1e-4);
  EXPECT_NEAR(printed(outcome, "Max Correspondence Distance="), 4, 1e-4);

  const Outcome back = run("mesh-distance-stats", with(arguments, {"-s"}));
  EXPECT_NEAR(printed(back, "boundary distance="), 0.3, 0.1);
  EXPECT_NEAR(printed(back, "boundary distance=", 1), 3.5, 0.3);
  expectRefusal("mesh-distance-stats", {"a", "b", "edges", "-h", "6", "-p", "0,1"}, true);
}

}  // namespace
