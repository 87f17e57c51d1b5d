/*
 * Runs four image programs on small raw files and checks the files and messages that they produce.
 * Each test first creates a WorkingFolder, because all file names are relative to it, then writes
 * its input, runs the program and reads the result back. Byte volumes are stored slice by slice
 * and row by row, so a voxel's index is (slice * rows + row) * columns + column. The tables of
 * cases give every case or series its own expected bytes, small enough to check by hand.
 */
#include <numeric>

#include "lib/numeric/vectors.h"
#include "tests/support/support.h"

namespace {

using Bytes = std::vector<unsigned char>;

// The cast comes first so that the product is computed as size_t, not int. `value` is narrowed to
// a byte and must be 0 to 255.
Bytes plain(int side, int slices, int value) {
  return Bytes(size_t(side) * side * slices, value);
}

}  // namespace

// Each tissue's voxels get their mean grey value, and the head's centre, row 100 and column 101,
// moves to row 128 and column 128. With zoom 1,1, row 100 and column 100 thus become 128 and 127,
// and the dark voxel at row 0, column 1 moves to 28, 28. Zoom 2,1 doubles distances within a
// slice, so the dark voxel would land at row 128 - 200 = -72 and drops out.
TEST(TissueMeanImage, CentresAndEnlargesTheHead) {
  const auto at = [](int slice, int row, int column) { return (slice * 256 + row) * 256 + column; };
  const struct {
    const char *zoom;
    std::vector<std::pair<int, int>> expected;  // index and value of all voxels that are not 0
  } cases[] = {
      {"1,1", {{at(1, 128, 127), 35}, {at(1, 128, 129), 35}, {at(2, 28, 28), 10}}},
      // The head's centre is column 101. Columns 100 and 102 become two columns each.
      {"2,1",
       {{at(1, 128, 126), 35},
        {at(1, 128, 127), 35},
        {at(1, 128, 130), 35},
        {at(1, 128, 131), 35},
        {at(1, 129, 126), 35},
        {at(1, 129, 127), 35},
        {at(1, 129, 130), 35},
        {at(1, 129, 131), 35}}},
  };
  for (const auto &c : cases) {
    WorkingFolder folder;
    Bytes grey = plain(256, 3, 0), tissues = grey;
    // The mean of 30 and 41 is 35.5 and must be stored as 35, so the fraction is dropped.
    grey[at(1, 100, 100)] = 30;
    grey[at(1, 100, 102)] = 41;
    tissues[at(1, 100, 100)] = tissues[at(1, 100, 102)] = 150;
    grey[at(2, 0, 1)] = 10;  // too dark to affect the head's centre
    tissues[at(2, 0, 1)] = 50;
    tissues[at(0, 7, 7)] = 10;
    writeFile("grey", grey);
    writeFile("tissues", tissues);
    const Outcome outcome = run("tissue-mean-image", {"grey", "tissues", "out", "-z", c.zoom});
    // Here x is the row and y the column, midway between the bright columns 100 and 102.
    EXPECT_NE(outcome.out.find("center.x=100.000000 center.y=101.000000 center.z=1.000000"),
              std::string::npos);
    const Bytes out = readFile<unsigned char>("out");
    // Voxels are collected by ascending index, so the lists in `expected` must be sorted the same
    // way.
    std::vector<std::pair<int, int>> found;
    for (size_t i = 0; i < out.size(); i++)
      if (out[i]) found.push_back({i, out[i]});
    EXPECT_EQ(found, c.expected);
  }
}

// With no voxel bright enough to set a centre, the image must not move. All voxels share one
// value, so their mean is also 10 and the output equals the input.
TEST(TissueMeanImage, LeavesADarkVolumeInPlace) {
  WorkingFolder folder;
  writeFile("grey", plain(256, 3, 10));
  writeFile("tissues", plain(256, 3, 250));
  run("tissue-mean-image", {"grey", "tissues", "out", "-z", "1,1"});
  EXPECT_EQ(readFile<unsigned char>("out"), plain(256, 3, 10));
  // In a scan, some intensities equal the labels by chance.
  Bytes scan = plain(256, 3, 0);
  // The counter wraps when it is stored in a byte, so each value from 0 to 255 occurs 768 times.
  // The three labels together cover 2304 of 196608 voxels, about 1.2%, which must still count as
  // hardly any.
  std::iota(scan.begin(), scan.end(), 0);
  writeFile("scan", scan);
  EXPECT_EQ(
      run("tissue-mean-image", {"grey", "scan", "out"}).err,
      "scan: hardly any voxel has the label of a tissue (250, 150 or 50); use a segmented brain\n");
}

// The images are 3 x 3, so the centre voxel has the other eight as neighbours. In the first case
// it sees label 3 three times and 7 four times, and becomes 7. In the second, one 7 lies outside
// the tissue, which leaves a tie of three each, and 3 wins. With -S, voxels of tissue 10 are
// labelled too but do not pass the label on: indices 1 and 3 become 5, while 2 and 6 stay 0.
TEST(LabelRefineTissue, SpreadsLabelsThroughTissue) {
  const struct {
    Bytes labels, tissues;
    std::vector<std::string> options;
    Bytes expected;
    const char *printed;
  } cases[] = {
      // The most frequent label wins, and ties go to the lower one. Labels outside the tissue
      // are not counted.
      {{3, 3, 3, 7, 0, 7, 7, 7, 9},
       {150, 150, 150, 250, 150, 250, 50, 150, 150},
       {},
       {3, 3, 3, 7, 7, 7, 7, 7, 9},
       "VoxelsUpdated=1\nVoxelsUpdated=0\n"},
      {{3, 3, 3, 7, 0, 7, 7, 7, 9},
       {150, 150, 150, 0, 150, 250, 50, 150, 150},
       {},
       {3, 3, 3, 0, 3, 7, 7, 7, 9},
       "VoxelsUpdated=1\nVoxelsUpdated=0\n"},
      // Labels spread layer by layer, but not through CSF.
      {{5, 0, 0, 0, 0, 0, 0, 0, 0},
       {150, 150, 150, 0, 0, 0, 10, 150, 150},
       {},
       {5, 5, 5, 0, 0, 0, 0, 0, 0},
       "VoxelsUpdated=1\nVoxelsUpdated=1\nVoxelsUpdated=0\n"},
      {{5, 0, 0, 0, 0, 0, 0, 0, 0},
       {150, 10, 150, 0, 0, 0, 0, 0, 0},
       {},
       {5, 0, 0, 0, 0, 0, 0, 0, 0},
       "VoxelsUpdated=0\ncompleted!"},
      {{5, 0, 0, 0, 0, 0, 0, 0, 0},
       {150, 10, 150, 10, 0, 0, 150, 0, 0},
       {"-S"},
       {5, 5, 0, 5, 0, 0, 0, 0, 0},
       "VoxelsUpdated=2\ncompleted!"},
      // Slices missing from the segmentation are not changed.
      {{5, 0, 0, 0, 0, 0, 0, 0, 0, 1, 2, 3, 4, 5, 6, 0, 8, 9},
       {150, 150, 0, 0, 0, 0, 0, 0, 0},
       {},
       {5, 5, 0, 0, 0, 0, 0, 0, 0, 1, 2, 3, 4, 5, 6, 0, 8, 9},
       "VoxelsUpdated=1\nVoxelsUpdated=0\n"},
  };
  for (const auto &c : cases) {
    WorkingFolder folder;
    writeFile("labels", c.labels);
    writeFile("tissues", c.tissues);
    const Outcome outcome =
        run("label-refine-tissue", with({"labels", "tissues", "out", "-X", "3"}, c.options));
    EXPECT_EQ(readFile<unsigned char>("out"), c.expected);
    // `printed` must follow the start line directly, so the count of the first pass is checked as
    // well. A count of 0 ends the passes.
    EXPECT_NE(outcome.out.find(std::string("start!\n") + c.printed), std::string::npos)
        << outcome.out;
  }
}

// The expected values fit 255 * standard deviation / mean, with the fraction dropped. For 50 and
// 150 that is 255 * 50 / 100 = 127.5, stored as 127. Ratios above 1 are capped at 255, and small
// ones become 0: 10 / 55 is dropped, but 21 / 100 is kept as 53. A mean of 0 must give 0 instead
// of a division by zero.
TEST(TissueTimecourseMap, ScalesTheVariation) {
  const struct {
    std::vector<int> values;
    int inside, inCorner;  // smoothing makes corners darker, and rounding then changes the ratio
  } cases[] = {
      {{100, 100, 100, 100, 100}, 0, 0},
      {{0, 0, 0, 0, 100}, 255, 255},
      {{50, 50, 50, 50, 75}, 0, 0},
      {{50, 150}, 127, 126},
      {{79, 121}, 53, 53},
      {{3, 8}, 115, 127},
      {{0, 0, 0}, 0, 0},
  };
  for (const auto &c : cases) {
    WorkingFolder folder;
    for (size_t t = 0; t < c.values.size(); t++)
      writeFile("frame." + std::to_string(t + 1), plain(6, 5, c.values[t]));
    const Outcome outcome =
        run("tissue-timecourse-map", {"frame", "-v", "6", "-t", std::to_string(c.values.size())});
    ASSERT_EQ(outcome.status, 0);
    EXPECT_NE(outcome.out.find(" 0.065965  0.487418  0.065965 \n"), std::string::npos);
    const Bytes map = readFile<unsigned char>("map.img");
    // Slice 2, row 3, column 2 has neighbours on all sides, unlike the corner at index 0.
    EXPECT_EQ(map[(2 * 6 + 3) * 6 + 2], c.inside);
    EXPECT_EQ(map[0], c.inCorner);
  }
}

// The number of slices follows from the file size: 144 bytes at 6 x 6 per slice make 4.
TEST(TissueTimecourseMap, RefusesFramesOfDifferentSizes) {
  WorkingFolder folder;
  writeFile("frame.1", plain(6, 5, 1));
  writeFile("frame.2", plain(6, 4, 1));
  const Outcome outcome = run("tissue-timecourse-map", {"frame", "-v", "6", "-t", "2"});
  EXPECT_EQ(outcome.status, 1);
  EXPECT_EQ(outcome.err, "frame.2: 4 slices, but the first frame has 5\n");
  EXPECT_FALSE(exists("map.img"));
}

TEST(TissueTimecourseMap, WarnsAboutAVolumeThatIsNotUsed) {
  WorkingFolder folder;
  for (int t = 1; t <= 6; t++) writeFile("frame." + std::to_string(t), plain(6, 5, t));
  EXPECT_EQ(run("tissue-timecourse-map", {"frame", "-v", "6"}).err,
            "frame.6 is not used: without -t, there are 5 volumes\n");
  // An explicit -t 5 uses the same five volumes, but then the sixth is left out on purpose and no
  // warning may appear.
  EXPECT_EQ(run("tissue-timecourse-map", {"frame", "-v", "6", "-t", "5"}).err, "");
}

TEST(LesionTrendDetect, FitsAStepAlongTheField) {
  WorkingFolder folder;
  // Each column of the image shows one of these series. The later scans are shifted by one row and
  // one slice.
  const int series[][5] = {{100, 100, 100, 100, 100}, {120, 120, 120, 60, 60}, {1, 1, 1, 1, 1},
                           {0, 255, 0, 0, 0},         {30, 30, 30, 30, 200},   {0, 0, 0, 0, 0}};
  for (int t = 0; t < 5; t++) {
    const int shift = t > 0;
    writeFile("AB0" + std::to_string(t + 1) + "_qmv.img.iso_y1",
              makeVolume<unsigned char>(6, 6, 5, [&](int k, int i, int j) {
                // Voxels that the shift leaves uncovered get 77, which occurs in no series. If the
                // field were ignored, row 0 and slice 0 of the later scans would bring it into the
                // fit.
                return i >= shift && k >= shift ? series[j][t] : 77;
              }));
    // The vector holds row, column and slice, and leads from a voxel of the first scan to the same
    // place in a later one.
    writeFile("Field.1.img.1to" + std::to_string(t + 1),
              std::vector<Fvector3d>(6 * 6 * 5, {1, 0, 1}));
  }
  ASSERT_EQ(run("lesion-trend-detect", {"AB", "-X", "6", "-f", "5"}).status, 0);
  const struct {
    const char *file;
    Bytes expected;
  } results[] = {{"ResImg.1", {100, 120, 0}},
                 {"ResImg.2", {0, 2, 0}},
                 {"ResImg.3", {0, 59, 0}},
                 {"ResImg.4", {0, 0, 0, 0, 0, 0}},
                 {"ResImg.5", {100, 60, 0}}};
  // Column 1 falls from 120 to 60 after the scan with index 2, counted from 0: ResImg.1 holds the
  // level before the step, ResImg.5 the level after it. Column 2 is nearly black and gives 0
  // throughout.
  for (const auto &[file, expected] : results) {
    const Bytes result = readFile<unsigned char>(file);
    ASSERT_EQ(result.size(), 180u);
    // Only slices 0 to 2 and rows 0 to 3 are compared, because their shifted positions stay clear
    // of the volume's far border.
    for (int slice = 0; slice < 3; slice++)
      for (int row = 0; row < 4; row++) {
        const auto begin = result.begin() + (slice * 6 + row) * 6;
        EXPECT_EQ(Bytes(begin, begin + expected.size()), expected) << file << ' ' << row;
      }
  }
  // The fitted level after a short peak is negative, and is stored as 0.
  EXPECT_EQ(readFile<unsigned char>("ResImg.5")[3], 0);
  // The change exceeds the first level, which is why the level after the peak falls below 0.
  EXPECT_GT(readFile<unsigned char>("ResImg.3")[3], readFile<unsigned char>("ResImg.1")[3]);
}
