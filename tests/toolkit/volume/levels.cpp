/*
 * Checks conversions of numbers to grey values and bytes, the reading of raw files behind a
 * header, and the stretching of a row of samples. The expected values also pin down where each
 * function rounds, truncates or clamps.
 */
#include "tests/support/support.h"
#include "toolkit/volume/byte_volumes.h"
#include "toolkit/volume/grey_levels.h"

namespace {

using Bytes = std::vector<unsigned char>;

TEST(GreyScale, runsFromTheLargestValueToTheSmallest) {
  float values[] = {3, 7, 5}, greys[3];
  scaleColor1d(greys, values, 3);
  EXPECT_EQ(std::vector<float>(greys, greys + 3), (std::vector<float>{1, 0, 0.5}));
  // The input is overwritten with its distance from the minimum, here 7 - 3.
  EXPECT_EQ(values[1], 4);
  values[0] = values[1] = values[2] = 2;
  float *rows[] = {values}, *out[] = {greys};
  scaleColor2d(out, rows, 1, 3);
  // Equal values have no range to divide by, and all become 1.
  EXPECT_EQ(greys[2], 1);
}

TEST(ByteVolumes, areScaled) {
  // A maxmode of 1 scales by the largest value, so 300 gives 76.5 and then 77. With -1, only the
  // low byte is kept: 300 - 256 = 44. A larger maxmode is itself the upper limit. A minmode of 1
  // starts at the smallest value, so the last case computes (v + 5) * 255 / 510.
  const short values[] = {-5, 0, 16, 300, 500, 1000};
  const struct {
    int maxmode, minmode;
    Bytes bytes;
  } cases[] = {
      {1, 0, {0, 0, 4, 77, 128, 255}},
      {-1, 0, {251, 0, 16, 44, 244, 232}},
      {4095, 0, {0, 0, 1, 19, 31, 62}},
      {505, 1, {0, 3, 11, 153, 253, 255}},
  };
  for (const auto &c : cases) {
    Bytes bytes(6);
    fit_short2byte(values, bytes.data(), 3, 2, 1, c.maxmode, c.minmode);
    EXPECT_EQ(bytes, c.bytes) << c.maxmode;
  }
  EXPECT_EQ(runHere([] {
              const short dark[] = {-3, -2};
              unsigned char bytes[2];
              fit_short2byte(dark, bytes, 2, 1, 1, 1, 0);
            }).status,
            1);
  const float numbers[] = {-2, 0.5f, 1, 2}, max = 1, min = 0;
  Bytes bytes(4);
  imscale_float(numbers, bytes.data(), 2, 2, 1, &max, &min);
  EXPECT_EQ(bytes, (Bytes{0, 128, 255, 255}));
  EXPECT_EQ(find_maxfloat(numbers, 1, 1, 1), 0);
  EXPECT_EQ(find_minshort(values, 3, 2, 1), -5);
}

TEST(ByteVolumes, areReadBehindAHeader) {
  WorkingFolder folder;
  writeText("bytes",
            "headABCDEF"
            "GHIJKL");
  // The file has 16 bytes and two slices need 12, so the first 4 are skipped.
  const auto volume = read_image8("bytes", 3, 2, 0, 1);
  EXPECT_EQ(std::string(volume.begin(), volume.end()), "ABCDEFGHIJKL");
  EXPECT_EQ(read_image8("bytes", 5, 5, 0, 0).size(), 0u);
  writeFile("shorts", std::vector<short>{0, 1, 3, 2, 4, 8});
  const auto scaled = read_short_image("shorts", 2, 2, 1, 4, 8, 0);
  // The values 3, 2, 4 and 8 are multiplied by 255 / 8 and truncated: 95.6 becomes 95.
  EXPECT_EQ(Bytes(scaled.begin(), scaled.end()), (Bytes{95, 63, 127, 255}));
  unsigned char none[1];
  EXPECT_EQ(mread_short_image("shorts", none, 9, 9, 0, 0, 8, 0), 0);
}

TEST(Stretching, takesTheNearestSamples) {
  const unsigned char samples[] = {10, 20, 40};
  // Output i takes the sample at i / 2, with halves rounded up. The last of the 3 * 2 + 1 entries
  // is 0.
  EXPECT_EQ(stretch_nn(samples, 3, 2), (Bytes{10, 20, 20, 40, 40, 40, 0}));
}

}  // namespace
