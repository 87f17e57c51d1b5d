// Averages all scans of each subject.
#include "atlas/commands.h"
#include "atlas/subject_folder.h"
#include "lib/program/arguments.h"
#include "lib/program/fail.h"

int main(int argc, char **argv) {
  printForHelp(
      "Reads S1/S101_qmv.img.iso_y1.img and so on; S1/S1NumImg.txt contains the number of scans. "
      "The results are S1/S1MeanT1.img and so on. The kernel bandwidth and the cut-off have no "
      "effect");
  int count, side, slices;
  readLabelledArguments(argc, argv, "Wrong Number of Parameters! ",
                        {{"Number of Subjects: ", &count, 1},
                         {"X and Y Size: ", &side, 1},
                         {"Z Size: ", &slices, 1},
                         {"Kernel Bandwidth: "},
                         {"Cutoff Point wrt Bandwidth: "}});
  const std::vector<SubjectFolder> subjects = findSubjects(count);
  const std::vector<int> scans = readScanCounts(subjects);
  // A count of 0 is valid for readCount but not here: there is nothing to average, and cat without
  // file names would wait for standard input. Checked for all subjects before the first mean is
  // made.
  for (size_t n = 0; n < subjects.size(); n++)
    if (scans[n] == 0) fail("%s: no scans", subjects[n].ownFile("NumImg.txt").c_str());
  requireScanSize(subjects, scans, ".img", side, slices);
  const std::string sideText = std::to_string(side), slicesText = std::to_string(slices);
  VolumeCommands commands(sideText, slicesText);
  for (size_t n = 0; n < subjects.size(); n++) {
    // The scans are joined end to end into one stack: 3 scans of 100 slices give 300 slices.
    std::vector<std::string> join = {"cat"};
    for (int k = 1; k <= scans[n]; k++)
      join.push_back(subjects[n].file(subjects[n].scanName(k) + ".img"));
    // CubeN is reused for every subject, so its mean must be made before the next stack is
    // written.
    commands.run({join, {}, {}, "CubeN"});
    const std::string mean = subjects[n].ownFile("MeanT1");
    // The option -z gets the slices of a single scan, not those of the whole stack.
    commands.run({{"stack-mean-rescale", "CubeN", mean + ".img", "-s", "1", "-z", slicesText, "-x",
                   sideText, "-y", sideText},
                  {mean + ".img"}});
    commands.writeHeader(mean);
  }
}
