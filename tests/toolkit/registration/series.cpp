/*
 * Tests two routines on series of four small frames. The first test registers the frames jointly
 * within runHere and prints its findings, which are then compared as text. The second calls the
 * motion detection directly and looks at single voxels of the result.
 */
#include "tests/registration/waves.h"
#include "tests/support/support.h"
#include "toolkit/registration/motion_regions.h"
#include "toolkit/registration/neighbouring_frames.h"

struct Matching final : JointMatching {};

// The third of four frames is shifted by two rows; the others are identical.
TEST(SeriesRoutines, NeighbouringFramesMoveEachOther) {
  const Outcome outcome = runHere([] {
    const int side = 48, slices = 16;
    Series series;
    for (const double shift : {0, 0, 2, 0}) {
      const auto voxels = waves(side, slices, {shift});
      series.attributes.emplace_back(side, side, slices);
      series.fields.emplace_back(side, side, slices);
      IntensityAttribute *a = series.attributes.back().data();
      for (const unsigned char grey : voxels) *a++ = {grey, grey, 0, 0, grey != 0};
    }
    Matching rules;
    rules.settings.series.Laplacian_SmoothCoeff_Temporal = 0;
    rules.MdlThreshold.Variance_UP = 255;
    rules.advance(series);
    AffinDeform3D_SameSubj(rules, series, 6);
    double rows[4] = {};
    // Averages x over 16 by 16 voxels of slice 8, which stay at least 16 voxels away from the
    // borders of the slice.
    for (int t = 0; t < 4; t++)
      for (int i = 16; i < 32; i++)
        for (int j = 16; j < 32; j++) rows[t] += series.fields[t][8][i][j].x / 256;
    // The first frame must not move at all on average. The shifted frame must differ from both
    // neighbours by 2 rows, give or take 0.6.
    printf("\n%g %d %d\n", rows[0], std::abs(rows[2] - rows[1] - 2) < 0.6,
           std::abs(rows[2] - rows[3] - 2) < 0.6);
  });
  const std::string expected = "\n0 1 1\n";
  // Without this check, a shorter output would make the unsigned difference below wrap around, and
  // substr would throw.
  ASSERT_GE(outcome.out.size(), expected.size()) << outcome.err;
  EXPECT_EQ(outcome.out.substr(outcome.out.size() - expected.size()), expected);
}

// Four frames give three changes. Around the bright voxel they are 2, 2 and 1, and their mean of 5
// / 3 is cut to 1.
TEST(SeriesRoutines, MotionIsTheMeanChangeOfSmoothedGreyValues) {
  std::vector<Volume<unsigned char>> frames;
  for (const int bright : {0, 54, 0, 27}) {
    frames.emplace_back(5, 6, 4);
    frames.back()[1][2][3] = bright;
    frames.back()[0][0][0] = bright;
  }
  Volume<unsigned char> motion;
  testing::internal::CaptureStdout();
  motion = DetectMotionRegionInCardiacSequence(frames);
  testing::internal::GetCapturedStdout();
  // After smoothing, the values around the bright voxel are 0, 2, 0 and 1 in the four frames. The
  // voxel in the corner is not smoothed.
  EXPECT_EQ(motion[1][2][3], 1);
  EXPECT_EQ(motion[2][3][4], 1);
  EXPECT_EQ(motion[1][2][1], 0);
  // The raw changes are 54, 54 and 27, so the mean is 135 / 3.
  EXPECT_EQ(motion[0][0][0], 45);
}
