// Copies every subject's raw scans and writes headers for the copies.
#include "atlas/commands.h"
#include "atlas/subject_folder.h"
#include "lib/program/arguments.h"

int main(int argc, char **argv) {
  printForHelp(
      "Copies every subject's scans, such as S1/S101_qmv.img.iso_y1, to NAME.img and writes the "
      "headers, NAME.hdr, with a voxel size of 1 mm. Scans must have one byte per voxel. "
      "S1/S1NumImg.txt contains the number of scans");
  int count, side, slices;
  readLabelledArguments(argc, argv, "Wrong Number of Parameters! ",
                        {{"Number of Subjects: ", &count, 1},
                         {"X and Y Size: ", &side, 1},
                         {"Z Size: ", &slices, 1}});
  const std::vector<SubjectFolder> subjects = findSubjects(count);
  const std::vector<int> scans = readScanCounts(subjects);
  // All sizes are checked before the first copy, so a wrong one leaves the folders unchanged. With
  // a side of 256 and 100 slices, a scan must have 6553600 bytes.
  requireScanSize(subjects, scans, "", side, slices);
  VolumeCommands commands(std::to_string(side), std::to_string(slices));
  for (size_t n = 0; n < subjects.size(); n++)
    for (int k = 1; k <= scans[n]; k++) {
      const std::string scan = subjects[n].file(subjects[n].scanName(k));
      // An Analyze image is a pair of files that differ only in their ending, so the copy gets
      // .img and the header is written for the same base name.
      commands.copy(scan, scan + ".img");
      commands.writeHeader(scan);
    }
}
