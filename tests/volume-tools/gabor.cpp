#include "lib/volume/gabor.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "tests/support/support.h"

namespace {

using Bytes = std::vector<unsigned char>;

Bytes readBytes(const std::string &name) {
  return readFile<unsigned char>(name);
}

double strength(const Features &features, int channel, int r, int c) {
  return std::hypot(features.real[channel][r][c], features.imaginary[channel][r][c]);
}

// Stripes perpendicular to `direction`, an angle in radians. Direction 0 points to higher row
// indices.
ByteImage stripes(int side, double frequency, double direction) {
  ByteImage image(side, side, 1);
  for (int r = 0; r < side; r++)
    for (int c = 0; c < side; c++) {
      const double along = r * std::cos(direction) + c * std::sin(direction);
      image[0][r][c] = 128 + 100 * std::cos(2 * M_PI * frequency * along);
    }
  return image;
}

}  // namespace

TEST(Gabor, FiltersRespondToTheirFrequencyAndOrientation) {
  GaborBank bank;
  bank.halfWidth = 60;
  const struct { int scale, orientation; } cases[] = {{0, 1}, {1, 3}, {2, 5}, {3, 0}};
  for (const auto &c : cases) {
    const auto image = stripes(256, 0.025 * (1 << c.scale), c.orientation * M_PI / 6);
    const Features features = GetGaborFeatureOfOneImage(bank, image);
    int strongest = 0;
    for (int channel = 0; channel < bank.channels(); channel++)
      if (strength(features, channel, 128, 128) > strength(features, strongest, 128, 128))
        strongest = channel;
    EXPECT_EQ(strongest, c.scale * 6 + c.orientation);
  }

  // The response to a step between two columns is strongest at the step.
  ByteImage image(128, 128, 1);
  for (int r = 0; r < 128; r++) std::fill_n(&image[0][r][64], 64, 100);
  const Features features = GetGaborFeatureOfOneImage(bank, image);
  int strongest = 32;
  for (int c = 32; c < 96; c++)
    if (strength(features, 3, 64, c) > strength(features, 3, 64, strongest)) strongest = c;
  EXPECT_NEAR(strongest, 63.5, 0.5);
}

// The response to a single bright pixel is the filter itself, with a weight that grows with its
// frequency.
TEST(Gabor, LowFrequenciesHaveLessWeight) {
  GaborBank bank;
  bank.halfWidth = 3;
  ByteImage image(16, 32, 1);
  image[0][5][20] = 1;
  const Features features = GetGaborFeatureOfOneImage(bank, image);
  for (int scale = 0; scale < 4; scale++) {
    const double weight = std::exp((scale - 3) / 72.0);
    const ComplexMatrix filter = Gabor(bank, scale, 2);
    EXPECT_NEAR(features.real[scale * 6 + 2][6][18], weight * filter.real[4][1], 1e-9);
    EXPECT_NEAR(features.imaginary[scale * 6 + 2][6][18], weight * filter.imaginary[4][1], 1e-9);
  }
}

TEST(Gabor, RemovesTheMeanOfTheFiltersOnRequest) {
  GaborBank bank;
  bank.halfWidth = 20;
  const auto sum = [&] {
    const ComplexMatrix filter = Gabor(bank, 2, 1);
    return std::accumulate(filter.real[0], filter.real[0] + 41 * 41, 0.0);
  };
  EXPECT_NEAR(sum(), 0, 1e-12);
  bank.removesMean = false;
  EXPECT_GT(std::fabs(sum()), 1e-6);
}

TEST(Gabor, OrientationsRotateWithTheDirectionFromTheCentre) {
  GaborBank bank;
  Features features(9, 9, bank.channels());
  for (int channel = 0; channel < bank.channels(); channel++)
    for (int p = 0; p < 81; p++) {
      features.real[channel][0][p] = channel % 6 + 1;
      features.imaginary[channel][0][p] = 10 * (channel % 6 + 1);
    }
  CalculateGaborRotationInvariants_ToProbeCenter(bank, {4, 4}, features);
  const struct {
    int r, c;
    double real[6], imaginary[6];
  } cases[] = {
      {4, 4, {1, 2, 3, 4, 5, 6}, {10, 20, 30, 40, 50, 60}},
      {8, 4, {1, 2, 3, 4, 5, 6}, {10, 20, 30, 40, 50, 60}},
      // A quarter turn shifts the features by three orientations, half a turn by all six.
      {4, 8, {4, 5, 6, 1, 2, 3}, {40, 50, 60, -10, -20, -30}},
      {0, 4, {1, 2, 3, 4, 5, 6}, {-10, -20, -30, -40, -50, -60}},
      // An eighth of a turn falls between two orientations.
      {6, 6, {2.5, 3.5, 4.5, 5.5, 3.5, 1.5}, {25, 35, 45, 55, 25, -15}},
  };
  for (const auto &c : cases)
    for (int n = 0; n < 6; n++) {
      EXPECT_NEAR(features.real[6 + n][c.r][c.c], c.real[n], 1e-5) << c.r << c.c;
      EXPECT_NEAR(features.imaginary[6 + n][c.r][c.c], c.imaginary[n], 1e-4) << c.r << c.c;
    }
}

TEST(Gabor, PolarFeaturesCoverTheHalfAboveTheCentre) {
  GaborBank bank;
  bank.halfWidth = 5;
  const ByteImage image = stripes(32, 0.1, 0.3);
  const Fvector2d centre = {20, 16};
  const Features features = GetGaborFeatureOfOneImage_ThroughPolarCoordinate(bank, image, centre);
  const Features polar = GetGaborFeatureOfOneImage(bank, polarImage(image, centre));
  // Pixel (8, 16) is 12 pixels straight above the centre. Radii and angles are stored in reverse
  // order.
  EXPECT_EQ(features.real[3][8][16], polar.real[3][31 - 12][31 - 16]);
  EXPECT_EQ(features.imaginary[9][8][16], polar.imaginary[9][31 - 12][31 - 16]);
  for (int channel = 0; channel < bank.channels(); channel++)
    EXPECT_EQ(strength(features, channel, 28, 16), 0);
}

// At 120 degrees and radius 2, the exact position is one row up. Rounding the angle to single
// precision moves the position slightly further, so the pixel two rows up is read.
TEST(Gabor, OnlyTheAngleIsRoundedToSinglePrecision) {
  ByteImage image(12, 12, 1);
  image[0][8][7] = 1;
  EXPECT_EQ(polarImage(image, {10, 6})[0][11 - 2][11 - 2], 1);
}

TEST(OrientedFilterEdges, FindAStepButNothingInAConstantImage) {
  WorkingFolder folder;
  for (const bool texture : {false, true}) {
    const std::vector<std::string> more = texture ? std::vector<std::string>{"-G"}
                                                  : std::vector<std::string>{},
                                   arguments =
                                       with({"in", "out", "-S", "256,256", "-w", "30"}, more);

    writeFile("in", Bytes(256 * 256, 90));
    EXPECT_EQ(run("oriented-filter-edges", arguments).status, 0);
    EXPECT_EQ(readBytes("out"), Bytes(256 * 256, 0));
    EXPECT_EQ(exists("Features.0_0.img"), texture);
    if (texture) {
      EXPECT_EQ(readBytes("Features.3_5.img"), Bytes(256 * 256, 128));
    }

    writeFile("in", makeVolume<unsigned char>(256, 256, 1,
                                              [](int, int, int c) { return c < 128 ? 40 : 160; }));
    EXPECT_EQ(run("oriented-filter-edges", arguments).status, 0);
    const Bytes edges = readBytes("out"), carved = readBytes("CarvedImg.img"),
                smooth = readBytes("SmoothedImg.img");
    const unsigned char *row = &edges[100 * 256];
    // The texture response peaks at the step, so its slopes give one edge on each side.
    EXPECT_NEAR(std::max_element(row + 20, row + 236) - row, 127.5, texture ? 16 : 1);
    for (size_t p = 0; p < edges.size(); p++)
      ASSERT_EQ(carved[p], std::min(255, smooth[p] + edges[p] / 2));
  }
}

TEST(OrientedFilterEdges, SmoothFirst) {
  WorkingFolder folder;
  // Low-pass filter on a 2 x 2 image; the values were computed by hand.
  writeFile("in", Bytes{200, 0, 0, 0});
  run("oriented-filter-edges", {"in", "out", "-S", "2,2"});
  EXPECT_EQ(readBytes("SmoothedByFourier.img"), (Bytes{158, 19, 19, 2}));
  // Near a bright pixel, some values are slightly negative.
  writeFile("in", Bytes{0, 0, 0, 200, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
  run("oriented-filter-edges", {"in", "out", "-S", "4,4"});
  EXPECT_EQ(readBytes("SmoothedByFourier.img"),
            (Bytes{9, 11, 9, 135, 0, 0, 2, 9, 0, 0, 0, 11, 2, 0, 0, 9}));

  // With the centre far to the left, the short axis of the median window runs from column to
  // column.
  writeFile("in", makeVolume<unsigned char>(4, 8, 1, [](int, int r, int c) {
              return 60 + 37 * (r + 1) * (c + 3) % 120;
            }));
  run("oriented-filter-edges", {"in", "out", "-S", "4,8", "-M", "0,2", "-C", "0,-1000000"});
  const Bytes before = readBytes("SmoothedByFourier.img"), after = readBytes("SmoothedImg.img");
  for (int r = 0; r < 4; r++)
    for (int c = 0; c < 8; c++) {
      Bytes window(&before[r * 8 + std::max(0, c - 2)], &before[r * 8 + std::min(7, c + 2)] + 1);
      std::sort(window.begin(), window.end());
      EXPECT_EQ(after[r * 8 + c], window[window.size() / 2 - 1]) << r << c;
    }
  // There is no direction at the centre itself, so that pixel becomes 0.
  run("oriented-filter-edges", {"in", "out", "-S", "4,8", "-M", "0,0", "-C", "2,3"});
  Bytes expected = before;
  expected[2 * 8 + 3] = 0;
  EXPECT_EQ(readBytes("SmoothedImg.img"), expected);
}

TEST(OrientedFilterEdges, RejectImpossibleSizes) {
  WorkingFolder folder;
  writeFile("in", Bytes(16, 1));
  const struct {
    const char *option, *value, *message;
  } cases[] = {
      {"-S", "0,4", "in: a slice cannot have 0 x 4 voxels\n"},
      {"-e", "x",
       "option -e: 'x' is not a number and counts as 0\noption -e: must be greater than 0, not "
       "0\n"},
      {"-C", "1,nan", "option -C: '1,nan' is not a valid value\n"},
      {"-w", "-1", "option -w: the half-width cannot be -1\n"},
      {"-M", "2,-1", "option -M: the window cannot have half-widths of 2 and -1\n"},
  };
  for (const auto &c : cases) {
    const Outcome outcome = run("oriented-filter-edges", {"in", "out", c.option, c.value});
    EXPECT_EQ(outcome.status, 1);
    EXPECT_EQ(outcome.err, c.message);
  }
  EXPECT_EQ(run("oriented-filter-edges", {"none", "out"}).err, "none: No such file or directory\n");
  EXPECT_FALSE(exists("SmoothedByFourier.img"));
  writeFile("SmoothedImg.img", Bytes(16, 1));
  expectRefusal("oriented-filter-edges", {"SmoothedImg.img", "out", "-S", "4,4"});
  EXPECT_EQ(readBytes("SmoothedImg.img"), Bytes(16, 1));
  EXPECT_EQ(run("oriented-filter-edges", {"in", "out", "-S", "4,4", "-G", "-w", "2"}).err,
            "option -w: must be below 2 for this image, or no edge is found\n");
}
