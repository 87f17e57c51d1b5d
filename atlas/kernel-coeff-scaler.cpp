// Scales the weights of the scans selected for an age so that they add up to 1 over all subjects.
#include <cmath>

#include "atlas/subject_folder.h"
#include "lib/program/arguments.h"
#include "lib/program/files.h"

int main(int argc, char **argv) {
  printForHelp(
      "Run subject-kernel-selector first. For age 70, the results are S1/70S1NorWeight.txt and so "
      "on");
  double value;
  int count;
  readLabelledArguments(
      argc, argv, "Wrong Number of Parameters! ",
      {{"Age to Normalize The Weight: ", &value}, {"Number of Subjects:", &count, 1}});
  // The age is part of the lists' names, where it is written as a whole number.
  if (value != std::trunc(value) || std::abs(value) > INT_MAX)
    fail("Age to Normalize The Weight: %s is not a whole number", argv[1]);
  const std::string age = std::to_string(int(value));

  const std::vector<SubjectFolder> subjects = findSubjects(count);
  std::vector<std::vector<double>> weights;
  double sum = 0, total = 0;
  for (const SubjectFolder &subject : subjects) {
    const int selected = readCount(subject.ownFile("Num.txt", age));
    weights.push_back(readNumbersOf(subject.ownFile("WeightList.txt", age), selected));
    for (double weight : weights.back()) sum += weight;
    total += selected;
  }

  for (size_t n = 0; n < subjects.size(); n++) {
    OutputFile file(subjects[n].ownFile("NorWeight.txt", age));
    for (double weight : weights[n]) file.print("%g\n", weight / sum);
    file.close();
  }
  OutputFile file("./" + age + "TotalNum.txt");
  file.print("%g", total);
  file.close();
  return 0;
}
