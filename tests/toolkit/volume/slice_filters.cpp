/*
 * Checks the storing of images as numbers of several types, the smoothing kernels, and the scaling
 * and splitting of intensities. The splitting test builds on itself: the histogram of the volume
 * gives the threshold, and this predicts the binary image.
 */
#include "toolkit/volume/slice_filters.h"

#include <cmath>

#include "tests/support/support.h"

TEST(SliceImages, AreRoundedToTheirType) {
  WorkingFolder folder;
  // The size of the type is the number of bytes per value. Types 1, 2 and -2 clamp to their range,
  // and halves are rounded away from zero, so -2.5 becomes -3. Type -4 keeps fractions.
  const struct {
    int type;
    float value, stored;
  } cases[] = {{1, 255.5, 255}, {1, 254.5, 255},    {1, -0.2f, 0},  {2, 70000, 65535},
               {4, -1.5, -2},   {-2, 40000, 32767}, {-2, -2.5, -3}, {-4, 0.25, 0.25}};
  for (const auto &c : cases) {
    auto image = alloc_img(2, 3), copy = alloc_img(2, 3);
    image[0][1][2] = c.value;
    std::string name = "image";
    put_matrix(name, image[0], 2, 3, c.type);
    EXPECT_EQ(readText(name).size(), 6u * std::abs(c.type));
    get_matrix(name, copy[0], 2, 3, c.type);
    EXPECT_EQ(copy[0][1][2], c.stored) << c.type << ' ' << c.value;
  }
}

TEST(SliceFilters, SmoothTheInterior) {
  const struct {
    int type, reach;
    double centre, corner;  // weights at the centre and at the corner of the kernel
  } cases[] = {{1, 1, 1 / 9., 1 / 9.},
               {2, 1, 1 / 4., 0.25 / 4},
               {3, 2, 1 / 25., 1 / 25.},
               {4, 2, 1 / 11.69092864, 0.16777216 / 11.69092864},
               {5, 3, 1 / 23.88316952, 0.150094635 / 23.88316952}};
  for (const auto &c : cases) {
    // With 13 pixels, even the 7 by 7 window around the pixel 3 steps from the centre just fits
    // into the image.
    auto in = alloc_img(13, 13), out = alloc_img(13, 13), flat = alloc_img(13, 13);
    // A single bright pixel makes each output 100 times the kernel's weight at that offset.
    in[0][6][6] = 100;
    smoothing(in[0], out[0], 13, 13, c.type);
    EXPECT_FLOAT_EQ(out[0][6][6], 100 * c.centre);
    EXPECT_FLOAT_EQ(out[0][6 - c.reach][6 + c.reach], 100 * c.corner);
    std::fill(flat.begin(), flat.end(), 50);
    smoothing(flat[0], out[0], 13, 13, c.type);
    for (float value : out) EXPECT_NEAR(value, 50, 1e-4);
  }
}

TEST(SliceFilters, ScaleAndSplit) {
  auto image = alloc_img(1, 4), out = alloc_img(1, 4);
  std::copy_n(std::vector<float>{-5, 0, 255, 510}.begin(), 4, image.begin());
  EXPECT_EQ(Scale2Char(image[0], out[0], 1, 4), 510);
  // The factor is 255 / 510, so 255 gives 127.5, which is rounded up. Negative values become 0.
  EXPECT_EQ(std::vector<float>(out.begin(), out.end()), (std::vector<float>{0, 0, 128, 255}));
  image[0][0][3] = 255.7f;
  auto bytes = alloc_3Dchar(1, 4, 1);
  Scale2Char3D(image, bytes, 0);
  EXPECT_EQ(bytes[0][0][3], 255);

  // Two groups of intensities: the threshold is the last bin below the upper group.
  Volume<unsigned char> volume(10, 10, 2), binary(10, 10, 2);
  for (int i = 0; i < 200; i++) volume.data()[i] = i < 50 ? 0 : i < 120 ? 20 + i % 3 : 180 + i % 5;
  float histogram[256], mean, deviation;
  // The 50 zeros are not counted, which leaves 70 + 80 voxels.
  EXPECT_EQ(histogram3D(volume, histogram), 150);
  const float threshold = select_threshold(histogram);
  EXPECT_EQ(threshold, 179);
  // The result is the ratio of the mean above the threshold to the mean below it.
  EXPECT_NEAR(histo_mean(histogram, threshold), 182 / 21., 0.01);
  // No voxel is brighter than 200, so there is no upper mean.
  EXPECT_EQ(histo_mean(histogram, 200), 1e25f);
  MeanStd(histogram, 180, &mean, &deviation);
  EXPECT_FLOAT_EQ(mean, 182);
  // The values 180 to 184 are equally frequent, so the variance is (4 + 1 + 0 + 1 + 4) / 5 = 2.
  EXPECT_NEAR(deviation, std::sqrt(2), 1e-4);
  BinaryImg3D(volume, binary, "n");
  for (int i = 0; i < 200; i++) EXPECT_EQ(binary.data()[i], volume.data()[i] >= 179 ? 255 : 0) << i;
}
