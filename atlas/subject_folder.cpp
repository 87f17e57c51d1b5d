/*
 * Reads, checks and writes the small text files that connect the atlas programs. Names and numbers
 * both pass through readEntries, which enforces the number of entries; its callers add their own
 * rules, such as no empty lines or a count that fits an int. readSelection combines these readers
 * for all subjects and compares their counts with a separately stored total. A violated rule ends
 * the program with the path in the message, so callers need not check the results. No state is
 * kept between calls.
 */
#include "atlas/subject_folder.h"

#include <climits>

#include "lib/program/text_files.h"

std::vector<SubjectFolder> findSubjects(int count, const std::string &parent) {
  std::vector<SubjectFolder> subjects;
  for (int n = 1; n <= count; n++) subjects.emplace_back(parent, n);
  return subjects;
}

// Reads `count` entries, or all of them (toTheEnd), by calling next(file, entry).
template <class Entry, class Next>
static std::vector<Entry> readEntries(const std::string &path, int count, Next next) {
  std::istringstream file = openText(path);
  std::vector<Entry> entries;
  // The size is tested first, so nothing is read beyond the wanted entries. It never equals
  // toTheEnd, which is -1, and then only a failed read stops the loop.
  for (Entry entry; int(entries.size()) != count && next(file, entry);) entries.push_back(entry);
  // Tells the end of the file from an unreadable entry: "1 2 x" stops before the end, and entry 3
  // is reported. With a given count, the next check catches this as too few entries.
  if (count == toTheEnd && !file.eof())
    fail("%s: entry %zu is not a number", path.c_str(), entries.size() + 1);
  if (int(entries.size()) < count)
    fail("%s: %zu entries instead of %d", path.c_str(), entries.size(), count);
  return entries;
}

std::vector<double> readNumbersOf(const std::string &path, int count) {
  const auto numbers = readEntries<double>(
      path, count, [](std::istream &file, double &number) { return bool(file >> number); });
  if (count == toTheEnd && numbers.empty()) fail("%s: contains no numbers", path.c_str());
  return numbers;
}

// The range is checked before the conversion, because converting a double that does not fit an int
// is undefined. Fractions are cut off: 2.7 becomes 2.
int readCount(const std::string &path) {
  const double count = readNumbersOf(path, 1)[0];
  if (!(count >= 0 && count <= INT_MAX)) fail("%s: %g is not a valid count", path.c_str(), count);
  return int(count);
}

std::vector<int> readScanCounts(const std::vector<SubjectFolder> &subjects) {
  std::vector<int> counts;
  for (const SubjectFolder &subject : subjects)
    counts.push_back(readCount(subject.ownFile("NumImg.txt")));
  return counts;
}

void requireScanSize(const std::vector<SubjectFolder> &subjects, const std::vector<int> &scans,
                     const std::string &ending, int side, int slices) {
  for (size_t n = 0; n < subjects.size(); n++)
    for (int k = 1; k <= scans[n]; k++) {
      const std::string scan = subjects[n].file(subjects[n].scanName(k) + ending);
      if (!canOpen(scan)) continue;
      const long long length = InputFile(scan).length();
      // 1LL makes the product 64 bits wide. 2048 x 2048 x 600 is 2516582400, which would overflow
      // an int.
      if (length != 1LL * side * side * slices)
        fail("%s: %lld bytes instead of %d x %d x %d", scan.c_str(), length, side, side, slices);
    }
}

std::vector<std::string> readNames(const std::string &path, int count) {
  // getline yields no extra name for a line break at the very end, so "a", "b" and a final break
  // are two names, while a blank line between them is an error.
  const auto names = readEntries<std::string>(
      path, count, [](std::istream &file, std::string &name) { return bool(getline(file, name)); });
  for (size_t i = 0; i < names.size(); i++)
    if (names[i].empty()) fail("%s: line %zu is empty", path.c_str(), i + 1);
  return names;
}

void writeNames(const std::string &path, int count, const std::function<std::string(int)> &name) {
  OutputFile file(path);
  for (int i = 1; i <= count; i++) file.print("%s%s", name(i).c_str(), i < count ? "\n" : "");
  file.close();
}

// The result has one entry per subject in the order of `subjects`, even for those without selected
// scans, so both can be indexed alike.
std::vector<SelectedScans> readSelection(const std::vector<SubjectFolder> &subjects,
                                         const std::string &age, const std::string &parent) {
  std::vector<SelectedScans> selection;
  long long sum = 0;
  for (const SubjectFolder &subject : subjects) {
    const int count = readCount(subject.ownFile("Num.txt", age));
    selection.push_back({readNames(subject.ownFile("SelectedGrowthList.txt", age), count),
                         readNumbersOf(subject.ownFile("NorWeight.txt", age), count)});
    sum += count;
  }
  const std::string totalFile = parent + age + "TotalNum.txt";
  const int total = readCount(totalFile);
  if (total != sum)
    fail("%s: %d scans, but the subjects have %lld for this age", totalFile.c_str(), total, sum);
  if (total == 0) fail("%s: no scans are selected for this age", totalFile.c_str());
  return selection;
}

std::string numberText(double number) {
  char text[32];
  snprintf(text, sizeof text, "%g", number);
  return text;
}
