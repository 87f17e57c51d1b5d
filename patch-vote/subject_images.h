// What the drivers on the scans of one subject share: scan 1 is the planning scan, the others are
// brought into its frame.
#pragma once

#include "lib/program/arguments.h"
#include "lib/program/command_table.h"

struct SubjectImages {
  int number;
  Values subject;

  SubjectImages(int argc, char **argv, const char *subjectLabel, const char *numberLabel) {
    int id;
    readLabelledArguments(argc, argv, "Parameter Error!",
                          {{subjectLabel, &id}, {numberLabel, &number}});
    subject = {{"id", std::to_string(id)}};
  }

  Loop all() const { return count("k", 1, number); }
  // With <k-2>, by which some files are numbered.
  Loop treatments() const { return count("k", 2, number, "k-2", -2); }
};
