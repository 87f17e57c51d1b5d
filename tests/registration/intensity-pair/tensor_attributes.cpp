/*
 * Tests the steps that turn tensors into the attributes of driving voxels: sampling, anisotropy,
 * smoothing and the choice of thresholds. The volumes are tiny and filled so that each expected
 * number can be worked out by hand.
 */
#include "registration/intensity-pair/tensor_attributes.h"

#include "tests/support/support.h"

TEST(TensorAttributes, SamplesAreMeansOfBlocks) {
  Volume<DTItensor> tensors(5, 5, 3);
  // The diagonal elements hold the voxel's row, column and slice, so a mean tells which voxels
  // went into it.
  for (int k = 0; k < 3; k++)
    for (int i = 0; i < 5; i++)
      for (int j = 0; j < 5; j++) tensors[k][i][j] = {float(i), float(j), float(k), 1, 2, 3};
  const auto means = DownSampleDTI(tensors, 3, 2, 1.5f);
  // Row 1 is the mean of rows 1 and 2, column 2 that of columns 3 and 4, slice 1 that of slices 1
  // and 2.
  EXPECT_EQ(means[1][1][2].Dxx, 1.5f);
  EXPECT_EQ(means[1][1][2].Dyy, 3.5f);
  EXPECT_EQ(means[1][1][2].Dzz, 1.5f);
  EXPECT_EQ(means[1][1][2].Dyz, 3);
  const auto single = DownSampleDTI(tensors, 3, 2, 1.5f, TensorSampling::single);
  // A single sample is the first voxel of the block instead of its mean: row 1 and column 3.
  EXPECT_EQ(single[1][1][2].Dxx, 1);
  EXPECT_EQ(single[1][1][2].Dyy, 3);
}

TEST(TensorAttributes, AnisotropyIsComputedFromThreeBytes) {
  // The expected byte is 255 times the root of the squared deviations from the mean over the
  // squared values. For 200, 100 and 50 this is 255 * sqrt(11667 / 52500) = 120. The last case,
  // with zeros throughout, must give 0 although the divisor is 0.
  const struct {
    DTIattribute attribute;
    int anisotropy;
  } cases[] = {{{{100, 100, 100}, {}, {}, 0, 0, 0}, 0},
               {{{200, 100, 50}, {}, {}, 0, 0, 0}, 120},
               {{{255, 0, 0}, {}, {}, 0, 0, 0}, 208},
               {{}, 0}};
  Volume<DTIattribute> attributes(1, 4, 1);
  for (int j = 0; j < 4; j++) attributes[0][0][j] = cases[j].attribute;
  const auto FA = GetFAfromAttribute(attributes);
  for (int j = 0; j < 4; j++) EXPECT_EQ(FA[0][0][j], cases[j].anisotropy);
}

TEST(TensorAttributes, SmoothingSpreadsASingleVoxel) {
  Volume<unsigned char> volume(12, 11, 10);
  volume[5][6][4] = 255;
  const auto smooth = Smoothing3dUCimageWithGuassian(volume, 0.8f);
  // With a sigma of 0.8, a direct neighbour gets exp(-1 / 1.28) = 0.46 of the middle's weight and
  // a diagonal one 0.21, hence about 15 and 7 beside 32.
  EXPECT_EQ(smooth[5][6][4], 32);
  EXPECT_EQ(smooth[5][7][4], 15);
  EXPECT_EQ(smooth[4][6][3], 7);
  EXPECT_EQ(smooth[5][8][6], 0);
}

// Up to 30% of the driving voxels are selected by tensor edges, and up to 90% by tensor or
// anisotropy edges.
TEST(TensorAttributes, ThresholdsSelectDrivingVoxelsByThreeAttributes) {
  Volume<DTIattribute> attributes(10, 10, 1);
  for (int i = 0; i < 100; i++) {
    DTIattribute &a = attributes.data()[i];
    // Voxels 0 to 29 get an Edge from 10 to 39, voxels 30 to 59 an FAedge from 10 to 39, and the
    // last 40 an FA in the same range.
    a.Self[0] = 11;
    (i < 30 ? a.Edge : i < 60 ? a.FAedge : a.FA) = i % 30 + 10;
  }
  TensorThresholds t;
  SearchThresholdForObtainingTopXPercentOfDrivingVoxels(attributes, t, 0.495f);
  int byTensor = 0, byEdge = 0, all = 0;
  for (const DTIattribute &a : attributes) {
    byTensor += a.Edge > t.CannyTensorEdge_CurrentThreshold;
    byEdge += a.FAedge > t.CannyFAedge_CurrentThreshold;
    all += t(a);
  }
  // 49.5% of 100 voxels come to 50. Tensor edges supply 30% of these, 15, both kinds of edges
  // together 90%, 45, and anisotropy the last 5.
  EXPECT_EQ(byTensor, 15);
  EXPECT_EQ(byTensor + byEdge, 45);
  EXPECT_EQ(all, 50);
  // 60 of the 100 voxels have an edge of either kind.
  EXPECT_FLOAT_EQ(CannyEdgePercentInImg(attributes), 0.6f);
}
