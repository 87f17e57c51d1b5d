// Maps the grey values of one volume linearly so that its histogram matches that of another.
#include <algorithm>
#include <array>
#include <cmath>
#include <string>

#include "libvolume/command_line.h"
#include "libvolume/files.h"

constexpr char usage[] =
    "USAGE: intensity-profile-align <input.imgA> <input.imgB> <modified.input.imgA>\n"
    "\t -a <int>,<int>         : XY dimensions of Img A (default: 256,256)\n"
    "\t -b <int>,<int>         : XY dimensions of Img B (default: 256,256)\n"
    "\t -t <int>               : threshold, to ignore the intesities less than this; default: 0\n"
    "\t -s <float>             : Maximal Allowed Scale threshold to zoom histogram; default: 2.5\n";

using Bytes = Volume<unsigned char>;
using Histogram = std::array<float, 256>;

// Empty bins between others get a mixture of their neighbours, the lower one perhaps filled itself.
void LinearlyInterpolateHistogram(Histogram &h) {
  int lower = 0;
  while (lower < 256 && h[lower] == 0) lower++;
  for (int upper = lower + 1; upper < 256; upper++) {
    if (h[upper] == 0) continue;
    for (int i = lower + 1; i < upper; i++) {
      const float share = float(i - 1) / (i - 1 + upper);
      h[i] = (1 - share) * h[i - 1] + share * h[upper];
    }
    lower = upper;
  }
}

void smooth_histogram_byMedianFilter(Histogram &h) {
  const Histogram old = h;
  for (int v = 2; v < 254; v++) {
    std::array<float, 5> window;
    std::copy_n(&old[v - 2], 5, window.begin());
    std::nth_element(window.begin(), window.begin() + 2, window.end());
    h[v] = window[2];
  }
}

void Vector_Normalization(Histogram &h) {
  float sum = 0;
  for (float value : h) sum += value;
  for (float &value : h) value /= sum;
}

float vector_distance(const Histogram &a, const Histogram &b) {
  float sum = 0;
  for (int v = 0; v < 256; v++) sum += (a[v] - b[v]) * (a[v] - b[v]);
  return std::sqrt(sum);
}

// The histogram whose bin j is h's bin at(j). What lies beyond the bins reached goes to the ends.
template <class At>
Histogram carry(const Histogram &h, At at) {
  Histogram result;
  int min = INT_MAX, max = INT_MIN;
  for (int j = 0; j < 256; j++) {
    const int m = at(j);
    result[j] = m >= 0 && m < 256 ? h[m] : 0;
    min = std::min(min, m);
    max = std::max(max, m);
  }
  float below = 0, above = 0;
  for (int m = 0; m < std::min(min, 256); m++) below += h[m];
  for (int m = std::max(max, 0); m < 255; m++) above += h[m];
  result[0] += below;
  result[255] += above;
  return result;
}

Histogram vector_transform(const Histogram &h, int shift, float scale) {
  return carry(h, [=](int j) { return int(0.5 + (j - shift) * scale); });
}

Histogram vector_InverseTransform(const Histogram &h, int shift, float scale) {
  return carry(h, [=](int j) { return int(shift + j / scale + 0.5); });
}

float distanceTo(Histogram carried, const Histogram &target) {
  LinearlyInterpolateHistogram(carried);
  Vector_Normalization(carried);
  return vector_distance(carried, target);
}

Bytes readImage(const std::string &path, int rows, int columns, int threshold, char name) {
  auto volume = ReadImg<unsigned char>(path, rows, columns);
  printf("\n\ndim%c: (%d, %d, %d)\n%s read ok\n", name, rows, columns, volume.slices(),
         path.c_str());
  for (unsigned char &voxel : volume)
    if (voxel < threshold) voxel = 0;
  return volume;
}

// The shares of the grey values among the voxels that are not 0, made smooth.
Histogram makeHistogram(const Bytes &volume, const char *path, char name) {
  std::array<double, 256> counts = {};
  for (unsigned char voxel : volume) counts[voxel]++;
  double total = 0;
  Histogram h;
  for (int v = 0; v < 256; v++) {
    total += v * counts[v];
    h[v] = counts[v] / volume.size();
  }
  printf("TotalIntensity%c=%f   NonZeroPnts=%f\n", name, total, volume.size() - counts[0]);
  for (int v = 1; v < 256; v++) h[v] /= 1 - h[0];
  h[0] = 0;
  LinearlyInterpolateHistogram(h);
  smooth_histogram_byMedianFilter(h);
  Vector_Normalization(h);
  if (std::isnan(h[0])) fail("%s: too few grey values for a histogram", path);
  return h;
}

struct Map {
  float scale;
  int shift;
  float distance = 1e8;
};

Map findMap(const Histogram &hA, const Histogram &hB, float maximalScale) {
  Map best;
  for (float scale = 0.4; scale < maximalScale; scale = scale + 0.01)
    for (int shift = -150; shift < 150; shift++) {
      const float distance = distanceTo(vector_transform(hB, shift, scale), hA) +
                             distanceTo(vector_InverseTransform(hA, shift, scale), hB);
      if (distance < best.distance) best = {scale, shift, distance};
    }
  return best;
}

// Voxels of 0 stay 0, and others do not fall below 1 by the limit alone.
void applyMap(Bytes &volume, const Map &map) {
  for (unsigned char &voxel : volume) {
    if (voxel == 0) continue;
    const int value = 0.5 + (voxel - map.shift) * map.scale;
    voxel = value < 0 ? 1 : std::min(value, 255);
  }
}

int main(int argc, char **argv) {
  int rowsA = 256, columnsA = 256, rowsB = 256, columnsB = 256, threshold = 0;
  float MaximalAllowedScale = 2.5;
  std::string OtherImgFileNam;
  readCommandLine(argc, argv, 3, usage,
                  {{'a', "%d,%d", &rowsA, &columnsA},
                   {'b', "%d,%d", &rowsB, &columnsB},
                   {'t', &threshold},
                   {'s', &MaximalAllowedScale},
                   {'o', &OtherImgFileNam}});
  printf("XY dim in img A: (%d, %d)\n", rowsA, columnsA);
  printf("XY dim in img B: (%d, %d)\n", rowsB, columnsB);
  printf("threshold: %d\n", threshold);
  printf("MaximalAllowedScale: %f\n", MaximalAllowedScale);
  const bool other = !OtherImgFileNam.empty();
  if (other) printf("OtherImgFileNam=%s\n", OtherImgFileNam.c_str());

  Bytes A = readImage(argv[1], rowsA, columnsA, threshold, 'A');
  const Bytes B = readImage(argv[2], rowsB, columnsB, threshold, 'B');
  Bytes otherImage;
  if (other) otherImage = ReadImg<unsigned char>(OtherImgFileNam, rowsA, columnsA, A.slices());

  const Histogram hA = makeHistogram(A, argv[1], 'A'), hB = makeHistogram(B, argv[2], 'B');
  puts("\n\nhistogram created");
  const Map map = findMap(hA, hB, MaximalAllowedScale);
  if (map.distance == 1e8f)
    fail("no scale below %g maps the histogram of %s to that of %s", MaximalAllowedScale, argv[1],
         argv[2]);
  printf("\n\n(scale, shift): (%f, %d)        mindist: %f\n\n\n", map.scale, map.shift,
         map.distance);

  applyMap(A, map);
  double total = 0;
  for (unsigned char voxel : A) total += voxel;
  printf("new TotalIntensityA=%f\n", total);
  WriteImg(argv[3], A);
  if (other) {
    printf("%s read ok\n", OtherImgFileNam.c_str());
    applyMap(otherImage, map);
    WriteImg(OtherImgFileNam + ".HistMatched", otherImage);
  }
}
