/*
 * Runs the resampling tools on small volumes and compares the voxels with values that follow from
 * the geometry. For the rescaling tools, an output voxel is traced back to a position in the
 * input: the middle of the output falls on a chosen centre, and the ratio of voxel sizes sets the
 * step. The tests cover that mapping, the choice of centre, the second volume carried along with
 * -O, and the borders. Sizes are given as rows, columns, slices, while the data is stored slice by
 * slice.
 */
#include <cmath>

#include "tests/support/support.h"

namespace {

using Bytes = std::vector<unsigned char>;

// The position of an output voxel in the input, along one axis.
double position(int index, int size, int center, double voxel, double newVoxel) {
  // The halving is an integer division, so for size 9 index 4 lies on the centre. With centre 6
  // and voxels going from 1 to 0.5, index 0 lies at 6 - 4 * 0.5 = 4.
  return center + (index - size / 2) * newVoxel / voxel;
}

}  // namespace

TEST(GridRescale, PreservesALinearRamp) {
  WorkingFolder folder;
  const int X = 12, Y = 10, Z = 8;
  // Linear interpolation reproduces a linear function exactly, so the expected value is known at
  // fractional positions too. The ramp starts at 20, so an interior voxel cannot be mistaken for
  // the zero fill.
  auto ramp = [](double k, double i, double j) { return 20 + 3 * i + 2 * j + 5 * k; };
  writeFile("in", makeVolume<float>(X, Y, Z, ramp));
  const struct {
    const char *voxel, *newVoxel;
    double v[3], n[3];
  } cases[] = {
      {"1,1,1", "0.5,0.8,0.25", {1, 1, 1}, {0.5, 0.8, 0.25}},
      {"0.9375,0.9375,1.5", "0.9375,1.3,0.9375", {0.9375, 0.9375, 1.5}, {0.9375, 1.3, 0.9375}},
      {"1,2,3", "3,2,1", {1, 2, 3}, {3, 2, 1}}};
  for (const auto &c : cases) {
    EXPECT_EQ(run("grid-rescale-float", {"in", "out", "-d", "12,10", "-D", "9,14,11", "-c", "-r",
                                         c.voxel, "-R", c.newVoxel})
                  .status,
              0);
    const auto result = readFile<float>("out");
    ASSERT_EQ(result.size(), 9u * 14 * 11);
    int inside = 0;
    for (int k = 0; k < 11; k++)
      for (int i = 0; i < 9; i++)
        for (int j = 0; j < 14; j++) {
          const double x = position(i, 9, X / 2, c.v[0], c.n[0]);
          const double y = position(j, 14, Y / 2, c.v[1], c.n[1]);
          const double z = position(k, 11, Z / 2, c.v[2], c.n[2]);
          const float voxel = result[(k * 9 + i) * 14 + j];
          // Positions within 0.001 of a limit are left unchecked, since rounding may put them on
          // either side. So is the band beyond the last sample, where a neighbour is missing.
          if (x < -0.001 || y < -0.001 || z < -0.001 || x > X || y > Y || z > Z)
            EXPECT_EQ(voxel, 0);
          else if (x > 0.001 && y > 0.001 && z > 0.001 && x < X - 1.001 && y < Y - 1.001 &&
                   z < Z - 1.001) {
            EXPECT_NEAR(voxel, ramp(z, x, y), 0.001);
            inside++;
          }
        }
    // Guards against a mapping that puts nearly everything outside, which would leave the ramp
    // almost untested.
    EXPECT_GT(inside, 50);
  }
}

TEST(GridRescale, CentresTheContentAndResamplesAnotherVolume) {
  WorkingFolder folder;
  // A single bright voxel at row 1, column 2, slice 3 moves to the centre of the output.
  Bytes volume(4 * 4 * 5, 10);
  volume[3 * 16 + 1 * 4 + 2] = 200;
  writeFile("in", volume);
  Bytes labels(4 * 4 * 6 + 1, 0);
  labels[3 * 16 + 1 * 4 + 2] = 150;
  labels[5 * 16 + 1 * 4 + 2] = 50;  // in a slice that the input does not have
  writeFile("labels", labels);

  // The voxel sizes are equal, so the shift is by whole voxels and both methods must give the same
  // values.
  for (bool nearest : {false, true}) {
    std::vector<std::string> arguments = {"in", "out", "-d", "4,4", "-D", "3,3,5", "-O", "labels"};
    if (nearest) arguments.push_back("-N");
    const Outcome outcome = run("grid-rescale-byte", arguments);
    EXPECT_NE(outcome.out.find("sum=(1.000000,2.000000,3.000000) total=1.000000\n\n"
                               "Input image: center.x=1 center.y=2 center.z=3\n"),
              std::string::npos)
        << outcome.out;
    EXPECT_EQ(outcome.err,
              "labels: only the first 80 of 97 bytes are used; check sizes and voxel types\n");
    const Bytes result = readFile<unsigned char>("out"),
                carried = readFile<unsigned char>("labels.iso");
    // The centre of a 3 x 3 x 5 output is slice 2, row 1, column 1, which is 2 * 9 + 1 * 3 + 1.
    // The voxel before it comes from input column 1, part of the background.
    EXPECT_EQ(result[2 * 9 + 4], 200);
    EXPECT_EQ(result[2 * 9 + 3], 10);
    EXPECT_EQ(carried[2 * 9 + 4], 150);
    // Output slice 4 maps to input slice 3 + (4 - 2) = 5. The labels file has 50 there, but only
    // as many slices as the main input has are used.
    EXPECT_EQ(carried[4 * 9 + 4], 0);
  }

  // No voxel is above 10, so there is no centre and the output is zero-filled.
  writeFile("dark", Bytes(4 * 4 * 5, 10));
  const Outcome dark = run("grid-rescale-byte", {"dark", "out", "-d", "4,4", "-D", "3,3,5"});
  EXPECT_EQ(dark.status, 0);
  EXPECT_EQ(dark.err, "dark: no voxel is above 10, so the output contains only zeros. Use -c\n");
  EXPECT_EQ(readFile<unsigned char>("out"), Bytes(45, 0));

  // If the other volume cannot be read, the program fails, but the main output is written.
  const Outcome missing =
      run("grid-rescale-byte", {"in", "main", "-d", "4,4", "-D", "4,4,5", "-c", "-O", "none"});
  EXPECT_EQ(missing.status, 1);
  EXPECT_EQ(missing.err, "none: No such file or directory\n");
  const Bytes main = readFile<unsigned char>("main");
  EXPECT_EQ(main[3 * 16 + 1 * 4 + 2], 200);
  EXPECT_EQ(main[3 * 16 + 3 * 4 + 2], 10);  // in the last row
  EXPECT_EQ(main[3 * 16 + 3 * 4 + 3], 0);   // in the last row and column
}

TEST(GridRescale, ExtrapolatesOnlyTheOtherVolume) {
  WorkingFolder folder;
  // The first output voxel is at row -0.5 of the input.
  writeFile("in", makeVolume<float>(4, 4, 4, [](int, int i, int) { return 100 + 10 * i; }));
  EXPECT_EQ(run("grid-rescale-float",
                {"in", "out", "-d", "4,4", "-D", "5,2,2", "-c", "-R", "1.25,1,1", "-O", "in"})
                .status,
            0);
  // The same file serves as main input and as other volume, so the difference comes from its role
  // alone: 0 outside the main input, but 100 + 10 * -0.5 = 95 for the other.
  EXPECT_EQ(readFile<float>("out")[0], 0);
  EXPECT_EQ(readFile<float>("in.iso")[0], 95);
}

TEST(SliceUpscale, InterpolatesBilinearly) {
  WorkingFolder folder;
  // The tenth byte lies beyond the 3 x 3 slice and must not affect the result.
  writeFile<unsigned char>("in", {10, 20, 30, 50, 60, 70, 90, 100, 110, 255});
  // At zoom 2 the second row starts with (10 + 50) / 2 = 30, then the mean of four voxels, (10 +
  // 20 + 50 + 60) / 4 = 35. At zoom 0.5 the side of 1.5 is cut to 1.
  const struct {
    const char *zoom;
    Bytes expected;
  } cases[] = {
      {"1", {10, 20, 30, 50, 60, 70, 90, 100, 0}},
      {"2", {10, 15, 20, 25, 30, 30, 30, 35, 40,  45,  30, 30, 50, 55, 60,  65,  70, 70,
             70, 75, 80, 85, 70, 70, 90, 90, 100, 100, 0,  0,  90, 90, 100, 100, 0,  0}},
      {"0.5", {10}},
  };
  for (const auto &c : cases) {
    EXPECT_EQ(run("slice-upscale-iter", {"in", "out", "-s", c.zoom, "-x", "3", "-y", "3"}).status,
              0);
    EXPECT_EQ(readFile<unsigned char>("out"), c.expected) << c.zoom;
  }
  EXPECT_EQ(run("slice-upscale-iter", {"in", "out2", "-s", "2"}).out.substr(0, 6), "USAGE:");
}
