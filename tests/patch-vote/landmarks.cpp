/*
 * Checks the programs that find landmarks in a rectum mask, cut a box around them and move an
 * atlas onto them. The lists are passed on as text files: slice-mass-center writes centres,
 * rectum-crest-finder turns these into crest points, and the box cutter and the shift programs
 * read such points. Small computed images make each expected number traceable by hand. In the
 * image functions k is the slice, i the row and j the column, counted from 0, while the lists give
 * column, row and a slice number from 1.
 */
#include <cmath>
#include <filesystem>

#include "tests/support/images.h"

// The rectum is a disc of value 255 around column 32, row 40. The third slice does not show it.
// Voxels of value 200 are not part of it.
TEST(Landmarks, DetermineTheRegionOfInterest) {
  WorkingFolder folder;
  const auto disc = [](int k, int i, int j) {
    return k == 2 ? 0.0f : hypot(i - 40, j - 32) <= 6 ? 255.0f : i == 60 ? 200.0f : 0.0f;
  };
  writeFloatImage("rectum.img", makeImage(64, 70, 4, disc));
  ASSERT_EQ(run("slice-mass-center", {"rectum.img", "centres", "4"}).status, 0);
  // Column and row for each slice. The empty third slice keeps its line as 0 0, so that line
  // numbers still match slices.
  EXPECT_EQ(readText("centres"), "32 40\n32 40\n0 0\n32 40\n");
  const Outcome outcome = run("rectum-crest-finder", {"rectum.img", "centres", "4", "crest"});
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  // The crest is the last row of the disc in the column of the centre: 40 + 6 = 46.
  EXPECT_EQ(readText("crest"), "32 46 1\n32 46 2\n0 0 3\n32 46 4\n");
  EXPECT_EQ(outcome.out, "Here Begins the Main Loop\n32     46\n32     46\n0     0\n32     46\n");

  // The line of the third slice has been removed, so the last line is used twice.
  writeText("pruned", "32 46 1\n32 46 2\n32 46 4\n");
  // Each value tells its own position: slice 3, row 69, column 63 gives 36963. A shifted or
  // swapped axis in the cut would therefore show.
  FloatImage<3> image =
      makeImage(64, 70, 4, [](int k, int i, int j) { return float(k * 10000 + i * 100 + j); });
  image.spacing = {0.5, 2, 3};
  image.origin = {10, 20, 30};
  writeFloatImage("image.mha", image);
  ASSERT_EQ(
      run("rectal-box-cutter", {"pruned", "image.mha", "cut.mha", "21", "30", "4", "box"}).status,
      0);
  // The first line is the corner, the second the size. The column is 32 - 21 / 2 = 22 in whole
  // numbers. The row is 46 - 15 = 31, where 15 does not depend on the height, as the cases with
  // height 4 below show.
  EXPECT_EQ(readText("box"), "22 31\n21 30\n");
  const FloatImage<3> cut = readFloatImage<3>("cut.mha");
  EXPECT_EQ(cut.size, (std::array<int, 3>{21, 30, 4}));
  // The corner moves with the spacing: 10 + 22 * 0.5 = 21 and 20 + 31 * 2 = 82. The slices start
  // where they did.
  EXPECT_EQ(cut.origin, (std::array<double, 3>{21, 82, 30}));
  // makeVolume takes rows before columns, makeImage columns before rows.
  EXPECT_EQ(cut.voxels, makeVolume<float>(30, 21, 4, [](int k, int i, int j) {
              return float(k * 10000 + (i + 31) * 100 + j + 22);
            }));
}

TEST(Landmarks, ErrorsAreReported) {
  WorkingFolder folder;
  // All voxels belong to the mask, so the centre is (0 + 19) / 2 = 9.5 and the crest is in the
  // last row, 19.
  writeFloatImage("image.img", makeImage(20, 20, 3, [](int, int, int) { return 255; }));
  writeText("list", "10 16 1\n10 7 2\n");  // the second point is also used for the third slice
  writeText("high", "10 16 1\n");
  // rectum-crest-finder expects two numbers per point and reads on across line ends. These nine
  // numbers give the pairs 10 19, 1 10 and 19 2, hence the columns 10, 1 and 19. The list "high"
  // gives 10, 1 and then 0, as its numbers run out.
  writeText("crest", "10 19 1\n10 19 2\n10 19 3\n");
  writeText("no point", "10 17\n");
  writeText("words", "10 17 one\n");
  writeText("box", "of an earlier image");
  // By default no output is expected, and the box must keep its earlier content, as errors found
  // before the region is known must not touch it. In the case with the corner 8 -5, the rows 16, 7
  // and 7 have the mean 10, and 10 - 15 = -5.
  const struct {
    const char *program;
    std::vector<std::string> arguments;
    int status;
    const char *reason;
    std::string out = "", box = "of an earlier image";
  } cases[] = {
      {"slice-mass-center", {"none.img", "out", "3"}, 255, "none.img"},
      {"slice-mass-center",
       {"image.img", "out", "4"},
       1,
       "only 3 slices",
       "9.5 9.5\n9.5 9.5\n9.5 9.5\n"},
      {"slice-mass-center", {"image.img", "none/out", "3"}, 1, "none/out"},
      {"slice-mass-center", {"image.img", "out"}, 255, "TotalSliceNumber"},
      {"rectum-crest-finder", {"image.img", "none", "3", "out"}, 1, "none"},
      {"rectum-crest-finder",
       {"image.img", "high", "4", "out"},
       1,
       "only 3 slices",
       "10 19 1\n1 19 2\n0 19 3\n"},
      {"rectum-crest-finder",
       {"image.img", "high", "3", "out"},
       0,
       "high: contains fewer than 3 points",
       "10 19 1\n1 19 2\n0 19 3\n"},
      {"rectum-crest-finder",
       {"image.img", "crest", "3", "out"},
       0,
       "crest: contains more than 3 points",
       "10 19 1\n1 19 2\n19 19 3\n"},
      {"rectum-crest-finder", {"image.img", ".", "3", "out"}, 1, ".: Is a directory"},
      {"rectal-box-cutter", {"none", "image.img", "out", "5", "5", "3", "box"}, 1, "none"},
      {"rectal-box-cutter", {"no point", "image.img", "out", "5", "5", "3", "box"}, 1, "no point"},
      {"rectal-box-cutter", {"words", "image.img", "out", "5", "5", "3", "box"}, 1, "words"},
      {"rectal-box-cutter", {"list", "none.img", "out", "5", "5", "3", "box"}, 1, "none.img"},
      {"rectal-box-cutter", {"list", "image.img", "out", "5", "-1", "3", "box"}, 1, "sizeY: -1"},
      // In the remaining cases the region cannot be cut out or written, but the box must be
      // written, because the votes can use it.
      {"rectal-box-cutter",
       {"high", "image.img", "out", "21", "4", "3", "box"},
       1,
       "outside",
       "",
       "0 1\n21 4\n"},
      {"rectal-box-cutter",
       {"high", "image.img", "out", "5", "4", "4", "box"},
       1,
       "outside",
       "",
       "8 1\n5 4\n"},
      {"rectal-box-cutter",
       {"list", "image.img", "out", "5", "4", "3", "box"},
       1,
       "outside",
       "",
       "8 -5\n5 4\n"},
      {"rectal-box-cutter",
       {"high", "image.img", "no/out", "5", "4", "3", "box"},
       1,
       "no/out",
       "",
       "8 1\n5 4\n"},
  };
  for (const auto &c : cases) {
    const Outcome outcome = run(c.program, c.arguments);
    EXPECT_EQ(outcome.status, c.status) << c.program << " " << c.reason;
    // Some reasons are printed to the output and others to the error stream, so both are searched.
    EXPECT_NE((outcome.out + outcome.err).find(c.reason), std::string::npos)
        << c.reason << ": " << outcome.out << outcome.err;
    EXPECT_EQ(exists("out") ? readText("out") : "", c.out) << c.reason;
    EXPECT_EQ(readText("box"), c.box) << c.reason;
    // The next case must start without output and with the old box, whatever this one wrote.
    std::filesystem::remove("out");
    writeText("box", "of an earlier image");
  }
}

TEST(Landmarks, AMissingRectumIsReported) {
  WorkingFolder folder;
  // The value 1 is not above the threshold of 200, so this mask counts as empty. The second
  // program reads the list that the first one has written.
  writeFloatImage("image.img", makeImage(5, 5, 2, [](int, int, int) { return 1; }));
  const std::string warning = "image.img: no rectum found, as no voxel is above 200\n";
  EXPECT_EQ(run("slice-mass-center", {"image.img", "list", "2"}).err, warning);
  EXPECT_EQ(run("rectum-crest-finder", {"image.img", "list", "2", "crest"}).err, warning);
}

TEST(Alignment, FindsAKnownShift) {
  WorkingFolder folder;
  // These are the fixed points with 3 taken from each column, so the right shift gives back the
  // fixed list exactly.
  writeText("fixed", "100 100 110\n150 110 112\n110 160 115\n170 170 160\n");
  writeText("moving", "97 100 110\n147 110 112\n107 160 115\n167 170 160\n");
  ASSERT_EQ(run("crest-translate-list", {"fixed", "moving", "moved"}).status, 0);
  EXPECT_EQ(readText("moved"), readText("fixed"));

  // Points at the edge of the image are valid. Slices without rectum give points at the corner.
  writeText("edge", "0 100 110\n150 0 112\n110 160 115\n");
  // One coordinate of 0 is accepted, but a point with column and row 0 gets a message.
  writeText("corner", "0 0 109\n0 100 110\n150 0 112\n110 160 115\n");
  EXPECT_EQ(run("crest-translate-list", {"edge", "edge", "moved"}).err, "");
  EXPECT_EQ(run("crest-translate-list", {"edge", "corner", "moved"}).err.find("corner: contains"),
            0u);

  // Here the first attempt fails, because it is limited to 100 evaluations.
  std::string fixed, moving;
  for (int k = 1; k <= 20; k++) {
    char line[100];
    snprintf(line, sizeof line, "%g %g %d\n", 60 + 3 * sin(k), 90 + 2 * cos(0.7 * k), k);
    fixed += line;
    // The columns are 1 smaller than in the fixed curve, so the shift to find is 1, 0, 0.
    snprintf(line, sizeof line, "%g %g %d\n", 59 + 3 * sin(k), 90 + 2 * cos(0.7 * k), k);
    moving += line;
  }
  writeText("curve", fixed);
  writeText("moved curve", moving);
  const Outcome outcome = run("crest-translate-list", {"curve", "moved curve", "out"});
  double x = 0, y = 0, z = 0;
  sscanf(outcome.out.c_str() + outcome.out.find('['), "[%lf, %lf, %lf]", &x, &y, &z);
  EXPECT_NEAR(x, 1, 0.01);
  EXPECT_NEAR(y, 0, 0.01);
  EXPECT_NEAR(z, 0, 0.01);
}

TEST(Alignment, ShiftsImagesLikePoints) {
  WorkingFolder folder;
  writeText("fixed", "100 100 110\n150 110 112\n110 160 115\n170 170 160\n");
  writeText("3 columns", "97 100 110\n147 110 112\n107 160 115\n167 170 160\n");
  writeText("2 rows", "100 98 110\n150 108 112\n110 158 115\n170 168 160\n");
  // The points count columns and rows, so the same shift is expected whichever way the axes of the
  // image are turned.
  const std::array<double, 9> axial = {1, 0, 0, 0, 1, 0, 0, 0, 1},
                              turned = {1, 0, 0, 0, -1, 0, 0, 0, 1},
                              coronal = {1, 0, 0, 0, 0, 1, 0, -1, 0};
  const struct {
    const char *points;
    std::array<double, 9> direction;
    int columns, rows;
  } cases[] = {{"3 columns", axial, 3, 0},   {"3 columns", turned, 3, 0},
               {"3 columns", coronal, 3, 0}, {"2 rows", axial, 0, 2},
               {"2 rows", turned, 0, 2},     {"2 rows", coronal, 0, 2}};
  for (const auto &c : cases) {
    // A single voxel of value 7 at row 4 and column 5, moved by the given shift.
    const auto marked = [](int slice, int columns, int rows) {
      return [=](int k, int i, int j) {
        return k == slice && i == 4 + rows && j == 5 + columns ? 7 : 0;
      };
    };
    // The mark is in slice 3, at 3 * 3 = 9 from the first slice. In the grid that is slice 1, at 1
    // * 9. The origin set below does not enter into this.
    FloatImage<3> image = makeImage(12, 10, 5, marked(3, 0, 0));
    image.spacing = {0.5, 2, 3};
    image.origin = {-4, 5, 6};
    image.direction = c.direction;
    writeFloatImage("image.mha", image);
    // The fixed image determines size and spacing. Its slices are three times as far apart as those
    // of the moving image.
    FloatImage<3> grid = makeImage(14, 11, 2, marked(0, 0, 0));
    grid.spacing = {0.5, 2, 9};
    writeFloatImage("grid.mha", grid);
    EXPECT_EQ(
        run("surface-shift-labels", {"fixed", c.points, "grid.mha", "image.mha", "labels.mha"}).err,
        "image.mha: the voxel size differs from grid.mha, so the landmarks may not match\n");
    EXPECT_EQ(readFloatImage<3>("labels.mha").voxels,
              makeImage(14, 11, 2, marked(1, c.columns, c.rows)).voxels)
        << c.points;
    ASSERT_EQ(
        run("surface-shift-intensity", {"fixed", c.points, "grid.mha", "image.mha", "moved.mha"})
            .status,
        0);
    // Skips the 11 rows of the first slice: with 3 columns the index is (11 + 4) * 14 + 8 = 218. A
    // tolerance is needed because intensities are interpolated, whereas the labels above must
    // match exactly.
    EXPECT_NEAR(readFloatImage<3>("moved.mha").voxels[(11 + 4 + c.rows) * 14 + 5 + c.columns], 7,
                0.01);
  }
}

TEST(Alignment, ErrorsAreReported) {
  WorkingFolder folder;
  writeText("points", "1 1 1\n5 1 2\n1 5 3\n");
  // Without a line end the last number might be cut off, so the third point is ignored and too few
  // remain.
  writeText("two", "1 1 1\n5 1 2\n1 5 3");
  writeText("none", "");
  writeText("words", "1 1 1\n5 one 2\n1 5 3\n");
  writeText("incomplete", "1 1 1\n5 1\n");
  // The 18 numbers would also make 6 points of three, and the 12 in "numbered" would make 4. The
  // total cannot reveal the wrong format, so the lines must be checked.
  writeText("centres", "1 1\n5 1\n1 5\n6 3\n2 4\n3 3\n1 4\n5 5\n3 1\n");
  writeText("numbered", "1 1 1 1\n2 5 1 2\n3 1 5 3\n");
  // A file that cannot be opened gives status 2, unusable content gives 1.
  const struct {
    const char *fixed, *moving;
    int status;
    const char *reason;
  } cases[] = {
      {"missing", "points", 2, "Error opening points file with name : \nmissing\n"},
      {"points", "missing", 2, "Error opening points file with name : \nmissing\n"},
      {"points", "two", 1, "because no line end follows it\ntwo: at least 3 points"},
      {"points", "incomplete", 1, "incomplete: the last point is ignored, because a number"},
      {"centres", "points", 1, "centres: each point needs three numbers"},
      {"numbered", "points", 1, "numbered: each point needs three numbers"},
      {"none", "points", 1, "none: contains no points"},
      {"points", "words", 1, "words: point 2"}};
  for (const auto &c : cases) {
    const Outcome outcome = run("crest-translate-list", {c.fixed, c.moving, "out"});
    EXPECT_EQ(outcome.status, c.status) << c.reason;
    EXPECT_NE(outcome.err.find(c.reason), std::string::npos) << c.reason << outcome.err;
    // No case may write a list, so the file need not be removed between the cases.
    EXPECT_FALSE(exists("out"));
  }
}
