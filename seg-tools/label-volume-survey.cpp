// Compares the label volumes of many subjects, measured by two raters and by a program.
#include <algorithm>
#include <array>
#include <cmath>
#include <string>
#include <vector>

#include "lib/program/option_lines.h"
#include "lib/program/text_files.h"
#include "lib/volume/byte_values.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"

// The number of voxels with each label. Background (0) is not counted.
using LabelCounts = std::array<double, 256>;

// The values index both `folders` and Subject, so their order must match. `sources` is not a
// source but their number, and must stay last.
enum Source { rater1, rater2, program, sources };
constexpr const char *folders[sources] = {"qmv1", "qmv2", "vormex"};
using Subject = std::array<LabelCounts, sources>;

// Copies the counts from value 1 on, so that the entry of the background stays 0 and label 0 is
// treated as absent everywhere. The counts are stored as doubles, which spares conversions in the
// divisions of Agreement.
LabelCounts GetLabelsFromImg(const std::string &path) {
  const ValueCounts values = countValues(ReadImg<unsigned char>(path, 256, 256, slicesIfAny));
  LabelCounts counts = {};
  std::copy(values.begin() + 1, values.end(), counts.begin() + 1);
  return counts;
}

// Compares the volumes of a label from one source with those of the first rater. Errors are
// percentages of the mean of the two volumes, and positive if the first rater's volume is larger.
struct Agreement {
  double mean = 0, deviation = 0, correlation[2][2] = {};

  // isPresent only controls the errors: without it, mean and deviation keep their initial 0. The
  // correlations are computed in either case. There must be at least one subject, as the sums are
  // divided by their number.
  Agreement(const std::vector<Subject> &subjects, Source source, int label, bool isPresent) {
    // Index 0 stands for the first rater and index 1 for the compared source, in the means, sums
    // and correlations below as well.
    const auto volume = [&](const Subject &subject, int which) {
      return subject[which ? source : rater1][label];
    };
    const double n = subjects.size();
    if (isPresent) {
      const auto error = [&](const Subject &subject) {
        const double a = volume(subject, 0), b = volume(subject, 1);
        // The factor is 200 because the mean of both volumes is (a + b) / 2. Volumes of 110 and 90
        // differ by 20, their mean is 100, and the error is 200 * 20 / 200 = 20 percent.
        return 200 * (a - b) / (a + b);
      };
      for (const Subject &subject : subjects) mean += error(subject);
      mean /= n;
      for (const Subject &subject : subjects)
        deviation += (mean - error(subject)) * (mean - error(subject));
      // The sum is divided by n, not n - 1, so a single subject gives a deviation of 0.
      deviation = std::sqrt(deviation / n);
    }

    double means[2] = {}, sums[2][2] = {};
    for (int j : {0, 1}) {
      for (const Subject &subject : subjects) means[j] += volume(subject, j);
      means[j] /= n;
    }
    for (int j : {0, 1})
      for (int k : {0, 1})
        for (const Subject &subject : subjects)
          sums[j][k] += (volume(subject, j) - means[j]) * (volume(subject, k) - means[k]);
    // The sums are not divided by n, since this would cancel out here. The matrix is symmetric,
    // and its diagonal is 1 if the volumes vary. With one subject all sums are 0, and 0 / 0 gives
    // NaN.
    for (int j : {0, 1})
      for (int k : {0, 1}) correlation[j][k] = sums[j][k] / std::sqrt(sums[k][k] * sums[j][j]);
  }

  void print(const char *name, int label) const {
    printf("%s error of %3d:  (Mean)-> %4.2f    %4.2f <-(Vari)\n", name, label, mean, deviation);
    for (const auto &row : correlation) printf("%37s%5.4f   %5.4f   \n", "", row[0], row[1]);
  }
};

int main(int argc, char **argv) {
  std::string SubjDir = "./";
  // isSelected records that -L was given, which the value alone cannot show, as it may equal the
  // default. The warning about a missing label depends on it.
  bool usesSegmentations = false, printsAll = false, isSelected = false;
  double selected = 3;
  readOptionLines(
      argc, argv, 1,
      "<file with the subjects' names>\n\tErrors are differences from the first rater, as a "
      "percentage of the mean of both volumes, positive if the first rater's is larger.\n\t(Mean) "
      "is the mean error, (Vari) its standard deviation. The matrices contain the correlations "
      "between the volumes." +
          slicesOf256,
      {{'D',
        "folder with one folder per subject, each with the folders qmv1 and qmv2 (the raters) and "
        "vormex (the program)",
        &SubjDir},
       {'F', "compare the files Warped.MdlSeg.img instead of Warped.Lables.trans",
        &usesSegmentations},
       {followedBy({'L', &selected}, [&] { isSelected = true; }),
        "the label to compare; 3 is the ventricles",
        {"<int>", textOf(&selected).initial}},
       {'P', "also compare all other labels in the last subject's vormex volume", &printsAll}});
  const int selectedLabel = limitToVoxel<int>(selected);
  printf("\n\nSubjDir=%s\n", SubjDir.c_str());
  printf("\n\nComputeWmGmVolume=%d\n", usesSegmentations);
  printf("\nSelected Label =%d\n\n", selectedLabel);

  const std::vector<std::string> names = readWords(argv[1]);
  // Without this check, subjects.back() below would access an empty vector.
  if (names.empty()) fail("%s: no subjects", argv[1]);
  printf("SubjNum=%zu\n", names.size());

  std::vector<Subject> subjects(names.size());
  for (size_t s = 0; s < names.size(); s++) {
    printf("\n\n%zu subject ...\n", s);
    for (int source = 0; source < sources; source++) {
      const std::string path = SubjDir + "/" + names[s] + "/" + folders[source] +
                               (usesSegmentations ? "/Warped.MdlSeg.img" : "/Warped.Lables.trans");
      printf("----Img file: %s\n", path.c_str());
      // The assignment returns the stored element, so counts refers to the entry in subjects and
      // the 256 numbers are not copied again.
      const LabelCounts &counts = subjects[s][source] = GetLabelsFromImg(path);
      for (int label = 0; label < 256; label++)
        if ((printsAll && counts[label] > 0) || label == selectedLabel)
          printf("%47s%3d:   %10.0f\n", "", label, counts[label]);
    }
  }

  // Only the program's volume of the last subject decides whether a label is present. The range is
  // tested first because -L may give a number that is no valid index.
  const auto isPresent = [&](int label) {
    return label >= 0 && label < 256 && subjects.back()[program][label] > 0;
  };
  // The selected label is listed even if it is absent, but only once if -P finds it too. A
  // selected label outside 0 to 255 is never listed.
  std::vector<int> labels;
  for (int label = 0; label < 256; label++)
    if ((printsAll && isPresent(label)) || label == selectedLabel) labels.push_back(label);
  // With -P and without -L, nobody asked for the default label, so its absence is not reported.
  if (!isPresent(selectedLabel) && (isSelected || !printsAll))
    warn(
        "label %d: missing in the vormex volume of %s, the last subject, so its errors are not "
        "computed but printed as 0",
        selectedLabel, names.back().c_str());

  puts("\n\n\n\noutput a certain label in the different subjects using different methods");
  puts("         qmv1       qmv2      vormex");
  for (int label : labels) {
    for (const Subject &subject : subjects)
      printf("%3d:     %5.0f      %5.0f       %5.0f\n", label, subject[rater1][label],
             subject[rater2][label], subject[program][label]);
    printf("\n\n");
  }
  printf("\n\n\n\n");
  // Both comparisons of a label use the same isPresent, so a label that is missing in the last
  // vormex volume has no errors between the raters either.
  for (int label : labels) {
    printf("\n");
    Agreement(subjects, rater2, label, isPresent(label)).print("Intra-rater ", label);
    Agreement(subjects, program, label, isPresent(label)).print("Vormex-rater", label);
  }
}
