/*
 * Runs small image tools on tiny inputs and compares the files, messages and exit status they
 * leave with values worked out by hand. Each test opens a WorkingFolder, writes its inputs under
 * relative names, starts the tools through run and reads the results back. Steps within a test
 * build on each other, since some tools read what an earlier one has written. The last test goes
 * through a table of bad calls and expects an error but no output file.
 */
#include "lib/image/image_files.h"
#include "tests/support/images.h"

namespace {

using Words = std::vector<std::string>;

// The vector replaces the one in the image, so it must hold width * height values, row by row with
// x running fastest.
void writeSlice(const std::string &name, int width, int height, const std::vector<float> &voxels) {
  ImageGrid<2> grid;
  grid.size = {width, height};
  FloatImage<2> slice(grid);
  slice.voxels = voxels;
  writeFloatImage(name, slice);
}

}  // namespace

TEST(SliceTools, AddUpPartsAndStackThem) {
  WorkingFolder folder;
  // Pixel by pixel, the two parts add up to 0.25, 1, 0.75 and 0.
  writeSlice("Prob_S2_T2_Part1.img", 2, 2, {0.25, 0.5, 0, 0});
  writeSlice("Prob_S2_T2_Part2.img", 2, 2, {0, 0.5, 0.75, 0});
  ASSERT_EQ(run("tile-merge-plane", {"Prob", "2", "2", "whole_S2.img"}).status, 0);
  writeFloatImage("reference.img", makeImage(3, 2, 3, [](int, int, int) { return 9; }));
  EXPECT_EQ(
      run("probability-slice-stacker", {"whole", "reference.img", "0", "2", "2", "volume.img"}).err,
      "whole_S2.img: 2 x 2 pixels, but the slices of reference.img have 3 x 2\n");
  // The smaller slice is reported, but the volume is still written. Slice 2 starts at index 6 and
  // its second row at 9, so the 2 x 2 pixels fill the corner at the origin and the third column
  // stays 0.
  std::vector<float> expected(18);
  expected[6] = 0.25, expected[7] = 1, expected[9] = 0.75;
  EXPECT_EQ(voxels("volume.img"), expected);
}

TEST(VoxelTools, CombineVolumes) {
  WorkingFolder folder;
  // Voxels above 0 in all.img go to the file with the larger value; the tie of 0.5 goes to the
  // first. The last two are 0 and -1, so the 1 in a.img has no effect there.
  writeLine("all.img", {1, 1, 1, 0, -1});
  writeLine("a.img", {0.5, 0.2, 0.7, 1, 1});
  writeLine("b.img", {0.5, 0.3, 0.1, 0, 0});
  ASSERT_EQ(
      run("two-label-splitter", {"all.img", "a.img", "b.img", "first.img", "second.img"}).status,
      0);
  EXPECT_EQ(voxels("first.img"), (std::vector<float>{255, 0, 255, 0, 0}));
  EXPECT_EQ(voxels("second.img"), (std::vector<float>{0, 255, 0, 0, 0}));
  EXPECT_EQ(run("two-label-splitter", {"a.img", "a.img", "b.img", "first.img", "second.img"}).err,
            "a.img: contains fractions, but all voxels above 0 are labelled\n");
  writeText("list", "all.img\r\nb.img\r\na.img\r\n");  // line ends from Windows
  // Only two of the three entries are used: a.img would raise the fourth voxel above 0. Each value
  // above 0 counts in full, so 1 and 0.1 give 1.
  ASSERT_EQ(run("label-frequency-map", {"2", "list", "share.img"}).status, 0);
  EXPECT_EQ(voxels("share.img"), (std::vector<float>{1, 1, 1, 0, 0}));
}

TEST(ChannelTools, RescaleInPlaceAndStack) {
  WorkingFolder folder;
  // The range from -2 to 3 is stretched to 0 to 255, so 0 becomes 2 / 5 * 255 = 102.
  writeLine("one.img", {-2, 0, 3});
  ASSERT_EQ(run("channel-rescaler", {"one.img", "one.img"}).status, 0);
  EXPECT_EQ(voxels("one.img"), (std::vector<float>{0, 102, 255}));
  // Lowest and highest value are equal, so there is no range to divide by; the result is 0.
  writeLine("flat.img", {7, 7});
  ASSERT_EQ(run("channel-rescaler", {"flat.img", "flat.img"}).status, 0);
  EXPECT_EQ(voxels("flat.img"), (std::vector<float>{0, 0}));

  for (int d = 1; d <= 23; d++)
    writeLine("map_f" + std::to_string(d) + ".img", {float(d), float(-d)});
  ASSERT_EQ(run("channel-stack-writer", {"map", "vectors.mha"}).status, 0);
  const auto vectors = readImage<itk::VectorImage<double, 3>>("vectors.mha");
  ASSERT_EQ(vectors->GetNumberOfComponentsPerPixel(), 23u);
  EXPECT_EQ(vectors->GetLargestPossibleRegion().GetSize(), (itk::Size<3>{{2, 1, 1}}));
  // The components of a voxel lie side by side: indices 0 to 22 belong to the first voxel, 23 to
  // 45 to the second.
  for (int d = 1; d <= 23; d++) {
    EXPECT_EQ(vectors->GetBufferPointer()[d - 1], d);
    EXPECT_EQ(vectors->GetBufferPointer()[23 + d - 1], -d);
  }
}

TEST(ImageTools, ReportErrorsAndWriteNothing) {
  WorkingFolder folder;
  writeLine("3.img", {1, 2, 3});
  writeLine("2.img", {1, 2});
  writeText("list", "3.img\n2.img\n");
  // The slices of 3.img have 3 x 1 pixels: this one is too wide, the next one too high.
  writeSlice("s_S1.img", 4, 1, {1, 2, 3, 4});
  writeSlice("high_S1.img", 3, 2, {1, 2, 3, 4, 5, 6});
  writeSlice("s_S1_T2_Part1.img", 2, 1, {1, 2});
  writeSlice("s_S1_T2_Part2.img", 3, 1, {1, 2, 3});
  const struct {
    const char *program;
    Words arguments;
    const char *reason;
    int status = 1;
  } cases[] = {
      {"tile-merge-plane", {"s", "1", "2", "out.img"}, "s_S1_T2_Part2.img: 3 x 1 voxels"},
      {"tile-merge-plane", {"s", "1", "3", "out.img"}, "s_S1_T3_Part1.img"},
      {"probability-slice-stacker", {"s", "3.img", "1", "1", "2", "out.img"}, "Slices 1 to 2"},
      {"probability-slice-stacker", {"s", "3.img", "1", "0", "1", "out.img"}, "Slices 0 to 1"},
      {"probability-slice-stacker", {"s", "3.img", "1", "1", "1", "out.img"}, "does not fit"},
      {"probability-slice-stacker", {"high", "3.img", "1", "1", "1", "out.img"}, "does not fit"},
      {"two-label-splitter",
       {"3.img", "3.img", "2.img", "out.img", "out2.img"},
       "2.img: 2 x 1 x 1"},
      {"label-frequency-map", {"0", "list", "out.img"}, "NumberOfAtlas"},
      {"label-frequency-map", {"2", "list", "out.img"}, "2.img: 2 x 1 x 1"},
      {"label-frequency-map", {"3", "list", "out.img"}, "fewer than 3"},
      {"label-frequency-map", {"0.9", "list", "out.img"}, "0.9 is not a whole number"},
      {"label-frequency-map", {"1-2", "list", "out.img"}, "1-2 is not a whole number"},
      {"label-frequency-map", {"3", "list", "out.img", "more"}, "'more' is one argument too many"},
      {"label-frequency-map", {"1", "none", "out.img"}, "none: "},
      {"channel-rescaler", {"none.img", "out.img"}, "ExceptionObject caught !\n", 255},
      {"channel-rescaler", {"one"}, "inputImageFile", 255},
      {"channel-stack-writer", {"none", "out.img"}, "none_f1.img"},
  };
  // All cases share one folder, so an out.img left by one of them also fails those after it.
  for (const auto &c : cases) {
    const Outcome outcome = run(c.program, c.arguments);
    EXPECT_EQ(outcome.status, c.status) << c.program << " " << c.reason;
    EXPECT_NE((outcome.out + outcome.err).find(c.reason), std::string::npos)
        << c.program << " " << c.reason << ": " << outcome.out << outcome.err;
    // Some programs print their message to standard output, which often goes to a log file. These
    // must also report the error on the error stream.
    EXPECT_TRUE(outcome.err != "" || c.arguments.size() == 1) << c.program << " " << c.reason;
    EXPECT_FALSE(exists("out.img")) << c.program << " " << c.reason;
  }
}
