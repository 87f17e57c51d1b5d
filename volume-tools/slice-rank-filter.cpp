// Median filter over the cube around each voxel.
#include <vector>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"

// The median of a moving window. Only a few values change at each step, so the search for the new
// median starts from the old one.
class RunningMedian {
 public:
  void add(unsigned char value) {
    counts_[value]++;
    below_ += value < median_;
  }
  void remove(unsigned char value) {
    counts_[value]--;
    below_ -= value < median_;
  }
  // Returns the smallest value v for which more than `half` values are <= v.
  unsigned char find(int half) {
    while (below_ > half) below_ -= counts_[--median_];
    while (below_ + counts_[median_] <= half) below_ += counts_[median_++];
    return median_;
  }

 private:
  int counts_[256] = {};
  int median_ = 0, below_ = 0;
};

// Filters one row. The first and last `w` voxels have no complete window and stay 0.
void filterRow(const Volume<unsigned char> &volume, int slice, int row, int w,
               unsigned char *result) {
  std::vector<const unsigned char *> window;
  for (int k = slice - w; k <= slice + w; k++)
    for (int i = row - w; i <= row + w; i++) window.push_back(volume[k][i]);
  const int half = window.size() * (2 * w + 1) / 2;

  RunningMedian median;
  for (int j = 0; j < volume.columns(); j++) {
    for (const unsigned char *line : window) median.add(line[j]);
    if (j < 2 * w) continue;
    result[j - w] = median.find(half);
    for (const unsigned char *line : window) median.remove(line[j - 2 * w]);
  }
}

int main(int argc, char **argv) {
  int w = 1, rows = 256, columns = 256;
  readOptionLines(argc, argv, 2, "<input> <output>",
                  {{'w',
                    "half-width of the filter, in voxels: 1 gives 3 x 3 x 3; a border of this "
                    "width is set to 0",
                    &w, 0},
                   {'x', "number of rows in each slice", &rows},
                   {'y', "number of columns in each slice", &columns},
                   ignoredOption('Z', false)},
                  UnknownOption::showsUsage);
  const char *input = argv[1], *output = argv[2];

  announceOpenFailure(input, "r", "Error: Cannot open file" + std::string(input) + "\n");
  const auto volume = ReadImg<unsigned char>(input, rows, columns);
  if (volume.slices() <= 2 * w)
    warn("%s: has fewer slices than the filter, so the output contains only zeros", input);
  Volume<unsigned char> result(rows, columns, volume.slices());
#pragma omp parallel for schedule(dynamic)
  for (int k = w; k < volume.slices() - w; k++) {
    putchar('.');
    fflush(stdout);
    for (int i = w; i < rows - w; i++) filterRow(volume, k, i, w, result[k][i]);
  }
  announceOpenFailure(output, "a", "Error: Cannot open file" + std::string(output) + "\n");
  WriteImg(output, result);
}
