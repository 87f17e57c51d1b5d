// Writes three lists for every subject: its scans, the fields from the first scan to each of them,
// and the scans warped to the first one.
#include "atlas/subject_folder.h"
#include "lib/program/arguments.h"

int main(int argc, char **argv) {
  printForHelp(
      "Writes the names of the scans to S1/S1GrowthList.txt, and those of the fields from the "
      "first scan to each one to S1/S1FieldList.txt. First write the number of scans to "
      "S1/S1NumImg.txt. In a shell, read the lists with `for`, since `while read` skips the last "
      "file. S1/S1WarpedList.txt lists warped scans, which this program does not make");
  int count;
  readLabelledArguments(argc, argv, "Wrong Number of Parameters! ",
                        {{"Number of Subjects: ", &count, 1}});
  const std::vector<SubjectFolder> subjects = findSubjects(count);
  const std::vector<int> scans = readScanCounts(subjects);
  for (size_t n = 0; n < subjects.size(); n++) {
    const SubjectFolder &subject = subjects[n];
    const auto scan = [&](int k) { return subject.scanName(k) + ".img"; };
    // `first` is the entry for the first scan, and other(k) the one for scan k. Only lists with a
    // single entry end with a line break.
    const auto write = [&](const char *list, const std::string &first, auto other) {
      writeNames(subject.ownFile(list), scans[n],
                 [&](int k) { return k > 1 ? other(k) : first + (scans[n] == 1 ? "\n" : ""); });
    };
    write("FieldList.txt", "IdentityField",
          [](int k) { return "Field.1.img.1to" + std::to_string(k); });
    write("WarpedList.txt", scan(1),
          [](int k) { return "Warped.org." + std::to_string(k) + "to1.img"; });
    write("GrowthList.txt", scan(1), scan);
  }
  return 0;
}
