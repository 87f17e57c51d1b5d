#include <cmath>
#include <filesystem>

#include "tests/pressure-warp/fixture.h"

namespace {

const std::string image = "out.correspondence", fullField = "in.vector_field_full_correspondence",
                  vectorField = "in.vector_field_correspondence",
                  positionField = "in.position_field_correspondence";

}  // namespace

TEST_F(Warp, WithoutLandmarksNothingMoves) {
  const struct {
    std::vector<std::string> options;
    int side, spacing, talairach;
    // Maps an output slice to the input slice that it shows.
    int (*slice)(int);
  } cases[] = {
      {{"-g", "0"}, 64, 4, 1, [](int k) { return k; }},
      {{"-g", "0", "-E"}, 64, 4, 1, [](int k) { return k; }},
      {{"-i", "1"}, 64, 4, 1, [](int k) { return k; }},
      // The positions of these samples have no exact binary representation.
      {{"-i", "1", "-a", "3"}, 64, 4, 1, [](int k) { return k; }},
      {{"-i", "1", "-d", "3"}, 63, 3, 1, [](int k) { return k; }},
      {{"-g", "0", "-T", "1"}, 64, 4, 2, [](int k) { return (k + 1) / 2; }},
      {{"-i", "1", "-T", "1"}, 64, 4, 2, [](int k) { return k / 2; }},
  };
  for (const auto &c : cases) {
    SCOPED_TRACE(testing::PrintToString(c.options));
    setTexture(c.side);
    warp(with({"-f"}, c.options));
    for (const std::string &field : {vectorField, fullField})
      for (float component : readFile<float>(field)) ASSERT_EQ(component, 0) << field;
    // The image ends at the last grid points.
    const int lastRow = c.side - c.spacing, lastSlice = slices - c.spacing;
    expectVolume(image, c.talairach * slices, [&](int k, int i, int j) {
      const bool reached = k <= c.talairach * lastSlice && i <= lastRow && j <= lastRow;
      return reached ? input(c.slice(k), i, j) : 0;
    });
  }
}

TEST_F(Warp, LandmarksWithEqualDisplacementsMoveTheWholeVolume) {
  for (int spacing : {4, 3}) {
    const int side = spacing * (64 / spacing);
    setTexture(side);
    const float d = spacing;
    setLandmarks({{5 * d, 5 * d, 2 * d}, {10 * d, 10 * d, 4 * d}},
                 {{6 * d, 5 * d, 2 * d}, {11 * d, 10 * d, 4 * d}});
    // The last contour point lies beyond the last grid points.
    writeFile<Fvector3d>("contours", {{20, 21, 10}, {30.5f, 12.25f, 7}, {50, 62, 23}});
    for (const std::vector<std::string> &options :
         {std::vector<std::string>{"-g", "0"}, {"-i", "1"}, {"-g", "0", "-E"}}) {
      SCOPED_TRACE(testing::PrintToString(options));
      warp(with({"-f", "-W", "contours", "-d", std::to_string(spacing)}, options));
      for (const Fvector3d &v : readFile<Fvector3d>(vectorField)) {
        ASSERT_EQ(v.x, 1);
        ASSERT_EQ(v.y, 0);
        ASSERT_EQ(v.z, 0);
      }
      EXPECT_EQ(readFile<Fvector3d>(fullField)[side + 1].x, 1);
      const bool isReference = options.back() == "-E", isWeighted = options.front() == "-i";
      expectVolume(image, slices, [&](int k, int i, int j) {
        const int row = isReference ? i + spacing : i - spacing, last = side - spacing;
        const bool reached = k <= slices - spacing && j <= last && (isReference ? i : row) <= last;
        // With -i 1, the last row stays 0.
        return reached && !(isWeighted && i == side - 1) ? input(k, row, j) : 0;
      });
      const auto contours = readFile<Fvector3d>("contours.warped");
      ASSERT_EQ(contours.size(), 3u);
      EXPECT_EQ(contours[1].x, 30.5f + d);
      EXPECT_EQ(contours[1].y, 12.25f);
      EXPECT_EQ(contours[2].x, 50 + d);
      EXPECT_EQ(contours[2].z, 23);
    }
  }
}

// Neither the landmark nor its target lies on a grid point.
TEST_F(Warp, ImageMovesAsFarAsItsLandmark) {
  setTexture();
  for (const std::vector<std::string> &options :
       {std::vector<std::string>{"-d", "4"}, {"-d", "2"}, {"-o", "260"}})
    for (const auto &[slice, row, column] :
         {Ivector3d{0, 1, 0}, {0, -1, 0}, {0, 0, 1}, {0, 0, -1}, {1, 0, 0}, {-1, 0, 0}}) {
      SCOPED_TRACE(testing::PrintToString(options) + testing::PrintToString(slice) +
                   testing::PrintToString(row) + testing::PrintToString(column));
      setLandmarks({{21, 31, 9}}, {{21.0f + row, 31.0f + column, 9.0f + slice}});
      warp(with({"-g", "0"}, options));
      const Bytes voxels = readFile<unsigned char>(image);
      for (int k = 1; k < 20; k++)
        for (int i = 1; i < 60; i++)
          for (int j = 1; j < 60; j++)
            ASSERT_EQ(voxels[(k * 64 + i) * 64 + j], input(k - slice, i - row, j - column))
                << k << " " << i << " " << j;
    }
}

// The body is so soft that a grid point moves as far as its landmark. Landmarks near the
// first or last row or column of the grid, whose points never move, pull the next grid point
// instead.
TEST_F(Warp, LandmarksPullTheNearestFreeGridPoint) {
  const struct {
    Fvector3d landmark;
    int slice, row, column;
  } cases[] = {
      {{21.9f, 22.1f, 9}, 2, 5, 6}, {{40, 40, 21.5f}, 5, 10, 10}, {{59, 20, 8}, 2, 14, 5},
      {{40, 1, 8}, 2, 10, 1},       {{20, 40, 0}, 0, 5, 10},
  };
  std::vector<Fvector3d> from, to;
  for (const auto &c : cases) {
    from.push_back(c.landmark);
    to.push_back(c.landmark + Fvector3d{1, -2, 0.5f});
  }
  setLandmarks(from, to);
  warp({"-b", "0", "-L", "1", "-f"});
  const auto field = readFile<Fvector3d>(vectorField);
  for (const auto &c : cases) {
    const Fvector3d &moved = field[(c.slice * 16 + c.row) * 16 + c.column];
    EXPECT_NEAR(moved.x, 0.25, 0.001) << c.landmark.x;
    EXPECT_NEAR(moved.y, -0.5, 0.001) << c.landmark.x;
    EXPECT_NEAR(moved.z, 0.125, 0.001) << c.landmark.x;
  }
}

// The landmarks are on the first and last row of the grid, so the volume is stretched evenly.
TEST_F(Warp, GapsInStretchedVolumesAreFilled) {
  setLandmarks({{0, 20, 8}, {60, 40, 16}}, {{0, 20, 8}, {120, 40, 16}});
  const auto expectGaps = [&](const char *filling, auto gap) {
    warp({"-g", filling, "-D", "100"});
    const Bytes voxels = readFile<unsigned char>(image);
    for (int k = 0; k < 20; k++)
      for (int i = 1; i < 63; i++)
        for (int j = 1; j < 60; j++)
          ASSERT_EQ(voxels[(k * 64 + i) * 64 + j], i % 2 ? gap(k, i, j) : input(k, i / 2, j))
              << filling << ": " << k << " " << i << " " << j;
  };
  setTexture();
  expectGaps("0", [](int, int, int) { return 0; });
  // The first neighbour found is in the previous slice.
  expectGaps("2", [&](int k, int i, int j) { return input(std::max(k - 1, 0), i / 2, j - 1); });
  setInput(64, [](int, int i, int) { return 4 * i + 1; });
  expectGaps("1", [](int, int i, int) { return 4 * (i / 2) + 3; });
  EXPECT_EQ(readFile<unsigned char>(image)[20], 0) << "the outermost rows are cleared";
  // Neighbours in other slices have lower weights; the first slice does not use them.
  setInput(64, [](int k, int, int) { return k % 2 ? 0 : 100; });
  expectGaps("1", [](int k, int, int) { return k == 0 ? 100 : k % 2 ? 43 : 57; });

  // Each voxel gets the displacement of its last sample. That sample is half a voxel beyond the
  // voxel's position, or on it if the voxel is at a grid point.
  const auto field = readFile<Fvector3d>(fullField);
  for (int i = 0; i < 64; i++) {
    const bool isGridPoint = i > 0 && i % 4 == 0;
    EXPECT_FLOAT_EQ(field[i * 64].x, i > 60 ? 0 : isGridPoint ? i / 4.0f : (i + 0.5f) / 4) << i;
  }

  // For contour points outside the grid, the displacement is extrapolated.
  writeFile<Fvector3d>("contours", {{25, 30, 10}, {62, 30, 10}, {-2, 30, 10}});
  const std::string out = warp({"-W", "contours"}).out, outside = "OOOps!!! A surface point mapped";
  const auto contours = readFile<Fvector3d>("contours.warped");
  EXPECT_FLOAT_EQ(contours[0].x, 50);
  EXPECT_FLOAT_EQ(contours[1].x, 124);
  EXPECT_FLOAT_EQ(contours[2].x, -4);
  EXPECT_NE(out.find(outside), out.rfind(outside));
  writeFile<Fvector3d>("contours", {{25, 30, 10}});
  warp({"-W", "contours", "-O", "-T", "1"}, 1);
  EXPECT_FLOAT_EQ(readFile<Fvector3d>("contours.warped")[0].z, 20);

  // The volume doubles, so each byte is twice the value of -D, modulo 256.
  EXPECT_EQ(readFile<unsigned char>("deformation"), Bytes(5 * 15 * 15, 200));
  warp({"-D", "150"});
  EXPECT_EQ(readFile<unsigned char>("deformation"), Bytes(5 * 15 * 15, 300 - 256));
}

// The spacing of the rows is halved, so that two input rows meet in each output row. Each output
// voxel then gets 4 x 2 x 2 samples (rows x columns x slices). Only odd indices are compared,
// because there are additional samples at grid points.
TEST_F(Warp, SamplesAreWeightedByNearness) {
  setTexture(68);
  setLandmarks({{0, 20, 8}, {64, 40, 16}}, {{0, 20, 8}, {32, 40, 16}});
  warp({"-i", "1"});
  const Bytes voxels = readFile<unsigned char>(image);
  for (int k = 1; k < 20; k += 2)
    for (int i = 1; i < 32; i += 2)
      for (int j = 1; j < 64; j += 2) {
        double voxel = 0;
        int sum = 0;
        for (int sample = 0; sample < 16; sample++) {
          const double x = sample / 4 * 0.25, y = sample / 2 % 2 * 0.5, z = sample % 2 * 0.5,
                       weight = 10 / (x * x + 0.1 + y * y + z * z);
          voxel =
              int((sum * voxel + input(k, 2 * i + sample / 8, j) * weight) / (sum + weight) + 0.5);
          sum = int(sum + weight) % 256;  // stored in a byte
        }
        ASSERT_EQ(voxels[(k * 68 + i) * 68 + j], voxel) << k << " " << i << " " << j;
      }
}

TEST_F(Warp, OtherPointsFollowTheLandmarks) {
  const auto moved = [](const Fvector3d &p) {
    return Fvector3d{p.x + 5 * std::sin(p.y / 20) + 3, p.y + 4 * std::cos(p.x / 25),
                     p.z + 3 * std::sin((p.x + p.y) / 40)};
  };
  std::mt19937 random;
  const auto points = [&](int count) {
    std::vector<Fvector3d> list;
    for (int n = 0; n < count; n++)
      list.push_back(
          {6 + random() % 500 / 10.0f, 6 + random() % 500 / 10.0f, 4 + random() % 160 / 10.0f});
    return list;
  };
  const auto landmarks = points(600), others = points(100);
  std::vector<Fvector3d> targets;
  for (const Fvector3d &p : landmarks) targets.push_back(moved(p));
  setLandmarks(landmarks, targets);
  writeFile("contours", others);
  warp({"-W", "contours", "-O"}, 1);
  const auto warped = readFile<Fvector3d>("contours.warped");
  double before = 0, after = 0;
  for (size_t n = 0; n < others.size(); n++) {
    const auto distance = [&](const Fvector3d &p) {
      const Fvector3d miss = p - moved(others[n]);
      return std::hypot(miss.x, miss.y, miss.z) / others.size();
    };
    before += distance(others[n]);
    after += distance(warped[n]);
  }
  EXPECT_GT(before, 5);
  EXPECT_LT(after, 2);
  EXPECT_FALSE(exists(image));
}
