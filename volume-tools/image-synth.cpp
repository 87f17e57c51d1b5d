// Simulates an MR image from a segmented brain, with shading, noise and partial volume. Compiled
// twice: with and without lesions.
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>

#include "lib/numeric/normal_deviates.h"
#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"

using Bytes = Volume<unsigned char>;

struct Settings {
  int rows = 256, columns = 256;
  int WM = 250, GM = 150, CSF = 50, lesionLabel = 200;
  int gray = 89, white = 111, csf = 35, lesion = 250;
  float a = 0.25, b = 0.25, sigma = 6;
  float A = 0.1, B = 0.1, C = 0.1;
  int r = 16;
};

constexpr double sliceThickness = 1.6;  // in voxel widths

// Replaces labels with intensities. Grey and white matter have less contrast in a central box.
void set_contrast(Bytes &volume, const Settings &s) {
  const double own = LESION ? 0.6 : 0.7, other = LESION ? 0.4 : 0.3;
  const int cx = volume.rows() / 2, cy = volume.columns() / 2, cz = volume.slices() / 2;
  for (int i = 0; i < volume.slices(); i++)
    for (int j = 0; j < volume.rows(); j++)
      for (int k = 0; k < volume.columns(); k++) {
        const bool inBox = std::abs(j - cx) <= s.r && std::abs(k - cy) <= s.r &&
                           std::abs(i - cz) <= s.r / sliceThickness;
        unsigned char &voxel = volume[i][j][k];
        if (voxel == s.CSF)
          voxel = s.csf;
        else if (voxel == s.GM)
          voxel = inBox ? own * s.gray + other * s.white : s.gray;
        else if (voxel == s.WM)
          voxel = inBox ? own * s.white + other * s.gray : s.white;
        else if (LESION && voxel == s.lesionLabel)
          voxel = inBox ? 0.6 * s.white + 0.2 * s.lesion : 0.5 * s.white + 0.5 * s.lesion;
      }
}

// Adds a linear ramp. Its mean is 0, apart from rounding in the single-precision sum. In volumes
// above about 20 million voxels, this rounding would change the brightness. So if it exceeds one
// intensity level, the exact mean is subtracted instead: the ramp's value in the centre.
void set_shading(Bytes &volume, const Settings &s) {
  float sum = 0;
  for (int i = 0; i < volume.slices(); i++)
    for (int j = 0; j < volume.rows(); j++)
      for (int k = 0; k < volume.columns(); k++)
        sum = (j * s.A + k * s.B) + sliceThickness * (i * s.C) + sum;
  float mean = sum / volume.size();
  const double centre = 0.5 * ((volume.rows() - 1) * s.A + (volume.columns() - 1) * s.B +
                               sliceThickness * (volume.slices() - 1) * s.C);
  if (std::fabs(mean - centre) > 1) mean = centre;
  for (int i = 0; i < volume.slices(); i++)
    for (int j = 0; j < volume.rows(); j++)
      for (int k = 0; k < volume.columns(); k++) {
        unsigned char &voxel = volume[i][j][k];
        voxel = limitToVoxel<unsigned char>(((voxel + j * s.A) + k * s.B) +
                                            sliceThickness * (i * s.C) - mean + 0.5);
      }
}

// Uniform random numbers between 0 and 1 from a shuffled table: two congruential generators compute
// new numbers, and a third one selects which stored number to return.
class UniformDeviates {
 public:
  UniformDeviates() {
    advance1();
    ix2_ = ix1_ % 134456;
    advance1();
    ix3_ = ix1_ % 243000;
    for (float &slot : stored_) slot = make();
  }
  float operator()() {
    const float next = make();
    ix3_ = (4561 * ix3_ + 51349) % 243000;
    return std::exchange(stored_[97 * ix3_ / 243000], next);
  }

 private:
  void advance1() { ix1_ = (7141 * ix1_ + 54773) % 259200; }
  float make() {
    advance1();
    ix2_ = (8121 * ix2_ + 28412411) % 134456;
    return (ix1_ + ix2_ / 134456.0) / 259200.0;
  }

  long ix1_ = 54773, ix2_, ix3_;
  float stored_[97];
};

// Adds a random number to each voxel except the outermost ones, and half of that number to each of
// its six neighbours. Every sum is truncated to an integer from 0 to 255, so the result depends on
// the order of the voxels.
void add_noise(Bytes &volume, float sigma) {
  UniformDeviates uniform;
  NormalDeviates normal;
  auto add = [](unsigned char &voxel, float noise) {
    voxel = limitToVoxel<unsigned char>(voxel + noise);
  };
  for (int i = 1; i < volume.slices() - 1; i++)
    for (int j = 1; j < volume.rows() - 1; j++)
      for (int k = 1; k < volume.columns() - 1; k++) {
        const float noise = sigma * normal.next(uniform);
        add(volume[i][j][k], noise);
        add(volume[i + 1][j][k], noise / 2);
        add(volume[i - 1][j][k], noise / 2);
        add(volume[i][j + 1][k], noise / 2);
        add(volume[i][j - 1][k], noise / 2);
        add(volume[i][j][k + 1], noise / 2);
        add(volume[i][j][k - 1], noise / 2);
      }
}

// Replaces each voxel with a weighted mean of itself and its neighbours. The outermost voxels
// become 0.
Bytes partial_volume(const Bytes &volume, float a, float b) {
  auto result = Bytes::like(volume);
  for (int i = 1; i < volume.slices() - 1; i++)
    for (int j = 1; j < volume.rows() - 1; j++)
      for (int k = 1; k < volume.columns() - 1; k++) {
        const int betweenSlices = volume[i + 1][j][k] + volume[i - 1][j][k];
        const int inPlane =
            volume[i][j + 1][k] + volume[i][j - 1][k] + volume[i][j][k + 1] + volume[i][j][k - 1];
        const float sum = volume[i][j][k] + a * betweenSlices + b * inPlane;
        result[i][j][k] = limitToVoxel<unsigned char>(sum / (2 * a + 4 * b + 1));
      }
  return result;
}

OptionLines optionsFor(Settings &s) {
  const OptionLines lesions = {{'i', "labels of white matter, grey matter, CSF and lesions", &s.WM,
                                &s.GM, &s.CSF, &s.lesionLabel},
                               {'l',
                                "intensity of lesions, before it is averaged with white matter",
                                &s.lesion}},
                    noLesions = {
                        {'i', "labels of white matter, grey matter and CSF", &s.WM, &s.GM, &s.CSF}};
  return joined(
      {{{'d', "number of rows and columns in each slice", &s.rows, &s.columns}},
       LESION ? lesions : noLesions,
       {{'w', "intensity of white matter", &s.white},
        {'g', "intensity of grey matter", &s.gray},
        {'c', "intensity of CSF", &s.csf},
        {'r', "half the width of the central box in which tissues have less contrast, in voxels",
         &s.r},
        {'A', "shading: increase in intensity from each row to the next", &s.A},
        {'B', "the same for columns", &s.B},
        {'C', "the same for slices; the increase is 1.6 times this value", &s.C},
        {'s',
         "noise, the same in every run: its standard deviation in the output is 1.1 times this "
         "value, or 1.6 times without partial volume (-a 0 -b 0)",
         &s.sigma},
        {'a',
         "partial volume: weight of each neighbour in the adjacent slices; the voxel itself has "
         "weight 1",
         &s.a},
        {'b', "the same for each neighbour within the slice", &s.b}}});
}

int main(int argc, char **argv) {
  Settings s;
  readOptionLines(
      argc, argv, 2,
      "<segmentation> <output>\n\tLabels not listed with -i keep their value. The outermost voxels "
      "become 0. The background also gets shading and noise: volume-calc-byte -n can clear it.",
      optionsFor(s), UnknownOption::showsUsage);
  // Only the low byte of intensities above 255 is used.
  const std::pair<char, int *> intensities[] = {
      {'g', &s.gray}, {'w', &s.white}, {'c', &s.csf}, {'l', &s.lesion}};
  for (const auto &[option, intensity] : intensities) {
    warnIfWrapped<unsigned char>(option, *intensity);
    *intensity &= 255;
  }
  const char *input = argv[1], *output = argv[2];

  printf("Reading input image < %s >\n", input);
  announceOpenFailure(input, "r", "Cannot open input file\n");
  auto volume = ReadImg<unsigned char>(input, s.rows, s.columns);
  printf("Input image size [X:%d, Y:%d, Z:%d];\n", s.rows, s.columns, volume.slices());
  printf("Input image intensity [WM:%d, GM:%d, CSF:%d", s.WM, s.GM, s.CSF);
  if (LESION) printf(", LESION:%d", s.lesionLabel);
  printf("];\nparameters a = %f, b = %f, sigma = %f\n", s.a, s.b, s.sigma);
  printf("parameters gray = %d, white = %d, csf = %d", s.gray, s.white, s.csf);
  if (LESION) printf(", lesion=%d", s.lesion);
  printf("\nparameters A=%f, B=%f, C=%f \n", s.A, s.B, s.C);

  if (std::none_of(volume.begin(), volume.end(), [&](int voxel) {
        return voxel == s.WM || voxel == s.GM || voxel == s.CSF ||
               (LESION && voxel == s.lesionLabel);
      }))
    warn("%s: no voxel has one of the labels of -i", input);
  set_contrast(volume, s);
  puts("Done setting the contrast");
  set_shading(volume, s);
  puts("Done with Shading");
  add_noise(volume, s.sigma);
  puts("Done with Noise");
  const Bytes result = partial_volume(volume, s.a, s.b);
  puts("Done with Partial Volume Averaging");
  WriteImg(output, result);
}
