/*
 * Drives the volume-multitool program and its older variant volume-multitool-i386 through their
 * command-line options and compares output volumes, printed text and error text with known values.
 * The multitool helper runs a program on the files in and out; onInput also puts -x first, because
 * a later -x would not reach the operation. A typical test creates a WorkingFolder, writes in,
 * runs one option and reads out with result(). Files stay in the folder between runs, so a result
 * has to be read before the next run replaces it, and a check that no output exists depends on
 * what ran earlier.
 */
#include <cmath>
#include <filesystem>
#include <numeric>

#include "lib/numeric/vectors.h"
#include "lib/volume/canny.h"
#include "tests/support/support.h"

namespace {

using Bytes = std::vector<unsigned char>;
using Arguments = std::vector<std::string>;

// Puts the file names in and out before the options. The input string is handed on to run and
// carries the answers for an option that asks a question, such as -d.
Outcome multitool(Arguments options, const std::string &input = "",
                  const char *program = "volume-multitool") {
  options.insert(options.begin(), {"in", "out"});
  return run(program, options, input);
}

Bytes result() {
  return readFile<unsigned char>("out");
}

}  // namespace

TEST(MultitoolIntensities, AreMappedVoxelByVoxel) {
  WorkingFolder folder;
  const Bytes input = {0, 1, 5, 9, 10, 20, 21, 50, 60, 61, 100, 128, 150, 200, 250, 255};
  // -t keeps values strictly above 100. -l takes a centre and a half-width, so 50,10 covers 40 to
  // 60. In ",1" the first number is missing, so the centre 55 from -s stays in force. -L 10,1
  // leaves 0 alone and maps v to 1.5 * (v + 10): 5 becomes 22, and 200 is limited to 255.
  const struct {
    Arguments options;
    Bytes expected;
  } cases[] = {
      {{"-t", "100"}, {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 255, 255, 255, 255, 255}},
      {{"-s", "60"}, {0, 0, 0, 0, 0, 0, 0, 0, 255, 0, 0, 0, 0, 0, 0, 0}},
      {{"-l", "50,10"}, {0, 0, 0, 0, 0, 0, 0, 255, 255, 0, 0, 0, 0, 0, 0, 0}},
      {{"-l", "70"}, {0, 0, 0, 0, 0, 0, 0, 0, 255, 255, 0, 0, 0, 0, 0, 0}},
      {{"-s", "55", "-l", ",1"}, {0, 0, 0, 0, 0, 0, 0, 255, 255, 255, 0, 0, 0, 0, 0, 0}},
      {{"-P", "10,20"}, {0, 0, 0, 0, 255, 255, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}},
      {{"-Q", "10,20"}, {0, 0, 0, 0, 10, 20, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}},
      {{"-h"}, {255, 255, 255, 255, 10, 20, 21, 50, 60, 61, 100, 128, 150, 200, 250, 255}},
      {{"-a"}, {0, 0, 2, 4, 5, 10, 10, 25, 30, 30, 50, 64, 75, 100, 125, 127}},
      {{"-i"}, {0, 2, 10, 18, 20, 40, 42, 100, 120, 122, 200, 255, 255, 255, 255, 255}},
      {{"-m"}, {0, 35, 35, 35, 35, 35, 35, 35, 35, 35, 82, 82, 82, 112, 112, 112}},
      {{"-N"}, {0, 0, 50, 10, 10, 50, 50, 50, 50, 50, 100, 150, 150, 200, 250, 250}},
      {{"-L", "10,1"}, {0, 16, 22, 28, 30, 45, 46, 90, 105, 106, 165, 207, 240, 255, 255, 255}},
      {{"-F", "-10"}, {0, 0, 0, 0, 0, 10, 11, 40, 50, 51, 90, 118, 140, 190, 240, 245}},
      {{"-F", "10"}, {0, 11, 15, 19, 20, 30, 31, 60, 70, 71, 110, 138, 160, 210, 255, 255}},
      {{"-n", "0"}, input},
      // Each option reads the input file, and only the last result is kept.
      {{"-a", "-t", "100"}, {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 255, 255, 255, 255, 255}},
      {{"-y", "5", "-z", "5", "-a", "-M"},
       {0, 0, 2, 4, 5, 10, 10, 25, 30, 30, 50, 64, 75, 100, 125, 127}},
  };
  for (const auto &c : cases) {
    writeFile("in", input);
    // Slices of one voxel let the 16 bytes pass as 16 whole slices.
    Arguments options = {"-x", "1"};
    options.insert(options.end(), c.options.begin(), c.options.end());
    const Outcome outcome = multitool(options);
    EXPECT_EQ(outcome.status, 0);
    EXPECT_EQ(outcome.err, "");
    EXPECT_EQ(result(), c.expected) << testing::PrintToString(c.options);
  }

  // If input and output are the same file, later options read the result of earlier ones.
  EXPECT_EQ(run("volume-multitool", {"in", "in", "-x", "1", "-a", "-a"}).status, 0);
  EXPECT_EQ(readFile<unsigned char>("in")[15], 63);
}

TEST(MultitoolIntensities, GetNoiseOfTheGivenDeviation) {
  WorkingFolder folder;
  // At 100, both ends of the byte range are at least 10 deviations away, so clipping does not
  // disturb the statistics.
  writeFile("in", Bytes(64 * 64 * 4, 100));
  multitool({"-x", "64", "-n", "10"});
  const Bytes once = result();
  double sum = 0, squares = 0;
  for (int voxel : once) {
    sum += voxel - 100;
    squares += (voxel - 100) * (voxel - 100);
  }
  // With 16384 voxels, the mean has a standard error of 10 / 128, about 0.08, so the limit of 0.4
  // leaves room for about five of them.
  EXPECT_NEAR(sum / once.size(), 0, 0.4);
  EXPECT_NEAR(std::sqrt(squares / once.size()), 10, 0.5);
  // Every run gives the same noise, but a second -n in the same run continues the random sequence.
  multitool({"-x", "64", "-n", "10"});
  EXPECT_EQ(result(), once);
  multitool({"-x", "64", "-n", "10", "-n", "10"});
  EXPECT_NE(result(), once);
}

TEST(MultitoolIntensities, OfSeveralSamplesAreDecidedByVote) {
  WorkingFolder folder;
  const Bytes samples[] = {{255, 0, 0, 204, 204, 7},
                           {255, 0, 0, 204, 204, 7},
                           {0, 255, 0, 204, 0, 0},
                           {0, 0, 0, 204, 204, 0, 255}};
  // The tool appends 1, 2 and so on to the input name, so the samples are in1 to in4 and no file
  // named in is needed.
  for (int i = 0; i < 4; i++) writeFile("in" + std::to_string(i + 1), samples[i]);
  EXPECT_EQ(multitool({"-x", "1", "-A", "3"}).out,
            "NumOfSamples=3\nin\nin1\nin2\nin3\nwrite average image ...\n");
  EXPECT_EQ(result(), (Bytes{255, 255, 0, 204, 255, 255}));
  EXPECT_EQ(multitool({"-x", "1", "-A", "4"}).status, 0);
  EXPECT_EQ(result(), (Bytes{255, 0, 0, 204, 204, 0, 255}));
  EXPECT_EQ(multitool({"-x", "1", "-A", "5"}).err, "in5: No such file or directory\n");
}

namespace {

// writeInput, at and onInput share these sizes, so changing them here changes the volume, the
// index and -x together. Many expected values below are worked out for 16 and 12.
constexpr int side = 16, slices = 12;

// Writes the input file: `slices` slices of `side` x `side` voxels.
template <class Value>
Bytes writeInput(Value value) {
  // value is called with slice, row and column, in this order, and its results must fit into a
  // byte.
  const Bytes volume = makeVolume<unsigned char>(side, side, slices, value);
  writeFile("in", volume);
  return volume;
}

// Voxels are stored slice by slice and row by row: at(5, 8, 8) = (5 * 16 + 8) * 16 + 8 = 1416.
size_t at(int k, int i, int j) {
  return (size_t(k) * side + i) * side + j;
}

Outcome onInput(Arguments options, const std::string &input = "") {
  options.insert(options.begin(), {"-x", std::to_string(side)});
  return multitool(options, input);
}

double total(const Bytes &volume) {
  return std::accumulate(volume.begin(), volume.end(), 0.0);
}

}  // namespace

TEST(MultitoolSmoothing, AppliesAGaussian) {
  WorkingFolder folder;
  writeInput([](int, int, int) { return 100; });
  const Outcome outcome = onInput({"-b", "1"});
  EXPECT_EQ(outcome.out.find("Smooth_Sigma=1.000000\nfilter_width=3\n 0.000000  0.000000 "), 0u);
  const Bytes constant = result();
  // This voxel and the next have at least three neighbours on each side along every axis, just
  // enough for a filter width of 3. Nearer to the border, part of the filter lies outside and the
  // result gets darker.
  EXPECT_EQ(constant[at(3, 3, 3)], 100);
  EXPECT_EQ(constant[at(8, 12, 12)], 100);
  EXPECT_LT(constant[at(5, 5, 1)], 100);
  EXPECT_LT(constant[at(10, 5, 5)], 100);

  writeInput([](int k, int i, int j) { return k == 5 && i == 8 && j == 8 ? 255 : 0; });
  onInput({"-b", "1"});
  const Bytes point = result();
  EXPECT_EQ(point[at(5, 8, 8)], 16);  // 255 / (2 pi)^1.5
  // One voxel away, the weight falls by exp(-0.5): 16.19 * 0.607 = 9.8, which is rounded to 10.
  EXPECT_EQ(point[at(6, 8, 8)], 10);
  EXPECT_EQ(point[at(5, 7, 8)], 10);
  EXPECT_EQ(point[at(5, 8, 9)], 10);
}

TEST(MultitoolSmoothing, PreservesShapeAndTotalAboveTheFocus) {
  WorkingFolder folder;
  const auto inBox = [](int k, int i, int j) {
    return k >= 3 && k < 9 && i >= 4 && i < 12 && j >= 5 && j < 11;
  };
  // Within the box, 100 and 140 alternate, so smoothing has to bring them close to their mean of
  // 120. The background and the column of 30 lie below the focus of 50 and must not change.
  const Bytes input = writeInput([&](int k, int i, int j) {
    return !inBox(k, i, j) ? (j == 0 ? 30 : 0) : (i + j + k) % 2 ? 100 : 140;
  });
  const Outcome outcome = onInput({"-p", "1.0,3,50"});
  EXPECT_EQ(outcome.out.find("SmoothTimes=3  Smooth_Sigma=1.000000 FocusIntensity=50\n"), 0u);
  const Bytes smooth = result();
  for (size_t p = 0; p < input.size(); p++)
    if (input[p] <= 50)
      ASSERT_EQ(smooth[p], input[p]);
    else
      ASSERT_NEAR(smooth[p], 120, 3);
  EXPECT_NEAR(total(smooth), total(input), 0.01 * total(input));

  // No byte is above 255, so nothing is smoothed. With 0 passes, in contrast, the output is all
  // zeros and not a copy of the input.
  onInput({"-p", "1,1,255"});
  EXPECT_EQ(result(), input);
  onInput({"-p", "1,0"});
  EXPECT_EQ(total(result()), 0);

  // The older version smooths all voxels above 0.
  writeFile("in", input);
  const Arguments older = {"-x", "16,16", "-p", "1,3"};
  EXPECT_EQ(multitool(older, "", "volume-multitool-i386").status, 0);
  const Bytes olderResult = result();
  onInput({"-p", "1,3,0"});
  EXPECT_EQ(result(), olderResult);
}

TEST(MultitoolSmoothing, AveragesNeighbouringSlices) {
  WorkingFolder folder;
  // The largest value is 20 * 11 + 15 + 15 = 250 and still fits into a byte.
  const Bytes input = writeInput([](int k, int i, int j) { return 20 * k + i + j; });
  onInput({"-U", "0"});
  EXPECT_EQ(result(), input);
  onInput({"-U", "2"});
  const Bytes mean = result();
  // The window is cut at the first slice and the sum divided by the number of slices left: (0 + 20
  // + 40) / 3 + 7 = 27.
  EXPECT_EQ(mean[at(0, 3, 4)], 27);    // slices 0 to 2
  EXPECT_EQ(mean[at(6, 3, 4)], 127);   // slices 4 to 8
  EXPECT_EQ(mean[at(10, 3, 4)], 197);  // slices 8 to 11, the last one
}

TEST(MultitoolSmoothing, ErodesDarkVoxelsNextToTheBackground) {
  WorkingFolder folder;
  // Distance to the nearest face of a box spanning slices 1 to 10 and rows and columns 2 to 13: 0
  // on its surface, negative outside.
  const auto depth = [](int k, int i, int j) {
    return std::min({k - 1, 10 - k, i - 2, 13 - i, j - 2, 13 - j});
  };
  const Bytes input = writeInput([&](int k, int i, int j) {
    return depth(k, i, j) < 0 ? 0 : j == 2 ? 100 : 50;
  });
  onInput({"-E", "0"});
  EXPECT_EQ(result(), input);
  onInput({"-E", "1"});
  const Bytes eroded = result();
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < side; i++)
      for (int j = 0; j < side; j++) {
        // More than two slices after the centre, a single pass clears all rows of the middle
        // columns.
        const bool ahead = k >= 8 && j >= 5 && j <= 10;
        // Voxels of 100 resist the erosion, so the face at column 2 stays although it touches the
        // background.
        const bool surface = depth(k, i, j) == 0 && j != 2;
        ASSERT_EQ(eroded[at(k, i, j)], ahead || surface ? 0 : input[at(k, i, j)]) << k << i << j;
      }
}

TEST(MultitoolEdges, FollowTheGradient) {
  WorkingFolder folder;
  // The same slope must give the same magnitude along each axis.
  const float slope = 2 * (gaussian(0.5f, 0.5f) - gaussian(1.5f, 0.5f));
  for (int axis = 0; axis < 3; axis++) {
    writeInput([=](int k, int i, int j) { return 15 * (axis == 0 ? i : axis == 1 ? j : k); });
    const Outcome outcome = onInput({"-f", "0.5"});
    EXPECT_EQ(outcome.out.find("Sigma=0.500000\nn=2\ndG[0]=0.000000\n"), 0u);
    const Bytes edges = result();
    EXPECT_EQ(edges[at(5, 7, 7)], int(15 * slope)) << axis;
    EXPECT_EQ(edges[at(5, 7, 1)], 0);
    EXPECT_EQ(edges[at(1, 7, 7)], 0);
  }
}

TEST(MultitoolEdges, AreFoundInPlanes) {
  WorkingFolder folder;
  // A step between slices 5 and 6 is only visible in planes across the slices.
  writeInput([](int k, int, int) { return k < 6 ? 40 : 160; });
  EXPECT_EQ(onInput({"-c", "0.5"}).out,
            "\n\n2D Canny edge detector for 3D application, with Guassian sigma=0.500000\n\n"
            "0th slice\n10th slice\nWrite file!\n");
  EXPECT_EQ(total(result()), 0);
  onInput({"-k", "0.5"});
  const Bytes edges = result();
  // The edge is marked on the far side of the step, at slice 6, the first bright one.
  for (int k = 0; k < slices; k++) EXPECT_EQ(edges[at(k, 8, 8)] > 0, k == 6) << k;

  // A step between columns is visible within the slices.
  writeInput([](int, int, int j) { return j < 8 ? 40 : 160; });
  onInput({"-c", "0.5"});
  EXPECT_GT(result()[at(3, 8, 7)], 0);
}

TEST(MultitoolEdges, AreFoundWithoutSmoothingAndCleanedUp) {
  WorkingFolder folder;
  writeInput([](int, int, int j) { return j < 8 ? 40 : 140; });
  onInput({"-g", "10"});
  // The edge belongs to the voxel before the step: column 7 differs from column 8 by 100, well
  // above the limit of 10.
  for (int j = 0; j < side; j++) EXPECT_EQ(result()[at(5, 5, j)], j == 7 ? 255 : 0) << j;
  // Differences of 30 along all three axes give a strength of 45.
  writeInput([](int k, int i, int j) { return (k + i + j) % 2 ? 130 : 100; });
  onInput({"-g", "44"});
  EXPECT_EQ(result()[at(5, 5, 5)], 255);
  onInput({"-g", "45"});
  EXPECT_EQ(total(result()), 0);

  writeInput([](int k, int i, int j) {
    return i >= 10 ? 200 : k == 4 && i == 4 && j == 4 ? 210 : 90;
  });
  // With a half-width of 1, the lone voxel of 210 disappears among its darker neighbours, and
  // slice 0 is cleared because the window would leave the volume. With 0, each voxel is judged
  // alone: 210 stays and 90 becomes 0.
  onInput({"-w", "1"});
  EXPECT_EQ(result()[at(5, 12, 5)], 200);
  EXPECT_EQ(result()[at(4, 4, 4)], 0);
  EXPECT_EQ(result()[at(0, 12, 5)], 0);
  onInput({"-w", "0"});
  EXPECT_EQ(result()[at(4, 4, 4)], 210);
  EXPECT_EQ(result()[at(5, 5, 5)], 0);
}

TEST(MultitoolGeometry, MovesVoxels) {
  WorkingFolder folder;
  // Values run from 1 to 1 + 220 + 15 + 16 = 252, so they fit into a byte, and a 0 in the output
  // cannot come from the input.
  const auto value = [](int k, int i, int j) { return 1 + 20 * k + i + j * j % 17; };
  const Bytes input = writeInput(value);
  // -S takes the scale within slices, the scale across slices and the side of the input slices.
  // With 32, the 3072 bytes are read as 3 slices of 32 x 32, and 0.25 and 2 turn them into 6
  // slices of 8 x 8. -Z takes an axis, a position and a zoom factor; a capital X works too.
  const struct {
    Arguments options;
    int rows, columns, slices;
    std::function<int(int k, int i, int j)> expected;
  } cases[] = {
      {{"-r", "9"},
       16,
       16,
       12,
       [&](int k, int i, int j) {
         // Columns are averaged with their mirror image about column 9: 4 pairs with 14. Columns 0
         // to 2 would pair with 18 to 16, outside the slice, and are copied.
         return j < 3 ? value(k, i, j) : (value(k, i, j) + value(k, i, 18 - j)) / 2;
       }},
      {{"-I", "14"}, 16, 16, 14, [&](int k, int i, int j) { return k < 12 ? value(k, i, j) : 0; }},
      {{"-I", "3"}, 16, 16, 12, value},
      {{"-R", "11"}, 16, 16, 12, [&](int k, int i, int j) { return k == 11 ? 0 : value(k, i, j); }},
      {{"-S", "0.5,0.5,16"},
       8,
       8,
       6,
       [&](int k, int i, int j) { return value(2 * k, 2 * i, 2 * j); }},
      {{"-S", "0.25,2,32"},
       8,
       8,
       6,
       [&](int k, int i, int j) { return int(input[(k / 2 * 32 + 4 * i) * 32 + 4 * j]); }},
      {{"-Z", "z,10,2"}, 32, 32, 1, [&](int, int p, int q) { return value(10, p / 2, q / 2); }},
      {{"-Z", "X,3,0.5"}, 6, 8, 1, [&](int, int p, int q) { return value(2 * p, 3, 2 * q); }},
      {{"-Z", "y,15,1"}, 12, 16, 1, [&](int, int p, int q) { return value(p, q, 15); }},
  };
  for (const auto &c : cases) {
    const Outcome outcome = onInput(c.options);
    EXPECT_EQ(outcome.status, 0) << outcome.err;
    EXPECT_EQ(result(), makeVolume<unsigned char>(c.rows, c.columns, c.slices, c.expected))
        << testing::PrintToString(c.options);
  }
  // Removes the result of the last case, so that the check below shows whether this run wrote a
  // file. An unknown axis is reported but leaves the exit status at 0.
  std::filesystem::remove("out");
  const Outcome noPlane = onInput({"-Z", "q,10,2.0"});
  EXPECT_EQ(noPlane.status, 0);
  EXPECT_EQ(noPlane.err, "option -Z: must start with x, y or z; no plane was written\n");
  EXPECT_FALSE(exists("out"));
}

TEST(MultitoolGeometry, ZoomsAboutTheCentre) {
  WorkingFolder folder;
  // A block of intensity 100 at positions 4 to 6 along each axis. The other voxels are too dark to
  // affect the centre.
  writeInput([](int k, int i, int j) {
    const auto inside = [](int x) { return x >= 4 && x <= 6; };
    return inside(k) && inside(i) && inside(j) ? 100 : 10;
  });
  // The centre (5, 5, 5) moves to (8, 8, 6). Across slices, everything is enlarged twofold.
  EXPECT_EQ(onInput({"-e", "1.0"}).out,
            "enlarge rate=1.000000, Z_THICKINK=2.000000\n"
            "center.x=5.000000 center.y=5.000000 center.z=5.000000\nWrite file!\n");
  const Bytes nearest = result();
  // Output column j reads input column 5 + (j - 8): 0 to 2 fall outside and give 0, while 7 to 9
  // read the bright columns 4 to 6.
  for (int j = 0; j < side; j++)
    EXPECT_EQ(nearest[at(6, 8, j)], j < 3 ? 0 : j >= 7 && j <= 9 ? 100 : 10) << j;
  EXPECT_EQ(nearest[at(4, 8, 8)], 100);
  // Slices 3 and 9 read positions 5 + (3 - 6) / 2 = 3.5 and 6.5, which are cut to 3 and 6.
  EXPECT_EQ(nearest[at(3, 8, 8)], 10);
  EXPECT_EQ(nearest[at(9, 8, 8)], 100);
  onInput({"-e", "-1.0"});
  // A negative factor mirrors about the centre, so column j matches 16 - j. Column 0 has no
  // partner in the slice.
  for (int j = 1; j < side; j++) EXPECT_EQ(result()[at(6, 8, j)], nearest[at(6, 8, side - j)]) << j;

  // -d runs last, asks for the centre, and uses the zoom factor of a later -Z.
  const Outcome typed = onInput({"-d", "1.8", "-Z", "z,5,1"}, "y 5 5 5\n");
  EXPECT_NE(typed.out.find("(135.000000, 122.000000, 60.000000),\nand then zoomed by 1.000000.\n"),
            std::string::npos);
  const Bytes linear = result();
  EXPECT_EQ(linear[at(6, 8, 9)], 100);
  EXPECT_EQ(linear[at(6, 8, 10)], 10);
  EXPECT_EQ(linear[at(9, 8, 8)], 55);  // halfway between two slices
  // Without a typed centre, the tool computes it from the bright voxels. This is again (5, 5, 5),
  // so the result is the same.
  for (const char *answer : {"n", ""}) {
    onInput({"-d", "1.0"}, answer);
    EXPECT_EQ(result(), linear);
  }

  // The first two sizes are centred on 5: 2 gives rows 4 to 6, and 1 gives only column 5. The last
  // is counted down from the highest bright slice, 6 - 5 = 1.
  const Outcome cropped = onInput({"-C", "2,1,5"});
  EXPECT_EQ(cropped.out,
            "sX=2 sY=1 sZ=5\n\n\nin\nz_min=4 z_max=6 dif=2\nx: (4->6)\ny: (4->6)\n"
            "center.x=5.000000 center.y=5.000000 center.z=5.000000\nwrite cropping result ...\n");
  // Rows 4 to 6, column 5 and slices 1 to 6 remain.
  EXPECT_EQ(total(result()), 9 * 100 + 9 * 10);

  // Without voxels above 10, there is no centre.
  writeInput([](int, int, int) { return 1; });
  for (const Arguments &options : {Arguments{"-e", "1"}, {"-d", "1"}, {"-C", "9,9,9"}}) {
    EXPECT_EQ(onInput(options).err,
              "in: no voxel is above 10, so the output contains only zeros\n");
    EXPECT_EQ(total(result()), 0);
  }
}

TEST(MultitoolMeasurements, ArePrinted) {
  WorkingFolder folder;
  // Slice 3, row 4 holds two voxels of 50 and six of 150: the sum is 1000 and the mean 125. Zeros
  // are left out of the mean and the minimum.
  writeInput([](int k, int i, int j) {
    return k != 3 || i != 4 ? 0 : j < 2 ? 50 : j < 8 ? 150 : 0;
  });
  const std::string name = "in\n";
  EXPECT_EQ(onInput({"-M"}).out, name + "max=150 min=50\n");
  EXPECT_EQ(onInput({"-V"}).out, name +
                                     "TotalIntensities=1000.000000\naverage Intensities="
                                     "125.000000\ntotal number in the regions: 8\n");
  EXPECT_EQ(onInput({"-W", "150"}).out,
            "in                                 Label=150   ->  Volume=6\n");
  EXPECT_EQ(onInput({"-W", "300"}).out,
            "in                                 Label=300   ->  Volume=0\n");
  EXPECT_EQ(onInput({"-H"}).out, name +
                                     "in: Total WM and GM voxel number=6\nWM voxel number=0\n"
                                     "GM voxel number=6\n");
  EXPECT_FALSE(exists("out"));

  const std::string printed = onInput({"-D"}).out;
  EXPECT_EQ(printed.find("in\naverage uintensity in the skull-stripped brain=125.000000\n"
                         "Number of intensity 0: 0\n"),
            0u);
  // -D does write out: the share of each value among the 8 voxels above 0, here 2 / 8 and 6 / 8.
  const std::string shares = readText("out");
  EXPECT_EQ(shares.find("0:      0.000000\n"), 0u);
  EXPECT_NE(shares.find("\n50:      0.250000\n"), std::string::npos);
  EXPECT_NE(shares.find("\n150:      0.750000\n"), std::string::npos);
  EXPECT_EQ(readText("LabelVol_Results.txt"),
            "labels              in\n 50                      2 \n150                      6 \n");

  onInput({"-B"});
  const auto positions = readFile<Ivector3d>("out");
  ASSERT_EQ(positions.size(), 8u);
  // Positions follow the storage order, with x as row, y as column and z as slice, so the last one
  // is at column 7.
  EXPECT_EQ(positions[7].x, 4);
  EXPECT_EQ(positions[7].y, 7);
  EXPECT_EQ(positions[7].z, 3);

  // The mean of a zero-filled volume is 0, not NaN.
  writeInput([](int, int, int) { return 0; });
  // The minimum stays at 1000 when no voxel is above 0.
  EXPECT_EQ(onInput({"-M"}).out, name + "max=0 min=1000\n");
  EXPECT_EQ(onInput({"-D"}).status, 0);
  EXPECT_EQ(readText("out").find("nan"), std::string::npos);

  // Rows of the field have 128 vectors, so [1][2] is at index 130, the last in the file. [1][3]
  // lies beyond the end and is printed as zeros.
  writeFile("in", std::vector<Fvector3d>(128 + 3, {1, 2, -0.5f}));
  EXPECT_EQ(multitool({"-T", "1,2,0"}).out,
            "position (1,2,0)\nin\ndef[1][2][0]=(1.000000,2.000000,-0.500000)\n");
  EXPECT_EQ(multitool({"-T", "1,3,0"}).out.substr(20),
            "def[1][3][0]=(0.000000,0.000000,0.000000)\n");
}

TEST(MultitoolErrors, EndTheProgramWithoutOutput) {
  WorkingFolder folder;
  writeInput([](int, int, int) { return 50; });
  // Positions count from 0, so slice 12, plane 16 and column 128 are the first ones outside. A
  // factor of 0.05 would leave 12 * 0.05 = 0.6 slices, which counts as none.
  const struct {
    Arguments options;
    const char *message;
  } cases[] = {
      {{"-x", "0", "-a"}, "in: a slice cannot have 0 x 0 voxels"},
      {{"-b", "0"}, "option -b: must be greater than 0, not 0"},
      {{"-b", "40"}, "a Gaussian with a sigma of 40.000000 is too wide for the filter"},
      {{"-p", "-1"}, "option -p: must be greater than 0, not -1"},
      {{"-k", "x"}, "option -k: must be greater than 0, not 0"},
      {{"-e", "0"}, "option -e: must be greater than 0, not 0"},
      {{"-U", "-1"}, "option -U: the half-width cannot be -1"},
      {{"-w", "-1"}, "option -w: the half-width cannot be -1"},
      {{"-R", "12"}, "option -R: the volume has no slice 12"},
      {{"-Z", "x,16,1"}, "option -Z: the volume has no plane 16 along x"},
      {{"-Z", "z,12,1"}, "option -Z: the volume has no plane 12 along z"},
      {{"-Z", "z,1"}, "option -Z: 'z,1' is not a valid value"},
      {{"-Z", "z,1,0"}, "option -Z: must be greater than 0, not 0"},
      {{"-S", "1,1,0"}, "in: a slice cannot have 0 x 0 voxels"},
      {{"-S", "1,0,16"}, "option -S: must be greater than 0, not 0"},
      {{"-S", "1,0.05,16"}, "option -S: nothing is left of the 16 x 16 x 12 voxels"},
      {{"-P", "5"}, "option -P: '5' is not a valid value"},
      {{"-A", "0"}, "option -A: the number of samples cannot be 0"},
      {{"-T", "1,128,0"}, "option -T: the field has no vector at (1,128,0)"},
  };
  for (const auto &c : cases) {
    const Outcome outcome = onInput(c.options);
    EXPECT_EQ(outcome.status, 1) << testing::PrintToString(c.options);
    EXPECT_NE(outcome.err.find(std::string(c.message) + "\n"), std::string::npos) << outcome.err;
    EXPECT_FALSE(exists("out"));
  }
  EXPECT_EQ(run("volume-multitool", {"none", "out", "-a"}).err,
            "none: No such file or directory\n");

  // Unknown options and options without their value are skipped.
  EXPECT_EQ(onInput({"-q", "-t"}).status, 0);
  EXPECT_FALSE(exists("out"));
  // A file without a whole slice is an error, and is not overwritten even if it is also the output.
  EXPECT_EQ(run("volume-multitool", {"in", "in", "-a"}).err,
            "in: has only 3072 bytes, less than one slice of 256 x 256 voxels\n");
  EXPECT_EQ(readText("in").size(), 3072u);

  // After the last operation, -x has no effect. Only -d runs after all options.
  EXPECT_NE(onInput({"-a", "-x", "8"}).err, "");
  EXPECT_EQ(onInput({"-d", "1", "-x", "8"}).err, "");
  EXPECT_EQ(onInput({}).err, "no operation was given, so nothing was written; --help lists them\n");
}

TEST(MultitoolOlderVersion, AcceptsSlicesThatAreNotSquare) {
  WorkingFolder folder;
  // Values stay between 0, at the first voxel, and 54. The unequal sizes 4, 6 and 5 reveal swapped
  // axes.
  const auto value = [](int k, int i, int j) { return 10 * k + 3 * i + j; };
  writeFile("in", makeVolume<unsigned char>(4, 6, 5, value));
  const struct {
    Arguments options;
    int rows, columns, slices;
    std::function<int(int k, int i, int j)> expected;
    const char *out;
  } cases[] = {
      {{"-s", "13"},
       4,
       6,
       5,
       [&](int k, int i, int j) { return value(k, i, j) == 13 ? 255 : 0; },
       "threshold=13\n\n\nin\nImage size x=4, y=6, z=5\n"},
      {{"-r", "2"},
       4,
       6,
       5,
       [&](int k, int i, int j) {
         // The mirror is column 2 here, so 0 pairs with 4, and column 5 has no partner.
         return j < 5 ? (value(k, i, j) + value(k, i, 4 - j)) / 2 : value(k, i, j);
       },
       "Reflect 3D image by y=image_ySize/2.\nWrite file!\n"},
      {{"-S", "0.5,0.4"},
       2,
       3,
       2,
       [&](int k, int i, int j) { return value(5 * k / 2, 2 * i, 2 * j); },
       "Input  image size: 4, 6, 5\nOutput image size: 2, 3, 2\n"},
      {{"-L", "1, 1"},
       4,
       6,
       5,
       [&](int k, int i, int j) { return value(k, i, j) ? int(2.5 * (value(k, i, j) + 1)) : 0; },
       "SliceNo=1  gamma=1.000000\nin\ngamma=1.000000\nwrite image ...\n"},
      {{"-Z", "y,5,1"},
       5,
       4,
       1,
       [&](int, int p, int q) { return value(p, q, 5); },
       "zoomed size: 4 6 5\n\nin\nzoomed size: 5 4\n\nwrite image ...\n"},
  };
  for (const auto &c : cases) {
    Arguments options = {"-x", "4,6"};
    options.insert(options.end(), c.options.begin(), c.options.end());
    const Outcome outcome = multitool(options, "", "volume-multitool-i386");
    EXPECT_EQ(outcome.out, std::string("Input image size is [X:4 Y:6]\n") + c.out);
    EXPECT_EQ(result(), makeVolume<unsigned char>(c.rows, c.columns, c.slices, c.expected));
  }
  EXPECT_NE(multitool({"-F", "1"}, "", "volume-multitool-i386").err.find("invalid option -- 'F'"),
            std::string::npos);
}
