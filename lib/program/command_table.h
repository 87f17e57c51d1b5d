// Programs that start other programs, by tables of commands.
#pragma once

#include <functional>
#include <map>
#include <string>
#include <vector>

// What stands for <name> in a table.
using Values = std::map<std::string, std::string>;

// How often commands are repeated, and the values of each pass, counted from 0.
struct Loop {
  long passes;
  std::function<Values(long pass)> values;
};
// From the first number to the last, and perhaps a second name for the number plus an offset.
Loop count(const std::string &name, int first, int last, const std::string &other = "",
           int offset = 0);

// The words of a template: separated by blanks, but not by those within a value.
std::vector<std::string> fillWords(const std::string &text, const Values &values);

// A Command (start_program.h) by its templates.
struct CommandTemplate {
  std::string words, makes = {}, reads = {};
};

struct Step {
  std::string heading;      // printed first, unless empty
  std::vector<Loop> loops;  // the first one outermost; none: once
  std::vector<CommandTemplate> commands;
};

// Runs all steps in their order.
void runSteps(const std::vector<Step> &steps, const Values &values);
