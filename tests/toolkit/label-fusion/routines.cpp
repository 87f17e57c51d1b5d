/*
 * Checks routines for numbers, volume files, volumes, morphology, vector fields and histograms on
 * inputs small enough to work out by hand. Volumes are built from rows, columns and slices but
 * indexed by slice, row and column, and their files hold the columns fastest. The file tests write
 * into a working folder and read the results back, either raw or with the matching reader.
 */
#include "toolkit/label-fusion/routines.h"

#include <numeric>

#include "lib/volume/histogram_match.h"
#include "lib/volume/volume_files.h"
#include "tests/support/support.h"

namespace {

// Each value is one more than the voxel's place in memory, so a value in a resampled volume tells
// which voxel it came from. Beyond 255 voxels the values would repeat.
Bytes countUp(int rows, int columns, int slices) {
  Bytes volume(rows, columns, slices);
  std::iota(volume.begin(), volume.end(), 1);
  return volume;
}

}  // namespace

TEST(Routines, OfNumbers) {
  const Numbers v = {1, 4, 2, 4, 3};
  int index;
  // In "near and far", the mean squared distance to patches of the same label, (1 + 9) / 2 = 5, is
  // divided by that to the other label, 4, which gives 1.25. With no other label there is nothing
  // to divide by, and the result is 0.001. The median is the lower middle one of the distinct
  // values 0, 1, 2 and 3.
  const struct {
    const char *what;
    double value, expected;
  } cases[] = {
      {"mean", VectorMean(v), 2.8f},
      {"difference of means", ComputeMeanDiff(v, {1, 0.6f}), 2},
      {"largest", FindMaxInQueue(v, index) + 10 * index, 14},
      {"smallest", FindMinInQueue(v, index) + 10 * index, 1},
      {"median without equals", medianvalue({3, 3, 1, 2, 0}), 1},
      {"largest before the next", ComputeFirstSecondDifference({1, 4, 2}), -2},
      {"the same twice", ComputeFirstSecondDifference(v), 0},
      {"nothing above -1", ComputeFirstSecondDifference({-5}), 0},
      {"sums 10 and 8, threshold 0.2", 1.0 * Preselection({4, 6}, {4, 4}, 0.2f), 0},
      {"sums 10 and 8, threshold 0.3", 1.0 * Preselection({4, 6}, {4, 4}, 0.3f), 1},
      {"mean square", ComputeSSD({0, 0}, {1, 3}), 5},
      {"same label", CalculatePopulationPrior({0}, {1}, 3, 3), 0},
      {"other label", CalculatePopulationPrior({0}, {3}, 3, 4), 9},
      {"near and far", CalculatePopulationPrior2({0}, 1, {{1}, {3}, {2}}, {1, 1, 2}), 1.25},
      {"all of one label", CalculatePopulationPrior2({0}, 1, {{1}}, {1}), 0.001f},
      {"scatter", CalculatePopulationPrior3({{0, 1}, {2, 1}})[1], 2},
      {"label known", CalculateIndividualPrior({0}, 1, {1}, {2}, 1, 2), 0},
      {"label unknown", CalculateIndividualPrior({0}, 3, {1}, {2}, 1, 2), 5},
  };
  for (const auto &c : cases) EXPECT_FLOAT_EQ(c.value, c.expected) << c.what;

  Numbers changed = {1, 3};
  EXPECT_EQ(NormalizeVector(changed), 4);
  EXPECT_EQ(changed, (Numbers{0.25, 0.75}));
  NormalizeDistance(changed);
  EXPECT_EQ(changed, (Numbers{0, 1}));
  // Equal values leave no range to stretch to 0 and 1, so they must come out finite and still
  // equal.
  changed = {5, 5};
  NormalizeDistance(changed);
  EXPECT_EQ(changed, (Numbers{2.5, 2.5}));
  RescalePatch(changed = {255, 51});
  EXPECT_EQ(changed, (Numbers{1, 0.2f}));

  // The order is random, so it is sorted first: each number from 0 to 19 must occur exactly once.
  std::vector<int> order = RandPermutation(20);
  std::sort(order.begin(), order.end());
  for (int i = 0; i < 20; i++) EXPECT_EQ(order[i], i);
}

TEST(Routines, OfVolumeFiles) {
  WorkingFolder folder;
  WriteImg("in", countUp(2, 3, 2));
  ConvertUCImg2FImg("in", "floats", 2, 3, 2);
  EXPECT_EQ(readFile<float>("floats")[7], 8);
  ConvertFImg2UCImg("floats", "bytes", 2, 3, 2);
  EXPECT_EQ(readText("bytes"), readText("in"));
  EnlargeImage("in", "large", 2, 3, 2, 3, 4, 2);
  EXPECT_EQ(readFile<unsigned char>("large"),
            (std::vector<unsigned char>{1, 2, 3, 0, 4,  5,  6,  0, 0, 0, 0, 0,
                                        7, 8, 9, 0, 10, 11, 12, 0, 0, 0, 0, 0}));
  NearestUpSampleImage("in", "up", 2, 3, 2, 3);
  const auto up = readFile<unsigned char>("up");
  ASSERT_EQ(up.size(), 12u * 27);
  // Slice 3, row 5, column 2 of the enlarged volume comes from slice 1, row 1, column 0 after
  // division by 3, and that voxel holds 6 + 3 + 0 + 1 = 10.
  EXPECT_EQ(up[(3 * 6 + 5) * 9 + 2], 10);
  DownSampleImage("up", "down", 6, 9, 6, 3);
  EXPECT_EQ(readText("down"), readText("in"));
}

TEST(Routines, OfVolumes) {
  Volume<float> normalised = UCImg2FImg(countUp(1, 3, 1), true);
  EXPECT_EQ(normalised[0][0][1], 0.5);
  // 0.5 * 255 = 127.5 is cut off, not rounded up.
  EXPECT_EQ(FImg2UCImg(normalised, true)[0][0][1], 127);
  EXPECT_EQ(GetNonZeroPointNum(normalised), 2);
  EXPECT_EQ(SortConfidenceMap(normalised)[0].y, 2);

  // Intensities rise by 2 per row. A gradient is the sum of 27 differences, or of 18 next to the
  // first slice, divided by the largest gradient.
  Bytes slope(6, 5, 5);
  for (int k = 0; k < 5; k++)
    for (int i = 0; i < 6; i++) std::fill_n(slope[k][i], 5, 2 * i + 1);
  const Volume<float> gradients = ComputeGradients(slope);
  EXPECT_EQ(gradients[2][3][2], 1);
  EXPECT_FLOAT_EQ(gradients[1][3][2], 18 / 27.0);
  EXPECT_EQ(gradients[0][3][2], 0);
}

TEST(Routines, Morphology) {
  Bytes point(5, 5, 5);
  point[2][2][2] = 9;
  point[2][2][3] = 100;
  const Neighbourhood cross = {{0, 0, 0},  {1, 0, 0}, {-1, 0, 0}, {0, 1, 0},
                               {0, -1, 0}, {0, 0, 1}, {0, 0, -1}};
  auto count = [](const Bytes &volume) { return std::count(volume.begin(), volume.end(), 9); };
  EXPECT_EQ(count(Dilation(point, 0, 9, cross)), 6);  // the voxel with the value 100 stays the same
  EXPECT_EQ(count(Erosion(point, 0, 9, cross)), 0);
  EXPECT_EQ(count(Closing(point, 0, 9, cross)), 1);
  EXPECT_EQ(count(Opening(point, 0, 9, cross)), 0);

  Bytes block(9, 9, 9), opened = Bytes::like(block);
  for (const Ivector3d &o : offsetsByShell(7)) block[Ivector3d{4, 4, 4} + o] = 9;
  block[0][0][0] = 9;
  LabelOpening(block, opened, {9});
  // The body survives as far as its tip three columns from the centre, while the lone voxel in the
  // corner is too small to outlast the erosion.
  EXPECT_EQ(opened[4][4][4], 9);
  EXPECT_EQ(opened[4][4][1], 9);
  EXPECT_EQ(opened[0][0][0], 0);
}

TEST(Routines, OfFields) {
  WorkingFolder folder;
  Volume<Fvector3d> field(4, 8, 2);
  field[1][2][3] = {1, 0, 0};
  WriteDeformationField("sized", field, true);
  // The header starts with the numbers of columns and slices, so the reader must be told whether
  // there is one.
  EXPECT_EQ(readFile<int>("sized")[0], 8);
  EXPECT_EQ(readFile<int>("sized")[1], 2);
  EXPECT_EQ(ReadDeformationField("sized", 4, 8, 2, true)[1][2][3].x, 1);
  WriteDeformationField("bare", field, false);
  EXPECT_EQ(ReadDeformationField("bare", 4, 8, 2, false)[1][2][3].x, 1);

  SmoothDeformationField(field, 1, 1);
  // Of the 27 voxels around this one, 18 lie within the two slices. Without the voxel itself 17
  // are left, and one of them holds the vector of length 1.
  EXPECT_FLOAT_EQ(field[0][1][2].x, 1 / 17.0);
  // A ring excludes its inner radius and includes its outer one. In the last case rows are 2
  // apart, so a single step in x already has the distance 2.
  EXPECT_EQ(calculate_ring(1, 1).size(), 0u);
  EXPECT_EQ(calculate_ring(0, 1).size(), 6u);
  EXPECT_EQ(calculate_ring(1, 2, {2, 1, 1})[0].x, -1);
}

TEST(Routines, OfGreyCounts) {
  GreyCounts counts(65536);
  std::fill_n(counts.begin(), 11, 1);
  HistogramLandmark landmarks;
  landmarks.low = 2;
  landmarks.high = 8;
  GetProjectedMeanValue(counts, 100, 700, landmarks);
  // The bins 2 and 8 map to 100 and 700, so the mean of 6.5 becomes 100 + 4.5 * 100 = 550.
  EXPECT_EQ(landmarks.upperProjectedMean, 550);  // the mean of 5, 6, 7 and 8, rescaled
}

TEST(Routines, FillGapsOfHistograms) {
  GreyShares h = {};
  h[10] = 3;
  h[20] = 6;
  LinearlyInterpolateHistogram(h);
  EXPECT_FLOAT_EQ(h[11], (3 * 20 + 6 * 10) / 30.0f);
  EXPECT_FLOAT_EQ(h[12],
                  (4 * 20 + 6 * 11) / 31.0f);  // interpolated from the bin that was just filled
  // Only bins between two occupied ones are filled; these two have an occupied bin on one side
  // only and stay empty.
  EXPECT_EQ(h[9] + h[21], 0);
}
