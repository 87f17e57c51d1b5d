/*
 * Marks tissue boundaries in a labelled volume and measures the mixture of tissues in a ball
 * around each marked voxel. Edge codes must be set first, because describeTissue looks up counts
 * just where Edge is not zero. The ball is turned into lists of entries to add and subtract in
 * cumulative row counts, so a lookup reads two entries per unbroken run of voxels. The counts then
 * become bytes on the scale that the selection thresholds use.
 */
#include "registration/engine/tissue_attributes.h"

#include <algorithm>
#include <cstdio>
#include <map>

namespace {

unsigned char atMost255(double value) {
  return value > 255 ? 255 : value;
}

}  // namespace

void Get_WMedge_GmVnEdge_FromSegmentedImg(Volume<ImgAttribute> &attributes,
                                          unsigned char greyNextToVentricle) {
  puts("\nfinding WM edges and GM+VN edges ...");
  markEdges(attributes, BoundaryCode{greyNextToVentricle});
}

BallCounts::BallCounts(int rows, int columns, int slices, const std::vector<Fvector3d> &ball)
    : reach_{} {
  for (const Fvector3d &offset : ball) {
    reach_.x = std::max(reach_.x, std::abs(int(offset.x)));
    reach_.y = std::max(reach_.y, std::abs(int(offset.y)));
    reach_.z = std::max(reach_.z, std::abs(int(offset.z)));
  }
  // The extra column holds the count before a row's first voxel. The size must be set here, since
  // the entry distances below depend on it.
  running_ = Volume<Counts>(rows + 2 * reach_.x, columns + 2 * reach_.y + 1, slices + 2 * reach_.z);

  // For each entry of the cumulative counts: how often it is added minus how often it is
  // subtracted. Where offsets of the ball are neighbours in a row, the end of one cancels the start
  // of the next.
  std::map<ptrdiff_t, int> balance;
  for (const Fvector3d &offset : ball) {
    const ptrdiff_t start =
        (ptrdiff_t(int(offset.z)) * running_.rows() + int(offset.x)) * running_.columns() +
        int(offset.y);
    balance[start]--;
    balance[start + 1]++;
  }
  // A run with y from -2 to 2 leaves -1 at entry -2 and +1 at entry 3. The entries between them
  // balance to 0 and go into neither list.
  for (const auto &[entry, times] : balance) {
    ends_.insert(ends_.end(), std::max(times, 0), entry);
    starts_.insert(starts_.end(), std::max(-times, 0), entry);
  }
}

std::vector<Fvector3d> describingBall(int radius, const VoxelProportions &proportions) {
  std::vector<Fvector3d> ball = calculate_hood_special(radius, proportions);
  printf("bubble_size=%d, pixelNumInBubble=%d\n", radius, int(ball.size()));
  return ball;
}

// The result is cut off, not rounded: 30 of 100 gives 91.8, stored as 91, and 84 of 100 gives
// 257.04, stored as 255.
unsigned char roundedShare(int count, int n) {
  return atMost255(float(count) / n * 255 * 1.2);
}

unsigned char exactShare(int count, int n) {
  return atMost255(count * 255 * 1.2 / n);
}

// At ratio 0.5, geometric is 114 and band is 102, so Geom from 93 to 101 is selected as well as
// Geom above 114.
SelectionThresholds relaxedThresholds(float ratio) {
  return {static_cast<unsigned char>(255 * ((1 - ratio) * 0.9)),
          static_cast<unsigned char>(255 * (2 * ratio * 0.4)), 63, 255, 63};
}

void Compute_GeometricFeatures(Volume<ImgAttribute> &attributes, int radius,
                               const VoxelProportions &proportions) {
  puts("Compute geometric features for each edge voxel.");
  describeTissue(attributes, describingBall(radius, proportions), marginsOf(radius, proportions));
}

void describeTissue(Volume<ImgAttribute> &attributes, const std::vector<Fvector3d> &ball,
                    const Margins &margins) {
  const int n = ball.size();
  // The order of these counts must match the indexes used below. They overlap: a ventricle voxel
  // also counts as not white matter.
  const BallCounts counts(attributes, ball, [](const ImgAttribute &a) {
    return Counts{a.Tiss != tissue::whiteMatter, a.Tiss == tissue::ventricle,
                  a.Tiss <= tissue::fluid};
  });
  describeEdges(attributes, counts, margins, [n](ImgAttribute &a, const Counts &inBall) {
    a.Geom = roundedShare(inBall[0], n);
    a.VNvlm = exactShare(inBall[1], n);
    a.CSFBG = exactShare(inBall[2], n);
  });
}
