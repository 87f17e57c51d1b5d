// Runs tables of commands, for programs that start other programs.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

// The texts that replace <name> in templates.
using Values = std::map<std::string, std::string>;

// The number of passes, and a function that returns the values for each pass, counted from 0.
struct Loop {
  long passes;
  std::function<Values(long pass)> values;
};
// A loop in which `name` runs from `first` to `last`. `other`, if given, is the same number plus
// `offset`.
Loop count(const std::string &name, int first, int last, const std::string &other = "",
           int offset = 0);

// Splits a template at spaces and fills in the values. Spaces within a value do not split it.
std::vector<std::string> fillWords(const std::string &text, const Values &values);

// The texts from which the words, results and inputs of a Command (start_program.h) are built.
struct CommandTemplate {
  std::string words, makes = {}, reads = {};
};

struct Step {
  std::string heading;      // printed first, unless empty
  std::vector<Loop> loops;  // outermost first; without loops, the commands run once
  std::vector<CommandTemplate> commands;
};

void runSteps(const std::vector<Step> &steps, const Values &values);
