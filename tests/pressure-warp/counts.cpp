#include <cmath>
#include <numeric>

#include "pressure-warp/neighbourhood_mean.h"
#include "tests/pressure-warp/fixture.h"

namespace {

template <class T>
long sumOf(const std::string &path) {
  const std::vector<T> voxels = readFile<T>(path);
  return std::accumulate(voxels.begin(), voxels.end(), 0L);
}

}  // namespace

// All tissue is well inside the grid, and no voxel of a map exceeds 255.
TEST_F(Warp, AmountsOfTissueAndCountsArePreserved) {
  const auto isVentricle = ball(6), isWhite = ball(9), isGrey = ball(11);
  setInput(64, [&](int k, int i, int j) {
    return isVentricle(k, i, j) ? 50 : isWhite(k, i, j) ? 250 : isGrey(k, i, j) ? 150 : 0;
  });
  writeMask("ventricles", isVentricle);
  const Bytes labels = readFile<unsigned char>("in");
  const struct {
    const char *path;
    int label;
  } maps[] = {{"out.gm", 150}, {"out.wm", 250}, {"out.vn", 50}};
  for (const char *strain : {"0.5", "-0.5"}) {
    const std::vector<std::string> options = {"-Q", "-p",         strain, "-V", "ventricles",
                                              "-v", "ventricles", "-S",   "0"};
    warp(with({"-A"}, options), 1);
    for (const auto &[path, label] : maps)
      EXPECT_EQ(sumOf<unsigned char>(path), 20 * std::count(labels.begin(), labels.end(), label))
          << path << " " << strain;
    warp(with({"-P"}, options), 1);
    EXPECT_EQ(sumOf<short>("out"), sumOf<unsigned char>("in"));
    // With -i 1, each count is multiplied by 20 and divided among eight voxels, with rounding.
    warp(with({"-P", "-i", "1"}, options), 1);
    const double amount = 20.0 * sumOf<unsigned char>("in");
    EXPECT_NEAR(sumOf<short>("out"), amount, amount / 1000);
  }
}

TEST_F(Warp, TissueAtRestHasUniformDensity) {
  const struct {
    std::vector<std::string> options;
    int spacing, slices, density = 20;
  } cases[] = {
      {{}, 4, slices},
      {{}, 3, slices},
      {{"-B", "30"}, 4, slices, 30},
      {{"-T", "1"}, 4, 2 * slices},
      // With -i 1, the last slice stays 0, because there is no next slice to share its counts with.
      {{"-i", "1"}, 4, slices - 1},
      {{"-i", "1", "-T", "1"}, 4, 2 * slices - 1},
  };
  for (const auto &c : cases) {
    SCOPED_TRACE(testing::PrintToString(c.options));
    const int side = c.spacing * (64 / c.spacing), reached = side - c.spacing;
    setInput(side, [](int, int, int) { return 150; });
    warp(with({"-A", "-S", "0", "-d", std::to_string(c.spacing)}, c.options), 1);
    expectVolume("out.gm", c.slices > slices ? 2 * slices : slices, [&](int k, int i, int j) {
      return k < c.slices && i < reached && j < reached ? c.density : 0;
    });
  }
}

// Displacements of -0.3 voxels change nothing. With -1.3 voxels, the first slice, row and column
// leave the volume.
TEST_F(Warp, TissueMovesToTheNearestVoxel) {
  setInput(64, [](int, int, int) { return 150; });
  for (const int whole : {0, 1}) {
    const float shift = whole + 0.3f;
    setLandmarks({{20, 20, 8}, {40, 40, 16}},
                 {{20 - shift, 20 - shift, 8 - shift}, {40 - shift, 40 - shift, 16 - shift}});
    warp({"-A", "-S", "0"}, 1);
    expectVolume("out.gm", slices, [&](int k, int i, int j) {
      return k < slices - whole && i < 60 - whole && j < 60 - whole ? 20 : 0;
    });
  }
}

// The spacing of the rows is halved, so every other row ends up halfway between two output rows.
// These two rows share its counts; other columns get none.
TEST_F(Warp, CountsAreSharedAlongTheDirectionOfMotion) {
  setInput(68, [](int, int, int j) { return j == 20 ? 100 : 0; });
  setLandmarks({{0, 20, 8}, {64, 40, 16}}, {{0, 20, 8}, {32, 40, 16}});
  warp({"-P", "-S", "0", "-i", "1"}, 1);
  expectVolume<short>("out", slices, [&](int k, int i, int j) {
    if (j != 20 || k == slices - 1 || i > 32) return 0;
    return i == 0 ? 3000 : i == 32 ? 1000 : 4000;
  });
}

TEST_F(Warp, TissueMovedOutOfTheVolumeIsAddedToItsEndSlices) {
  setInput(64, [](int, int, int) { return 150; });
  setLandmarks({{20, 20, 4}, {40, 40, 8}}, {{20, 20, 16}, {40, 40, 20}});
  warp({"-A", "-S", "0", "-i", "1"}, 1);
  const Bytes map = readFile<unsigned char>("out.gm");
  const auto at = [&](int slice) { return int(map[(slice * 64 + 30) * 64 + 30]); };
  EXPECT_EQ(at(11), 0);
  EXPECT_EQ(at(12), 20);
  // Twelve slices move beyond the end. Each adds 95% of its amount to the last slice and 5% to
  // the one before.
  EXPECT_EQ(at(23), 12 * 19);
  EXPECT_EQ(at(22), 20 + 12 * 1);

  setLandmarks({{20, 20, 12}, {40, 40, 16}}, {{20, 20, 4}, {40, 40, 8}});
  warp({"-A", "-S", "0", "-i", "1"}, 1);
  EXPECT_EQ(readFile<unsigned char>("out.gm")[30 * 64 + 30], (8 + 1) * 20);
}

// The target has 18 slices, but the grid covers 20, a multiple of the grid spacing.
TEST_F(Warp, ReferenceMapAddsNothingBeyondTheTarget) {
  setInput(64, [](int, int, int) { return 150; });
  writeFile("target", Bytes(18 * 64 * 64));
  warp({"-A", "-S", "0", "-E"}, 1);
  expectVolume("out.gm", slices,
               [](int k, int i, int j) { return k < 18 && i < 60 && j < 60 ? 20 : 0; });
}

TEST(NeighbourhoodMean, UsesVoxelsInsideTheVolumeOnly) {
  for (const auto &[radius, voxels] : {std::pair{3, 99}, {1, 15}, {0, 3}, {-1, 0}, {10, 999}})
    EXPECT_EQ(find_nbhd(radius).voxels(), voxels) << radius;

  std::mt19937 random;
  Volume<short> volume(9, 7, 4);
  for (short &voxel : volume) voxel = random() % 60000 - 30000;
  for (int radius : {1, 3, 20}) {
    const Volume<short> before = volume.copy();
    testing::internal::CaptureStdout();
    image_blur(volume, find_nbhd(radius));
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "Blurring\n");
    for (int k = 0; k < 4; k++)
      for (int i = 0; i < 9; i++)
        for (int j = 0; j < 7; j++) {
          int sum = 0, count = 0;
          for (int z = k - 1; z <= k + 1; z++)
            for (int x = 0; x < 9; x++)
              for (int y = 0; y < 7; y++) {
                const double along = radius * radius - (x - i) * (x - i);
                if (along < 0 || std::abs(y - j) > int(0.5 + std::sqrt(along))) continue;
                if (!volume.contains(z, x, y)) continue;
                sum += before[z][x][y];
                count++;
              }
          ASSERT_EQ(volume[k][i][j], short(float(sum) / count + 0.5)) << radius;
        }
  }
}
