/*
 * Edits binary masks in three ways: by spreading values over a cross of offsets, by comparing the
 * number of foreground voxels in a box with a threshold, and by flooding connected regions. The
 * methods of MaskTools translate a radius into offsets, boxes and thresholds, using sliceScale
 * across slices, and leave the work to the helpers above them. The first two ways read the old
 * mask while they fill a new one, whereas flooding changes the mask in place. They also clear
 * everything outside `content` plus a margin, so `content` and sliceScale must be set before.
 */
#include "seg-tools/mask.h"

#include <climits>
#include <cstdio>
#include <cstdlib>
#include <vector>

#include "lib/volume/flood.h"
#include "lib/volume/voxel_value.h"

namespace {

// Returns the offsets of a cross, cut to the size of the mask. The library's routine of the same
// name returns a cube instead. If slices are thick, some offsets across slices occur several times;
// if they are thin, there are gaps between the offsets.
std::vector<Ivector3d> calculate_hood_byIncreasingRadius(const Mask &mask, int radius,
                                                         float sliceScale) {
  // Offsets longer than the mask reach no voxel, so this bounds the list for very large radii.
  // Slices are converted to the unit of rows and columns.
  const double longest =
      std::max({double(mask.rows()), double(mask.columns()), mask.slices() * double(sliceScale)});
  std::vector<Ivector3d> offsets = {{0, 0, 0}};
  // i runs up to radius itself because of the slices. With radius 3 and sliceScale 1.5, i = 3
  // gives 2 slices, which is still below the radius, while rows and columns stop at 2.
  for (int i = 1; i <= std::min(double(radius), longest); i++) {
    const int slices = limitToVoxel<int>(i / sliceScale);
    if (slices < radius) offsets.insert(offsets.end(), {{0, 0, -slices}, {0, 0, slices}});
    if (i < radius) offsets.insert(offsets.end(), {{-i, 0, 0}, {i, 0, 0}, {0, -i, 0}, {0, i, 0}});
  }
  printf("total %lld in the search area!\n", 1 + 6LL * radius);
  return offsets;
}

// Dilates the mask by the offsets if `background` is 0, and erodes it if `background` is 255.
// Voxels outside the box become 0.
void spread(Mask &mask, const Extent &box, const std::vector<Ivector3d> &offsets,
            unsigned char background) {
  Mask result = Mask::like(mask);
#pragma omp parallel for
  for (int k = box.min.z; k <= box.max.z; k++)
    for (int i = box.min.x; i <= box.max.x; i++) {
      unsigned char *found = result[k][i];
      for (const Ivector3d &offset : offsets) {
        // Neighbours outside the mask are skipped, so erosion does not start from the border of
        // the volume.
        if (!mask.contains(k + offset.z, i + offset.x, 0)) continue;
        const unsigned char *row = mask[k + offset.z][i + offset.x];
        // Keeps j + offset.y within the row. For an offset of -2, j starts at 2 or later.
        const int first = std::max(box.min.y, -offset.y),
                  last = std::min(box.max.y, mask.columns() - 1 - offset.y);
        // `found` becomes non-zero once a neighbour differs from `background`. Dilation thus takes
        // every non-zero value as foreground, but erosion takes every value except 255 as
        // background.
        for (int j = first; j <= last; j++) found[j] |= row[j + offset.y] ^ background;
      }
      for (int j = box.min.y; j <= box.max.y; j++) found[j] = found[j] ? ~background : background;
    }
  mask = std::move(result);
}

// Computes running sums over n lines: line i of `sums` is the sum of lines i - reach to i + reach.
// Each line has `width` numbers, and lines start `stride` numbers apart.
void sumNeighbours(const int *lines, int *sums, int n, int reach, size_t stride, int width) {
  std::copy_n(lines, width, sums);
  for (int i = 1; i <= std::min(n - 1, reach); i++)
    for (int j = 0; j < width; j++) sums[j] += lines[i * stride + j];
  for (int i = 1; i < n; i++) {
    const int *entering = reach < n - i ? lines + (i + reach) * stride : nullptr,
              *leaving = reach < i ? lines + (i - reach - 1) * stride : nullptr;
    int *sum = sums + i * stride;
    // The cast is needed because stride is unsigned, and the index of the previous line is
    // negative.
    for (int j = 0; j < width; j++)
      sum[j] =
          sum[j - ptrdiff_t(stride)] + (entering ? entering[j] : 0) - (leaving ? leaving[j] : 0);
  }
}

// For each voxel, counts the foreground voxels in the surrounding box, which extends `reach` voxels
// in each direction.
Volume<int> countForeground(const Mask &mask, const Ivector3d &reach) {
  const int rows = mask.rows(), columns = mask.columns(), slices = mask.slices();
  const size_t plane = size_t(rows) * columns;
  // The box is summed one axis at a time, and the two volumes take turns as input and output:
  // along columns into sums, along rows back into counts, along slices into sums.
  auto counts = Volume<int>::like(mask), sums = Volume<int>::like(mask);
#pragma omp parallel
  {
#pragma omp for
    for (int k = 0; k < slices; k++) {
      for (int i = 0; i < rows; i++) {
        for (int j = 0; j < columns; j++) counts[k][i][j] = mask[k][i][j] != 0;
        sumNeighbours(counts[k][i], sums[k][i], columns, reach.y, 1, 1);
      }
      sumNeighbours(sums[k][0], counts[k][0], rows, reach.x, columns, columns);
    }
#pragma omp for
    // This pass crosses all slices, so it is split by rows. It relies on the implicit barrier
    // after the loop above, which completes counts first.
    for (int i = 0; i < rows; i++)
      sumNeighbours(counts[0][i], sums[0][i], slices, reach.z, plane, columns);
  }
  return sums;
}

// Sets the voxels of `box` for which becomesForeground(voxel, count) is true to 255, and all others
// to 0. `count` is the number of foreground voxels around the voxel, see countForeground.
template <class Rule>
void decideByCount(Mask &mask, const Extent &box, const Ivector3d &reach, Rule becomesForeground) {
  // All voxels are counted before any is changed, so the order of decisions does not matter.
  const Volume<int> counts = countForeground(mask, reach);
  Mask result = Mask::like(mask);
#pragma omp parallel for
  for (int k = box.min.z; k <= box.max.z; k++)
    for (int i = box.min.x; i <= box.max.x; i++)
      for (int j = box.min.y; j <= box.max.y; j++)
        result[k][i][j] = becomesForeground(mask[k][i][j], counts[k][i][j]) ? 255 : 0;
  mask = std::move(result);
}

// Keeps a voxel if the count, which includes the voxel itself, reaches the threshold. Values other
// than 0 and 255 are counted but removed.
void removeNoise(Mask &mask, const Extent &box, const Ivector3d &reach, int threshold) {
  decideByCount(mask, box, reach, [threshold](unsigned char voxel, int count) {
    return voxel == 255 && count >= threshold;
  });
}

// Non-zero voxels stay and become 255. Others need a count above the threshold; unlike in
// removeNoise, reaching it is not enough.
void fillConcave(Mask &mask, const Extent &box, const Ivector3d &reach, int threshold) {
  decideByCount(mask, box, reach,
                [threshold](unsigned char voxel, int count) { return voxel || count > threshold; });
}

// The number of voxels can be fractional and is cut before it is multiplied. 25 voxels and a
// fraction of 0.25 give 6.25, so the threshold is 6.
int thresholdOf(float voxels, float fraction) {
  return limitToVoxel<int>(std::trunc(voxels) * fraction);
}
// Computed as float because the square of a large radius would overflow an int.
float squareArea(int radius) {
  return (2.0f * radius + 1) * (2.0f * radius + 1);
}

// Replaces regions of value `grey` with fewer than `minimum` voxels by the inverse value. Grey 255
// therefore removes small objects, and grey 0 fills small holes. The limit for printing is
// separate, so that a caller can raise the minimum without changing what is reported.
void growRegions(Mask &mask, int firstSlice, int lastSlice, const FloodReach &reach,
                 unsigned char grey, long long reportedAbove, long long minimum) {
  Flood flood({0, 0, firstSlice}, {mask.rows() - 1, mask.columns() - 1, lastSlice}, reach,
              [&](int k, int i, int j) { return mask[k][i][j] == grey; });
  for (int k = firstSlice; k <= lastSlice; k++)
    for (int i = 0; i < mask.rows(); i++)
      for (int j = 0; j < mask.columns(); j++) {
        const long long size = flood.from(k, i, j);
        if (size == 0) continue;
        if (size > reportedAbove) printf("PointNum=%lld\n", size);
        if (size < minimum)
          flood.visit([&](int slice, int row, int column) { mask[slice][row][column] = ~grey; });
      }
}

}  // namespace

Extent FindBoundingBox(const GreyVolume &volume) {
  puts("looking the bounding box!");
  const Extent box = contentExtent(volume, 0, 0, 0);
  printf("x=(%d,%d) y=(%d,%d) z=(%d,%d)\n", box.min.x, box.max.x, box.min.y, box.max.y, box.min.z,
         box.max.z);
  return box;
}

Extent wholeVolume(const Mask &mask) {
  return {{0, 0, 0}, {mask.rows() - 1, mask.columns() - 1, mask.slices() - 1}};
}

void writeResult(const std::string &path, const GreyVolume &volume) {
  if (std::none_of(volume.begin(), volume.end(), [](unsigned char voxel) { return voxel; }))
    warn(
        "%s: the output contains only zeros; check the options, the slice size and the values of "
        "the input",
        path.c_str());
  WriteImg(path, volume);
}

// Changes the volume itself, not a copy. The mask must have the same dimensions, since both are
// read with one running index.
void writeInside(const std::string &path, GreyVolume &volume, const Mask &mask) {
  for (size_t i = 0; i < volume.size(); i++)
    if (!mask.data()[i]) volume.data()[i] = 0;
  writeResult(path, volume);
}

// Enlarges `content` by the margin and cuts it to the mask: 10 to 20 with margin 6 and size 24
// becomes 4 to 23. The long long margin prevents overflow.
Extent MaskTools::examined(const Mask &mask, long long margin) const {
  const auto grown = [margin](int &min, int &max, int size) {
    min = std::max(min - margin, 0LL);
    max = std::min(max + margin, size - 1LL);
  };
  Extent box = content;
  grown(box.min.x, box.max.x, mask.rows());
  grown(box.min.y, box.max.y, mask.columns());
  grown(box.min.z, box.max.z, mask.slices());
  return box;
}

int MaskTools::slicesWithin(int radius) const {
  return limitToVoxel<int>(radius / sliceScale);
}

// Uses the exact height, not whole slices. Radius 2 and sliceScale 1.5 give (4 / 1.5 + 1) * 25,
// about 91.7, although the counted box has 3 slices and 75 voxels.
float MaskTools::boxVolume(int radius) const {
  return (2.0f * radius / sliceScale + 1) * squareArea(radius);
}

// Only dilates. The margin exceeds the reach of the offsets, which is below radius, so growth from
// the content is not cut off.
void MaskTools::OpeningOperationOnBinary3DImage(Mask &mask, int radius) const {
  printf("\n\nopening operation on 3D binary image, using radius =%d\n\n", radius);
  spread(mask, examined(mask, 2LL * radius),
         calculate_hood_byIncreasingRadius(mask, radius, sliceScale), 0);
}

// Only erodes. Radius 0 is handled separately and clears the mask; its only offset, the voxel
// itself, would leave the mask as it is.
void MaskTools::ClosingOperationOnBinary3DImage(Mask &mask, int radius) const {
  printf("\n\nClosing operation on 3D binary image, using radius =%d\n\n", radius);
  const auto offsets = calculate_hood_byIncreasingRadius(mask, radius, sliceScale);
  if (radius == 0)
    mask = Mask::like(mask);
  else
    spread(mask, examined(mask, radius), offsets, 255);
}

void MaskTools::RemovingNoisesInBinary3DImage(Mask &mask, int radius, float fraction) const {
  printf("\n\nSmoothing binary image, using radius =%d\n\n", radius);
  removeNoise(mask, examined(mask, radius), {radius, radius, slicesWithin(radius)},
              thresholdOf(boxVolume(radius), fraction));
}

void MaskTools::RemovingNoisesInZPlanOfBinary3DImage(Mask &mask, int radius, float fraction) const {
  printf("\n\nSmoothing binary image, using radius =%d\n\n", radius);
  removeNoise(mask, examined(mask, radius), {radius, radius, 0},
              thresholdOf(squareArea(radius), fraction));
}

void MaskTools::FillConcaveRegionsInBinary3DImage(Mask &mask, int radius, float fraction) const {
  printf("\n\nFill holes, bays in the binary image, using radius =%d\n\n", radius);
  fillConcave(mask, examined(mask, radius), {radius, radius, slicesWithin(radius)},
              thresholdOf(boxVolume(radius), fraction));
  puts("Hole filled!");
}

// Fills in three planes in turn, each with a reach of 0 along one axis. Voxels filled in one plane
// count as foreground in the next. The threshold is that of a full square in all three.
void MaskTools::FillConcaveRegionsInBinary3DImageBy2dViews(Mask &mask, int radius,
                                                           float fraction) const {
  printf("\n\nFill holes, bays in the binary image, using radius =%d at 2D planes!\n\n", radius);
  const Extent box = examined(mask, radius);
  const int slices = slicesWithin(radius), threshold = thresholdOf(squareArea(radius), fraction);
  for (const Ivector3d &reach :
       {Ivector3d{radius, radius, 0}, Ivector3d{0, radius, slices}, Ivector3d{radius, 0, slices}})
    fillConcave(mask, box, reach, threshold);
  puts("Hole filled!");
}

void MaskTools::region_growing(Mask &mask, unsigned char grey, int minimum) const {
  printf("\n\n nbrSize=%d\n GreySelected=%d\n RegionPointNum=%d\n \n", nbrSize, grey, minimum);
  puts("Region growing ...");
  const FloodReach everywhere = {nbrSize, nbrSize, nbrSize};
  FloodReach reach = everywhere;
  // A reach of 0 along an axis keeps regions within one plane, so their sizes are areas.
  if (GrowingOnPlan == X_PLN) reach.rows = 0;
  if (GrowingOnPlan == Y_PLN) reach.columns = 0;
  if (GrowingOnPlan == Z_PLN) reach.slices = 0;

  int lastSlice = mask.slices() - 1;
  // In this case the slices after lastSingleSlice are treated separately: regions there can extend
  // across slices and need three times the minimum, 30 voxels instead of 10.
  if (GrowingOnPlan == Z_PLN && grey == 255) lastSlice = std::min(lastSlice, lastSingleSlice);
  growRegions(mask, 0, lastSlice, reach, grey, minimum, minimum);
  if (lastSlice < mask.slices() - 1)
    growRegions(mask, lastSlice + 1, mask.slices() - 1, everywhere, grey, minimum, 3LL * minimum);
}
