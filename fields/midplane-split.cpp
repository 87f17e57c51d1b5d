// Splits a volume at its midplane, or compares a tissue on both sides of it.
#include <algorithm>
#include <cmath>

#include "fields/moments.h"
#include "fields/sides.h"
#include "lib/program/option_lines.h"
#include "lib/program/result_log.h"
#include "lib/volume/tissue_edges.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"

namespace {

// Rows and columns of each slice in both input volumes; the number of slices comes from the
// segmented image.
constexpr int side = 256;

using Image = Volume<unsigned char>;

// Filled from the command line. Later, main replaces Threshold4EstimImg by a value derived from
// the tissue volume, before the voxels are compared.
struct Settings {
  bool generalCase = false;
  int TissueType = -1;  // negative: all voxels
  std::string EstimImgFile;
  int Threshold4EstimImg = 100;
  bool outputHalves = false;
  bool thinSlices = false;
  bool SortByVolume = false, SortByDiff = false;

  // In cubic millimetres.
  float VoxelSize() const { return 0.9375 * 0.9375 * (thinSlices ? 1 : 1.5); }
};

// Volumes in cubic millimetres. All stay 0 unless both a label and an estimated image are given.
struct Measures {
  Sides segmented, estimated;
  double overlap = 0;

  std::string text() const {
    const double o = segmented.total(), e = estimated.total(), both = o + e;
    // The difference is relative to the mean of both totals: o = 1200 and e = 800 give 2 * 400 /
    // 2000 = 0.4. With an overlap of 700, the overlay is 1 - 1400 / 2000 = 0.3. Two empty sides
    // give 0 instead of a division by zero.
    const double difference = both == 0 ? 0 : 2 * (o - e) / both;
    const double overlay = both == 0 ? 0 : 1 - 2.0 * overlap / both;
    char text[1000];
    snprintf(text, sizeof text,
             "Orig      (Left, Right), ratio= (%f, %f) %f\n"
             "Estimated (Left, Right), ratio= (%f, %f) %f\n"
             "Volume difference: %f    TotalVolume=%f\nvolume overlay: %f\n",
             segmented.left, segmented.right, segmented.asymmetry(), estimated.left,
             estimated.right, estimated.asymmetry(), difference, o, overlay);
    return text;
  }
};

// Returns the column of the midplane, which passes through the content's centroid. The principal
// axes are only printed.
float findMidplane(const Image &image, const char *name) {
  // Only the threshold and the weights influence the returned column; the slice distance, unit and
  // format merely affect the printed moments. A voxel weighs as much as its value, except that 204
  // counts as 128.
  MomentRules rules;
  rules.threshold = 9;
  rules.weighByValue = true;
  rules.sliceDistance = 1.5;
  rules.unit = 255;
  rules.format = "%5.1f ";
  // Ends the program if no voxel is above 9, so the moments below never have a total weight of 0.
  const Fvector3d center = CenterOf3DImage(image, rules, name);
  const DenseMatrix moments = MomentsOf3DImage(image, center, rules);
  DenseMatrix axes(3, 3);
  float lengths[3];
  Mat_Calculate_EigenVectors_EigenValues(moments, lengths, axes, 0);
  Mat_Print(axes);
  printf("eigenvalues: %f, %f, %f\n", lengths[0], lengths[1], lengths[2]);
  // Row 1 of the matrix contains the column components. The axis with the largest one runs most
  // nearly from left to right; absolute values are compared because the sign of an eigenvector is
  // arbitrary.
  int acrossMidplane = 0;
  for (int i = 1; i < 3; i++)
    if (std::fabs(axes[1][i]) > std::fabs(axes[1][acrossMidplane])) acrossMidplane = i;
  printf("Select_i=%d\n", acrossMidplane);
  return center.y;
}

// Returns the intensity above which a voxel of the estimated image counts as tissue. It is higher
// for small ventricles, whose estimates are less certain. `volume` is in cubic millimetres.
int adaptThreshold(float volume, int threshold) {
  // Between the limits, the threshold falls from 210 to 100 along a cube root, thus fastest for
  // small volumes: 32375 is 1/8 of the way, the root is 0.5, and the result is 210 - 55 = 155.
  constexpr float small = 22000, large = 105000;
  if (volume < small) return 210;
  if (volume < large) return int(210 - 110 * std::pow((volume - small) / (large - small), 1.0 / 3));
  return volume > large ? 100 : threshold;
}

// Copies voxels to the halves and measures in the same pass. Both halves must have the size of
// `image`; voxels that are not copied are left as they were.
Measures SeparateSymetricParts(const Image &image, const Image &estimated, float midplane,
                               const Settings &settings, Image &left, Image &right) {
  const bool wholeImage = settings.TissueType < 0, compare = estimated.size() && !wholeImage;
  Measures measures;
  for (int k = 0; k < image.slices(); k++)
    for (int i = 0; i < image.rows(); i++)
      for (int j = 0; j < image.columns(); j++) {
        const bool tissue = image[k][i][j] == settings.TissueType;
        // A column exactly on the midplane belongs to the left half. With a midplane of 127.5,
        // column 127 goes left and column 128 right.
        if (tissue || wholeImage) (j - midplane > 0 ? right : left)[k][i][j] = image[k][i][j];
        // Must precede the access to `estimated`, which is empty if no estimate was given.
        if (!compare) continue;
        const bool estimate = estimated[k][i][j] > settings.Threshold4EstimImg;
        if (tissue) measures.segmented.at(j, midplane) += settings.VoxelSize();
        if (estimate) measures.estimated.at(j, midplane) += settings.VoxelSize();
        // Counts voxels that are tissue in both images, whichever side they are on, so the overlap
        // cannot exceed either total.
        if (tissue && estimate) measures.overlap += settings.VoxelSize();
      }
  return measures;
}

// Writes the results to a file with the measured value in its name, so that a folder listing sorts
// the results of many runs.
void writeSortableResult(const Measures &measures, bool byDifference, const std::string &entry) {
  // Names sort as text, so 1 is added to keep the leading number from being negative: -0.25 gives
  // Diff_0.750_-0.250_Sort. Volumes are padded with spaces to six places, which puts 9500 before
  // 12000. Runs with equal printed values share a name.
  const float asymmetry = measures.segmented.asymmetry();
  char name[100];
  if (byDifference)
    snprintf(name, sizeof name, "Diff_%4.3f_%4.3f_Sort", 1 + asymmetry, asymmetry);
  else
    snprintf(name, sizeof name, "Vol_%6d_Sort", limitToVoxel<int>(measures.segmented.total()));
  OutputFile file(name);
  file.print("\n%s", entry.c_str());
  file.close();
}

void writeHalf(const char *baseName, const char *ending, const Image &half) {
  const std::string name = std::string(baseName) + ending;
  puts(name.c_str());
  WriteImg(name, half);
}

}  // namespace

int main(int argc, char **argv) {
  Settings settings;
  readOptionLines(
      argc, argv, 2,
      "<segmented image> <prefix of the halves' names>\n\tThe midplane is the column of the centre "
      "of mass of all voxels above 9, weighted by their values. Left means smaller column "
      "numbers.\n\tAppends the measurements to SubjVol_Results.txt; they are 0 without -T and -s. "
      "A ratio is (right - left) / (right + left); the overlay is 1 - Dice (0 = perfect overlap)." +
          slicesOf256,
      {{Option('T', &settings.TissueType), "use only the voxels with this label", {"<int>", ""}},
       {'s',
        "with -T: measure the label on both sides and compare it with an estimate in this file, a "
        "volume whose values are above 210 inside the tissue and at most 100 outside",
        &settings.EstimImgFile},
       {'O', "write the halves to PREFIX.left and PREFIX.right", &settings.outputHalves},
       {'R', "the voxel size is 0.9375 x 0.9375 x 1 mm, not 0.9375 x 0.9375 x 1.5 mm",
        &settings.thinSlices},
       {'V',
        "with -s: also write the measurements to a file whose name contains the label's volume",
        &settings.SortByVolume},
       {'D',
        "like -V, but the name contains the relative difference between the sides; overrides -V",
        &settings.SortByDiff},
       Option('g', &settings.generalCase),
       Option('t', &settings.Threshold4EstimImg)});
  // Shows the threshold as given; the one actually used is printed after it has been adapted.
  printf("generalCase=%d \nTissueType=%d \nThreshold4EstimImg=%d\nEstimImgFile: %s\n",
         settings.generalCase, settings.TissueType, settings.Threshold4EstimImg,
         settings.EstimImgFile.c_str());
  if (settings.outputHalves) puts("Output separated images.");
  printf("\n\n%s!\n", argv[1]);
  const Image image = ReadImg<unsigned char>(argv[1], side, side);
  Image estimated;
  if (!settings.EstimImgFile.empty()) {
    printf("%s!\n", settings.EstimImgFile.c_str());
    // Requests as many slices as the segmented image has, since both volumes are indexed with the
    // same coordinates.
    estimated = ReadImg<unsigned char>(settings.EstimImgFile, side, side, image.slices());
  }

  if (settings.TissueType >= 0)
    warnWithoutLabel(argv[1], image, settings.TissueType, "the tissue (-T)");
  const float midplane = findMidplane(image, argv[1]);
  // Without a label, TissueType is -1, which no unsigned voxel equals, so the volume is 0.
  const float tissueVolume =
      settings.VoxelSize() * std::count(image.begin(), image.end(), settings.TissueType);
  // Has to happen before SeparateSymetricParts, which reads the threshold from the settings.
  settings.Threshold4EstimImg = adaptThreshold(tissueVolume, settings.Threshold4EstimImg);
  printf("Total_tissue_Vol=%f    Threshold4EstimImg=%d\nthe center on y dimension: %f\n",
         tissueVolume, settings.Threshold4EstimImg, midplane);
  // Needed even if the halves are not written, because SeparateSymetricParts fills them in any
  // case.
  Image left(side, side, image.slices()), right(side, side, image.slices());
  const Measures measures =
      SeparateSymetricParts(image, estimated, midplane, settings, left, right);
  // The first total is positive only if a comparison took place, so runs without an estimate do
  // not warn. In the warned case the report shows a difference of 2 and an overlay of 1.
  if (measures.segmented.total() > 0 && measures.estimated.total() == 0)
    warn("%s: no voxel is above %d, so the estimate contains no tissue",
         settings.EstimImgFile.c_str(), settings.Threshold4EstimImg);
  const std::string results = measures.text();
  fputs(results.c_str(), stdout);

  const std::string entry = "\n\n" + std::string(argv[1]) + ":\n" + results;
  appendResult("SubjVol_Results.txt", SetOff::fromAnyLog, entry);
  if (settings.SortByVolume || settings.SortByDiff)
    writeSortableResult(measures, settings.SortByDiff, entry);
  if (settings.outputHalves) {
    writeHalf(argv[2], ".left", left);
    writeHalf(argv[2], ".right", right);
  }
  return 0;
}
