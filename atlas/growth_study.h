// What the growth programs know of the atlases and the subjects before they start anything.
#pragma once

#include "atlas/subject_folder.h"

struct GrowthSettings {
  std::string subjects, side, slices, bandwidth, cutOff, iterations, years;
  int lastPass;  // the number of iterations; passes count from 0
  double timeStep;
  std::vector<std::string> ageTexts;
  std::vector<double> ages;
};

struct Scan {
  std::string image, field;  // the field leads to it from the subject's first scan
  double weight;
};

// Scans and ages of the atlases are counted from 1, as in the files' names.
struct Subject {
  SubjectFolder folder;
  bool takesPart;
  int referenceScan, nearest;
  double referenceAge, distance;  // from the subject's age to that of the nearest atlas
  std::vector<std::vector<Scan>> selected = {};  // for every atlas

  int direction() const { return distance < 0 ? -1 : distance > 0; }
};

// Both end the program when something is missing or does not fit together.
GrowthSettings readGrowthSettings(int argc, char **argv);
std::vector<Subject> readSubjects(const GrowthSettings &settings);
