// The pages of the guide, whose commands run as they stand.
#pragma once

#include "tests/support/support.h"

// Runs all commands of a page ("GUIDE.md", "guide/fusion.md") as a reader does who pastes them in
// the project's folder, expects that they work without a complaint, and then enters the folder in
// which they worked. The working folder must live as long as that matters.
class Page {
 public:
  explicit Page(const std::string &name);

  std::string printed;  // by all commands

 private:
  WorkingFolder folder_;
};

// Runs commands in the current folder as the pages' readers do, and stops at the first that fails.
Outcome runCommands(const std::string &commands);

// The commands of one kind in a page: "sh" for those that run as they stand, "console" for those
// that open windows, "python" for lines of Python.
std::string commandsOf(const std::string &page, const std::string &kind);

// Expects these numbers at the ends of the lines of a file, in this order.
void expectFigures(const std::string &path, const std::vector<double> &figures, double tolerance);
