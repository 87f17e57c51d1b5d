// Selects the scans that were taken close to a given age, and weights them by a Gaussian centred on
// it.
#include <cmath>

#include "atlas/subject_folder.h"
#include "lib/program/arguments.h"
#include "lib/program/text_files.h"

namespace {

// The density of a normal distribution, which depends only on the distance between x and the mean.
// With a deviation of 1 it is about 0.399 at the mean and 0.130 at 1.5 deviations from it.
double GaussianF(double mean, double deviation, double x) {
  const double coefficient = 1 / (deviation * 2.5066282746310002);
  return coefficient * exp((x - mean) * (x - mean) / (-2 * deviation * deviation));
}

// Lists with one entry per scan of a subject.
const char *const listNames[] = {"GrowthList.txt", "WarpedList.txt", "FieldList.txt"};
// Entry k of each list belongs to the scan with ages[k]. The lists are in the order of listNames.
struct Scans {
  std::vector<double> ages;
  std::vector<std::string> lists[3];
};

// The number of ages decides how many lines are read from each list. A shorter list ends the
// program.
Scans readScans(const SubjectFolder &subject) {
  Scans scans;
  scans.ages = readNumbersOf(subject.ownFile("AgeList.txt"));
  for (int i = 0; i < 3; i++)
    scans.lists[i] = readNames(subject.ownFile(listNames[i]), int(scans.ages.size()));
  // readNames stops after the wanted number of lines and would not notice more, so the scans are
  // counted separately.
  const size_t listed = readWords(subject.ownFile(listNames[0])).size();
  if (listed > scans.ages.size())
    warn("%s: only %zu ages, but %zu scans. The last scans are ignored",
         subject.ownFile("AgeList.txt").c_str(), scans.ages.size(), listed);
  return scans;
}

}  // namespace

int main(int argc, char **argv) {
  printForHelp(
      "Reads the lists of subject-deform-catalog, and S1/S1AgeList.txt with the ages of a "
      "subject's scans. For an atlas of age 70, a standard deviation (SD) of 1 year and a cut-off "
      "of 1.5 SDs, scans taken between 68.5 and 71.5 are selected. Writes lists such as "
      "S1/70S1SelectedGrowthList.txt");
  double age, deviation, cutOff;
  int count;
  readLabelledArguments(withoutSurplus(argc, argv, 4), argv, "Wrong Number of Parameters! ",
                        {{"Time to Construct Atals: ", &age},
                         {"SD of the Kernel: ", &deviation},
                         {"Number of SDs to Cut Off: ", &cutOff},
                         {"Number of Subjects: ", &count, 1}});
  // Written as a negation so that NaN is refused too.
  if (!(deviation > 0)) fail("SD of the Kernel: must be greater than 0, not %s", argv[2]);
  // The density falls on both sides of the age, so comparing densities is the same as comparing
  // distances. For age 70, an SD of 1 and a cut-off of 1.5, a scan at 69 has 0.242 against a
  // threshold of 0.130 and is selected; one at exactly 68.5 is not.
  const double threshold = GaussianF(age, deviation, age - cutOff * deviation);

  const std::vector<SubjectFolder> subjects = findSubjects(count);
  std::vector<Scans> scans;
  // Every subject is read before anything is written, so an incomplete list ends the program
  // before it has changed any output.
  for (const SubjectFolder &subject : subjects) scans.push_back(readScans(subject));

  for (size_t n = 0; n < subjects.size(); n++) {
    const std::vector<double> &ages = scans[n].ages;
    std::vector<size_t> selected;
    for (size_t k = 0; k < ages.size(); k++)
      if (GaussianF(age, deviation, ages[k]) > threshold) selected.push_back(k);

    // All lists are written from the same indices, so line i describes the same scan in each of
    // them.
    const auto write = [&](const std::string &name, auto entry) {
      OutputFile file(subjects[n].ownFile(name, numberText(age)));
      for (size_t k : selected) file.print("%s\n", entry(k).c_str());
      file.close();
    };
    write("SelectedAgeList.txt", [&](size_t k) { return numberText(ages[k]); });
    for (int i = 0; i < 3; i++)
      write(std::string("Selected") + listNames[i], [&](size_t k) { return scans[n].lists[i][k]; });
    // These are plain densities, not scaled to add up to 1. readSelection takes its weights from
    // another file, NorWeight.txt.
    write("WeightList.txt",
          [&](size_t k) { return numberText(GaussianF(age, deviation, ages[k])); });
    OutputFile number(subjects[n].ownFile("Num.txt", numberText(age)));
    number.print("%zu", selected.size());
    number.close();
  }
  return 0;
}
