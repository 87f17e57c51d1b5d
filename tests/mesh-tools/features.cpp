// Tools that compute a feature from the neighbourhood of each voxel or vertex.
#include <random>

#include "lib/mesh/vertex_colours.h"
#include "mesh-tools/ball_statistics.h"
#include "tests/support/options.h"
#include "tests/support/surface.h"

namespace {

// Runs command-line tools on small synthetic volumes and meshes and compares the voxel maps and
// per-vertex values they write with numbers worked out here or stated as constants. A test first
// creates its WorkingFolder, then writes its inputs, runs the program by name and reads the
// results back from files, so inputs must be written before the run that uses them. Volumes are
// flat arrays in which the column changes fastest, then the row, then the slice. A vertex position
// holds row, column and slice in x, y and z. The ball statistics are also tested directly, without
// a program.
constexpr int side = 256, slices = 24;

// Widening the slice to size_t first makes the rest of the index arithmetic use size_t as well.
// For example, slice 1, row 10, column 10 gives (256 + 10) * 256 + 10 = 68106.
size_t voxel(int slice, int row, int column) {
  return (size_t(slice) * side + row) * side + column;
}

TEST(FoldDegree, IsHalfOnAPlaneAndHigherOnARidge) {
  WorkingFolder folder;
  // White matter (250) with a flat boundary that has one ridge; CSF elsewhere.
  writeFile("labels", makeVolume<unsigned char>(side, side, slices, [](int, int i, int j) {
              return i > 100 || (i > 90 && j > 100 && j < 103) ? 250 : 10;
            }));
  const std::string slots = std::to_string(writeMesh(
      "ver", "faces",
      {{{101, 50, 12}, {90.2f, 101, 12}, {99.5f, 50, 12}, {150, 50, 12}}, {{0, 1, 2}, {0, 2, 3}}}));
  ASSERT_EQ(run("cortex-fold-degree", {"labels", "degrees", "-f", "ver", "-h", slots}).status, 0);
  // At row 101, the first white row, the middle plane of a ball of radius 3 holds 29 of its 123
  // voxels, which leaves 47 on either side. The expected value is 47 / 123 * 255 * 1.2 = 116.9,
  // cut to 116.
  const auto degrees = readFile<unsigned char>("degrees");
  // 47 of the 123 voxels in a ball are on one side of its middle plane.
  EXPECT_EQ(degrees[voxel(12, 101, 50)], int(47 / 123.0 * 255 * 1.2));
  EXPECT_GT(degrees[voxel(12, 91, 101)], 200);
  EXPECT_EQ(degrees[voxel(12, 150, 50)], 8);
  EXPECT_EQ(degrees[voxel(12, 90, 50)], 0);
  EXPECT_EQ(degrees[voxel(2, 101, 50)], 0);  // too close to the border for a whole ball
  // The vertices at rows 90.2 and 99.5 lie just outside the white matter, yet they get the degree
  // of a boundary voxel at row 91 or 101. The vertex at row 150 gets 0 although its own voxel has
  // degree 8.
  const std::vector<float> values = readVertexValues(4);
  EXPECT_FLOAT_EQ(values[0], degrees[voxel(12, 101, 50)] / 255.0f);
  EXPECT_FLOAT_EQ(values[1], degrees[voxel(11, 91, 101)] / 255.0f);
  EXPECT_FLOAT_EQ(values[2], values[0]);
  EXPECT_EQ(values[3], 0);

  writeFile("labels", std::vector<unsigned char>(side * side * slices, 1));
  EXPECT_NE(run("cortex-fold-degree", {"labels", "degrees"}).err.find("white matter"),
            std::string::npos);
}

TEST(LocalMoments, AreComputedFromTheBallAroundAVoxel) {
  WorkingFolder folder;
  std::mt19937 random(3);
  // Rows below 128 are constant, so a ball inside them has no deviation and the feature is 0. With
  // 7 slices, only slice 3 has room for a ball of radius 3.
  const auto volume = makeVolume<unsigned char>(
      side, side, 7, [&](int, int i, int) { return i < 128 ? 77 : random() % 256; });
  writeFile("volume", volume);
  ASSERT_EQ(run("local-moment-features", {"volume", "features"}).status, 0);
  const auto features = readFile<unsigned char>("features");
  // The four positions cover a constant ball, a ball across the border between constant and random
  // rows (123 to 129), the first column with a whole ball, and the last row and column with one
  // (252 + 3 = 255).
  for (const auto &[i, j] : {std::pair{50, 50}, {126, 9}, {200, 3}, {252, 252}}) {
    std::vector<int> ball;
    for (int a = -3; a <= 3; a++)
      for (int b = -3; b <= 3; b++)
        for (int c = -3; c <= 3; c++)
          if (a * a + b * b + c * c <= 9) ball.push_back(volume[voxel(3 + c, i + a, j + b)]);
    int sum = 0, squares = 0, brighter = 0;
    for (int value : ball) sum += value;
    // Both the mean and the deviation are cut to whole numbers before they are used again. Keeping
    // their fractions would change the count of brighter voxels or the product, and the exact
    // comparison would fail.
    const int mean = sum / 123;
    for (int value : ball) {
      squares += (value - mean) * (value - mean);
      brighter += value > mean;
    }
    const int deviation = std::sqrt(squares / 123.0);
    // For example, a deviation of 73 with 61 brighter voxels gives 0.73 * 61 / 123 * 255 = 92.3,
    // which is stored as 92.
    EXPECT_EQ(features[voxel(3, i, j)], int(deviation / 100.0f * brighter / 123 * 255));
  }
  // At column 2 the ball would reach column -1, so the feature stays 0.
  EXPECT_EQ(features[voxel(3, 200, 2)], 0);
  EXPECT_EQ(run("local-moment-features", {"volume", "features", "-s", "9"}).err.find("volume: has"),
            0u);
}

TEST(VertexSampler, UsesTheNearestColouredVoxel) {
  WorkingFolder folder;
  std::vector<unsigned char> red(side * side * 3), green = red, blue = red;
  red[voxel(1, 10, 10)] = 255;
  green[voxel(1, 12, 10)] = 51;
  blue[voxel(1, 12, 10)] = 102;
  writeFile("map.r", red);
  writeFile("map.g", green);
  writeFile("map.b", blue);
  // The second vertex is 2 rows, 1 column and 1 slice away from the green and blue voxel but 4
  // rows from the red one, so it takes the former. The third is at least 18 rows from both and
  // stays black.
  const std::string slots = std::to_string(writeMesh(
      "MDL.ver.norm.nbr", "faces", {{{10.5f, 10, 1}, {14, 11, 2}, {30, 30, 1}}, {{0, 1, 2}}}));
  ASSERT_EQ(run("mesh-vertex-sampler", {"map", "-h", slots}).status, 0);
  const std::vector<Fvector3d> colours = readVertexColours(3);
  ASSERT_EQ(colours.size(), 3u);
  EXPECT_EQ(colours[0].x, 1);
  EXPECT_FLOAT_EQ(colours[1].y, 0.2);
  EXPECT_FLOAT_EQ(colours[1].z, 0.4);
  EXPECT_EQ(colours[2].x + colours[2].y + colours[2].z, 0);
}

TEST(LikenessMap, BallStatisticsAreMeanSpreadAndContrast) {
  const struct {
    std::vector<unsigned char> values;
    // Mean and spread are cut, not rounded: 10, 20 and 60 have a mean of 30 and a spread of
    // sqrt(1400 / 3) = 21.6, so 21 is expected.
    int mean, spread, contrast;
  } cases[] = {
      {{10, 20, 60}, 30, 21, 45}, {{7, 7}, 7, 0, 249}, {{0, 255, 255, 255}, 191, 110, 255}};
  for (const auto &c : cases) {
    const BallStatistics ball = ballStatistics(c.values.data(), int(c.values.size()));
    EXPECT_EQ(ball.mean, c.mean);
    EXPECT_EQ(ball.spread, c.spread);
    EXPECT_EQ(ball.contrast, c.contrast);
  }
}

TEST(LikenessMap, IsHighestWhereTheSubjectLooksLikeTheModel) {
  WorkingFolder folder;
  // A bright bar in tissue. In the subject, the bar is shifted by 5 rows, and slice 8 contains
  // different tissue. This must have no effect on slice 6, because neighbourhoods with a radius of
  // 2 only reach the next slice.
  auto bar = [](int shift) {
    return makeVolume<unsigned char>(40, 40, 12, [=](int k, int i, int j) {
      if (i < 5 || j < 5) return 0;
      if (shift && k == 8) return 50;
      return i >= 15 + shift && i < 18 + shift ? 250 : 150;
    });
  };
  writeFile("folder-model", bar(0));
  writeFile("subject", bar(5));
  const Outcome outcome = run("point-likeness-map", {"model", "subject", "-D", "folder-", "-X",
                                                     "40", "-P", "16,20,6", "-n", "2"});
  ASSERT_EQ(outcome.status, 0) << outcome.err;
  // The expected numbers here and below were computed by a separate, simpler program.
  EXPECT_EQ(printed(outcome, "Mdl_PointerTop5Percent="), 169);
  EXPECT_EQ(printed(outcome, "Obj_PointerTop5Percent="), 149);
  const auto map = readFile<unsigned char>("SimilarityMap.2");
  ASSERT_EQ(map.size(), 40u * 40 * 12);
  // The model point is in the middle row of its bar, 16. The shift moves that row to 21 in the
  // subject, where the map must be highest, while row 16 is now plain tissue and row 2 is
  // background.
  auto at = [&](int row) { return map[(6 * 40 + row) * 40 + 20]; };
  EXPECT_EQ(at(21), 200);
  EXPECT_EQ(at(20), 145);
  EXPECT_EQ(at(16), 57);
  EXPECT_EQ(at(5), 24);
  EXPECT_EQ(at(2), 0);
  EXPECT_EQ(run("point-likeness-map", {"subject", "subject", "-X", "40"}).status, 1);
  // Without -D, the model is found by its full path.
  EXPECT_EQ(run("point-likeness-map",
                {folder.path() + "/subject", "subject", "-X", "40", "-P", "16,20,6"})
                .status,
            0);
}

TEST(Features, ApplyTheirOptions) {
  WorkingFolder folder;
  const auto blobs = [](int n) {
    return makeVolume<unsigned char>(n, n, 24, [](int k, int i, int j) {
      // The sum lies between 0 and 240, and the two thresholds turn it into three labels. Voxel
      // (0, 0, 0) gives 40 * 3 = 120 and so becomes 150.
      const int value = int(40 * (3 + std::sin(i / 4.0) + std::sin(j / 5.0) + std::sin(k / 3.0)));
      return value < 70 ? 0 : value < 130 ? 150 : 250;
    });
  };
  writeFile("labels", blobs(side));
  writeFile("small", blobs(40));
  writeFile("noise", makeVolume<unsigned char>(side, side, 12, [](int k, int i, int j) {
              return (i * 37 + j * 91 + k * 53) % 251;
            }));
  const OptionEffects cases[] = {
      {"cortex-fold-degree", {"labels", "degrees"}, "degrees", {"-s", "3"}, {{"-s", "2"}}},
      {"local-moment-features", {"noise", "features"}, "features", {"-s", "7"}, {{"-s", "5"}}},
      {"point-likeness-map",
       {"small", "small", "-X", "40", "-P", "20,20,8"},
       "SimilarityMap.3",
       {"-n", "3", "-s", "1", "-D", "./"},
       {{"-s", "1.5"}, {"-P", "12,20,8"}}}};
  for (const OptionEffects &effects : cases) expectOptionEffects(effects);
}

}  // namespace
