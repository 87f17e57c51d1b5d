/*
 * Checks moment-pose-align, which aligns a volume with another by their moments, and
 * midplane-split, which divides a volume at its midplane and measures the tissue on both sides.
 * The tests draw simple shapes with known moments or voxel counts, so the expected numbers can be
 * calculated by hand. The alignment leaves its map in GlobalTransformation.Affine in the working
 * folder, where the tests and affine-resample-volume find it. The map leads from the second volume
 * to the first.
 */
#include <cmath>
#include <cstring>
#include <filesystem>

#include "tests/support/support.h"

namespace {

// No command in these tests passes a size. The rows and columns stay at 256, while the number of
// slices varies from test to test.
constexpr int side = 256, slices = 12;

// A box with a brighter corner, shifted by `rows` rows. Its width is proportional to `stretch`; 2
// is the normal width.
std::vector<unsigned char> box(int rows, int stretch) {
  // The normal box covers 32 columns, from 112 to 143. With a stretch of 3, the integer division,
  // which rounds towards zero, gives 49 columns, from 103 to 151. The bright corner and the values
  // rising with the row make the box asymmetric, so its moments also show which way round it lies.
  return makeVolume<unsigned char>(side, side, slices, [&](int k, int i, int j) {
    const int row = i - rows - 90, column = (j - 128) * 2 / stretch + 16;
    if (row < 0 || row >= 60 || column < 0 || column >= 32 || k < 3 || k >= 8) return 0;
    return row < 10 && column < 10 ? 204 : 100 + row;
  });
}

// The file contains 12 doubles. The first nine are the matrix, row by row, so its diagonal is
// m[0], m[4] and m[8].
std::vector<double> matrix() {
  const std::string bytes = readText("GlobalTransformation.Affine");
  EXPECT_EQ(bytes.size(), 96u);
  std::vector<double> m(9);
  memcpy(m.data(), bytes.data(), 9 * sizeof(double));
  return m;
}

}  // namespace

TEST(MomentPose, AlignsAMovedVolume) {
  WorkingFolder folder;
  writeFile("a", box(0, 2));
  writeFile("b", box(3, 2));
  writeFile("other", box(0, 3));
  for (const char *program : {"moment-pose-align", "moment-pose-i386"})
    for (const std::vector<std::string> &options :
         std::vector<std::vector<std::string>>{{}, {"-g"}, {"-R", "-F"}, {"-RB", "-T", "other"}}) {
      const Outcome outcome = run(program, with({"a", "b", "out"}, options));
      ASSERT_EQ(outcome.status, 0) << outcome.err;
      const auto m = matrix();
      // The volumes differ only by a shift, so the matrix must be the identity: i % 4 == 0 holds
      // for the entries 0, 4 and 8.
      for (int i = 0; i < 9; i++) EXPECT_NEAR(m[i], i % 4 == 0, 1e-5) << program;
      EXPECT_EQ(readFile<unsigned char>("out"), box(3, 2)) << program;
    }
  // The image given with -T moves by the map found for "a" and "b". It is shifted by three rows
  // and keeps its own width.
  EXPECT_EQ(readFile<unsigned char>("other.rig"), box(3, 3));
}

// Sums over millions of voxels need double precision.
TEST(MomentPose, MeasuresLargeVolumesExactly) {
  WorkingFolder folder;
  const auto writeBox = [](const char *name, int rows, int columns) {
    writeFile(name, makeVolume<unsigned char>(side, side, 64, [&](int, int i, int j) {
                return i < rows && j < columns ? 200 : 0;
              }));
  };
  writeBox("a", 250, 200);
  writeBox("b", 220, 240);
  ASSERT_EQ(run("moment-pose-align", {"a", "b", "out"}).status, 0);
  // The second moment of a box of n voxels is (n^2 - 1) / 12.
  const auto ratio = [](double a, double b) { return std::sqrt((a * a - 1) / (b * b - 1)); };
  const auto m = matrix();
  EXPECT_NEAR(m[0], ratio(250, 220), 1e-6);
  EXPECT_NEAR(m[4], ratio(200, 240), 1e-6);
  EXPECT_NEAR(m[8], 1, 1e-6);
}

// The signs of eigenvectors are arbitrary, but the map must still be the rotation between the
// volumes.
TEST(MomentPose, FindsTheRotationBetweenTiltedVolumes) {
  WorkingFolder folder;
  auto writeTilted = [](const char *name, int degrees) {
    const double c = std::cos(degrees * M_PI / 180), s = std::sin(degrees * M_PI / 180);
    writeFile(name, makeVolume<unsigned char>(side, side, slices, [&](int k, int i, int j) {
                // Turns the voxel back by the angle, so that a box of about 120 by 40 voxels can
                // be tested along its own axes.
                const double x = c * (i - 128) + s * (j - 128), y = c * (j - 128) - s * (i - 128);
                return std::abs(x) < 60 && std::abs(y) < 20 && k >= 3 && k < 8 ? 200 : 0;
              }));
  };
  const int tilts[][2] = {{10, 30}, {30, 10}, {-20, 25}, {40, -30}, {-35, -5}, {70, 100}, {5, 60}};
  for (const auto &tilt : tilts) {
    writeTilted("a", tilt[0]);
    writeTilted("b", tilt[1]);
    ASSERT_EQ(run("moment-pose-align", {"a", "b", "out", "-g"}).status, 0);
    // Tilts of 10 and 30 degrees need a turn of -20 degrees, with m[0] = 0.940 and m[3] = -0.342.
    // A half turn more would fit these symmetric boxes equally well, but the program must choose
    // the smaller turn. All pairs here therefore differ by less than 90 degrees.
    const double turn = (tilt[0] - tilt[1]) * M_PI / 180;
    const auto m = matrix();
    EXPECT_NEAR(m[0], std::cos(turn), 0.01) << tilt[0] << " " << tilt[1];
    EXPECT_NEAR(m[3], std::sin(turn), 0.01) << tilt[0] << " " << tilt[1];
    EXPECT_NEAR(m[8], 1, 0.01) << tilt[0] << " " << tilt[1];

    // A rotation, not a mirror image.
    ASSERT_EQ(run("moment-pose-align", {"a", "b", "out", "-R"}).status, 0);
    const auto r = matrix();
    // This is the determinant when the slice axis stays separate. It is about 1 for a rotation and
    // about -1 for a mirror image.
    EXPECT_GT((r[0] * r[4] - r[1] * r[3]) * r[8], 0.9) << tilt[0] << " " << tilt[1];
  }
}

// With -g, a head whose axes lie in another order is turned, too, and not mirrored.
TEST(MomentPose, NeverMirrors) {
  WorkingFolder folder;
  const auto writeBox = [](const char *name, int rows, int columns, int height) {
    writeFile(name, makeVolume<unsigned char>(side, side, slices, [&](int k, int i, int j) {
                return i < rows && j < columns && k < height ? 200 : 0;
              }));
  };
  // Rows are the longest axis in both boxes, but the order of columns and slices is reversed.
  // Exchanging two axes alone has the determinant -1, so one of them must also change its sign to
  // make it a quarter turn.
  writeBox("a", 10, 6, 4);
  writeBox("b", 10, 4, 6);
  ASSERT_EQ(run("moment-pose-align", {"a", "b", "out", "-g"}).status, 0);
  const auto m = matrix();
  EXPECT_NEAR(m[0] * (m[4] * m[8] - m[5] * m[7]), 1, 0.01);
}

// affine-resample-volume creates the same result from the affine file.
TEST(MomentPose, TheAffineFileContainsTheSameMap) {
  WorkingFolder folder;
  writeFile("a", box(0, 2));
  writeFile("b", box(-7, 3));
  ASSERT_EQ(run("moment-pose-align", {"a", "b", "out"}).status, 0);
  // The normal box has 32 columns and the stretched one 49, so the scale is about 0.65, close
  // enough to 2 / 3.
  EXPECT_NEAR(matrix()[4], 2 / 3.0, 0.02);
  ASSERT_EQ(run("affine-resample-volume", {"a", "resampled", "-I"}).status, 0);
  EXPECT_EQ(readText("resampled"), readText("out"));
}

TEST(MomentPose, RefusesDarkAndFlatVolumes) {
  WorkingFolder folder;
  writeFile("a", box(0, 2));
  writeFile("dark", std::vector<unsigned char>(side * side * slices, 10));
  auto line = std::vector<unsigned char>(side * side * slices);
  // Two voxels in the same column and slice extend only along the rows, so the other two axes have
  // no width from which a scale could be calculated.
  line[100 * side + 100] = line[110 * side + 100] = 200;
  writeFile("line", line);
  for (const char *b : {"dark", "line"}) {
    const Outcome outcome = run("moment-pose-align", {"a", b, "out"});
    EXPECT_EQ(outcome.status, 1);
    EXPECT_NE(outcome.err.find(b), std::string::npos);
    EXPECT_FALSE(exists("out"));
    EXPECT_FALSE(exists("GlobalTransformation.Affine"));
  }
  // If the additional image is missing, the run fails, but still writes the aligned volume.
  const Outcome outcome = run("moment-pose-align", {"a", "a", "out", "-T", "missing one"});
  EXPECT_EQ(outcome.status, 1);
  EXPECT_EQ(outcome.err, "missing one: No such file or directory\n");
  EXPECT_TRUE(exists("out"));
}

// The aligned volume is useless without its map.
TEST(MomentPose, WritesNothingIfTheAffineFileFails) {
  WorkingFolder folder;
  writeFile("a", box(0, 2));
  // A directory with the name of the affine file cannot be opened for writing, whatever the
  // permissions are.
  std::filesystem::create_directory("GlobalTransformation.Affine");
  const Outcome outcome = run("moment-pose-align", {"a", "a", "out"});
  EXPECT_EQ(outcome.status, 1);
  EXPECT_NE(outcome.out.find("cannot open file\n"), std::string::npos);
  EXPECT_FALSE(exists("out"));
}

namespace {

// Writes labels around a midplane between columns 128 and 129, and an estimate of these labels.
void writeVentricles() {
  // Each column has 20 labelled voxels, 10 rows in 2 slices. The tissue with the value 50 has
  // three columns on the left and two on the right. The columns with 250, 100 and 157, are equally
  // far from 128.5 and keep the midplane there. The estimate has two columns on each side; its
  // background of 210 is just not above the threshold.
  const auto inRows = [](int k, int i) { return i >= 100 && i < 110 && (k == 1 || k == 2); };
  writeFile("image", makeVolume<unsigned char>(side, side, 4, [&](int k, int i, int j) {
              if (!inRows(k, i)) return 0;
              return j >= 126 && j <= 130 ? 50 : j == 100 || j == 157 ? 250 : 0;
            }));
  writeFile("estimate", makeVolume<unsigned char>(side, side, 4, [&](int k, int i, int j) {
              return inRows(k, i) && j >= 127 && j <= 131 && j != 130 ? 211 : 210;
            }));
}

}  // namespace

TEST(MidplaneSplit, MeasuresTheSidesAndLogsThem) {
  WorkingFolder folder;
  writeVentricles();
  // A voxel has 1.318359 cubic millimetres, so 60 voxels on the left are 79.10 and 40 on the right
  // 52.73, with the ratio (40 - 60) / 100. The estimate has 80 voxels: the difference is 20 / 90,
  // relative to the mean. The overlay is the share that does not match, 60 / (100 + 80), so 0
  // means that both are equal.
  const std::string entry =
      "\n\nimage:\nOrig      (Left, Right), ratio= (79.101562, 52.734375) -0.200000\n"
      "Estimated (Left, Right), ratio= (52.734375, 52.734375) 0.000000\n"
      "Volume difference: 0.222222    TotalVolume=131.835938\nvolume overlay: 0.333333\n";
  const std::vector<std::string> arguments = {"image", "half", "-T", "50", "-s", "estimate"};
  ASSERT_EQ(run("midplane-split", with(arguments, {"-V"})).status, 0);
  EXPECT_EQ(readText("SubjVol_Results.txt"), entry);
  EXPECT_EQ(readText("Vol_   131_Sort"), "\n" + entry);
  // The second run appends to the common results file. The files created by -V and -D have
  // measured values in their names, so they change with the volumes.
  ASSERT_EQ(run("midplane-split", with(arguments, {"-V", "-D"})).status, 0);
  EXPECT_EQ(readText("SubjVol_Results.txt"), entry + "\n" + entry);
  EXPECT_EQ(readText("Diff_0.800_-0.200_Sort"), "\n" + entry);
  EXPECT_FALSE(exists("half.left"));

  // Without -T and -s, nothing is measured, and all results are 0.
  const Outcome outcome = run("midplane-split", {"image", "half"});
  EXPECT_NE(outcome.out.find("Estimated (Left, Right), ratio= (0.000000, 0.000000) 0.000000\n"
                             "Volume difference: 0.000000    TotalVolume=0.000000\n"
                             "volume overlay: 0.000000\n"),
            std::string::npos);
}

TEST(MidplaneSplit, WarnsIfThereIsNothingToMeasure) {
  WorkingFolder folder;
  writeVentricles();
  writeFile("mask", std::vector<unsigned char>(side * side * 4, 1));
  const struct {
    const char *label, *estimate, *warning;
  } cases[] = {
      {"50", "estimate", ""},
      {"306", "estimate", "image: no voxel has the value 306, the label of the tissue (-T)\n"},
      {"50", "mask", "mask: no voxel is above 210, so the estimate contains no tissue\n"},
  };
  for (const auto &c : cases)
    EXPECT_EQ(run("midplane-split", {"image", "half", "-T", c.label, "-s", c.estimate}).err,
              c.warning);
}

// Added up in single precision, the total would be 86430.9.
TEST(MidplaneSplit, MeasuresLargeTissuesExactly) {
  WorkingFolder folder;
  // All 65536 voxels are tissue, and 65536 * 1.318359375 is 86400.
  writeFile("image", std::vector<unsigned char>(side * side, 250));
  const Outcome outcome = run("midplane-split", {"image", "half", "-T", "250", "-s", "image"});
  EXPECT_NE(outcome.out.find("Volume difference: 0.000000    TotalVolume=86400.000000\n"
                             "volume overlay: 0.000000\n"),
            std::string::npos)
      << outcome.out;
}

TEST(MidplaneSplit, WritesTheHalves) {
  WorkingFolder folder;
  writeVentricles();
  const auto image = readFile<unsigned char>("image");
  for (const bool tissueOnly : {false, true}) {
    const std::vector<std::string> label = {"-T", "50"};
    ASSERT_EQ(run("midplane-split",
                  with({"image", "half", "-O"}, tissueOnly ? label : std::vector<std::string>{}))
                  .status,
              0);
    const auto left = readFile<unsigned char>("half.left"),
               right = readFile<unsigned char>("half.right");
    for (size_t v = 0; v < image.size(); v++) {
      // With -T, only voxels with the label reach the halves, so the columns with 250 disappear.
      // Without it, the halves together contain the whole image.
      const int voxel = tissueOnly && image[v] != 50 ? 0 : image[v];
      ASSERT_EQ(left[v], v % side <= 128 ? voxel : 0);
      ASSERT_EQ(right[v], v % side > 128 ? voxel : 0);
    }
  }
}

TEST(MidplaneSplit, TheThresholdFollowsTheTissuesVolume) {
  WorkingFolder folder;
  const struct {
    int voxels;
    std::vector<std::string> options;
    const char *threshold;
  } cases[] = {
      {15170, {}, "Threshold4EstimImg=210\n"},  // 20000 cubic millimetres
      {22756, {}, "Threshold4EstimImg=159\n"},  // 30000 cubic millimetres
      {22756, {"-R"}, "Threshold4EstimImg=210\n"},
      {83438, {}, "Threshold4EstimImg=100\n"},  // 110000 cubic millimetres
  };
  for (const auto &c : cases) {
    // The largest tissue has more voxels than the 65536 of one slice, so the image needs two.
    std::vector<unsigned char> image(side * side * 2);
    std::fill(image.begin(), image.begin() + c.voxels, 50);
    writeFile("image", image);
    const Outcome outcome =
        run("midplane-split", with({"image", "half", "-T", "50", "-t", "77"}, c.options));
    EXPECT_NE(outcome.out.find(std::string("    ") + c.threshold), std::string::npos) << c.voxels;
  }
}
