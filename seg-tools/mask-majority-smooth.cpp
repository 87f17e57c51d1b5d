// Smooths a binary mask: each voxel takes the value of the majority in a ball around it.
#include <vector>

#include "lib/program/option_lines.h"
#include "lib/program/waiting_threads.h"
#include "lib/volume/volume_files.h"
#include "seg-tools/mask.h"

// The part of a ball that lies in one row of voxels. `row` and `slice` are relative to the ball's
// centre.
struct Line {
  // The line covers 2 * halfLength + 1 voxels, from halfLength columns before the centre's column
  // to halfLength columns after it.
  int row, slice, halfLength;
};

// For each row and slice, finds the largest halfLength whose square fits into what remains of the
// squared radius. With radius 2, row 1 and slice 1, 4 - 1 - 1 = 2 remains, so halfLength is 1. Row
// 2 and slice 1 leave -1, so there is no line. Radius 0 gives a single voxel.
std::vector<Line> linesOfBall(int radius) {
  std::vector<Line> lines;
  for (int row = -radius; row <= radius; row++)
    for (int slice = -radius; slice <= radius; slice++) {
      const int rest = radius * radius - row * row - slice * slice;
      int halfLength = 0;
      while ((halfLength + 1) * (halfLength + 1) <= rest) halfLength++;
      if (rest >= 0) lines.push_back({row, slice, halfLength});
    }
  return lines;
}

// Smooths one row of the mask. before[k][i][j] is the number of foreground voxels in slice k, row
// i, before column j.
void smoothRow(const Volume<int> &before, const std::vector<Line> &ball, int slice, int row,
               float confidence, unsigned char *result) {
  // `before` has one column more than the mask; its last one holds the total of the row.
  const int columns = before.columns() - 1;
  std::vector<int> voxels(columns), foreground(columns);
  for (const Line &line : ball) {
    // Parts of the ball outside the volume are not counted as voxels either, so at the border the
    // fraction refers to the part inside.
    if (!before.contains(slice + line.slice, row + line.row, 0)) continue;
    const int *counts = before[slice + line.slice][row + line.row];
    for (int j = 0; j < columns; j++) {
      // For a row 255, 0, 255 the counts are 0, 1, 1, 2. With j = 1 and halfLength 1, first is 0
      // and end is 3, which gives 2 - 0 = 2 foreground voxels out of 3.
      const int first = std::max(j - line.halfLength, 0),
                end = std::min(j + line.halfLength + 1, columns);
      voxels[j] += end - first;
      foreground[j] += counts[end] - counts[first];
    }
  }
  for (int j = 0; j < columns; j++) {
    // With confidence 0.7 and 7 voxels, 5 or more in the foreground give 255, 2 or fewer give 0,
    // and 3 or 4 change nothing. At 0.5 a tie meets both conditions, and the later one makes it 0.
    if (foreground[j] >= voxels[j] * confidence) result[j] = 255;
    if ((1 - confidence) * voxels[j] >= foreground[j]) result[j] = 0;
  }
}

int main(int argc, char **argv) {
  letWaitingThreadsSleep(argv);
  int radius = 1;
  float confidence = 0.5;
  readOptionLines(
      argc, argv, 2,
      "<input_file> <output_file>" + slicesOf256 + " The mask must use 0 and 255, not 0 and 1.",
      {{'s', "radius of the ball around each voxel, in voxels", &radius, 0},
       {'c',
        "fraction of the ball that must have the same value for the voxel to take this value, 0.5 "
        "to 1; otherwise the voxel is not changed",
        &confidence}});
  requireFraction('c', confidence);
  const auto mask = ReadImg<unsigned char>(argv[1], 256, 256);
  // This must precede linesOfBall, where the squares of the radius are computed as int.
  if (radius > 2 * mask.rows())
    fail("option -s: a ball of radius %d is much larger than a slice", radius);

  const std::vector<Line> ball = linesOfBall(radius);
  int size = 0;
  for (const Line &line : ball) size += 2 * line.halfLength + 1;
  printf("Window size = %d\nConfidence=%f\n", radius, confidence);
  printf("bubble_size=%d, pixelNumInBubble=%d\n", radius, size);
  puts(argv[1]);

  // The additional column lets a difference of two entries count any stretch of a row, including
  // one that ends at the last voxel. Values other than 255 count as background.
  Volume<int> before(mask.rows(), mask.columns() + 1, mask.slices());
  for (int k = 0; k < mask.slices(); k++)
    for (int i = 0; i < mask.rows(); i++)
      for (int j = 0; j < mask.columns(); j++)
        before[k][i][j + 1] = before[k][i][j] + (mask[k][i][j] == 255);

  // The copy provides the values of undecided voxels. Decisions are based on `before` alone, so
  // rows can be processed in any order.
  auto result = mask.copy();
  for (int k = 0; k < mask.slices(); k++) {
    if (k % 30 == 0) printf("z=%d ... \n", k);
#pragma omp parallel for
    for (int i = 0; i < mask.rows(); i++) smoothRow(before, ball, k, i, confidence, result[k][i]);
  }
  writeResult(argv[2], result);
}
