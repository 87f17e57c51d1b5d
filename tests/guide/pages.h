// Runs the commands on the pages of the guide.
#pragma once

#include "tests/support/support.h"

// Runs all shell commands of a page ("GUIDE.md", "guide/fusion.md") in a temporary copy of the
// project's folder, as its readers would, and expects them to succeed with an empty error stream.
// Afterwards, the current folder is the one in which the last command ran. All files of the run are
// deleted with the object.
class Page {
 public:
  explicit Page(const std::string &name);

  std::string printed;  // the standard output of all commands

 private:
  WorkingFolder folder_;
};

// Runs shell commands in the current folder and stops at the first one that fails.
Outcome runCommands(const std::string &commands);

// Returns the code blocks of one kind from a page: "sh" for shell commands, "console" for commands
// that open windows, "python" for Python code.
std::string commandsOf(const std::string &page, const std::string &kind);

// Expects the first lines of a file to end with these numbers, in this order.
void expectFigures(const std::string &path, const std::vector<double> &figures, double tolerance);
