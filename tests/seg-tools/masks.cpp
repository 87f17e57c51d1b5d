/*
 * Tests the programs that work on binary masks by comparing them with slow, direct calculations.
 * randomMask, write and read move test masks to and from files, and countAround and expectedVoxel
 * work out what a voxel should become from its neighbourhood. Small hand-made volumes cover region
 * sizes, rims and empty results, with expected values that can be checked by eye. Extents in an
 * Ivector3d are given as row, column, slice, but voxels are addressed as slice, row, column. What
 * counts as foreground differs between the programs: some accept any non-zero value, others only
 * 255.
 */
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <random>

#include "lib/volume/volume.h"
#include "tests/support/support.h"

namespace {

using Mask = Volume<unsigned char>;

Mask randomMask(int rows, int columns, int slices, double density) {
  std::mt19937 generator(7);
  // The standard leaves the results of this distribution to the library, so masks may differ
  // between platforms. Tests must derive their expectations from the mask and not from fixed
  // counts.
  std::bernoulli_distribution isSet(density);
  Mask mask(rows, columns, slices);
  // Some rows, columns and slices stay 0, so that the content's bounding box is smaller than the
  // volume.
  for (int k = 1; k < slices; k++)
    for (int i = 2; i < rows - 3; i++)
      for (int j = 0; j < columns - 4; j++) mask[k][i][j] = isSet(generator) ? 255 : 0;
  return mask;
}

void write(const std::string &path, const Mask &mask) {
  writeFile(path, std::vector<unsigned char>(mask.begin(), mask.end()));
}
// The second mask only supplies the dimensions, which the file does not contain. A file of the
// wrong size is reported, and the copy is limited to the smaller size so that the test can go on.
Mask read(const std::string &path, const Mask &like) {
  const auto bytes = readFile<unsigned char>(path);
  Mask mask = Mask::like(like);
  EXPECT_EQ(bytes.size(), mask.size());
  std::copy_n(bytes.begin(), std::min(bytes.size(), mask.size()), mask.begin());
  return mask;
}

// Counts the voxels for which isCounted(voxel) is true, in a box that extends `reach` voxels in
// each direction from the given voxel.
template <class Counted>
int countAround(const Mask &mask, int slice, int row, int column, const Ivector3d &reach,
                Counted isCounted) {
  int count = 0;
  for (int k = slice - reach.z; k <= slice + reach.z; k++)
    for (int i = row - reach.x; i <= row + reach.x; i++)
      for (int j = column - reach.y; j <= column + reach.y; j++)
        count += mask.contains(k, i, j) && isCounted(mask[k][i][j]);
  return count;
}

// Values such as 1 or 100 satisfy neither of these two conditions.
const auto isForeground = [](unsigned char voxel) { return voxel == 255; };
const auto isBackground = [](unsigned char voxel) { return voxel == 0; };

// Returns the expected value of one voxel, for operations that depend only on its neighbourhood.
bool expectedVoxel(const Mask &mask, int operation, int slice, int row, int column, int r,
                   double thickness, double level) {
  const bool isSet = mask[slice][row][column];
  const int z = int(r / thickness);
  // This is the nominal size of the box, including parts outside the volume, so voxels near a face
  // need a larger share of set neighbours. For r = 3 and thickness 1.5 it is (4 + 1) * 7 * 7 =
  // 245. The small addition keeps rounding errors from pushing a whole number below itself.
  const double box = std::floor((2 * r / thickness + 1) * (2 * r + 1) * (2 * r + 1) + 1e-4);
  if (operation <= 1) {
    // The cross, one axis at a time. Across slices, its steps are divided by the slice thickness
    // and rounded down.
    const auto decides = operation == 0 ? isForeground : isBackground;
    // Within a slice the arms reach r - 1 voxels, so with r = 1 both calls count just the voxel
    // itself. Voxels counted twice do no harm, because only zero or non-zero matters.
    int found = countAround(mask, slice, row, column, {r - 1, 0, 0}, decides) +
                countAround(mask, slice, row, column, {0, r - 1, 0}, decides);
    for (int i = 1; i <= r; i++)
      for (int step : {-int(i / thickness), int(i / thickness)})
        if (std::abs(step) < r && mask.contains(slice + step, row, column))
          found += decides(mask[slice + step][row][column]);
    return operation == 0 ? found > 0 : isSet && found == 0;
  }
  const int count = countAround(mask, slice, row, column, {r, r, z}, isForeground);
  // With a box of 245 and level 0.3 this is 73. Operation 3 sets a voxel from 74 set neighbours
  // on, while operation 5 keeps one from 73 on.
  const int threshold = int(box * level + 1e-4);
  return operation == 3 ? isSet || count > threshold : isSet && count >= threshold;
}

}  // namespace

TEST(BinaryMorphSuite, AgreesWithASimpleLoop) {
  // Three different dimensions reveal any mix-up of rows, columns and slices.
  const Mask mask = randomMask(21, 18, 9, 0.7);
  const struct {
    int operation, radius;
    double thickness, level;
  } cases[] = {
      {0, 1, 1.5, 0.3}, {0, 3, 1.5, 0.3}, {0, 2, 1, 0.3},   {0, 3, 0.7, 0.3}, {1, 2, 1.5, 0.3},
      {1, 3, 1.5, 0.3}, {1, 1, 1, 0.3},   {3, 3, 1.5, 0.3}, {3, 1, 1, 0.6},   {3, 2, 0.5, 0.5},
      {5, 3, 1.5, 0.3}, {5, 1, 1, 0.5},   {5, 12, 2, 0.1},
  };
  for (const auto &c : cases) {
    WorkingFolder folder;
    write("in", mask);
    const std::vector<std::string> arguments = {"in", "out",
                                                "-d", "21,18",
                                                "-t", std::to_string(c.operation),
                                                "-r", std::to_string(c.radius),
                                                "-v", std::to_string(c.thickness),
                                                "-l", std::to_string(c.level)};
    ASSERT_EQ(run("binary-morph-suite", arguments).status, 0);
    const Mask result = read("out", mask);
    // The content fills slices 1 to 8, rows 2 to 17 and columns 0 to 13.
    const int margin = c.operation == 0 ? 2 * c.radius : c.radius;
    int wrong = 0;
    for (int k = 0; k < mask.slices(); k++)
      for (int i = 0; i < mask.rows(); i++)
        for (int j = 0; j < mask.columns(); j++) {
          // There is no lower test for columns and no upper one for slices, because the content
          // already begins in column 0 and ends in the last slice.
          const bool examined =
              k >= 1 - margin && i >= 2 - margin && i <= 17 + margin && j <= 13 + margin;
          wrong += result[k][i][j] != (examined && expectedVoxel(mask, c.operation, k, i, j,
                                                                 c.radius, c.thickness, c.level)
                                           ? 255
                                           : 0);
        }
    EXPECT_EQ(wrong, 0) << "operation " << c.operation << ", radius " << c.radius;
  }
}

TEST(BinaryMorphSuite, FillsHolesInOneViewAfterTheOther) {
  WorkingFolder folder;
  const Mask mask = randomMask(21, 18, 9, 0.55);
  write("in", mask);
  ASSERT_EQ(run("binary-morph-suite",
                {"in", "out", "-d", "21,18", "-t", "4", "-r", "1", "-v", "1", "-l", "0.6"})
                .status,
            0);
  Mask expected = mask.copy();
  // The three views are the planes within a slice, along the columns and along the rows. Each one
  // starts from the result of the one before, so their order matters.
  for (const Ivector3d &reach : {Ivector3d{1, 1, 0}, Ivector3d{0, 1, 1}, Ivector3d{1, 0, 1}}) {
    // Within one view, voxels are judged by an unchanged copy, so a voxel filled here does not
    // help its neighbours until the next view.
    const Mask before = expected.copy();
    for (int k = 0; k < 9; k++)
      for (int i = 1; i <= 18; i++)
        for (int j = 0; j <= 14; j++)
          if (countAround(before, k, i, j, reach, isForeground) > 5) expected[k][i][j] = 255;
  }
  const Mask result = read("out", mask);
  EXPECT_TRUE(std::equal(result.begin(), result.end(), expected.begin()));
}

TEST(BinaryMorphSuite, RemovesSmallRegions) {
  // Slice 0 has a pair of voxels and a single one, slice 1 has one voxel above the pair. The value
  // 1 also counts as foreground.
  const std::vector<unsigned char> mask = {1, 1, 0, 0, 0, 255, 0, 255, 0, 0, 0, 0};
  const struct {
    std::vector<std::string> options;
    std::vector<unsigned char> expected;
    const char *printed;
  } cases[] = {
      {{"-n", "3"}, {255, 255, 0, 0, 0, 0, 0, 255, 0, 0, 0, 0}, "..\n"},
      {{"-n", "2"}, {255, 255, 0, 0, 0, 0, 0, 255, 0, 0, 0, 0}, "..\nPointNum=3\n"},
      {{"-n", "2", "-g", "33"}, {255, 255, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}, "..\n"},
      {{"-n", "2", "-g", "22"}, {0, 255, 0, 0, 0, 0, 0, 255, 0, 0, 0, 0}, "..\n"},
      {{"-n", "4", "-m", "2"}, {0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0}, "..\n"},
  };
  for (const auto &c : cases) {
    WorkingFolder folder;
    writeFile("in", mask);
    const Outcome outcome = run("binary-morph-suite",
                                with({"in", "out", "-t", "2", "-d", "2,3", "-m", "1"}, c.options));
    EXPECT_EQ(readFile<unsigned char>("out"), c.expected);
    EXPECT_EQ(outcome.out.substr(outcome.out.size() - strlen(c.printed)), c.printed);
  }
}

TEST(BinaryMorphSuite, ErosionWithRadius0ClearsTheMask) {
  WorkingFolder folder;
  const std::vector<unsigned char> mask = {0, 255, 255, 0}, empty(4);
  writeFile("in", mask);
  for (const auto &[operation, radius, expected] :
       {std::tuple{"0", "0", mask}, {"0", "1", mask}, {"1", "0", empty}, {"1", "1", mask}}) {
    run("binary-morph-suite", {"in", "out", "-d", "2,2", "-t", operation, "-r", radius});
    EXPECT_EQ(readFile<unsigned char>("out"), expected) << operation << ' ' << radius;
  }
}

TEST(MaskTools, WarnIfTheResultIsEmpty) {
  const struct {
    const char *program;
    unsigned char value;
    std::vector<std::string> options;
    bool isEmpty;
  } cases[] = {
      {"binary-morph-suite", 1, {"-t", "5", "-l", "0.5", "-v", "3"}, false},
      {"binary-morph-suite", 1, {"-t", "5", "-l", "0.5", "-v", "4"}, true},
      {"mask-gap-seal", 1, {}, false},
      {"mask-majority-smooth", 255, {}, false},
      {"mask-majority-smooth", 1, {}, true},
      {"mask-rim-extract", 255, {}, true},
      {"mask-spur-trim", 255, {}, false},
      {"mask-spur-trim", 1, {}, true},
  };
  for (const auto &c : cases) {
    WorkingFolder folder;
    writeFile("in", std::vector<unsigned char>(3 * 65536, c.value));
    EXPECT_EQ(run(c.program, with({"in", "out"}, c.options))
                      .err.find("out: the output contains only zeros") == 0,
              c.isEmpty)
        << c.program << ' ' << int(c.value);
  }
}

// Also tests that mask-gap-seal only adds voxels, and mask-spur-trim only removes them.
TEST(MaskSealAndTrim, ASecondRunChangesNothing) {
  WorkingFolder folder;
  const Mask mask = randomMask(256, 256, 5, 0.8);
  write("in", mask);
  for (const char *program : {"mask-gap-seal", "mask-spur-trim"}) {
    ASSERT_EQ(run(program, {"in", "once", "-n", "2"}).status, 0);
    ASSERT_EQ(run(program, {"once", "twice", "-n", "2"}).status, 0);
    const Mask once = read("once", mask);
    EXPECT_EQ(readText("once"), readText("twice"));
    // The sixth letter tells the two names apart: "mask-gap-seal" has a g there, "mask-spur-trim"
    // an s.
    const bool adds = program[5] == 'g';
    int changed = 0, wrong = 0;
    for (size_t i = 0; i < mask.size(); i++) {
      changed += once.data()[i] != mask.data()[i];
      wrong += adds ? once.data()[i] < mask.data()[i] : once.data()[i] > mask.data()[i];
    }
    // Without this, a program that only copies its input would pass.
    EXPECT_GT(changed, 1000) << program;
    EXPECT_EQ(wrong, 0) << program;
  }
}

TEST(MaskGapSeal, ExtendsTheMask) {
  WorkingFolder folder;
  Mask mask(256, 256, 3);
  mask[1][100][100] = 255;
  write("in", mask);
  ASSERT_EQ(run("mask-gap-seal", {"in", "out", "-T", "1"}).status, 0);
  const Mask result = read("out", mask);
  // The voxel itself and its six direct neighbours are set, with no diagonal ones.
  EXPECT_EQ(std::count(result.begin(), result.end(), 255), 7);
  EXPECT_EQ(countAround(result, 1, 100, 100, {1, 0, 0}, isForeground), 3);
  EXPECT_EQ(countAround(result, 1, 100, 100, {0, 0, 1}, isForeground), 3);
  // The largest extension reaches all faces of the volume.
  ASSERT_EQ(run("mask-gap-seal", {"in", "out", "-T", "2147483647"}).status, 0);
  const Mask farthest = read("out", mask);
  // The arms fill the whole line across the rows, 256 voxels, the line across the columns without
  // the shared centre, 255, and the two other slices. Adding this -T to a position would overflow
  // an int, so the reach must be limited first.
  EXPECT_EQ(std::count(farthest.begin(), farthest.end(), 255), 256 + 255 + 2);
}

TEST(MaskMajoritySmooth, TakesTheMajorityInTheBall) {
  Mask mask = randomMask(256, 256, 4, 0.6);
  for (size_t v = 0; v < mask.size(); v += 7) mask.data()[v] = 100;  // only 255 is foreground
  for (const auto &[radius, confidence] : {std::pair{1, 0.5f}, {2, 0.75f}, {3, 1.f}, {1, 0.f}}) {
    WorkingFolder folder;
    write("in", mask);
    const Outcome outcome = run("mask-majority-smooth", {"in", "out", "-s", std::to_string(radius),
                                                         "-c", std::to_string(confidence)});
    const char *const size[] = {"", "bubble_size=1, pixelNumInBubble=7\n",
                                "bubble_size=2, pixelNumInBubble=33\n",
                                "bubble_size=3, pixelNumInBubble=123\n"};
    EXPECT_NE(outcome.out.find(size[radius]), std::string::npos) << outcome.out;
    const Mask result = read("out", mask);
    int wrong = 0;
    for (int k = 0; k < 4; k++)
      for (int i = 0; i < 256; i++)
        for (int j = 0; j < 20; j++) {
          int voxels = 0, foreground = 0;
          for (int c = -radius; c <= radius; c++)
            for (int a = -radius; a <= radius; a++)
              for (int b = -radius; b <= radius; b++)
                if (a * a + b * b + c * c <= radius * radius &&
                    mask.contains(k + c, i + a, j + b)) {
                  // Only voxels inside the volume count, so the ball is smaller at the faces: with
                  // radius 1 it has 7 voxels inside but 4 in a corner.
                  voxels++;
                  foreground += mask[k + c][i + a][j + b] == 255;
                }
          int expected = mask[k][i][j];
          if (foreground >= voxels * confidence) expected = 255;
          // This second rule wins if both apply. In a corner with 2 of 4 voxels set and confidence
          // 0.5, both limits are 2 and the voxel becomes 0. With radius 2 and confidence 0.75, a
          // full ball of 33 needs 25 for 255 and at most 8 for 0, and between these the old value
          // stays. With confidence 0 everything becomes 0.
          if ((1 - confidence) * voxels >= foreground) expected = 0;
          wrong += result[k][i][j] != expected;
        }
    EXPECT_EQ(wrong, 0) << radius << ' ' << confidence;
  }
}

TEST(MaskRimExtract, MarksVoxelsWithTwoBackgroundNeighbours) {
  WorkingFolder folder;
  // A block that touches the first slice: its edges are the rim, its sides are not.
  Mask volume(256, 256, 5);
  for (int k = 0; k < 4; k++)
    for (int i = 10; i < 14; i++)
      for (int j = 10; j < 14; j++) volume[k][i][j] = 70;
  write("in", volume);
  EXPECT_EQ(run("mask-rim-extract", {"in", "out"}).out, "5 slices\n");
  const Mask rim = read("out", volume);
  // The rim consists of the four edges across slices 1 and 2, and the outline in slice 3.
  EXPECT_EQ(std::count(rim.begin(), rim.end(), 255), 2 * 4 + 12);
  // This voxel has background in row 9 and in slice 4. The next two have only one such neighbour
  // each, above or beside them. In slice 0 even a corner voxel is not marked.
  EXPECT_EQ(rim[3][10][12], 255);
  EXPECT_EQ(rim[3][11][12], 0);
  EXPECT_EQ(rim[2][10][12], 0);
  EXPECT_EQ(rim[0][10][10], 0);
}

TEST(SeedFillVolume, ClearsSmallBrightRegions) {
  // The slices are 4 x 4. The voxels 200, 201 and 202 touch diagonally at (0,0,0), (1,1,0) and
  // (2,2,1), so they form one region of 3 across both slices. The 129 is alone, and the 128 is not
  // above the default limit of 128.
  const std::vector<unsigned char> volume = {200, 0, 0, 50, 0, 201, 0, 0, 0, 0, 0, 0, 129, 0, 0,
                                             128,
                                             // the next slice
                                             0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 202, 0, 0, 0, 0, 0};
  const struct {
    std::vector<std::string> options;
    std::vector<int> cleared;
    const char *printed;
  } cases[] = {
      {{"-t", "3"}, {12}, "nbrSize=1\n(0,0,0) = 200\n(3,0,0) = 129\n"},
      {{"-t", "2"}, {12}, "nbrSize=1\n(0,0,0) = 200\nPointNum=3\n(3,0,0) = 129\n"},
      {{"-t", "2", "-z", "0"},
       {12, 26},
       "nbrSize=1\n(0,0,0) = 200\n(2,2,1) = 202\n(3,0,0) = 129\n"},
      {{"-t", "9", "-g", "200"}, {5, 26}, "nbrSize=1\n(1,1,0) = 201\n"},
  };
  for (const auto &c : cases) {
    WorkingFolder folder;
    writeFile("in", volume);
    const Outcome outcome = run("seed-fill-volume", with({"in", "out", "-X", "4"}, c.options));
    EXPECT_EQ(outcome.out.substr(outcome.out.size() - strlen(c.printed)), c.printed);
    auto expected = volume;
    for (int voxel : c.cleared) expected[voxel] = 0;
    EXPECT_EQ(readFile<unsigned char>("out"), expected);
    EXPECT_EQ(outcome.err, "");
  }
  WorkingFolder folder;
  writeFile("in", volume);
  // The limit equals the brightest voxel, and a seed must be strictly above it.
  EXPECT_EQ(run("seed-fill-volume", {"in", "out", "-X", "4", "-g", "202"}).err,
            "in: no voxel is above 202, so nothing is removed; see option -g\n");
}
