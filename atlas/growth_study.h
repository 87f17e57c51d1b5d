// Reads the command line and the subjects' lists for the growth-template programs.
#pragma once

#include "atlas/subject_folder.h"

struct GrowthSettings {
  std::string subjects, side, slices, bandwidth, cutOff, iterations, years;
  // Passes 0 ... lastPass are run, so there is one more pass than the iterations asked for.
  int lastPass;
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
  bool takesPart;              // false if the subject was too old at the first scan
  int referenceScan, nearest;  // `nearest` is the atlas closest in age
  // `distance` is the age of the nearest atlas minus referenceAge, or 0 if the reference scan is
  // outside the age range of the atlases.
  double referenceAge, distance;
  std::vector<std::vector<Scan>> selected = {};  // per atlas

  // Sign of `distance`: -1, 0 or 1.
  int direction() const { return distance < 0 ? -1 : distance > 0; }
};

// Both functions end the program if something is missing or inconsistent.
GrowthSettings readGrowthSettings(int argc, char **argv);
std::vector<Subject> readSubjects(const GrowthSettings &settings);
