/*
 * Tests how a block of tissue, or a function on it, is carried along by a displacement field
 * without losing its total. The helpers write a uniform shift and a block with known sums, and the
 * tests then run the density programs and compare totals, single voxels, messages and the log with
 * values worked out by hand. Tests that need other inputs overwrite the files after calling the
 * helper. The last test rescales finished maps and needs no field.
 */
#include <cmath>
#include <numeric>

#include "lib/numeric/vectors.h"
#include "tests/support/support.h"

namespace {

constexpr int side = 24, slices = 14;
// The block has 8 rows, 10 columns and 5 slices, as in inBlock: 400 voxels. Both must be changed
// together.
constexpr int blockVoxels = 8 * 10 * 5;

bool inBlock(int k, int i, int j) {
  return k >= 4 && k < 9 && i >= 7 && i < 15 && j >= 8 && j < 18;
}

// The values have both signs: rows 7 to 14 hold -2.5 to 4.5, which add up to 8 in a column. With
// 10 columns and 5 slices, the total is 400.
void writeInputs(const Fvector3d &shift) {
  writeFile("field", std::vector<Fvector3d>(side * side * slices, shift));
  writeFile("labels", makeVolume<unsigned char>(side, side, slices, [](int k, int i, int j) {
              return inBlock(k, i, j) ? 150 : 10;
            }));
  writeFile("values", makeVolume<float>(side, side, slices, [](int k, int i, int j) {
              return inBlock(k, i, j) ? i - 9.5f : 0;
            }));
}

template <class T>
double total(const std::string &path) {
  const auto map = readFile<T>(path);
  EXPECT_EQ(map.size(), size_t(side * side * slices));
  // The start value 0.0 makes the sum a double. With 0, it would be cut to an integer at every
  // voxel.
  return std::accumulate(map.begin(), map.end(), 0.0);
}

// The options come after the defaults, and a later option replaces an earlier one. This is how a
// test can pass another -v or -X.
Outcome runMap(const std::vector<std::string> &options) {
  return run("density-preserve-map",
             with({"field", "labels", "map", "-X", "24", "-v", "150"}, options));
}

}  // namespace

TEST(Density, TheTotalIsKept) {
  WorkingFolder folder;
  writeInputs({0.3f, -1.7f, 0.5f});
  for (const char *pieces : {"0", "1", "2"})
    for (const bool soft : {true, false}) {
      const std::vector<std::string> options =
          with({"-s", pieces}, soft ? std::vector<std::string>{} : std::vector<std::string>{"-H"});
      // A full voxel becomes 1000, which does not fit into a byte, so -S is needed and the map is
      // read as short. It must be checked before the next run writes to the same file.
      ASSERT_EQ(runMap(with(options, {"-S", "-F", "1000"})).status, 0);
      // Voxels are rounded to multiples of 1/1000.
      EXPECT_NEAR(total<short>("map") / 1000, blockVoxels, 0.1) << pieces << soft;
      ASSERT_EQ(run("density-preserve-func", with({"field", "values", "map", "-X", "24"}, options))
                    .status,
                0);
      EXPECT_NEAR(total<float>("map"), total<float>("values"), 0.01) << pieces << soft;
    }
}

// The maps must not depend on the number of threads, even where the field has no value.
TEST(Density, ThreadsChangeNothing) {
  for (const std::vector<std::string> &options :
       std::vector<std::vector<std::string>>{{"-s", "0"}, {"-s", "1"}, {"-s", "1", "-H"}})
    expectSameForAnyThreads([&] {
      // Supplies the labels. The uniform field and the values are replaced below.
      writeInputs({});
      // Neighbouring voxels move differently, by up to 5 in z, so that content from several slices
      // can end up in the same one.
      writeFile("field", makeVolume<Fvector3d>(side, side, slices, [](int k, int i, int j) {
                  return Fvector3d{sinf(i + k), cosf(j), 5 * sinf(i + 0.3f * j + k)};
                }));
      writeFile("values", makeVolume<float>(side, side, slices, [](int k, int i, int j) {
                  // In some slices, only the corner voxel has content. The field has no value
                  // there.
                  const bool corner = i == side - 1 && j == side - 1;
                  // The condition is (corner || k % 3), so slices 0, 3, 6, 9 and 12 are empty
                  // except for the corner.
                  return corner || k % 3 ? 0.1f * i + k + 1 : 0;
                }));
      run("density-preserve-func", with({"field", "values", "moved", "-X", "24"}, options));
      return runMap(options);
    });
}

// With -n, the result is scaled up if content has left the volume.
TEST(Density, TotalsCanBeNormalized) {
  WorkingFolder folder;
  const struct {
    Fvector3d shift;
    // A shift of 10 pushes part of the block over the edge, and the rest is scaled up to the full
    // total. A shift of 100 exceeds the side of 24: nothing is left to scale, and the total must
    // stay 0 instead of becoming NaN.
    double share;  // of the input's total
  } cases[] = {{{-10, 0, 0}, 1}, {{100, 0, 0}, 0}};
  for (const auto &c : cases) {
    writeInputs(c.shift);
    const Outcome outcome =
        run("density-preserve-func", {"field", "values", "map", "-X", "24", "-n"});
    ASSERT_EQ(outcome.status, 0);
    // 26 is the length of the message; further output may follow it.
    EXPECT_EQ(outcome.out.substr(0, 26), "normalize total function \n");
    EXPECT_EQ(outcome.err, "");
    EXPECT_NEAR(total<float>("map"), c.share * total<float>("values"), 0.01);
  }
  writeFile("values", std::vector<float>(side * side * slices, NAN));
  EXPECT_EQ(run("density-preserve-func", {"field", "values", "map", "-X", "24"})
                .err.find("values: contains NaN"),
            0u);
}

TEST(Density, TheMapIsScaledAndLimited) {
  WorkingFolder folder;
  writeInputs({0, 0, 0});
  const struct {
    const char *factor;
    // Expected block values without and with -S. Bytes are limited to 0 and 255, 16-bit values to
    // -32767 and 32767.
    int byte, word;
  } cases[] = {{"20", 20, 20}, {"300", 255, 300}, {"40000", 255, 32767}, {"-40000", 0, -32767}};
  for (const auto &c : cases) {
    const auto expected = [](int value) {
      // The value is captured by copy because the returned function outlives the call that made
      // it.
      return [=](int k, int i, int j) { return inBlock(k, i, j) ? value : 0; };
    };
    EXPECT_EQ(runMap({"-s", "0", "-F", c.factor}).err,
              c.word > 255 ? "option -F: values above 255 need 16-bit integers; add -S\n" : "");
    EXPECT_EQ(readFile<unsigned char>("map"),
              makeVolume<unsigned char>(side, side, slices, expected(c.byte)));
    EXPECT_EQ(runMap({"-s", "0", "-F", c.factor, "-S"}).err, "");
    EXPECT_EQ(readFile<short>("map"), makeVolume<short>(side, side, slices, expected(c.word)));
  }
}

TEST(Density, MissingLabelsAreReported) {
  WorkingFolder folder;
  writeInputs({0, 0, 0});
  // 406 is 150 in a byte.
  EXPECT_EQ(runMap({"-v", "406"}).err,
            "labels: no voxel has the value 406, the label of the tissue\n");
}

TEST(Density, PiecesCanBeAddedToTheNearestVoxel) {
  WorkingFolder folder;
  // 0.4 is less than half a slice, so with -H the block stays in place, with the default factor of
  // 20 in full.
  writeInputs({0, 0, 0.4f});
  ASSERT_EQ(runMap({"-s", "0", "-H"}).status, 0);
  EXPECT_EQ(readFile<unsigned char>("map"),
            makeVolume<unsigned char>(
                side, side, slices, [](int k, int i, int j) { return inBlock(k, i, j) ? 20 : 0; }));
}

TEST(Density, TheSidesVolumesAreAppendedToALog) {
  WorkingFolder folder;
  writeInputs({0, 0, 0});
  // The block has columns 8 to 17. Of these, 8 to 11 are on the left, including the midline.
  const std::string entry =
      "\n\nmap:\nEstimated (Left, Right), ratio= (140.625000, 210.937500) 0.200000\n";
  // The left side has 4 * 8 * 5 = 160 voxels, the right one 240. With 0.9375 * 0.9375 per voxel,
  // this gives 140.625 and 210.9375. The ratio is their difference divided by their sum: 70.3125 /
  // 351.5625 = 0.2.
  const Outcome outcome = runMap({"-s", "0", "-c", "11"});
  EXPECT_NE(
      outcome.out.find(
          "Estimated (Left, Right), ratio= (140.625000, 210.937500 -> 351.562500) 0.200000\n"),
      std::string::npos);
  EXPECT_EQ(readText("TessalMap_Results.txt"), entry);
  runMap({"-s", "0", "-c", "11"});
  EXPECT_EQ(readText("TessalMap_Results.txt"), entry + "\n" + entry);
}

TEST(Density, LargeVolumesAreExact) {
  WorkingFolder folder;
  constexpr int side = 280;
  writeFile("field", std::vector<Fvector3d>(side * side));
  writeFile("labels", std::vector<unsigned char>(side * side, 150));
  // All columns are on the left of 280. The 78400 voxels of 0.87890625 add up to 68906.25. A
  // running sum in single precision would be rounded above 65536, where its steps are 1/128.
  EXPECT_EQ(printed(runMap({"-X", "280", "-s", "0", "-H", "-c", "280"}), "ratio= ("),
            side * side * 0.9375 * 0.9375);
}

TEST(Density, MapsAreRescaled) {
  WorkingFolder folder;
  writeFile<unsigned char>("map", {5, 200, 0, 100, 7, 1});
  ASSERT_EQ(run("density-map-rescale", {"map", "half", "-V", "0.5", "-X", "1,3"}).status, 0);
  // Fractions are cut off, not rounded: 5 becomes 2 and 7 becomes 3.
  EXPECT_EQ(readFile<unsigned char>("half"), (std::vector<unsigned char>{2, 100, 0, 50, 3, 0}));
  // Input and output are the same file, so it must be read before it is overwritten. 200 is
  // limited to 255.
  ASSERT_EQ(run("density-map-rescale", {"map", "map", "-V", "2", "-X", "1,3"}).status, 0);
  EXPECT_EQ(readFile<unsigned char>("map"), (std::vector<unsigned char>{10, 255, 0, 200, 14, 2}));

  // The total needs more than single precision.
  writeFile("map", std::vector<unsigned char>(256 * 512, 255));
  // The sum passes 2^24, above which a float cannot hold odd numbers. Without -X, the file counts
  // as two slices of 256 by 256.
  EXPECT_EQ(printed(run("density-map-rescale", {"map", "map", "-V", "1"}), "totalVol="), 33423360);
}
