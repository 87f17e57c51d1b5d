// Programs that start other programs, by tables of commands.
#pragma once

#include <map>
#include <string>
#include <vector>

// What stands for <name> in a table.
using Values = std::map<std::string, std::string>;

// A value set for each time that commands are repeated.
using Loop = std::vector<Values>;
Loop count(const std::string &name, int first, int last);
// The same with a second name for the number plus an offset.
Loop count(const std::string &name, int first, int last, const std::string &other, int offset);

struct Command {
  std::string words;          // separated by blanks; a blank within a value does not separate
  std::string makes = {};     // the files that are bad when the command fails
  bool deletesOlder = false;  // these files go first: the program may succeed without making them
};

struct Step {
  std::string heading;      // printed first, unless empty
  std::vector<Loop> loops;  // the first one outermost; none: once
  std::vector<Command> commands;
};

// Runs all steps in their order and returns the exit status. After a failure the work goes on, but
// nothing is started on a file that a failed command should have made: one of the same name may lie
// there from an earlier patient.
int runSteps(const std::vector<Step> &steps, const Values &values);
