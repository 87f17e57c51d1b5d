// Measures the overlap and the volume error of one structure in two label volumes.
#include <cmath>
#include <string>

#include "lib/program/option_lines.h"
#include "lib/program/result_log.h"
#include "lib/volume/volume_files.h"

using Labels = Volume<unsigned char>;

// The defaults hold unless an option replaces them. `Mask` is indexed by the tissue value itself;
// 256 entries cover whatever an unsigned char can hold.
struct Settings {
  int image_size = 256, head_data1 = 0, head_data2 = 0, end_bias = 0, LableValue = 255;
  std::string SubjSegImgFile, ResultFileName;
  bool Mask[256] = {};  // with -S: whether to compare voxels with this tissue label
};

// A file that is shorter than one slice gives a volume without voxels.
Labels readLabels(const char *name, const std::string &path, int side, int skip = 0) {
  Labels labels = ReadImg<unsigned char>(path, side, side, slicesIfAny, skip);
  printf("%s=%d\n", name, labels.slices());
  return labels;
}

// With 100 and 80 voxels, 60 of them shared, the overlap error is 1 - 120 / 180 = 0.333 and the
// volume error 2 * 20 / 180 = 0.222. Equal structures give 0 for both, and separate ones an
// overlap error of 1. If both are empty, the divisions 0 / 0 give NaN.
struct Counts {
  long long first = 0, second = 0, both = 0;

  void print() const {
    printf("overlay point number is %lld\n", both);
    printf("point numbers in hipp1 is %lld\n", first);
    printf("point numbers in hipp2 is %lld\n", second);
  }
  // Both errors are fractions of the mean of the two volumes. The volume error is positive if the
  // first volume is larger.
  double overlapError() const { return 1 - double(2 * both / float(first + second)); }
  // Ranges from -2, if the first structure is empty, to 2, if the second one is.
  double volumeError() const { return 2 * ((first - second) / float(first + second)); }
};

// Counts the voxels of the structure, but leaves out the first and the last `end_bias` slices.
template <class Belongs>
Counts countVoxels(const Labels &first, const Labels &second, int slices, int end_bias,
                   Belongs belongs) {
  Counts counts;
  // With 10 slices and an `end_bias` of 2, slices 2 to 7 are compared. If the two ends cover the
  // whole volume, the loop doesn't run and the counts stay 0. A negative value would start before
  // the first slice; main raises it to 0.
  for (int k = end_bias; k < slices - end_bias; k++)
    for (int i = 0; i < first.rows(); i++)
      for (int j = 0; j < first.columns(); j++) {
        // The rule gets the position and not just the value, so that it can look up the same voxel
        // in a third volume.
        const bool inFirst = belongs(first, k, i, j), inSecond = belongs(second, k, i, j);
        counts.first += inFirst;
        counts.second += inSecond;
        counts.both += inFirst && inSecond;
      }
  counts.print();
  if (counts.first + counts.second == 0)
    warn(
        "nothing to compare: neither volume contains the structure's label (option -L; with -S, it "
        "must be 255)");
  printf("overlap difference percent %f\n", counts.overlapError());
  return counts;
}

// Writes the second volume's count before the first one's, and the errors as percentages. The name
// is joined outside the fixed buffer, so a long path isn't cut off.
std::string logEntry(const std::string &name, const Counts &counts) {
  char numbers[200];
  snprintf(numbers, sizeof numbers,
           ":\n  %lld  %lld           overlap error %f    volume error %f\n", counts.second,
           counts.first, 100 * counts.overlapError(), 100 * counts.volumeError());
  return "\n\n\n" + name + numbers;
}

// Compares by label value. `names` is argv, so the files are at 1 and 2.
std::string NumberoFDifferentPoints(const Settings &settings, char **names) {
  const int side = settings.image_size;
  const Labels first = readLabels("z_size1", names[1], side, settings.head_data1),
               second = readLabels("z_size2", names[2], side, settings.head_data2);
  warnIfSlicesDiffer(names[2], second.slices(), first.slices());
  const int label = settings.LableValue;
  long long exact = 0;
  // Stops at the end of the shorter volume, because both are read at the same slice index.
  const Counts counts =
      countVoxels(first, second, std::min(first.slices(), second.slices()), settings.end_bias,
                  [&](const Labels &labels, int k, int i, int j) {
                    // If the label is low, the range includes 0, but background is not part of the
                    // structure.
                    const int value = labels[k][i][j];
                    // Counted in both volumes, like the sum of `first` and `second` that it is
                    // compared with below. It includes just the slices that countVoxels visits.
                    exact += value == label;
                    // Label 255 takes in 216 to 255, and label 10 takes in 1 to 49. Label 0 is the
                    // exception that counts background, with 0 to 39.
                    return std::abs(value - label) < 40 && (value != 0 || label == 0);
                  });
  // Voxels with slightly different values are normal at the boundaries of interpolated labels.
  if (exact > 0 && counts.first + counts.second > 2 * exact)
    warn(
        "option -L: most of the voxels counted have other labels than %d; choose labels at least "
        "40 apart",
        label);
  // Printed without a sign, whereas the log entry uses volumeError, which has one.
  printf("volume difference percent %f\n", std::llabs(counts.first - counts.second) * 2 /
                                               double(float(counts.first + counts.second)));
  return logEntry(names[2], counts) + "\n";
}

// Compares just the voxels whose tissue is selected in `Mask`. Here the structure must have
// exactly the value 255, and neighbouring values don't count.
std::string NumberoFDifferentPoints_WithSegImgAsFilter(const Settings &settings, char **names) {
  puts("Use segmented image as filter!");
  const int side = settings.image_size;
  const Labels tissues = readLabels("z_size", settings.SubjSegImgFile, side);
  // Covers the whole segmented volume, including the slices that `end_bias` leaves out, and
  // doesn't depend on the tissues selected for the comparison.
  const long long brain = std::count_if(tissues.begin(), tissues.end(),
                                        [](int tissue) { return tissue == 250 || tissue == 150; });
  printf("brain volume:  %lld\n", brain);
  const Labels first = readLabels("z_size1", names[1], side, settings.head_data1),
               second = readLabels("z_size2", names[2], side, settings.head_data2);
  warnIfSlicesDiffer(names[2], second.slices(), first.slices());
  warnIfSlicesDiffer(settings.SubjSegImgFile, tissues.slices(), first.slices());
  // The segmented volume also limits the slices, as the rule reads it at the same position.
  const Counts counts =
      countVoxels(first, second, std::min({tissues.slices(), first.slices(), second.slices()}),
                  settings.end_bias, [&](const Labels &labels, int k, int i, int j) {
                    return labels[k][i][j] == 255 && settings.Mask[tissues[k][i][j]];
                  });
  printf("volume difference percent %f\n", counts.volumeError());
  return logEntry(names[2], counts) + "  brain volume:  " + std::to_string(brain) + "\n\n";
}

int main(int argc, char **argv) {
  Settings settings;
  // Points into `settings`, so the options below that select tissues change the settings directly.
  bool *const Mask = settings.Mask;
  // Grey matter is selected from the start, and the options just add further tissues to it.
  Mask[150] = true;
  readOptionLines(
      argc, argv, 2,
      "<inputed_data1> <inputed_data2>\n\tPrints 1 - Dice as \"overlap difference percent\", and "
      "the volume difference relative to the mean volume. Both are fractions: 0.15 means 15%.",
      {{'s',
        "width and height of the slices, in voxels; if slices are not square, give 1 and leave out "
        "-e",
        &settings.image_size},
       {'h', "size of the first file's header, in bytes", &settings.head_data1, 0},
       {'t', "size of the second file's header, in bytes", &settings.head_data2, 0},
       {'e', "number of slices to leave out at each end", &settings.end_bias},
       {'L', "label of the structure; values that differ from it by less than 40 are included",
        &settings.LableValue},
       {'S',
        "segmented volume: compare only voxels that it labels as grey matter (150); the structure "
        "must then have label 255, and -L is ignored",
        &settings.SubjSegImgFile},
       {'C', "with -S: also compare CSF (10) and ventricles (50)",
        [&] { Mask[10] = Mask[50] = true; }},
       {'W', "with -S: also compare white matter (250)", &Mask[250]},
       {'O', "with -S: also compare CSF and white matter", [&] { Mask[10] = Mask[250] = true; }},
       {'R',
        "append the result to this file: the size of the second volume and of the first one, in "
        "voxels, then both errors, here as percentages; here, and with -S, the volume error is "
        "negative if the second volume is larger",
        &settings.ResultFileName}});
  printf(" image_size=%d\n head_data1=%d\n head_data2=%d\n end_bias=%d\n", settings.image_size,
         settings.head_data1, settings.head_data2, settings.end_bias);
  printf("LableValue=%d\n", settings.LableValue);
  printf("SaveResultInOneFile=%d  in %s\n", !settings.ResultFileName.empty(),
         settings.ResultFileName.c_str());
  // Done after the printing above, which therefore shows the value as it was given.
  settings.end_bias = std::max(settings.end_bias, 0);

  // A segmented volume selects the filtered comparison. Both functions print their results
  // themselves and return the text for the log.
  const std::string entry = settings.SubjSegImgFile.empty()
                                ? NumberoFDifferentPoints(settings, argv)
                                : NumberoFDifferentPoints_WithSegImgAsFilter(settings, argv);
  // Without -R, the entry is dropped.
  if (!settings.ResultFileName.empty()) appendResult(settings.ResultFileName, SetOff::never, entry);
}
