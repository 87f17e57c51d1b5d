/*
 * Turns the command line into settings, and the subject folders into records that place each
 * subject among the atlases. readGrowthSettings() comes first, because readSubjects() needs its
 * ages in ascending order: placeSubject() searches them for the nearest atlas, and then the scans
 * selected for each age are added to the records. Folders, selections and records share one index,
 * the subject's position.
 */
#include "atlas/growth_study.h"

#include <algorithm>
#include <cmath>

#include "lib/program/arguments.h"
#include "lib/program/fail.h"

GrowthSettings readGrowthSettings(int argc, char **argv) {
  printForHelp(
      "Run template-seed-maker before every run of this program. The results are 70Atlas.img and "
      "so on. The time step is the number of years between two atlases, divided by 100: 0.02 for 2 "
      "years. Number of Years is the number of atlases, and Ages lists their ages, as whole "
      "numbers. Give 0 iterations: repetitions distort the growth. The kernel bandwidth and the "
      "cut-off have no effect. Subjects whose first scan was after age 86, or after the age of the "
      "last atlas, are left out");
  GrowthSettings s;
  s.ageTexts = readCountedArguments(argc, argv, "Parameter Error!",
                                    {{"Number of Subjects: ", &s.subjects, 1},
                                     {"Size in X and Y Dimension: ", &s.side, 1},
                                     {"Number of Slices in Z Dimension: ", &s.slices, 1},
                                     {"Kernel Bandwidth: ", &s.bandwidth},
                                     {"Cutoff Point wrt Kernel Bandwidth:", &s.cutOff},
                                     {"Time Step Between two Atlas Point:", &s.timeStep},
                                     {"Number of Iterations: ", &s.iterations, 0},
                                     {"Number of Years: ", &s.years}},
                                    "Ages: ");
  for (const std::string &text : s.ageTexts) {
    s.ages.push_back(strtod(text.c_str(), nullptr));
    // Written as !(a > b) rather than a <= b, so that a comparison with NaN also ends the program.
    if (s.ages.size() > 1 && !(s.ages.back() > s.ages[s.ages.size() - 2]))
      fail("Ages: %s is not greater than the age before it", text.c_str());
  }
  if (!(s.timeStep > 0))
    fail("Time Step Between two Atlas Point: must be greater than 0, not %s", argv[6]);
  // Ages 70 and 72 give 0.02, and a time step within 1% of that passes. A step typed as 2 only
  // leads to a warning, given for the first pair of ages that does not fit.
  for (size_t u = 1; u < s.ages.size(); u++) {
    const double expected = (s.ages[u] - s.ages[u - 1]) / 100;
    if (std::abs(s.timeStep - expected) < 0.01 * expected) continue;
    warn(
        "Time Step Between two Atlas Point: %s does not fit the ages %s and %s. Give the years "
        "between two atlases, which must always be the same, divided by 100: %g",
        argv[6], s.ageTexts[u - 1].c_str(), s.ageTexts[u].c_str(), expected);
    break;
  }
  // Typing 02 gives 2, whose text differs from what was typed, so the warning below appears.
  s.lastPass = toInteger(s.iterations.c_str());
  if (std::to_string(s.lastPass) != s.iterations)
    warn(
        "Number of Iterations: %s must be typed as %d, or the final atlases cannot be made: file "
        "names contain this number",
        s.iterations.c_str(), s.lastPass);
  return s;
}

// Finds the subject's reference scan and the atlas nearest to it in age. The reference scan is the
// first one at or after the age of the first atlas, or the subject's last scan if all are earlier.
static Subject placeSubject(const SubjectFolder &folder, const std::vector<double> &atlasAges) {
  constexpr double oldestAtFirstScan = 86;
  const std::vector<double> ages = readNumbersOf(folder.ownFile("AgeList.txt"));
  // The search leaves out the last scan. If no earlier one fits, the end iterator it returns
  // points to that last scan and can be read, which requires that the age list is not empty.
  const auto reference =
      std::find_if(ages.begin(), ages.end() - 1, [&](double age) { return age >= atlasAges[0]; });
  // An age outside the atlas range is moved to its nearer end: with atlases from 70 to 80, a scan
  // at 85 counts as 80, so the distance below is 0 and the atlas is used unwarped.
  const double age = std::clamp(*reference, atlasAges.front(), atlasAges.back());
  // Stops at the first atlas that is not nearer, which works because the ages ascend. A tie goes
  // to the younger atlas: age 71 between 70 and 72 gives 70 and a distance of -1.
  size_t nearest = 0;
  while (nearest + 1 < atlasAges.size() &&
         std::abs(age - atlasAges[nearest + 1]) < std::abs(age - atlasAges[nearest]))
    nearest++;
  return {folder,
          ages[0] <= std::min(atlasAges.back(), oldestAtFirstScan),
          int(reference - ages.begin()) + 1,
          int(nearest) + 1,
          *reference,
          atlasAges[nearest] - age};
}

std::vector<Subject> readSubjects(const GrowthSettings &settings) {
  const std::vector<SubjectFolder> folders = findSubjects(toInteger(settings.subjects.c_str()));
  std::vector<Subject> subjects;
  for (const SubjectFolder &folder : folders)
    subjects.push_back(placeSubject(folder, settings.ages));
  for (const std::string &age : settings.ageTexts) {
    const std::vector<SelectedScans> selection = readSelection(folders, age);
    bool found = false;
    for (size_t n = 0; n < folders.size(); n++) {
      const auto &[images, weights] = selection[n];
      const std::vector<std::string> fields =
          readNames(folders[n].ownFile("SelectedFieldList.txt", age), int(images.size()));
      std::vector<Scan> scans;
      for (size_t i = 0; i < images.size(); i++)
        scans.push_back({folders[n].file(images[i]), folders[n].file(fields[i]), weights[i]});
      if (subjects[n].takesPart && !scans.empty()) found = true;
      // Added even when empty, so that selected[u - 1] belongs to atlas u for every subject.
      subjects[n].selected.push_back(scans);
    }
    if (!found)
      fail(
          "age %s: all scans selected for it belong to subjects who are left out, because their "
          "first scan was after age 86, or after the age of the last atlas",
          age.c_str());
  }
  return subjects;
}
