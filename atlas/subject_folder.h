// The subject folders and list files through which the atlas programs exchange data.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "atlas/commands.h"

// A subject's folder, S1, S2 and so on, and the files in it.
class SubjectFolder {
 public:
  SubjectFolder(const std::string &parent, int number)
      : name_("S" + std::to_string(number)), path_(parent + name_ + "/") {}

  const std::string &name() const { return name_; }
  std::string file(const std::string &name) const { return path_ + name; }
  // A file named after the subject, such as S1/S1AgeList.txt. If it belongs to the atlas of an age,
  // its name starts with that age: S1/70S1Num.txt.
  std::string ownFile(const std::string &name, const std::string &age = "") const {
    return path_ + age + name_ + name;
  }
  // Name of a raw scan; scans are numbered from 1. NAME.img is its copy with a header.
  std::string scanName(int number) const { return registeredVolume(name_, number); }

 private:
  std::string name_, path_;
};

// The folders of subjects 1 to `count`.
std::vector<SubjectFolder> findSubjects(int count, const std::string &parent = "./");

// The functions below end the program if a file is missing or has fewer than `count` entries.
constexpr int toTheEnd = -1;  // as `count`: read the whole file
int readCount(const std::string &path);
// If the whole file is read, it must contain at least one number.
std::vector<double> readNumbersOf(const std::string &path, int count = toTheEnd);
// The number of scans of each subject.
std::vector<int> readScanCounts(const std::vector<SubjectFolder> &subjects);
// Ends the program if a scan, NAME + ending, does not have this size. Missing scans are left to the
// commands that read them.
void requireScanSize(const std::vector<SubjectFolder> &subjects, const std::vector<int> &scans,
                     const std::string &ending, int side, int slices);
// Reads one name per line. Empty lines end the program; a line break after the last name is
// allowed.
std::vector<std::string> readNames(const std::string &path, int count = toTheEnd);

// Writes name(1) to name(count), one per line. There is no line break after the last one, because
// programs that count the lines would expect another name after it.
void writeNames(const std::string &path, int count, const std::function<std::string(int)> &name);

// A subject's scans that are selected for an age. The weights add up to 1 over all subjects.
struct SelectedScans {
  std::vector<std::string> images;  // names within the subject's folder
  std::vector<double> weights;
};

// Reads the selected scans of every subject. Ends the program unless the total number of scans
// matches the one in <age>TotalNum.txt.
std::vector<SelectedScans> readSelection(const std::vector<SubjectFolder> &subjects,
                                         const std::string &age, const std::string &parent = "./");

// The number as written in lists and command lines: up to six significant digits, without trailing
// zeros.
std::string numberText(double number);
