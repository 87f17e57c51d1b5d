#include <algorithm>
#include <cstdio>

#include "lib/field/field_files.h"
#include "lib/program/fail.h"
#include "lib/program/files.h"
#include "volume-tools/multitool/operations.h"

namespace {

struct Histogram {
  int counts[256] = {};  // how often each value occurs
  int number = 0;        // of the voxels above 0
  double sum = 0;

  explicit Histogram(const ByteVolume &volume) {
    for (unsigned char voxel : volume) counts[voxel]++;
    for (int value = 1; value < 256; value++) {
      number += counts[value];
      sum += double(value) * counts[value];
    }
  }
  double mean() const { return number ? sum / number : 0; }
};

}  // namespace

void FindMaxMinFromImg(Tool &tool) {
  puts(tool.input.c_str());
  const Histogram histogram(readInput(tool));
  int max = 0, min = 1000;
  for (int value = 1; value < 256; value++)
    if (histogram.counts[value]) {
      max = value;
      min = std::min(min, value);
    }
  printf("max=%d min=%d\n", max, min);
}

void TaotalValuesInImage(Tool &tool) {
  puts(tool.input.c_str());
  const Histogram histogram(readInput(tool));
  printf("TotalIntensities=%f\naverage Intensities=%f\ntotal number in the regions: %d\n",
         histogram.sum, histogram.mean(), histogram.number);
}

void GetVolumeOfVoxelsWithCertainLabel(Tool &tool, int label) {
  printf("%s", tool.input.c_str());
  const Histogram histogram(readInput(tool));
  const bool exists = label >= 0 && label < 256;
  printf("                                 Label=%d   ->  Volume=%d\n", label,
         exists ? histogram.counts[label] : 0);
}

void FindTheSizeOfHead(Tool &tool) {
  puts(tool.input.c_str());
  const Histogram histogram(readInput(tool));
  const int white = histogram.counts[250], grey = histogram.counts[150];
  printf("%s: Total WM and GM voxel number=%d\n", tool.input.c_str(), white + grey);
  printf("WM voxel number=%d\nGM voxel number=%d\n", white, grey);
}

void Histogram_Distribution(Tool &tool) {
  puts(tool.input.c_str());
  Histogram histogram(readInput(tool));
  histogram.counts[0] = 0;
  printf("average uintensity in the skull-stripped brain=%f\n", histogram.mean());
  for (int value = 0; value < 256; value++)
    printf("Number of intensity %d: %d\n", value, histogram.counts[value]);

  puts(tool.output.c_str());
  OutputFile shares(tool.output);
  const float number = std::max(histogram.number, 1);
  for (int value = 0; value < 256; value++)
    shares.print("%d:      %f\n", value, histogram.counts[value] / number);
  shares.close();

  OutputFile volumes("LabelVol_Results.txt");
  volumes.print("labels              %s\n", tool.input.c_str());
  for (int value = 0; value < 256; value++)
    if (histogram.counts[value]) volumes.print("%3d %22d \n", value, histogram.counts[value]);
  volumes.close();
  printf("total number in the regions: %d\n", histogram.number);
}

// The positions of all voxels of white matter, grey matter and CSF.
void PicKBrainRegionSaveIt(Tool &tool) {
  puts(tool.input.c_str());
  const ByteVolume volume = readInput(tool);
  puts("write brain coordinates ...");
  OutputFile positions(tool.output);
  for (int k = 0; k < volume.slices(); k++)
    for (int i = 0; i < volume.rows(); i++)
      for (int j = 0; j < volume.columns(); j++) {
        const unsigned char label = volume[k][i][j];
        if (label == 250 || label == 150 || label == 50) positions.value(Ivector3d{i, j, k});
      }
  positions.close();
}

// The input is a deformation field of a fixed size.
void TestInReadingFloat(Tool &tool, int row, int column, int slice) {
  printf("position (%d,%d,%d)\n%s\n", row, column, slice, tool.input.c_str());
  const auto field = ReadField(tool.input, 128, 61);
  if (!field.contains(slice, row, column))
    fail("option -T: the field has no vector at (%d,%d,%d)", row, column, slice);
  const Fvector3d &v = field[slice][row][column];
  printf("def[%d][%d][%d]=(%f,%f,%f)\n", row, column, slice, v.x, v.y, v.z);
}
