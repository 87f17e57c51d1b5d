// Rescales the intensities of a volume linearly so that its histogram matches that of another one.
#include <algorithm>
#include <cmath>
#include <numeric>
#include <string>

#include "lib/program/option_lines.h"
#include "lib/volume/histogram_match.h"
#include "lib/volume/volume_files.h"

using Bytes = Volume<unsigned char>;

// The threshold changes the volume itself, so it affects the histogram and, for the input, also
// the voxels that are written in the end. `name` only labels the printed lines.
Bytes readImage(const std::string &path, int rows, int columns, int threshold, char name) {
  auto volume = ReadImg<unsigned char>(path, rows, columns);
  printf("\n\ndim%c: (%d, %d, %d)\n%s read ok\n", name, rows, columns, volume.slices(),
         path.c_str());
  // The comparison is strict: a voxel equal to the threshold stays, and a threshold of 0 changes
  // nothing.
  for (unsigned char &voxel : volume)
    if (voxel < threshold) voxel = 0;
  return volume;
}

// The start value 0LL makes the sum a 64-bit integer. An int would overflow: 256 x 256 x 200
// voxels of 255 add up to 3,342,336,000.
double totalIntensity(const Bytes &volume) {
  return std::accumulate(volume.begin(), volume.end(), 0LL);
}

GreyShares histogramOf(const Bytes &volume, const char *path, char name) {
  printf("TotalIntensity%c=%f   NonZeroPnts=%f\n", name, totalIntensity(volume),
         double(volume.size() - std::count(volume.begin(), volume.end(), 0)));
  return makeHistogram(volume, path, EqualValues::kept);
}

int main(int argc, char **argv) {
  int rowsA = 256, columnsA = 256, rowsB = 256, columnsB = 256, threshold = 0;
  float MaximalAllowedScale = 2.5;
  std::string OtherImgFileNam;
  readOptionLines(
      argc, argv, 3, "<input> <reference> <output>",
      {{'a', "number of rows and columns in each slice of the input", &rowsA, &columnsA},
       {'b', "the same for the reference", &rowsB, &columnsB},
       {'t',
        "first set intensities below this value to 0, in both volumes; choose it above the noise "
        "in the air",
        &threshold},
       {'s',
        "try scale factors from 0.4 up to this value; the smaller the printed mindist, the better "
        "the match",
        &MaximalAllowedScale},
       {'o',
        "also rescale this volume by the same factor and shift, and write it as NAME.HistMatched",
        &OtherImgFileNam}});
  printf("XY dim in img A: (%d, %d)\n", rowsA, columnsA);
  printf("XY dim in img B: (%d, %d)\n", rowsB, columnsB);
  printf("threshold: %d\n", threshold);
  printf("MaximalAllowedScale: %f\n", MaximalAllowedScale);
  const bool other = !OtherImgFileNam.empty();
  if (other) printf("OtherImgFileNam=%s\n", OtherImgFileNam.c_str());

  Bytes A = readImage(argv[1], rowsA, columnsA, threshold, 'A');
  const Bytes B = readImage(argv[2], rowsB, columnsB, threshold, 'B');
  Bytes otherImage;
  // This volume gets A's rows, columns and slice count. The threshold is not applied to it.
  if (other) otherImage = ReadImg<unsigned char>(OtherImgFileNam, rowsA, columnsA, A.slices());

  // Both histograms must be taken before applyMap changes A, because the map is derived from the
  // original intensities.
  const GreyShares hA = histogramOf(A, argv[1], 'A'), hB = histogramOf(B, argv[2], 'B');
  puts("\n\nhistogram created");
  const GreyMap map = findMap(hA, hB, MaximalAllowedScale);
  // A distance of exactly 1e8 is taken to mean that no scale was usable. The program then stops
  // before it writes a file.
  if (map.distance == 1e8f)
    fail("no scale below %g maps the histogram of %s to that of %s", MaximalAllowedScale, argv[1],
         argv[2]);
  printf("\n\n(scale, shift): (%f, %d)        mindist: %f\n\n\n", map.scale, map.shift,
         map.distance);
  // If the true factor is out of range, the best one is not always the very last.
  constexpr float margin = 0.05;
  // With the default maximum of 2.5, a scale above 2.45 gives the first warning, and one below
  // 0.45 the second. These are only warnings: the map is applied in either case.
  if (map.scale > MaximalAllowedScale - margin)
    warn(
        "option -s: the best scale factor is close to the largest one tried; try a larger maximum");
  else if (map.scale < 0.4f + margin)
    warn("%s: the best scale factor is close to the smallest one tried; darken this volume first",
         argv[1]);

  // A is changed in place, so the new total and the output file must come after this call.
  applyMap(A, map);
  printf("new TotalIntensityA=%f\n", totalIntensity(A));
  WriteImg(argv[3], A);
  if (other) {
    printf("%s read ok\n", OtherImgFileNam.c_str());
    // The map found for A is reused as it is; no histogram of this volume is made.
    applyMap(otherImage, map);
    WriteImg(OtherImgFileNam + ".HistMatched", otherImage);
  }
}
