/*
 * Runs the programs that cut boxes, mark content, extract slices, rearrange frames and write
 * planes, and checks what they leave behind. Each test first creates a WorkingFolder, writes small
 * volumes into it, starts a program by name and compares its output file, messages or exit status
 * with values worked out by hand. Files stay between the runs of a test, so a later step may read
 * or overwrite what an earlier one wrote. Voxels are stored slice by slice, and row by row within
 * a slice.
 */
#include "tests/support/support.h"

namespace {

using Bytes = std::vector<unsigned char>;

// A volume whose values show the position: 100 * slice + 10 * row + column + 1.
template <class T>
std::vector<T> numbered(int rows, int columns, int slices) {
  return makeVolume<T>(rows, columns, slices,
                       [](int k, int i, int j) { return T(100 * k + 10 * i + j + 1); });
}

}  // namespace

TEST(BoxCut, CutsAtAGivenCornerForEveryVoxelType) {
  WorkingFolder folder;
  // The value of zero is not used; its type selects the voxels written to the input.
  auto check = [](const char *program, auto zero) {
    using T = decltype(zero);
    writeFile("in", numbered<T>(3, 4, 2));
    // The box starts before the first row and ends after the last column.
    EXPECT_EQ(run(program, {"in", "out", "-d", "3,4", "-D", "2,3,1", "-c", "-1,2,1"}).status, 0);
    // Row -1 gives three zeros. Row 0 of slice 1 starts at column 2 with 100 + 0 + 2 + 1 = 103,
    // and column 4 is past the end.
    EXPECT_EQ(readFile<T>("out"), (std::vector<T>{0, 0, 0, T(103), T(104), 0})) << program;
  };
  check("box-cut-byte", (unsigned char)0);
  check("box-cut-short", short(0));
  check("box-cut-int", 0);
  check("box-cut-float", 0.0f);
  // "in" still holds the volume of the last check, so the float program must be checked last. The
  // three rows are numbered 0 to 2, so row 3 is outside.
  for (const char *corner : {"3,0,0", "0,0,-1"})
    EXPECT_EQ(run("box-cut-float", {"in", "out", "-d", "3,4", "-D", "2,3,1", "-c", corner}).err,
              "option -c: the box is outside the volume, so the output contains only zeros\n");
}

TEST(BoxCut, CentresTheBoxOnTheContent) {
  WorkingFolder folder;
  // Content in rows 5 to 8, columns 1 to 2, slice 3. Negative voxels are not content.
  auto volume = makeVolume<short>(12, 6, 5, [](int k, int i, int j) {
    return k == 3 && i >= 5 && i <= 8 && j >= 1 && j <= 2 ? 7 : k == 0 && i == 0 ? -9 : 0;
  });
  writeFile("in", volume);
  const struct {
    const char *size, *threshold, *lines, *warning;
  } cases[] = {
      // A box that would start before column 0, a box that is too small, and no content.
      {"7,6,1", "6", "min=(5,1,3)  max=(8,2,3)\nupper corner:      (4,0,3)\n  Output image: out\n",
       ""},
      {"3,2,2", "0",
       "min=(5,1,3)  max=(8,2,3)\nthe size of cropped image on x is too short!\n"
       "upper corner:      (5,1,3)\n",
       "in: the voxels above 0 do not fit into the box, so some are cut off\n"},
      {"3,2,2", "7",
       "min=(10000000,10000000,10000000)  max=(-10000000,-10000000,-10000000)\n"
       "upper corner:      (0,0,0)\n",
       "in: no voxel is above 7, so the box is cut at the first voxel\n"},
  };
  // The room to spare is halved and rounded down: 7 rows around 4 leave 3, so the box starts at
  // row 5 - 1 = 4. With 6 columns around 2, the start 1 - 2 = -1 becomes 0.
  for (const auto &c : cases) {
    const Outcome outcome =
        run("box-cut-short", {"in", "out", "-d", "12,6", "-D", c.size, "-a", c.threshold});
    EXPECT_NE(outcome.out.find(c.lines), std::string::npos) << outcome.out;
    EXPECT_EQ(outcome.err, c.warning);
  }
  // The last case cuts at the first voxel, so this -9 depends on the order of the cases.
  EXPECT_EQ(readFile<short>("out")[0], -9);
}

TEST(OccupiedExtent, MarksTheContentOrAGivenBox) {
  WorkingFolder folder;
  Bytes volume(4 * 4 * 3);
  volume[16 + 4 * 1 + 1] = 9;
  volume[16 + 4 * 2 + 3] = 9;
  writeFile("in", volume);
  auto marked = [](const std::vector<std::string> &options) {
    const Outcome outcome = run("occupied-extent-block", with({"in", "out", "-v", "4"}, options));
    EXPECT_NE(outcome.out.find("min=("), std::string::npos);
    const Bytes mask = readFile<unsigned char>("out");
    // There must be a message exactly when no voxel is marked.
    EXPECT_EQ(outcome.err.empty(), mask != Bytes(mask.size())) << outcome.err;
    std::vector<int> found;
    for (size_t i = 0; i < mask.size(); i++)
      if (mask[i]) {
        EXPECT_EQ(mask[i], 255);
        found.push_back(i);
      }
    return found;
  };
  // The content at 21 and 27 spans rows 1 to 2 and columns 1 to 3 of slice 1. The whole rectangle
  // is marked, not just the two voxels.
  EXPECT_EQ(marked({}), (std::vector<int>{21, 22, 23, 25, 26, 27}));
  // The threshold itself is not content: 9 is not above 9.
  EXPECT_EQ(marked({"-t", "9"}), std::vector<int>{});
  // -I takes the first and the last corner, both included, as row, column, slice. In the next
  // check, row 3, column 0 and slice 2 remain: 2 * 16 + 3 * 4 = 44.
  EXPECT_EQ(marked({"-I", "0,0,0,0,0,0"}), std::vector<int>{0});
  EXPECT_EQ(marked({"-I", "3,-2,2,9,0,9"}), std::vector<int>{44});  // clipped to the volume
}

TEST(SlabRange, FillsMissingSlicesWithZeros) {
  WorkingFolder folder;
  Bytes volume;
  for (int k = 1; k <= 3; k++) volume.insert(volume.end(), 4, k);
  writeFile("in", volume);
  const struct {
    const char *range;
    Bytes slices;
  } cases[] = {{"-2,3", {0, 0, 1, 2, 3, 0}}, {"1,2", {2, 3}}, {"-1,0", {0, 0}}, {"3,4", {0, 0}}};
  // Both ends of a range are included, so -2 to 3 gives six slices, of which the input has 0 to 2.
  for (const auto &c : cases) {
    const Outcome outcome = run("slab-range-extract", {"in", "out", "-v", "2", "-c", c.range});
    EXPECT_EQ(outcome.status, 0);
    const Bytes result = readFile<unsigned char>("out");
    // A wrong length must end the test here, because the loop below reads up to the last expected
    // slice.
    ASSERT_EQ(result.size(), 4 * c.slices.size()) << c.range;
    EXPECT_EQ(outcome.err.empty(), result != Bytes(result.size())) << outcome.err;
    for (size_t k = 0; k < c.slices.size(); k++) EXPECT_EQ(result[4 * k + 3], c.slices[k]) << k;
    EXPECT_EQ(outcome.out.find("Notice: end slice is 0!") != std::string::npos,
              c.range == std::string("-1,0"));
  }
  // A new name is needed to see that nothing is written, since "out" exists from the cases above.
  EXPECT_EQ(run("slab-range-extract", {"in", "out2", "-v", "2", "-c", "3,1"}).status, 1);
  EXPECT_FALSE(exists("out2"));
}

TEST(Frames, AreInterleavedAndCollected) {
  WorkingFolder folder;
  writeFile<unsigned char>("in", {1, 2, 3, 11, 12, 13, 99});
  // The output replaces its own input. Slice 0 of both volumes comes first, then slice 1 of both:
  // 1, 11, 2, 12.
  EXPECT_EQ(run("frame-interleave", {"in", "in", "-d", "1,1,3"}).err,
            "in: the last 1 slices are ignored: not a whole volume of 3 slices\n");
  EXPECT_EQ(readFile<unsigned char>("in"), (Bytes{1, 11, 2, 12, 3, 13}));

  // 16-bit frames are interleaved as bytes, with twice as many columns.
  writeFile("words",
            makeVolume<short>(32, 32, 6, [](int, int i, int j) { return i < 20 ? 100 + j : 0; }));
  EXPECT_EQ(run("frame-interleave", {"words", "out", "-d", "32,64,3"}).err, "");

  // Slice 40 of each frame. The second frame is too short to have one.
  for (int t = 1; t <= 3; t++) {
    Bytes frame(4 * (t == 2 ? 40 : 42));
    // Values wrap at 256. Slice 40 starts at byte 160, so it holds 161 to 164 in frame 1 and 163
    // to 166 in frame 3.
    for (size_t i = 0; i < frame.size(); i++) frame[i] = i + t;
    writeFile("f" + std::to_string(t), frame);
  }
  EXPECT_EQ(run("frame-stack-builder", {"f", "out", "-s", "2,42", "-t", "3"}).err,
            "f2: has 160 bytes instead of 168; check -s\n"
            "f2: the file ends after 0 of 4 bytes; the missing voxels are set to 0\n");
  EXPECT_EQ(readFile<unsigned char>("out"),
            (Bytes{161, 162, 163, 164, 0, 0, 0, 0, 163, 164, 165, 166}));
  // With 40 slices, the numbers end at 39, so there is no slice 40 to collect.
  EXPECT_EQ(run("frame-stack-builder", {"f", "out2", "-s", "2,40", "-t", "3"}).status, 1);
  EXPECT_FALSE(exists("out2"));
}

TEST(SlicerViews, WriteNumberedPlanes) {
  WorkingFolder folder;
  writeFile("in", numbered<unsigned char>(3, 4, 2));
  EXPECT_EQ(run("volume-slicer-views", {"in", "-s", "3,4", "-v", "Y"}).status, 0);
  // A Y plane fixes the column: column 3 of each row, slice after slice. An X plane below fixes
  // the row in the same way.
  EXPECT_EQ(readFile<unsigned char>("Yslice003.raw"), (Bytes{4, 14, 24, 104, 114, 124}));
  EXPECT_TRUE(exists("Yslice000.raw"));
  EXPECT_FALSE(exists("Yslice004.raw"));

  EXPECT_EQ(run("volume-slicer-views", {"in", "-s", "3,4", "-v", "x", "-C", "2"}).status, 0);
  EXPECT_EQ(readFile<unsigned char>("Xslice002.raw"), (Bytes{21, 22, 23, 24, 121, 122, 123, 124}));
  EXPECT_FALSE(exists("Xslice001.raw"));
  // The volume has slices 0 and 1, so there is no plane 2.
  EXPECT_EQ(run("volume-slicer-views", {"in", "-s", "3,4", "-v", "z", "-C", "2"}).status, 1);
  EXPECT_EQ(run("volume-slicer-views", {"in", "-s", "3,4"}).status, 1);
}
