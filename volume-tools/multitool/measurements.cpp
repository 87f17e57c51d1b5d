/*
 * Measures a volume and prints or saves the numbers, without changing any volume. Most operations
 * read the input into Values, a histogram with totals, and derive their result from its counts.
 * Voxels of 0 are treated as background and left out of totals and means. Two operations need
 * positions instead: one lists the voxels with certain labels, the other looks up a single vector
 * in a deformation field.
 */
#include <algorithm>
#include <cstdio>

#include "lib/field/field_files.h"
#include "lib/program/fail.h"
#include "lib/program/files.h"
#include "lib/volume/byte_values.h"
#include "volume-tools/multitool/operations.h"

namespace {

// The totals are computed once, in the constructor. Changing counts afterwards does not change
// number, sum or mean().
struct Values {
  ValueCounts counts;
  long long number = 0;  // of voxels above 0
  double sum = 0;

  explicit Values(const ByteVolume &volume) : counts(countValues(volume)) {
    // Starting at 1 leaves out the background. Two voxels of 10 and one of 40 give number = 3, sum
    // = 60 and a mean of 20.
    for (int value = 1; value < 256; value++) {
      number += counts[value];
      sum += double(value) * counts[value];
    }
  }
  // Without any voxel above 0 the mean is 0 rather than a division by zero.
  double mean() const { return number ? sum / number : 0; }
};

}  // namespace

void FindMaxMinFromImg(Tool &tool) {
  puts(tool.input.c_str());
  const Values values(readInput(tool));
  int max = 0, min = 1000;
  // Values are visited in ascending order, so the last one that occurs is the maximum. If no voxel
  // is above 0, the start values are printed: max=0 and min=1000.
  for (int value = 1; value < 256; value++)
    if (values.counts[value]) {
      max = value;
      min = std::min(min, value);
    }
  printf("max=%d min=%d\n", max, min);
}

void TaotalValuesInImage(Tool &tool) {
  puts(tool.input.c_str());
  const Values values(readInput(tool));
  printf("TotalIntensities=%f\naverage Intensities=%f\ntotal number in the regions: %lld\n",
         values.sum, values.mean(), values.number);
}

void GetVolumeOfVoxelsWithCertainLabel(Tool &tool, int label) {
  printf("%s", tool.input.c_str());
  const Values values(readInput(tool));
  // A label that no byte can hold is reported with a volume of 0 instead of being used as an
  // index. Label 0 is allowed and counts the background.
  const bool exists = label >= 0 && label < 256;
  printf("                                 Label=%d   ->  Volume=%lld\n", label,
         exists ? values.counts[label] : 0LL);
}

void FindTheSizeOfHead(Tool &tool) {
  puts(tool.input.c_str());
  const Values values(readInput(tool));
  // Only the exact values 250 and 150 count as white and grey matter; all other voxels are
  // ignored.
  const long long white = values.counts[250], grey = values.counts[150];
  printf("%s: Total WM and GM voxel number=%lld\n", tool.input.c_str(), white + grey);
  printf("WM voxel number=%lld\nGM voxel number=%lld\n", white, grey);
}

void Histogram_Distribution(Tool &tool) {
  puts(tool.input.c_str());
  Values values(readInput(tool));
  // Hides the background from the lists below. The mean is unaffected, because the totals left it
  // out from the start.
  values.counts[0] = 0;
  printf("average uintensity in the skull-stripped brain=%f\n", values.mean());
  for (int value = 0; value < 256; value++)
    printf("Number of intensity %d: %lld\n", value, values.counts[value]);

  puts(tool.output.c_str());
  OutputFile shares(tool.output);
  // The minimum of 1 avoids dividing by zero for an empty volume. Being a float, it also makes the
  // shares fractions: 50 of 200 voxels give 0.25.
  const float number = std::max(values.number, 1LL);
  for (int value = 0; value < 256; value++)
    shares.print("%d:      %f\n", value, values.counts[value] / number);
  shares.close();

  // This second file has a fixed name and lists only values that occur, with their counts, whereas
  // the first has a share for all 256 values.
  OutputFile volumes("LabelVol_Results.txt");
  volumes.print("labels              %s\n", tool.input.c_str());
  for (int value = 0; value < 256; value++)
    if (values.counts[value]) volumes.print("%3d %22lld \n", value, values.counts[value]);
  volumes.close();
  printf("total number in the regions: %lld\n", values.number);
}

// Writes the positions of all voxels labelled as white matter, grey matter or ventricles.
void PicKBrainRegionSaveIt(Tool &tool) {
  puts(tool.input.c_str());
  const ByteVolume volume = readInput(tool);
  puts("write brain coordinates ...");
  OutputFile positions(tool.output);
  for (int k = 0; k < volume.slices(); k++)
    for (int i = 0; i < volume.rows(); i++)
      for (int j = 0; j < volume.columns(); j++) {
        const unsigned char label = volume[k][i][j];
        // The position is written as row, column, slice, although the loops run by slice first.
        if (label == 250 || label == 150 || label == 50) positions.value(Ivector3d{i, j, k});
      }
  positions.close();
}

// Here the input file is a deformation field of a fixed size.
void TestInReadingFloat(Tool &tool, int row, int column, int slice) {
  printf("position (%d,%d,%d)\n%s\n", row, column, slice, tool.input.c_str());
  constexpr int side = 128, slices = 61;
  // The position is checked before the field is read. Row and column share the limit of 128 and
  // slice has its own, so the last valid position is (127,127,60).
  if (std::min({row, column, slice}) < 0 || std::max(row, column) >= side || slice >= slices)
    fail("option -T: the field has no vector at (%d,%d,%d)", row, column, slice);
  const auto field = ReadField(tool.input, side, slices);
  const Fvector3d &v = field[slice][row][column];
  printf("def[%d][%d][%d]=(%f,%f,%f)\n", row, column, slice, v.x, v.y, v.z);
}
