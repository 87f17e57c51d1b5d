/*
 * Checks reading, writing, simple voxel operations, point lists and filters on volumes of a few
 * voxels. The helpers build a volume from a flat list and flatten it again, so that whole volumes
 * can be compared in one step. Tests of files create a WorkingFolder before they write. Output and
 * exits are observed through runHere or gtest's capture of the standard output.
 */
#include "toolkit/xyz/volumes.h"

#include <cmath>

#include "tests/support/support.h"
#include "toolkit/xyz/filters.h"
#include "toolkit/xyz/points.h"

using namespace xyz;

namespace {

template <class T>
Volume<T> volumeOf(int x, int y, int z, const std::vector<T> &voxels) {
  // The constructor takes rows before columns, so y comes first. In the flat list x runs fastest,
  // then y, then z, and it must not be longer than x * y * z.
  Volume<T> v(y, x, z);
  std::copy(voxels.begin(), voxels.end(), v.begin());
  return v;
}

template <class T>
std::vector<T> voxels(const Volume<T> &v) {
  return std::vector<T>(v.begin(), v.end());
}

dbox filled(int x, int y, int z, float value) {
  dbox d = new_dbox(x, y, z);
  std::fill(d.begin(), d.end(), value);
  return d;
}

float sumOf(const dbox &d) {
  float sum = 0;
  for (float v : d) sum += v;
  return sum;
}

}  // namespace

TEST(Volumes, SimpleOperations) {
  dbox d = volumeOf<float>(3, 1, 1, {9.99f, 10, 11});
  // The threshold itself counts as above: 10 becomes 255, 9.99 becomes 0.
  threshold_dbox(d, 10);
  EXPECT_EQ(voxels(d), (std::vector<float>{0, 255, 255}));

  bbox b = volumeOf<unsigned char>(4, 1, 1, {255, 3, 1, 0}), out = new_bbox(4, 1, 1);
  // Halves are rounded up, so 255 gives 128 and a voxel of 1 does not vanish.
  half_intensity_bbox(b);
  EXPECT_EQ(voxels(b), (std::vector<unsigned char>{128, 2, 1, 0}));
  // The subtraction wraps around in a byte: 5 - 7 gives 254.
  minux_bbox(volumeOf<unsigned char>(4, 1, 1, {5, 9, 9, 0}),
             volumeOf<unsigned char>(4, 1, 1, {7, 4, 9, 0}), out);
  EXPECT_EQ(voxels(out), (std::vector<unsigned char>{254, 5, 0, 0}));
  // Counts the voxels that differ, not by how much: 128 and 254, 2 and 5, 1 and 0.
  EXPECT_EQ(difference_bbox(b, out), 3);
  // The volume out is the mask on entry and the result on return. Its voxels 254 and 5 take the
  // values 128 and 2 from b; the third stays 0 although b holds 1 there.
  mask_bbox(b, out, 1);
  EXPECT_EQ(voxels(out), (std::vector<unsigned char>{128, 2, 0, 0}));
  EXPECT_EQ(runHere([&] { display_bbox(b); }).out, "128   2   1   0 \n\n");
  EXPECT_EQ(runHere([] { display_signal({1.5f}); }).out, "signal size is 1\n1.500000\n");
}

// For "unshort", mode 0 turns negative values into 0 and mode 1 takes their absolute value; both
// round 2.5 to 3. "short" cuts off the fraction. For "byte", mode 0 scales the range from minimum
// to maximum to 0 to 255, and mode 1 rounds and limits to that range. The maximum is not taken
// below 0: for -4 and -2 it is 0, so -2 becomes 255 * 2 / 4 = 127.5, stored as 127.
TEST(Volumes, WritesEachTypeAndMode) {
  WorkingFolder folder;
  const struct {
    std::vector<float> values;
    const char *type;
    int mode;
    std::vector<int> stored;
    const char *printed;
  } cases[] = {
      {{-3.7f, 2.5f}, "unshort", 0, {0, 3}, ""},
      {{-3.7f, 2.5f}, "unshort", 1, {4, 3}, ""},
      {{-3.7f, 2.5f}, "short", 0, {-3, 2}, ""},
      {{2, 4}, "byte", 0, {0, 255}, "writing byte: max = 4.000000, min = 2.000000\n"},
      {{-4, -2}, "byte", 0, {0, 127}, "writing byte: max = 0.000000, min = -4.000000\n"},
      {{-7, 300, 2.5f}, "byte", 1, {0, 255, 3}, ""},
  };
  for (const auto &c : cases) {
    const dbox d = volumeOf(int(c.values.size()), 1, 1, c.values);
    const Outcome outcome = runHere([&] { write_dbox(d, "v", c.type, c.mode); });
    EXPECT_EQ(outcome.out, c.printed);
    std::vector<int> stored;
    // Both 16-bit types are read back as signed, which makes no difference for the small values
    // used here.
    if (c.type == std::string("byte"))
      for (int v : readFile<unsigned char>("v")) stored.push_back(v);
    else
      for (int v : readFile<short>("v")) stored.push_back(v);
    EXPECT_EQ(stored, c.stored) << c.type << c.mode;
  }
  // Unlike write_dbox, this rounds and then wraps around: 257.6 becomes 258, and 258 - 256 = 2.
  write_image3d(volumeOf<float>(2, 1, 1, {257.6f, 0.4f}), "v", "byte");
  EXPECT_EQ(readFile<unsigned char>("v"), (std::vector<unsigned char>{2, 0}));
}

TEST(Volumes, ReadsFilesAndBoxes) {
  WorkingFolder folder;
  writeFile<unsigned short>("v", {1, 65535, 3});
  // The file holds three values for four voxels, so the last voxel must keep its 7. The value
  // 65535 would come back as -1 if it were read as signed.
  dbox d = filled(2, 2, 1, 7);
  read_dbox(d, "v", "unshort");
  EXPECT_EQ(voxels(d), (std::vector<float>{1, 65535, 3, 7}));

  writeFile("bytes", makeVolume<unsigned char>(
                         3, 4, 2, [](int z, int y, int x) { return 100 * z + 10 * y + x + 1; }));
  bbox box = new_bbox(2, 2, 1);
  // The box covers x from -1 to 0 and y from 2 to 3 in slice 1 of a volume of 4 x 3 x 2. Only (0,
  // 2, 1) lies inside and gives 100 + 20 + 0 + 1 = 121; voxels outside become 0.
  read_small_bbox(box, "bytes", {-1, 0, 2, 3, 1, 1}, 4, 3, 2);
  EXPECT_EQ(voxels(box), (std::vector<unsigned char>{0, 121, 0, 0}));
}

TEST(Volumes, FailuresSayWhatTheyAre) {
  WorkingFolder folder;
  writeText("v", "12345678");
  // The first line promises far more points than the file can hold. The count must be refused
  // before it is used as a size.
  writeText("points", "1000000000\n1,2,3\n");
  // The voxels are equal, so scaling to bytes has no range to divide by and must fail.
  dbox d = new_dbox(2, 1, 1);
  const struct {
    std::function<void()> code;
    const char *out, *err;
  } cases[] = {
      {[&] { read_dbox(d, "missing", "byte"); }, "file open failed: missing\n",
       "missing: No such file or directory\n"},
      {[&] { read_dbox(d, "v", "int"); }, "format error in read_dbox()\n", ""},
      {[&] { read_image3d(d, "v", "unshort"); }, "format error in read_image3d()\n", ""},
      {[&] { write_dbox(d, "v", "int", 0); }, "format error in write_dbox()\n", ""},
      {[&] { write_dbox(d, "v", "unshort", 2); }, "no such choice\n", ""},
      {[&] { write_dbox(d, "v", "byte", 0); },
       "writing byte: max = 0.000000, min = 0.000000\nmax==min!\n", ""},
      {[&] { write_image3d(d, "no/v", "byte"); }, "file can not be opened: no/v\n",
       "no/v: No such file or directory\n"},
      {[] { read_points("missing"); }, "file open failed, read_points(missing)\n",
       "missing: No such file or directory\n"},
      {[] { read_points("points"); }, "",
       "points: the number of points in the first line is missing or invalid\n"},
      {[&] { subsampling_dbox(d, 3, 1); }, "Error in subsampling_dbox(): power should be 1 or 2\n",
       ""},
  };
  for (const auto &c : cases) {
    const Outcome outcome = runHere(c.code);
    EXPECT_EQ(outcome.status, 1) << c.out;
    EXPECT_EQ(outcome.out, c.out);
    EXPECT_EQ(outcome.err, c.err);
  }
  // The refused writes must notice the error before they open the file, or its old content would
  // be lost.
  EXPECT_EQ(readText("v"), "12345678");
}

TEST(Points, TextFilesRoundTrip) {
  WorkingFolder folder;
  write_points({{1, 2, 3}, {4, 5, 6}}, "list");
  EXPECT_EQ(readText("list"), "2\n1,2,3\n4,5,6\n");
  // Announces three points but contains two; the missing one is expected to be zero.
  writeText("list", "3\n1,2,3\n4,5,6\n");
  const points list = read_points("list");
  ASSERT_EQ(list.size(), 3u);
  EXPECT_EQ(list[1].z, 6);
  EXPECT_EQ(list[2].x, 0);
  write_fpoints({{1.25f, -2, 0}}, "list");
  EXPECT_EQ(readText("list"), "1\n1.250000,-2.000000,0.000000\n");
  EXPECT_EQ(read_fpoints("list")[0].x, 1.25f);
}

TEST(Filters, Subsampling) {
  dbox d = new_dbox(5, 5, 5);
  forEachVoxel(extent(d), [&](int x, int y, int z) { d[z][y][x] = 100 * z + 10 * y + x; });
  EXPECT_EQ(voxels(subsampling_dbox(d, 0, 0)), voxels(d));
  // Power 1 keeps every second voxel. A side of 5 gives 5 / 2 = 2 voxels, taken at 0 and 2, so the
  // one at 4 is dropped.
  EXPECT_EQ(voxels(subsampling_dbox(d, 1, 0)),
            (std::vector<float>{0, 2, 20, 22, 200, 202, 220, 222}));

  // The weights of the kernel add up to 1, but at the border some of them fall outside the volume.
  const dbox smooth = subsampling_dbox(filled(16, 16, 16, 28), 1, 0.5f);
  EXPECT_NEAR(smooth[3][3][3], 28, 1e-4);
  EXPECT_LT(smooth[0][3][3], 28);
  const dbox full = subsampling_dbox(filled(16, 16, 16, 28), 0, 0.5f);
  EXPECT_NEAR(full[8][8][8], 28, 1e-4);
  // Without subsampling, a voxel at the border is set to 0 instead of getting a reduced sum.
  EXPECT_EQ(full[0][8][8], 0);
}

TEST(Filters, GaussianMasks) {
  const struct {
    float sigma, vx, vy, vz;
    int x, y, z;
  } cases[] = {{1, 1, 1, 1, 7, 7, 7}, {1, 2, 2, 1, 5, 5, 7}};
  // A sigma of 1 reaches 3 voxels to each side at voxel size 1, and 2 at voxel size 2. The sides
  // are therefore 7 and 5, odd, so that the peak falls on the middle voxel.
  for (const auto &c : cases) {
    const dbox mask = generate_3d_gaussian_mask(c.sigma, c.vx, c.vy, c.vz);
    EXPECT_EQ(mask.columns(), c.x);
    EXPECT_EQ(mask.rows(), c.y);
    EXPECT_EQ(mask.slices(), c.z);
    EXPECT_NEAR(sumOf(mask), 1, 1e-6);
    EXPECT_EQ(std::max_element(mask.begin(), mask.end()), &mask[c.z / 2][c.y / 2][c.x / 2]);
  }
  dbox d = new_dbox(5, 4, 3);
  generate_3d_gaussian_image(d, 3, 2, 1, 2, 1, 1, 2);
  EXPECT_EQ(d[1][2][3], 1);
  // One slice away from the centre is a distance of 2 at this voxel size. With sigma 2 the
  // exponent is -(2 * 2) / (2 * 2 * 2) = -0.5.
  EXPECT_FLOAT_EQ(d[0][2][3], std::exp(-0.5f));
  // The density is normalised: its peak is (2 * pi) to the power of -1.5.
  EXPECT_NEAR(Gaussian(0, 0, 0, 1), 0.0635, 1e-4);
  EXPECT_FLOAT_EQ(Gaussian_Similarity(1, 0, 1, 1), std::exp(-1.0f));
}

TEST(Filters, Correlation) {
  // The mask is not mirrored. The result is 0 wherever the voxels under the mask have a sum of 0 or
  // less.
  dbox d = new_dbox(5, 1, 1), mask = volumeOf<float>(3, 1, 1, {1, 10, 100});
  d[0][0][2] = 1;
  d[0][0][4] = -2;
  testing::internal::CaptureStdout();
  const dbox result = filtering_dbox_with_mask(d, mask);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "z =0\n");
  // At x = 1 the voxel of 1 lies under the weight 100, at x = 2 under 10. At x = 3 the voxels
  // under the mask are 1, 0 and -2 with the sum -1, so the result is 0 instead of 1 - 200.
  EXPECT_EQ(voxels(result), (std::vector<float>{0, 100, 10, 0, 0}));

  dbox constant = filled(4, 4, 4, 28);
  smooth_dbox(constant);
  EXPECT_EQ(constant[1][2][1], 28);
  // x = 3 is on the border, where smoothing leaves 0.
  EXPECT_EQ(constant[1][2][3], 0);
}

TEST(Filters, InterpolationNeedsAWholeCell) {
  const dbox d = volumeOf<float>(3, 2, 2, {1, 3, 5, 7, 9, 11, 13, 15, 17, 19, 21, 23});
  const struct {
    float x, y, z, value;
  } cases[] = {{0, 0, 0, 1},   {0.5f, 0, 0, 2},  {1.25f, 0.5f, 0.25f, 9.5f},
               {2, 0, 0, 0},   {-0.5f, 0, 0, 0}, {0, 1, 0, 0},
               {NAN, 0, 0, 0}, {1e30f, 0, 0, 0}};
  // The voxels follow 1 + 2x + 6y + 12z, so the point (1.25, 0.5, 0.25) gives 1 + 2.5 + 3 + 3 =
  // 9.5. A point on the last plane has no next neighbour and gives 0. NaN and 1e30 must be refused
  // before they are converted to int, which would be undefined.
  for (const auto &c : cases) EXPECT_EQ(interpolate_dbox(d, c.x, c.y, c.z), c.value) << c.x;
}

TEST(Filters, WaveletsForwardAndBack) {
  dbox d = new_dbox(4, 2, 2);
  d[0][0][1] = 9;  // outside the box
  d[0][0][2] = 1;
  // The limits exclude the upper end: x is 2 and 3. Each of the three axes multiplies the single 1
  // by the square root of 1/2, together 0.35355. The second voxel along an axis holds a
  // difference, here negative, so (3, 1, 1) gets the product of three minus signs.
  wt_3d_base_same(d, 2, 4, 0, 2, 0, 2);
  EXPECT_EQ(d[0][0][1], 9);
  EXPECT_FLOAT_EQ(d[0][0][2], 0.35355338f);
  EXPECT_FLOAT_EQ(d[0][0][3], -0.35355338f);
  EXPECT_FLOAT_EQ(d[1][1][3], -0.35355338f);
  iwt_3d_base_same(d, 2, 4, 0, 2, 0, 2);
  EXPECT_NEAR(d[0][0][2], 1, 1e-6);
  EXPECT_NEAR(d[1][1][3], 0, 1e-6);
}
