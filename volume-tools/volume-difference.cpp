// Computes the difference of two byte volumes.
#include <algorithm>
#include <cmath>
#include <string>
#include <vector>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"

// Subtracts two volumes voxel by voxel and writes one byte for each pair. The length of the first
// file sets the number of voxels, and the second volume and the optional segmentation are read to
// that same count, so one index fits them all. For each voxel, main then picks the absolute or the
// signed formula, and the segmentation affects only the signed one.
struct Settings {
  float scale = 1;
  std::string model;
  int tissue = -1000, noiseThreshold = 0;
  bool percentage = false, absolute = false;
};

// Reads the first `count` voxels, whatever the size of the slices. Missing voxels are 0.
std::vector<unsigned char> voxelsOf(const std::string &path, size_t count) {
  InputFile file(path);
  refuseImageFile(file);
  std::vector<unsigned char> voxels(count);
  readVoxels(file, voxels.data(), count);
  warnIfLonger(file, count);
  return voxels;
}

// Caps at 255 because a larger float does not fit the byte. Fractions are dropped: 10 and 13 with
// a scale of 1.5 give 4.
unsigned char absoluteDifference(int a, int b, float scale) {
  return std::min(255.0f, std::fabs((a - b) * scale));
}

unsigned char signedDifference(int a, int b, const Settings &settings) {
  float difference = (a - b) * settings.scale;
  // Twice the difference over the sum is the difference relative to the mean: 110 and 90 give 20,
  // stored as 148. Two zeros would divide by 0, so they count as equal.
  if (settings.percentage) difference = a + b ? 200.0f * (a - b) / (a + b) : 0;
  // The clamp keeps the result between 1 and 255, so no compared voxel gets the 0 that marks
  // skipped ones.
  return 128 + std::clamp(difference, -127.0f, 127.0f);
}

bool inFocus(int label, int tissue) {
  // A negative tissue, such as the default, means that no single label was chosen.
  return tissue < 0 ? label > 50 : label == tissue;
}

int main(int argc, char **argv) {
  Settings settings;
  readOptionLines(
      argc, argv, 3, "<input1> <input2> <output>\n\tVoxels must be bytes.",
      {{'S', "factor by which the difference is multiplied", &settings.scale},
       {'d', "write absolute differences; the default is 128 plus the first voxel minus the second",
        &settings.absolute},
       {'R',
        "write 128 plus the difference as a percentage of the mean of the two voxels, without the "
        "factor of -S; ignored with -d",
        &settings.percentage},
       {'M',
        "segmentation: compare only voxels with labels above 50, and set the others to 0; ignored "
        "with -d",
        &settings.model},
       {Option('T', &settings.tissue),
        "with -M: compare only voxels with this label",
        {"<int>", ""}},
       Option('t', &settings.noiseThreshold),
       ignoredOption('x', true),
       ignoredOption('y', true),
       ignoredOption('Z', false)});
  printf("scale=%f\n", settings.scale);
  printf("model file: %s\nTISSUE=%d\nNoise_thresold=%d\n", settings.model.c_str(), settings.tissue,
         settings.noiseThreshold);
  if (settings.percentage) puts("Calculating percentage difference!");
  printf("GetAbsoluteDiff=%d\n", settings.absolute);

  const size_t voxels = InputFile(argv[1]).length();
  if (voxels == 0) fail("%s: the file is empty", argv[1]);
  const auto a = voxelsOf(argv[1], voxels), b = voxelsOf(argv[2], voxels);
  std::vector<unsigned char> labels;
  if (!settings.model.empty()) {
    labels = voxelsOf(settings.model, voxels);
    printf("model file: %s\n", settings.model.c_str());
  }
  printf("zs=%zu\n", voxels);

  double TotalDiff = 0;
  // Starts as zeros, which is what voxels outside the chosen labels keep.
  std::vector<unsigned char> result(voxels);
  for (size_t i = 0; i < voxels; i++) {
    // Sums the plain differences of all voxels, before any scaling and whatever the segmentation
    // says.
    TotalDiff += std::abs(a[i] - b[i]);
    if (settings.absolute)
      result[i] = absoluteDifference(a[i], b[i], settings.scale);
    else if (labels.empty() || inFocus(labels[i], settings.tissue))
      result[i] = signedDifference(a[i], b[i], settings);
  }
  printf("TotalDiff=%f\n", TotalDiff);
  OutputFile(argv[3]).write(result.data(), result.size());
}
