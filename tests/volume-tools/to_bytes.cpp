/*
 * Tests the programs that turn 16-bit or float voxels into bytes, and one that averages the slices
 * of a byte stack. Each case writes its input, runs a program and compares the bytes of the output
 * file, often with the printed text and warnings. The programs differ in how they choose the range
 * and whether they round or truncate, so the expected bytes cannot be carried over from one test
 * to another.
 */
#include <cmath>

#include "tests/support/support.h"

namespace {

using Bytes = std::vector<unsigned char>;
using Words = std::vector<short>;

void expectBytes(const std::string &path, const Bytes &expected) {
  EXPECT_EQ(readFile<unsigned char>(path), expected) << path;
}

}  // namespace

TEST(ToBytes, ScalesTheRangeOfTheVolume) {
  WorkingFolder folder;
  const float word = std::ldexp(1.0f, -120);  // such as a pair of 16-bit voxels read as a float
  // The minimum maps to 0 and the maximum to 255, so 0.5 gives 127.5, cut to 127. NAN and INFINITY
  // become 0 and do not count for the range: in {0, INFINITY, 1, 2} the maximum is 2.
  const struct {
    std::vector<float> voxels;
    Bytes expected;
    bool warns = false;
  } floats[] = {
      {{0, 0.5, 1, 0.25}, {0, 127, 255, 63}},    // truncated
      {{2e6, 3e6, 4e6, 2e6}, {0, 127, 255, 0}},  // a range far from 0
      {{-4, -3, NAN, -2}, {0, 127, 0, 255}},     //
      {{7, 7, 7, 7}, {0, 0, 0, 0}},              // all voxels are equal
      {{0, INFINITY, 1, 2}, {0, 0, 127, 255}},
      {{0, word, 0, word}, {0, 255, 0, 255}, true},
  };
  for (const auto &c : floats) {
    writeFile("in", c.voxels);
    const Outcome outcome = run("scaled-8bit-export", {"in", "out", "-d", "1,2"});
    EXPECT_EQ(outcome.status, 0);
    EXPECT_EQ(outcome.err != "", c.warns) << outcome.err;
    EXPECT_EQ(outcome.out,
              "Reading input image < in >\nInput image size (1, 2, 2)\nwrite image < out > \n");
    expectBytes("out", c.expected);
  }

  const struct {
    std::vector<unsigned short> voxels;
    Bytes expected;
  } words[] = {
      {{0, 1, 2, 2}, {0, 128, 255, 255}},                // rounded
      {{60000, 65000, 65535, 60000}, {0, 230, 255, 0}},  // unsigned
      {{9, 9, 9, 9}, {0, 0, 0, 0}},
  };
  for (const auto &c : words) {
    writeFile("in", c.voxels);
    // 60 slices are asked for but the file has one, and the output must still be just four bytes.
    // 65000 gives 5000 / 5535 * 255 = 230.4, stored as 230.
    EXPECT_EQ(run("sixteen-to-eight", {"in", "out", "-d", "2,2,60"}).status, 0);
    expectBytes("out", c.expected);
  }
}

TEST(ToBytes, ConvertsVoxelsAfterAHeader) {
  WorkingFolder folder;
  // Without scaling, 300 = 256 + 44 keeps 44, and -1 keeps 255. With -s, 255 of at most 510 gives
  // 127.5, cut to 127. With -M 1000, 2000 is limited to 255 and -2000 to 0.
  const struct {
    Words voxels;
    std::vector<std::string> options;
    Bytes expected;
    bool warns = false;
  } cases[] = {
      {{300, -1}, {}, {44, 255}, true},           // low bytes
      {{255, 10}, {}, {255, 10}},                 //
      {{510, 255}, {"-s"}, {255, 127}},           // scaled by the maximum
      {{510, -255}, {"-s"}, {255, 0}},            //
      {{-3, -7}, {"-s"}, {0, 0}},                 // no voxel above 0
      {{2000, 500}, {"-M", "1000"}, {255, 127}},  // scaled by a given value
      {{-2000, 500}, {"-M", "1000", "-s"}, {0, 127}},
      {{short(0x8001), 0}, {"-S", "-M", "384"}, {255, 0}},  // 0x0180 after swapping
      {{short(0x8001), 0}, {"-S"}, {128, 0}, true},
      {{-1, 10}, {}, {255, 10}, true},
  };
  for (const auto &c : cases) {
    Words file = {1, 2, 3};  // the header
    file.insert(file.end(), c.voxels.begin(), c.voxels.end());
    writeFile("in", file);
    const Outcome outcome =
        run("header-16to8-cast", with({"in", "out", "-x", "1", "-y", "2", "-h", "6"}, c.options));
    // The file has 6 header bytes and 4 voxel bytes. A slice of 1 x 2 voxels takes 4 bytes, so
    // Z_SIZE is 1.
    EXPECT_EQ(outcome.out,
              "x_size=1\ny_size=2\nhead=6\nDetermining File size\nZ_SIZE=1\nReading File: in\n");
    EXPECT_EQ(outcome.err,
              c.warns
                  ? "in: only the low bytes of intensities below 0 and above 255 are kept; use -s\n"
                  : "");
    expectBytes("out", c.expected);
  }
  EXPECT_EQ(run("header-16to8-cast", {"in", "out", "-M", "0"}).status, 1);
  EXPECT_EQ(run("header-16to8-cast", {"in", "out", "-q"}).out.substr(0, 25),
            "USAGE: header-16to8-cast ");
}

TEST(ToBytes, UsesOneRangeForASeries) {
  WorkingFolder folder;
  // The number of the second file has a leading zero, and the file has more slices than the first.
  writeFile<float>("a1.raw", {0, 2.6, 1});
  writeFile<float>("a02.raw", {2, 2, 1, 0, INFINITY, 0});
  const Outcome floats = run("batch-real-8bit", {"a", ".raw", "-v", "1,3", "-s", "1", "-m", "2"});
  EXPECT_NE(floats.out.find("min=0, max=2.5999999\n"), std::string::npos) << floats.out;
  // Both files share the range from 0 to 2.6. That is why 2, the largest finite value of the
  // second file, gives 2 / 2.6 * 255 = 196 and not 255.
  expectBytes("a1.raw.byte", {0, 255, 98});
  expectBytes("a02.raw.byte", {196, 196, 98, 0, 0, 0});

  EXPECT_EQ(run("batch-real-8bit", {"a", ".raw", "-v", "1,3", "-s", "12"}).err,
            "a12.raw: No such file or directory\n");

  // 61000 does not fit a signed short, so the voxels must be read as unsigned. 31000 is halfway
  // between 1000 and 61000 and gives 127.5, cut to 127.
  writeFile<unsigned short>("b09.raw", {1000, 61000, 1000, 1000});
  writeFile<unsigned short>("b10.raw", {31000, 1000, 1000, 1000});
  EXPECT_EQ(run("batch-16to8", {"b", ".raw", "-v", "2", "-s", "9", "-m", "2"}).status, 0);
  expectBytes("b09.raw.byte", {0, 255, 0, 0});
  expectBytes("b10.raw.byte", {127, 0, 0, 0});
  EXPECT_EQ(run("batch-16to8", {"b", ".raw", "-v", "2", "-s", "9", "-m", "3"}).err,
            "b11.raw: No such file or directory\n");
}

TEST(ToBytes, SortsSlicesIntoSides) {
  WorkingFolder folder;
  // 86 slices are three volumes and two left-over slices. The file of slice 10 is too short.
  for (unsigned short k = 0; k < 86; k++) {
    std::vector<unsigned short> slice(k == 10 ? 1 : 4, k * 3);
    writeFile("s" + std::to_string(k + 5) + ".img", slice);
  }
  // A volume has 28 slices, and volumes go to the left and right side in turn. The largest voxel
  // is 85 * 3 = 255, from a left-over slice that still counts for the range, so the scaling leaves
  // every value as it is.
  const Outcome outcome = run("slice-stack-8bit", {"s", ".img", "-v", "2", "-s", "5"});
  EXPECT_NE(outcome.out.find("totalM=86\n\nmin=0, max=255\n\ntotalImgs=3\nLeft.byte.1\nRight.byte.1"
                             "\nLeft.byte.2\nLeft.byte.all\nRight.byte.all\n"),
            std::string::npos)
      << outcome.out;
  EXPECT_EQ(outcome.err.find("later files are ignored"), std::string::npos);
  const Bytes left = readFile<unsigned char>("Left.byte.1");
  const Bytes right = readFile<unsigned char>("Right.byte.1");
  const Bytes all = readFile<unsigned char>("Left.byte.all");
  EXPECT_EQ(left.size(), 4u * 28);
  EXPECT_EQ(left[4 * 10], 30);
  // Voxels that the short file lacks are 0.
  EXPECT_EQ(left[4 * 10 + 1], 0);
  EXPECT_EQ(right[0], 3 * 28);
  EXPECT_EQ(readFile<unsigned char>("Left.byte.2")[4 * 27], 3 * 83);
  ASSERT_EQ(all.size(), 4u * 56);
  // The combined file interleaves the volumes of a side: slice 1 of the first left volume, then
  // slice 1 of the second, which is slice 56 + 1 = 57 of the series.
  EXPECT_EQ(all[4 * 2], 3 * 1);
  EXPECT_EQ(all[4 * 3], 3 * 57);
  EXPECT_EQ(readFile<unsigned char>("Right.byte.all"), right);

  // Files s80 to s90 are 11 slices, fewer than one volume.
  EXPECT_EQ(
      run("slice-stack-8bit", {"s", ".img", "-v", "2", "-s", "80"}).err,
      "s91.img cannot be opened, and the 11 slices before it are too few for a volume of 28\n");
}

TEST(ToBytes, ComputesTheMeanOfAStack) {
  WorkingFolder folder;
  writeFile<unsigned char>("in", {10, 100, 13, 100, 99});  // the last byte is left over
  // The mean of 10 and 13 is 11.5, cut to 11. The scale is applied before the cut, so 3 gives 34.5
  // and then 34, not 33. 300 exceeds a byte and leaves 300 - 256 = 44.
  const struct {
    const char *scale;
    Bytes expected;
    const char *warning;
  } cases[] = {{"1", {11, 100}, ""},
               {"3", {34, 44}, "in: results above 255 wrap around; use -s 1\n"}};
  for (const auto &c : cases) {
    const Outcome outcome =
        run("stack-mean-rescale", {"in", "out", "-x", "1", "-y", "2", "-z", "1", "-s", c.scale});
    EXPECT_EQ(outcome.out, std::string("Scale=") + c.scale + ".000000\n");
    EXPECT_EQ(outcome.err,
              std::string("in: the last 1 bytes are ignored: not a whole slice of 1 x 2 voxels\n") +
                  c.warning);
    expectBytes("out", c.expected);
  }
  // A slice of 6 voxels is larger than the 5 bytes of the file, so there is nothing to average and
  // no output may appear.
  EXPECT_EQ(run("stack-mean-rescale", {"in", "out2", "-x", "2", "-y", "3", "-z", "1"}).status, 1);
  EXPECT_FALSE(exists("out2"));
}
