/*
 * Runs the tools that mirror, reorder, convert, average and recode image files, and one that hands
 * slices to an external program. Tests write small images, run a tool and compare voxels or
 * messages. Error cases also check that no output image was left behind.
 */
#include <filesystem>

#include "tests/support/images.h"

TEST(ImageFiles, AreFlippedConvertedAndAveraged) {
  WorkingFolder folder;
  // Each voxel spells its own position: slice 1, row 2, column 3 holds 123, so a swapped or
  // mirrored axis shows in the values.
  const auto value = [](int k, int i, int j) { return float(100 * k + 10 * i + j); };
  writeFloatImage("in.mha", makeImage(4, 3, 2, value));
  // The three flags belong to x, y and z, and 2 counts as set just as 1 does: columns and slices
  // are mirrored, rows are not.
  ASSERT_EQ(run("axis-mirror", {"in.mha", "out.mha", "2", "0", "1"}).status, 0);
  EXPECT_EQ(voxels("out.mha"),
            makeImage(4, 3, 2, [&](int k, int i, int j) { return value(1 - k, i, 3 - j); }).voxels);
  // Output axes x, y and z take input axes 2, 0 and 1, so 4 x 3 x 2 becomes 2 x 4 x 3. Output
  // slice 1, row 3, column 0 holds value(0, 1, 3) = 13.
  ASSERT_EQ(run("axis-reorder", {"in.mha", "out.mha", "2", "0", "1"}).status, 0);
  EXPECT_EQ(voxels("out.mha"),
            makeImage(2, 4, 3, [&](int k, int i, int j) { return value(j, k, i); }).voxels);
  ASSERT_EQ(run("metaio-analyze-saver", {"in.mha", "pair.hdr"}).status, 0);
  EXPECT_EQ(readFile<float>("pair.img"), voxels("in.mha"));
  writeLine("first.img", {1, 0, -1});
  writeLine("second.img", {0, 255, 0});
  ASSERT_EQ(run("pair-mean-volume", {"first.img", "second.img", "mean.img"}).status, 0);
  EXPECT_EQ(voxels("mean.img"), (std::vector<float>{0.5, 127.5, -0.5}));
  writeLine("mask.img", {50, 50.5, -3, 255});
  ASSERT_EQ(run("mask-recode-150", {"mask.img", "mask8.img"}).status, 0);
  // Only values above 50 become 150 (0x96), so 50 itself gives 0. The length 4 is needed because
  // the string contains NUL bytes.
  EXPECT_EQ(readText("mask8.img"), std::string("\0\x96\0\x96", 4));
  writeLine("mask.img", {0, 1, 2, 50});
  EXPECT_EQ(run("mask-recode-150", {"mask.img", "mask8.img"}).err,
            "mask.img: no voxel is above 50, so the mask is empty\n");
}

TEST(ImageFiles, MustHaveTheSameOrientationIfTheyHaveAny) {
  WorkingFolder folder;
  FloatImage<3> image = makeImage(2, 2, 2, [](int, int, int) { return 1; });
  writeFloatImage("bare.mha", image);
  image.origin = {9, 9, 9};
  writeFloatImage("placed.mha", image);
  // placed.mha and mirrored.mha differ only in this direction, so it alone must cause the
  // complaint below.
  image.direction[0] = -1;
  writeFloatImage("mirrored.mha", image);
  for (const std::string other : {"bare.mha", "placed.mha", "mirrored.mha"})
    EXPECT_EQ(run("pair-mean-volume", {"placed.mha", other, "mean.mha"}).err.empty(),
              other != "mirrored.mha");

  // The thickness of a single slice does not matter.
  FloatImage<3> slice = makeImage(2, 2, 1, [](int, int, int) { return 1; });
  slice.origin = {9, 9, 9};
  writeFloatImage("thin.mha", slice);
  slice.spacing[2] = 5;
  writeFloatImage("thick.mha", slice);
  EXPECT_EQ(run("pair-mean-volume", {"thin.mha", "thick.mha", "mean.mha"}).err, "");
}

TEST(ImageFiles, FailuresAreReportedAndNothingIsWritten) {
  WorkingFolder folder;
  writeLine("3.img", {1, 2, 3});
  writeLine("2.img", {1, 2});
  const struct {
    const char *program;
    std::vector<std::string> arguments;
    const char *reason;
  } cases[] = {
      {"pair-mean-volume", {"2.img", "3.img", "out.img"}, "2.img: 2 x 1 x 1"},
      {"axis-mirror", {"none.img", "out.img", "1", "0", "0"}, "none.img"},
      {"axis-reorder", {"3.img", "out.img", "1", "1", "0"}, "ExceptionObject caught !\n"},
      {"axis-reorder", {"3.img", "out.img", "1", "3", "0"}, "ExceptionObject caught !\n"},
      {"metaio-analyze-saver", {"none.img", "out.img"}, "ExceptionObject caught !\n"},
      {"mask-recode-150", {"3.img", "out.unknown"}, "out.unknown"},
      {"plane-range-dumper", {"3.img", "out", "1", "1"}, "/plane-range-dumper "},
      {"plane-range-dumper", {"3.img", "out", "0", "1", "2"}, "counted from 1"},
      {"plane-range-dumper", {"3.img", "out", "1", "1", "3"}, "direction"},
  };
  for (const auto &c : cases) {
    const Outcome outcome = run(c.program, c.arguments);
    EXPECT_EQ(outcome.status, 1) << c.program << " " << c.reason;
    EXPECT_NE(outcome.err.find(c.reason), std::string::npos) << c.program << ": " << outcome.err;
    EXPECT_FALSE(exists("out.img") || exists("out.unknown")) << c.program << " " << c.reason;
  }
}

TEST(PlaneRangeDumper, CallsAnExternalProgramForEachSlice) {
  WorkingFolder folder;
  // A script takes the name of the external program and prints its arguments, so the calls appear
  // in the output.
  writeText("plane-cut-single", "#!/bin/sh\necho \"$@\"\n");
  std::filesystem::permissions("plane-cut-single", std::filesystem::perms::owner_all);
  // The folder comes first in PATH, so the script is found before another program of that name.
  setenv("PATH", (folder.path() + ":" + getenv("PATH")).c_str(), 1);
  EXPECT_EQ(run("plane-range-dumper", {"volume.img", "slice", "2", "1", "0"}).err,
            "Slices 2 to 1: this range is empty\n");
  // Slices are counted from 1 in the arguments and file names, but the external program gets
  // indices from 0.
  const Outcome outcome = run("plane-range-dumper", {"volume.img", "slice", "1", "2", "0"});
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_EQ(outcome.out, "volume.img slice_S1.img 0 0\nvolume.img slice_S2.img 1 0\n");
}
