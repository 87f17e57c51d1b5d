// The folders and lists through which the atlas programs share what they know of the subjects.
#pragma once

#include <functional>
#include <string>
#include <vector>

// A subject's folder, S1, S2 and so on, and the files in it.
class SubjectFolder {
 public:
  SubjectFolder(const std::string &parent, int number)
      : name_("S" + std::to_string(number)), path_(parent + name_ + "/") {}

  const std::string &name() const { return name_; }
  std::string file(const std::string &name) const { return path_ + name; }
  // The names of these files begin with the subject's, and before it the age that they are for.
  std::string ownFile(const std::string &name, const std::string &age = "") const {
    return path_ + age + name_ + name;
  }
  // From 1. With the ending .img it is an image that has a header.
  std::string scanName(int number) const {
    return name_ + "0" + std::to_string(number) + "_qmv.img.iso_y1";
  }

 private:
  std::string name_, path_;
};

// The folders of subjects 1 to `count`.
std::vector<SubjectFolder> findSubjects(int count, const std::string &parent = "./");

// The readers end the program when a file is missing or holds less than asked for.
constexpr int toTheEnd = -1;
int readCount(const std::string &path);
// A list that is read to its end holds a number at least.
std::vector<double> readNumbersOf(const std::string &path, int count = toTheEnd);
// How many scans each subject has.
std::vector<int> readScanCounts(const std::vector<SubjectFolder> &subjects);
// Names, one a line: an empty line is an error, a line break after the last name none.
std::vector<std::string> readNames(const std::string &path, int count = toTheEnd);

// Writes names 1 to `count`, a line each. There is no line break after the last one: programs that
// count the lines would take it for one more.
void writeNames(const std::string &path, int count, const std::function<std::string(int)> &name);

// The scans that count for an age, with weights that add up to 1 over all subjects.
struct SelectedScans {
  std::vector<std::string> images;  // within the subject's folder
  std::vector<double> weights;
};

// Of every subject. Ends the program unless there are as many in all as the age's own file says.
std::vector<SelectedScans> readSelection(const std::vector<SubjectFolder> &subjects,
                                         const std::string &age, const std::string &parent = "./");

// As the lists and the command lines have them: up to six digits, 5 and not 5.0.
std::string numberText(double number);
