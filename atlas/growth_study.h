// Reads the command line and the subjects' lists for the growth-template programs.
#pragma once

#include "atlas/subject_folder.h"

struct GrowthSettings {
  std::string subjects, side, slices, bandwidth, cutOff, iterations, years;
  int lastPass;     // the number of iterations; passes are numbered from 0
  double timeStep;  // years between two atlases, divided by 100
  std::vector<std::string> ageTexts;
  std::vector<double> ages;
};

struct Scan {
  std::string image, field;  // the field leads from the subject's first scan to this one
  double weight;
};

// Scans and atlases are numbered from 1, as in the file names.
struct Subject {
  SubjectFolder folder;
  bool takesPart;                 // false if the first scan is too late
  int referenceScan, nearest;     // `nearest` is the atlas closest in age
  double referenceAge, distance;  // `distance` is the nearest atlas's age minus the subject's
  std::vector<std::vector<Scan>> selected = {};  // per atlas

  // Sign of `distance`: -1, 0 or 1.
  int direction() const { return distance < 0 ? -1 : distance > 0; }
};

// Both functions end the program if something is missing or inconsistent.
GrowthSettings readGrowthSettings(int argc, char **argv);
std::vector<Subject> readSubjects(const GrowthSettings &settings);
