// Aligns a segmentation and its grey-level volume to a required segmentation. Shifts each slice,
// then each plane of constant row, then each plane of constant column. Each shift is up to one
// voxel along every axis.
#include <algorithm>
#include <array>
#include <vector>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"

constexpr int image_size = 256;

using Bytes = Volume<unsigned char>;
using Shift = std::array<int, 3>;  // of the slice, row and column index

// Voxels are shifted in groups. All voxels of a group have the same slice, row or column index,
// depending on the axis.
enum Axis { sliceAxis, rowAxis, columnAxis };

// Counts, for each group, the voxels in which the required segmentation and the shifted one differ.
// Voxels whose shifted position is outside the volume are ignored.
std::vector<int> countDifferences(const Bytes &required, const Bytes &segmentation, Shift shift,
                                  Axis axis, int groups) {
  std::vector<int> counts(groups);
  const int first = std::max(0, -shift[columnAxis]),
            last = image_size - std::max(0, shift[columnAxis]);
  for (int k = 0; k < required.slices(); k++)
    for (int i = 0; i < image_size; i++) {
      if (!segmentation.contains(k + shift[sliceAxis], i + shift[rowAxis], 0)) continue;
      const unsigned char *wanted = required[k][i];
      const unsigned char *found =
          segmentation[k + shift[sliceAxis]][i + shift[rowAxis]] + shift[columnAxis];
      if (axis == columnAxis) {
        for (int j = first; j < last; j++) counts[j] += wanted[j] != found[j];
      } else {
        int differences = 0;
        for (int j = first; j < last; j++) differences += wanted[j] != found[j];
        counts[axis == sliceAxis ? k : i] += differences;
      }
    }
  return counts;
}

// Finds the best shift of each group. Ties go to the shortest shift, so that groups without labels
// stay in place.
std::vector<Shift> findShifts(const Bytes &required, const Bytes &segmentation, Axis axis) {
  const int slices = required.slices(), groups = axis == sliceAxis ? slices : image_size;
  std::vector<Shift> candidates;
  for (int slice : {-1, 0, 1})
    for (int row : {-1, 0, 1})
      for (int column : {-1, 0, 1}) candidates.push_back({slice, row, column});
  const auto steps = [](const Shift &shift) {
    return std::abs(shift[sliceAxis]) + std::abs(shift[rowAxis]) + std::abs(shift[columnAxis]);
  };
  std::stable_sort(candidates.begin(), candidates.end(),
                   [&](const Shift &a, const Shift &b) { return steps(a) < steps(b); });
  std::vector<std::vector<int>> counts(candidates.size());
  for (size_t c = 0; c < candidates.size(); c++)
    counts[c] = countDifferences(required, segmentation, candidates[c], axis, groups);

  std::vector<Shift> best(groups, Shift{0, 0, 0});
  for (int g = 0; g < groups; g++) {
    int min = 1000000;
    for (size_t c = 0; c < candidates.size(); c++) {
      const Shift &shift = candidates[c];
      const int moved = g + shift[axis];
      const bool anyInside = moved >= 0 && moved < groups && std::abs(shift[sliceAxis]) < slices;
      if (anyInside && counts[c][g] < min) {
        min = counts[c][g];
        best[g] = shift;
      }
    }
    printf("%c=%d: (%d,%d,%d) min=%f\n", "zij"[axis], g, best[g][rowAxis], best[g][columnAxis],
           best[g][sliceAxis], double(min));
  }
  return best;
}

Bytes applyShifts(const Bytes &volume, const std::vector<Shift> &shifts, Axis axis) {
  Bytes result(image_size, image_size, volume.slices());
  for (int k = 0; k < volume.slices(); k++)
    for (int i = 0; i < image_size; i++)
      for (int j = 0; j < image_size; j++) {
        const Shift &shift = shifts[axis == sliceAxis ? k : axis == rowAxis ? i : j];
        const int slice = k + shift[sliceAxis], row = i + shift[rowAxis],
                  column = j + shift[columnAxis];
        if (volume.contains(slice, row, column)) result[k][i][j] = volume[slice][row][column];
      }
  return result;
}

int main(int argc, char **argv) {
  readOptionLines(argc, argv, 5,
                  "<required_seg> <input_seg> <input_Orig> <output_seg> <output_Orig>\n\tShifts "
                  "each slice by up to one voxel along each axis, then each plane of constant row, "
                  "then each plane of constant column." +
                      slicesOf256,
                  {});
  printf(" image_size=%d\n", image_size);
  const auto required = ReadImg<unsigned char>(argv[1], image_size, image_size);
  printf("z_size=%d\n", required.slices());
  auto segmentation = ReadImg<unsigned char>(argv[2], image_size, image_size, required.slices());
  auto original = ReadImg<unsigned char>(argv[3], image_size, image_size, required.slices());

  for (Axis axis : {sliceAxis, rowAxis, columnAxis}) {
    const auto shifts = findShifts(required, segmentation, axis);
    segmentation = applyShifts(segmentation, shifts, axis);
    original = applyShifts(original, shifts, axis);
  }
  puts("Write file!");
  WriteImg(argv[4], segmentation);
  puts("Write file!");
  WriteImg(argv[5], original);
}
