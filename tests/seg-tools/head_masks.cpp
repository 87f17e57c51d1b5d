/*
 * Tests the programs that cut a head or brain out of a scan. Small artificial volumes with known
 * parts are written to a folder, a program runs on them, and the result is checked part by part,
 * by the printed thresholds or by the number of voxels left after each step. In the volumes a
 * voxel is addressed by slice, row and column, while the box vectors hold row, column and slice in
 * x, y and z. Runs without -O also leave a file for each step, which several tests read.
 */
#include <algorithm>
#include <random>

#include "lib/numeric/vectors.h"
#include "tests/support/support.h"

namespace {

using Bytes = std::vector<unsigned char>;

// The upper bounds are exclusive. Corner {30, 30, 20} with size {10, 5, 6} covers rows 30 to 39,
// columns 30 to 34 and slices 20 to 25, which are 300 voxels.
bool inBox(int slice, int row, int column, const Ivector3d &corner, const Ivector3d &size) {
  return row >= corner.x && row < corner.x + size.x && column >= corner.y &&
         column < corner.y + size.y && slice >= corner.z && slice < corner.z + size.z;
}

constexpr int slices = 108;
// The values serve as indices into the grey table and the lost counters of the first test, so the
// order here must match that table.
enum Place { outside, brain, pocket, piece, fat };
Place placeOf(int slice, int row, int column) {
  const int x = row - 128, y = column - 128, z = slice - 54, distance = x * x + y * y + z * z;
  // The pocket lies inside the brain, so it must be tested first. The fat starts at column 178,
  // exactly 50 from the centre, and therefore touches the brain without overlapping it.
  if (distance < 25) return pocket;
  if (distance < 2500) return brain;
  if (inBox(slice, row, column, {126, 178, 52}, {5, 2, 4})) return fat;
  return inBox(slice, row, column, {30, 30, 20}, {10, 5, 6}) ? piece : outside;
}

}  // namespace

TEST(BrainCleanup, KeepsOnlyTheBrainAndItsPockets) {
  // When the mask grows at the end, only elderly-mask-cleanup leaves out bright voxels next to the
  // brain.
  for (const auto &[program, fatLost] :
       {std::pair{"brain-mask-cleanup", 0}, {"elderly-mask-cleanup", 30}}) {
    WorkingFolder folder;
    // The fat has 40 voxels. The volume has about 524,000 non-zero voxels, so the limit of 1 in
    // 10000 is about 52 and the value 220 counts as rare.
    writeFile("in", makeVolume<unsigned char>(256, 256, slices, [](int k, int i, int j) {
                const unsigned char grey[] = {0, 100, 5, 100, 220};
                return grey[placeOf(k, i, j)];
              }));
    const Outcome outcome = run(program, {"in", "out", "-O"});
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    // The pocket's roughly 500 voxels of grey 5 pull the mean just below the brain's 100. A mean
    // without them would not start with 99.9.
    EXPECT_NE(outcome.out.find("mean=99.9"), std::string::npos);
    const Bytes in = readFile<unsigned char>("in"), out = readFile<unsigned char>("out");
    ASSERT_EQ(out.size(), in.size());
    int lost[5] = {}, wrong = 0;
    size_t voxel = 0;
    for (int k = 0; k < slices; k++)
      for (int i = 0; i < 256; i++)
        for (int j = 0; j < 256; j++, voxel++) {
          if (out[voxel] == in[voxel]) continue;
          lost[placeOf(k, i, j)]++;
          // A voxel may be cleared but never get another grey.
          wrong += out[voxel] != 0;
        }
    EXPECT_EQ(lost[pocket], 0) << program;
    // The brain has about 523,600 voxels, so a loss of about one percent at its surface is
    // accepted. The separate piece must vanish completely, with its 10 * 5 * 6 voxels.
    EXPECT_LT(lost[brain], 5200) << program;
    EXPECT_EQ(lost[piece], 300) << program;
    EXPECT_GE(lost[fat], fatLost) << program;
    EXPECT_EQ(wrong, 0) << program;
  }
}

TEST(BrainCleanup, RemovesBrightVoxels) {
  // Bright values are treated as fat if they are rare, which means fewer than 1 in 10000 non-zero
  // voxels. In the first volume, this applies to the value 220: only 2 of 30002 voxels have it. A
  // mask has no fat, although nearly all values are rare in it.
  const struct {
    unsigned char tissue, bright;
    const char *printed;
  } cases[] = {
      {100, 220,
       "HistThreshold=3\nGreyThreshold=101\nmean=100.000000, contrast=0.000000  Num=30000"},
      {255, 255, "HistThreshold=3\nGreyThreshold=0\nmean=255.000000, contrast=0.000000  Num=30002"},
      {0, 220, "HistThreshold=0\nGreyThreshold=10000\nmean=220.000000, contrast=0.000000  Num=2"},
      {0, 0, "HistThreshold=0\nGreyThreshold=10000\nmean=0.000000, contrast=0.000000  Num=0"},
  };
  for (const auto &c : cases) {
    WorkingFolder folder;
    Bytes volume(2 * 65536);
    std::fill_n(volume.begin(), 30000, c.tissue);
    // Position 40000 is in row 156, while the tissue ends in row 117, so the two bright voxels are
    // not connected to it. HistThreshold is the number of non-zero voxels divided by 10000 and
    // rounded down: 30002 gives 3, and 2 gives 0.
    std::fill_n(volume.begin() + 40000, 2, c.bright);
    writeFile("in", volume);
    const Outcome outcome = run("brain-mask-cleanup", {"in", "out", "-t", "50"});
    EXPECT_NE(outcome.out.find(c.printed), std::string::npos) << outcome.out;
    const Bytes out = readFile<unsigned char>("out");
    // The message must be printed exactly when the output is empty, so both directions are tested.
    EXPECT_EQ(outcome.err.find("out: the output contains only zeros") == 0,
              std::count(out.begin(), out.end(), 0) == int(out.size()));
    for (const char *file :
         {"in.Removed", "in.bin", "out.bin.close", "out.bin.close.grow", "out.bin.close.grow.open",
          "out.bin.close.grow.open.close", "out.bin.close.grow.open.close.open"})
      EXPECT_TRUE(exists(file)) << file;
  }
}

TEST(BrainMaskCleanup, AdaptsItsThresholdToDarkVolumes) {
  // The second threshold is a third of the first, rounded down: 25 gives 8 and 50 gives 16. A dark
  // volume of grey 30 lowers the first one from 50 to 25, and -Y halves that to 12. A threshold
  // given with -t stays as it is, even above the grey of the volume.
  const struct {
    unsigned char grey;
    std::vector<std::string> options;
    const char *first, *second;
  } cases[] = {{30, {}, "=25\n", "=8\n"},
               {30, {"-Y"}, "=12\n", "=4\n"},
               {100, {}, "=50\n", "=16\n"},
               {30, {"-t", "45"}, "=45\n", "=15\n"}};
  for (const auto &c : cases) {
    WorkingFolder folder;
    writeFile("in", Bytes(3 * 16 * 16, c.grey));
    const Outcome outcome =
        run("brain-mask-cleanup", with({"in", "out", "-O", "-X", "16"}, c.options));
    const std::string message = "Binarize 3D image. thresholding";
    const size_t first = outcome.out.find(message + c.first);
    ASSERT_NE(first, std::string::npos) << outcome.out;
    // The search starts at the first message, so the order of the two counts. The line break in
    // the text keeps "=8" from matching a longer number.
    EXPECT_NE(outcome.out.find(message + c.second, first), std::string::npos) << outcome.out;
  }
}

TEST(BrainMaskCleanup, MakesTheMaskTighterOrLooser) {
  constexpr int side = 64;  // the background of smaller slices would be filled as a hole
  WorkingFolder folder;
  writeFile("in", makeVolume<unsigned char>(side, side, side, [](int k, int i, int j) {
              return inBox(k, i, j, {12, 12, 12}, {16, 16, 16}) ? 100 : 5;
            }));
  int before = 0;
  // The values go from tight to loose, and each step must keep over 20 percent more voxels than
  // the one before. As before starts at 0, the tightest mask must not be empty.
  for (const char *tighter : {"2", "1", "0", "-1", "-2"}) {
    ASSERT_EQ(run("brain-mask-cleanup", {"in", "out", "-O", "-X", "64", "-t", "50", "-C", tighter})
                  .status,
              0);
    const Bytes out = readFile<unsigned char>("out");
    const int kept = out.size() - std::count(out.begin(), out.end(), 0);
    EXPECT_GT(kept, 1.2 * before) << tighter;
    before = kept;
  }
}

TEST(ForegroundRegionMask, KeepsLargeRegions) {
  constexpr int side = 160;
  const struct {
    Ivector3d corner, size;
    int afterGrowing, atTheEnd;
  } boxes[] = {
      {{20, 20, 10}, {50, 40, 30}, 255, 100},  // the head
      {{40, 35, 20}, {5, 5, 5}, 255, 2},       // a hole in the head
      {{100, 20, 20}, {16, 16, 4}, 0, 0},      // too small within each slice
      {{100, 100, 111}, {16, 16, 4}, 255, 0},  // regions are 3-D in slice 111 and above
      {{20, 100, 110}, {16, 16, 4}, 0, 0},     // 3-D in slices 111 to 113, but too small
      {{120, 50, 0}, {20, 20, 3}, 255, 0},     // touches the first slice
  };
  WorkingFolder folder;
  writeFile("in", makeVolume<unsigned char>(side, side, 118, [&](int k, int i, int j) {
              int grey = 2;
              for (const auto &box : boxes)
                if (inBox(k, i, j, box.corner, box.size)) grey = grey == 2 ? 100 : 2;
              return grey;
            }));
  // With -R 300, a box of 16 x 16 = 256 voxels in a slice is too small and one of 20 x 20 = 400 is
  // not. For 3-D regions, the box from slice 111 has 1024 voxels and stays, while the one from
  // slice 110 has only 768 there and goes.
  for (const char *extension : {"1", "2"}) {
    ASSERT_EQ(
        run("foreground-region-mask", {"in", "out", "-X", "160", "-R", "300", "-B", extension})
            .status,
        0);
    const Bytes grown = readFile<unsigned char>("out.bin.smooth.grow.ext"),
                out = readFile<unsigned char>("out");
    const auto at = [](int slice, int row, int column) {
      return (slice * side + row) * side + column;
    };
    // Noise removal clears the faces of the volume.
    const Bytes smooth = readFile<unsigned char>("out.bin.smooth");
    EXPECT_EQ(smooth[at(0, 130, 60)], 0);
    EXPECT_EQ(smooth[at(1, 130, 60)], 255);
    for (const auto &[corner, size, afterGrowing, atTheEnd] : boxes) {
      // For the head this is slice 25, row 45, column 40, which lies just outside the hole.
      const int middle = at(corner.z + size.z / 2, corner.x + size.x / 2, corner.y + size.y / 2);
      EXPECT_EQ(grown[middle], afterGrowing) << corner.x << ' ' << corner.y << ' ' << corner.z;
      // The hole ends with its own grey 2, not 0, because the mask covers it and the output takes
      // the greys of the input.
      EXPECT_EQ(out[middle], atTheEnd) << corner.x << ' ' << corner.y << ' ' << corner.z;
    }
    // The head starts in row 20. Row 19 is kept only with -B 2, and row 18 with neither value.
    EXPECT_EQ(out[at(25, 19, 40)], *extension == '2' ? 2 : 0);
    EXPECT_EQ(out[at(25, 18, 40)], 0);
  }
}

TEST(ForegroundRegionMask, WarnsIfSlicesAreTooSmall) {
  WorkingFolder folder;
  // A slice has 90 * 90 = 8100 voxels, so none can reach 10000.
  writeFile("in", Bytes(90 * 90 * 9));
  const std::string err = run("foreground-region-mask", {"in", "out", "-X", "90"}).err;
  EXPECT_EQ(err.rfind("in: no slice has 10000 connected dark voxels", 0), 0u) << err;
}

// With the output name "in", these inputs have the names of files that a step would write. The run
// must be refused before the input is overwritten, which the comparison of its content confirms.
// With -O the same names are accepted.
TEST(HeadMasks, KeepAnInputWithTheNameOfAStep) {
  const struct {
    const char *program, *input;
  } cases[] = {{"foreground-region-mask", "in.bin"},
               {"foreground-region-mask", "in.bin.smooth.Finalopen"},
               {"elderly-mask-cleanup", "in.bin.close.0"}};
  for (const auto &c : cases) {
    WorkingFolder folder;
    writeFile(c.input, Bytes(65536, 1));
    expectRefusal(c.program, {c.input, "in"});
    EXPECT_EQ(readFile<unsigned char>(c.input), Bytes(65536, 1)) << c.input;
    EXPECT_EQ(run(c.program, {c.input, "in", "-O"}).status, 0) << c.input;
  }
}

TEST(HeadMasks, EveryStepKeepsTheExpectedNumberOfVoxels) {
  // The scan consists of noise and two lobes, with balls of tissue and holes in and around the
  // lobes. The expected numbers were computed by a simple program that applies the rules voxel by
  // voxel.
  const struct {
    std::string program;
    int side, slices;
    std::vector<std::string> options;
    // The first number counts the scan itself, since "in" comes first. A step that writes another
    // file, or none, changes the length of the list and fails the test too.
    std::vector<int> kept;  // non-zero voxels in each file, in the order of the file names
  } cases[] = {
      {"brain-mask-cleanup",
       88,
       30,
       {"-X", "88", "-R", "60"},
       {213563, 213556, 40702, 47991, 28404, 28278, 38354, 30507, 40152}},
      {"brain-mask-cleanup",
       88,
       30,
       {"-X", "88", "-Y", "-C", "1", "-n", "2"},
       {213563, 213556, 61547, 45309, 29368, 28976, 38631, 33365, 42453}},
      {"elderly-mask-cleanup",
       256,
       14,
       {"-R", "40"},
       {828349, 220, 828129, 22260, 27646, 15782, 18873, 22355, 22248, 22535, 22355, 22305, 130, 64,
        0}},
      {"foreground-region-mask",
       128,
       124,
       {"-X", "128", "-R", "150", "-t", "40", "-B", "2"},
       {1834138, 50516, 52047, 49239, 33987, 44802, 49497, 45211, 58666, 49381}},
  };
  for (const auto &c : cases) {
    WorkingFolder folder;
    std::mt19937 random(7);
    const auto upTo = [&](int n) { return int(random() % n); };
    struct Ball {
      int slice, row, column, radius, grey;
    };
    const int middle = c.side / 2, size = std::min(c.side, 60);
    // The lobes come first, so the balls made below can cut into them. A ball has either a tissue
    // grey of 60 to 149 or the grey 3, which makes a hole.
    std::vector<Ball> balls = {{c.slices / 2, middle - size / 8, middle, size / 3, 70},
                               {c.slices / 3, middle + size / 5, middle + 4, size / 4, 90}};
    for (int n = 0; n < 70; n++)
      balls.push_back({upTo(c.slices), middle - size / 2 + upTo(size),
                       middle - size / 2 + upTo(size), 1 + upTo(5), upTo(2) ? 60 + upTo(90) : 3});
    writeFile("in", makeVolume<unsigned char>(c.side, c.side, c.slices, [&](int k, int i, int j) {
                int grey = 0;
                for (const Ball &ball : balls) {
                  const int z = k - ball.slice, x = i - ball.row, y = j - ball.column;
                  if (x * x + y * y + z * z <= ball.radius * ball.radius) grey = ball.grey;
                }
                return grey + upTo(10);
              }));
    ASSERT_EQ(run(c.program, with({"in", "out"}, c.options)).status, 0);
    std::vector<int> kept;
    for (const auto &[name, content] : folderContents())
      kept.push_back(content.size() - std::count(content.begin(), content.end(), '\0'));
    EXPECT_EQ(kept, c.kept) << c.program;
  }
}
