// Arguments and loops of the programs that process all scans of a subject: the planning scan (1)
// and the treatment scans (2, 3 and so on).
#pragma once

#include "lib/program/arguments.h"
#include "lib/program/command_table.h"
#include "lib/program/fail.h"
#include "lib/program/program_start.h"

struct SubjectImages {
  int number;
  Values subject;

  SubjectImages(int argc, char **argv, const char *subjectLabel, const char *numberLabel) {
    int id;
    if (isHelpWanted)
      subjectLabel = "Subject ID", numberLabel = "Number of Images, including the planning scan";
    readLabelledArguments(argc, argv, "Parameter Error!",
                          {{subjectLabel, &id}, {numberLabel, &number}});
    subject = {{"id", std::to_string(id)}};
  }

  Loop all() const { return count("k", 1, number); }
  // Also sets <k-2>, because some files are numbered from 0.
  Loop treatments() const {
    if (number < 2)
      warn("Number of Images: %d includes the planning scan, so there is no treatment scan",
           number);
    return count("k", 2, number, "k-2", -2);
  }
};
