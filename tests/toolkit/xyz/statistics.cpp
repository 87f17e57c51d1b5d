/*
 * Checks routines for boxes, masks, histograms, matrices, transformations, principal components
 * and clustering on inputs small enough to work out by hand. The helpers copy a matrix or a box
 * into a plain vector, so that one comparison covers the whole result. Calls expected to end the
 * program go through runHere, which yields the exit status and the text printed. Tests that write
 * files create a WorkingFolder first.
 */
#include "toolkit/xyz/statistics.h"

#include "tests/support/support.h"
#include "toolkit/xyz/clustering.h"
#include "toolkit/xyz/principal_components.h"
#include "toolkit/xyz/transformations.h"

using namespace xyz;

namespace {

// The elements are given row by row: with 2 rows and 3 columns, the fourth one becomes M[1][0].
// The copy relies on contiguous rows and is not bounded, so the list must not hold more than rows
// * cols elements.
DenseMatrix matrix(int rows, int cols, const std::vector<double> &elements) {
  DenseMatrix M(rows, cols);
  std::copy(elements.begin(), elements.end(), M[0]);
  return M;
}

std::vector<double> elements(const DenseMatrix &M) {
  return std::vector<double>(M[0], M[0] + M.rows * M.cols);
}

std::vector<int> bounds(const Box &box) {
  return {box.x0, box.x1, box.y0, box.y1, box.z0, box.z1};
}

}  // namespace

// The expected boxes include both ends and leave a margin of 4, cut off at the volume: 30 gives 26
// to 34, but 1 gives 0 to 5. The second function leaves only 2 below y. The third widens the
// shorter of the x and y sides equally at both ends, without cutting: y from 6 to 44 is 38 long,
// so x from 6 to 24 grows by 10 at each end to -4 to 34. Without content, each range is 0 to -1.
TEST(Statistics, BoxesAroundTheContent) {
  const struct {
    std::vector<Ivector3d> content;
    std::vector<int> box, narrowBelowY, sameSides;
  } cases[] = {
      {{{30, 20, 10}}, {26, 34, 16, 24, 6, 14}, {26, 34, 18, 24, 6, 14}, {26, 34, 16, 24, 6, 14}},
      {{{1, 1, 1}, {63, 1, 1}}, {0, 63, 0, 5, 0, 5}, {0, 63, 0, 5, 0, 5}, {0, 63, -29, 34, 0, 5}},
      {{{10, 10, 9}, {20, 40, 9}},
       {6, 24, 6, 44, 5, 13},
       {6, 24, 8, 44, 5, 13},
       {-4, 34, 6, 44, 5, 13}},
      {{}, {0, -1, 0, -1, 0, -1}, {0, -1, 0, -1, 0, -1}, {0, -1, 0, -1, 0, -1}},
  };
  for (const auto &c : cases) {
    dbox d = new_dbox(64, 64, 40);
    bbox b = new_bbox(64, 64, 40);
    for (const Ivector3d &p : c.content) {
      // A negative fraction checks that content means any value other than 0, not just positive
      // values or whole numbers.
      d[p.z][p.y][p.x] = -0.5f;
      b[p.z][p.y][p.x] = 1;
    }
    EXPECT_EQ(bounds(get_a_smaller_size(d)), c.box);
    EXPECT_EQ(bounds(get_a_smaller_size_bbox(b)), c.narrowBelowY);
    EXPECT_EQ(bounds(get_a_smaller_size_bbox_samexysize(b)), c.sameSides);
  }
}

// The centre of an unshifted mask of odd size has ring 1, and the corner of a mask of size 5 lies
// outside the rings and gets 0. The two functions number rings differently: a voxel one step away
// along two axes is in ring 2 of the first and ring 3 of the second. Shifting the centre by one
// voxel moves the middle voxel from ring 1 to ring 2.
TEST(Statistics, RingMasks) {
  const struct {
    bbox mask;
    int x, y, z, ring;
  } cases[] = {
      {generate_rotation_invariant_mask(3), 1, 1, 1, 1},
      {generate_rotation_invariant_mask(3), 0, 1, 0, 2},
      {generate_rotation_invariant_mask(3), 0, 0, 0, 3},
      {generate_rotation_invariant_mask(2), 0, 1, 0, 1},
      {generate_rotation_invariant_mask(5), 0, 0, 0, 0},
      {generate_rotation_invariant_mask_shift(5, 0, 0, 0), 2, 2, 2, 1},
      {generate_rotation_invariant_mask_shift(5, 0, 0, 0), 2, 1, 1, 3},
      {generate_rotation_invariant_mask_shift(5, 1, 0, 0), 2, 2, 2, 2},
      {generate_rotation_invariant_mask_shift(1, 0, 0, 0), 0, 0, 0, 1},
  };
  for (const auto &c : cases) EXPECT_EQ(c.mask[c.z][c.y][c.x], c.ring) << c.mask.rows() << c.x;
}

TEST(Statistics, Histograms) {
  dbox d = new_dbox(5, 1, 1), positive = new_dbox(5, 1, 1);
  const float values[] = {0.4f, 0.6f, 1.49f, 127, 300};
  std::copy(values, values + 5, d.begin());
  const std::vector<float> all = calculate_histogram(d);  // 300 has no bin
  // Values are rounded to the nearest bin: 0.4 goes to bin 0, 0.6 and 1.49 to bin 1. The shares
  // are taken of the 4 voxels that have a bin, not of all 5, hence 1/4 and 2/4.
  EXPECT_FLOAT_EQ(all[0], 0.25f);
  EXPECT_FLOAT_EQ(all[1], 0.5f);
  bbox mask = new_bbox(5, 1, 1);
  // An empty mask selects no voxels, and the result must be 0 rather than the NaN of 0 / 0.
  EXPECT_EQ(calculate_histogram_mask(d, mask)[0], 0);
  // Selects 1.49 and 127, so bins 1 and 127 get half each.
  mask[0][0][2] = mask[0][0][3] = 1;
  const std::vector<float> masked = calculate_histogram_mask128(d, mask);
  EXPECT_EQ(masked.size(), 128u);
  EXPECT_EQ(masked[1], 0.5f);
  EXPECT_EQ(masked[127], 0.5f);
  positive[0][0][3] = 1;
  EXPECT_EQ(histogram_gi(d, positive)[0][127][0], 1);
  EXPECT_EQ(vec_dist2(values + 3, values + 4, 1), 173 * 173);
}

TEST(Statistics, GradientAndBoundary) {
  dbox d = new_dbox(12, 5, 5);
  forEachVoxel(extent(d), [&](int x, int y, int z) { d[z][y][x] = x < 6 ? 0 : 10; });
  const dbox gradient = calculate_3d_gradient_dd(d), boundary = calculate_brainboundary(d);
  // The step from 0 to 10 lies between x = 5 and x = 6, and the central difference at 5 is (10 -
  // 0) / 2. On the border, where a neighbour is missing, the gradient is 0.
  EXPECT_EQ(gradient[2][2][5], 5);
  EXPECT_EQ(gradient[2][0][5], 0);
  const float expected[] = {0, 0, 0, 0, 102, 204, 204, 102, 0, 0, 0, 0};
  for (int x = 0; x < 12; x++) EXPECT_NEAR(boundary[2][2][x], expected[x], 1e-3) << x;
  EXPECT_EQ(image_similarity(d, d), 0);
  // The voxels with x < 6 are 0 in both volumes and do not count. An average over the whole volume
  // would be 5.
  EXPECT_EQ(image_similarity(d, new_dbox(12, 5, 5)), 10);

  // A sum in single precision would lose the small values.
  dbox uneven = new_dbox(3, 1, 1);
  std::fill(uneven.begin(), uneven.end(), 1);
  // This is 2 to the power of 24, from where a float can no longer take up an added 1. The exact
  // mean is 16777218 / 3 = 5592406; a float sum would stay at 16777216 and give about 5592405.5.
  uneven[0][0][0] = 16777216;
  EXPECT_EQ(image_similarity(uneven, new_dbox(3, 1, 1)), 5592406);
}

TEST(Matrices, InverseProductAndPrint) {
  DenseMatrix inverse(2, 2);
  // The return value tells the two ways apart: 1 for the inverse of a square matrix, 0 for the
  // pseudo-inverse further down.
  EXPECT_EQ(Mat_Inverse_Singular(matrix(2, 2, {4, 0, 0, 2}), inverse), 1);
  EXPECT_EQ(elements(inverse), (std::vector<double>{0.25, 0, 0, 0.5}));
  EXPECT_EQ(Mat_times_Mat(matrix(1, 2, {1, 2}), matrix(2, 1, {3, 4}))[0][0], 11);
  set_I_matrix(inverse);
  EXPECT_EQ(runHere([&] { xyz::Mat_Print(inverse); }).out,
            "[\n  1.000000000000,  0.000000000000,;\n  0.000000000000,  1.000000000000,;\n]\n");
  // The inner sizes 3 and 2 differ. The exact output also proves that the returned matrix has no
  // data, since otherwise "a product" would follow.
  EXPECT_EQ(runHere([&] {
              if (Mat_times_Mat(DenseMatrix(2, 3), DenseMatrix(2, 3)).data) puts("a product");
            }).out,
            "can not multiply A and B\n");

  const Outcome singular = runHere([&] {
    Mat_Inverse_Singular(matrix(2, 2, {1, 2, 2, 4}), inverse);
  });
  EXPECT_EQ(singular.status, 1);
  // rfind with position 0 can only match at the start, so this tests a prefix and leaves the rest
  // of the output open.
  EXPECT_EQ(singular.out.rfind("singular matrix\n", 0), 0u);

  testing::internal::CaptureStdout();
  // The caller provides the result with rows and columns swapped. For A with the rows (1, 0), (0,
  // 2), (0, 0), the product of A transposed and A is diagonal with 1 and 4; its inverse times A
  // transposed gives 1 and 2 / 4 = 0.5.
  DenseMatrix pseudo(2, 3);
  EXPECT_EQ(Mat_Inverse_Singular(matrix(3, 2, {1, 0, 0, 2, 0, 0}), pseudo), 0);
  EXPECT_EQ(testing::internal::GetCapturedStdout().rfind("At\n[\n", 0), 0u);
  EXPECT_EQ(elements(pseudo), (std::vector<double>{1, 0, 0, 0, 0.5, 0}));
}

TEST(Transformations, FilesAndFlirtMatrices) {
  WorkingFolder folder;
  transformation t = new_transformation(), back = new_transformation();
  t.M = matrix(3, 3, {1, 2, 3, 4, 5, 6, 7, 8, 9});
  t.center1 = {1, 2, 3};
  t.center2 = {4, 5, 6};
  write_transformation("t", t);
  // Nine elements of 8 bytes and two centres of three 4-byte coordinates: 72 + 24.
  EXPECT_EQ(readText("t").size(), 96u);
  read_transformation(back, "t");
  EXPECT_EQ(elements(back.M), elements(t.M));
  EXPECT_EQ(back.center1.y, 2);
  EXPECT_EQ(back.center2.z, 6);

  writeText("flirt", "1 0.5 0 9.375\n0 1 0 0\n0 0 1 3\n0 0 0 1\n");
  testing::internal::CaptureStdout();
  read_transformation_fsl(t, "flirt");
  adjust_fsl_transform_to_myformat(t, 256, 256, 124);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "image size is 256,256,124\n");
  EXPECT_EQ(t.center1.z, 62);
  // The centres must not change the mapping. The translation of 9.375 mm along x and 3 mm along
  // z is 10 and 2 voxels.
  const Fvector3d p = fpoint_affine_transform(t.M, t.center2, Fvector3d{10, 20, 30} - t.center1);
  // x is 10 + 0.5 * 20 + 10 = 30 and z is 30 + 2 = 32.
  EXPECT_EQ(p.x, 30);
  EXPECT_EQ(p.y, 20);
  EXPECT_EQ(p.z, 32);

  write_matrix(matrix(2, 3, {1, 2, 3, 4, 5, 6}), "m");
  // Two sizes and six elements, 4 bytes each.
  EXPECT_EQ(readText("m").size(), 32u);
  EXPECT_EQ(elements(read_matrix("m")), (std::vector<double>{1, 2, 3, 4, 5, 6}));
  // A negative size, a size that needs 9 elements where only 6 follow, and one too large for an
  // int must be refused alike.
  for (float rows : {-2.0f, 3.0f, 1e30f}) {
    writeFile<float>("m", {rows, 3, 1, 2, 3, 4, 5, 6});
    EXPECT_EQ(runHere([] { read_matrix("m"); }).err,
              "m: the matrix size at the start of the file is invalid\n");
  }
}

// The voxels are numbered from 1 to 27, so a result tells which voxel it came from. Going forward,
// voxel 0 reads x = 1 and gets 2, while the last voxel reads beyond the volume and gets 0. With
// the inverse, the last voxel reads (1, 2, 2), which is 26; interpolation gives 0 there, because y
// and z have no further neighbour.
TEST(Transformations, OfVolumes) {
  bbox source = new_bbox(3, 3, 3), out = new_bbox(3, 3, 3);
  forEachVoxel(extent(source),
               [&](int x, int y, int z) { source[z][y][x] = 9 * z + 3 * y + x + 1; });
  transformation t = new_transformation();
  set_I_matrix(t.M);
  t.center2 = {1, 0, 0};
  const struct {
    bool inverse, interpolation;
    int first, last;
  } cases[] = {{false, false, 2, 0}, {true, false, 0, 26}, {false, true, 2, 0}, {true, true, 0, 0}};
  for (const auto &c : cases) {
    perform_global_image_transformation(source, out, c.inverse, c.interpolation, t);
    EXPECT_EQ(out[0][0][0], c.first);
    EXPECT_EQ(out[2][2][2], c.last);
  }
  // A singular matrix is accepted unless its inverse is needed.
  clear_matrix(t.M);
  perform_global_image_transformation(source, out, false, false, t);
  // With a matrix of zeros each voxel reads the point center2, (1, 0, 0), which holds 2.
  EXPECT_EQ(out[2][2][2], 2);
  EXPECT_EQ(
      runHere([&] { perform_global_image_transformation(source, out, true, false, t); }).status, 1);
}

// Each column of X is a sample. The deviations -2, 0, 2 have the variance 8 / (3 - 1) = 4, and 1,
// -1 have 2 / (2 - 1) = 2. The second case has more rows than samples and still yields two
// eigenvalues, one for each sample.
TEST(PrincipalComponents, BothMethods) {
  const struct {
    DenseMatrix X;
    std::vector<double> mean;
    double first;
  } cases[] = {{matrix(2, 3, {0, 2, 4, 0, 0, 0}), {2, 0}, 4},
               {matrix(3, 2, {1, -1, 0, 0, 0, 0}), {0, 0, 0}, 2}};
  for (const auto &c : cases) {
    DenseMatrix P;
    std::vector<double> eigenvalues, mean;
    PrincipalComponentAnalysis(c.X, P, eigenvalues, mean);
    EXPECT_EQ(mean, c.mean);
    ASSERT_EQ(eigenvalues.size(), 2u);
    EXPECT_NEAR(eigenvalues[0], c.first, 1e-5);
    EXPECT_NEAR(eigenvalues[1], 0, 1e-5);
    // The sign of an eigenvector is arbitrary, so only its size is compared.
    EXPECT_NEAR(std::abs(P[0][0]), 1, 1e-6);
    EXPECT_NEAR(P[1][0], 0, 1e-6);
    for (double element : elements(P)) EXPECT_LE(std::abs(element), 1.001);  // no division by 0
  }
  // The share is taken of the square roots, here 3, 2 and 1 with the sum 6. One of them reaches 3
  // / 6 = 0.5, but 0.6 needs two, 5 / 6. A share that cannot be reached keeps all three.
  EXPECT_EQ(clip({9, 4, 1}, 0.5), 1);
  EXPECT_EQ(clip({9, 4, 1}, 0.6), 2);
  EXPECT_EQ(clip({9, 4, 1}, 2), 3);

  const Outcome single = runHere([] {
    DenseMatrix P;
    std::vector<double> eigenvalues, mean;
    PrincipalComponentAnalysis(DenseMatrix(3, 1), P, eigenvalues, mean);
  });
  EXPECT_EQ(single.status, 1);
  EXPECT_EQ(single.out, "you have too small samples\n");
}

TEST(Clustering, OfHistograms) {
  std::vector<float> histogram(256);
  for (int level : {40, 90, 150, 220}) histogram[level] = 0.25f;
  // The histogram has four peaks, but only the upper three centres are returned; the one near 40
  // is left out.
  const std::vector<float> three = fcm(histogram.data(), 256);
  ASSERT_EQ(three.size(), 3u);
  EXPECT_NEAR(three[0], 90, 2);
  EXPECT_NEAR(three[1], 150, 2);
  EXPECT_NEAR(three[2], 220, 2);

  std::vector<float> plain, prior;
  testing::internal::CaptureStdout();
  plain = fcm_center_no(histogram.data(), 256, 4);
  const std::string changes = testing::internal::GetCapturedStdout();
  EXPECT_EQ(std::count(changes.begin(), changes.end(), '\n'), 3) << changes;
  testing::internal::CaptureStdout();
  // A prior of 1 for each of the four clusters must change nothing, neither the printed progress
  // nor the centres.
  const float certain[] = {1, 1, 1, 1};
  prior = fcm_center_no_prior(histogram.data(), 256, 4, certain, 5);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), changes);
  EXPECT_EQ(prior, plain);
  EXPECT_NEAR(plain[0], 40, 2);

  // If the histogram contains only zeros, the centres keep their initial values.
  EXPECT_EQ(fcm(std::vector<float>(256).data(), 256), (std::vector<float>{74, 138, 202}));
}

TEST(Clustering, OfVectors) {
  // The number of elements sets the number of clusters. With a single cluster the centre is the
  // plain mean, here (6 / 3, 3 / 3).
  FeatureVectors centre(1);
  testing::internal::CaptureStdout();
  vectorfcm_center_no({{0, 0}, {2, 0}, {4, 3}}, centre);
  EXPECT_EQ(testing::internal::GetCapturedStdout().rfind("2.000000 1.000000 \n", 0), 0u);
  EXPECT_EQ(centre[0], (std::vector<float>{2, 1}));

  // A sum in single precision would lose the small values.
  testing::internal::CaptureStdout();
  vectorfcm_center_no({{16777216}, {1}, {1}}, centre);
  testing::internal::GetCapturedStdout();
  EXPECT_EQ(centre[0][0], 5592406);
}
