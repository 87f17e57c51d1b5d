// What the drivers on the scans of one subject share: scan 1 is the planning scan, the others are
// brought into its frame.
#pragma once

#include "lib/program/arguments.h"
#include "lib/program/command_table.h"

struct SubjectImages {
  int number;
  Values subject;

  // `labels` ask for the subject and the number of images.
  SubjectImages(int argc, char **argv, const std::string &labels) {
    requireArguments(argc, argv, 2, ("Parameter Error!\nUsage: \n" + labels).c_str(), 1, stdout);
    number = toInteger(argv[2]);
    subject = {{"id", std::to_string(toInteger(argv[1]))}};
  }

  Loop all() const { return count("k", 1, number); }
  // With <k-2>, by which some files are numbered.
  Loop treatments() const { return count("k", 2, number, "k-2", -2); }
};
