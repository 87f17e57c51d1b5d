// Command lines with a fixed order of names and numbers, without options.
#pragma once

#include <climits>
#include <cstdio>
#include <string>
#include <variant>
#include <vector>

// Ends the program with its usage text when there are fewer arguments. %s in the text stands for
// the program's name as it was started. --help leaves out the complaint that stands before "Usage".
void requireArguments(int argc, char **argv, int count, const char *usage, int status = 1,
                      FILE *stream = stderr);

// What only --help tells, ahead of a usage text that scripts know as it is.
void printForHelp(const char *note);

// The whole number with which an argument begins; without one the program ends.
int toInteger(const char *argument);

// An argument and where its value goes; without a target it is accepted and changes nothing.
struct Argument {
  const char *name;
  std::variant<std::monostate, std::string *, int *, float *, double *> target = {};
  int atLeast = INT_MIN;  // for integers, also those that are kept as text
};

std::vector<Argument> joined(std::vector<Argument> first, const std::vector<Argument> &more);

// The usage text lists the arguments' names. More arguments than these are ignored.
void readArguments(int argc, char **argv, const std::vector<Argument> &arguments);

// The same for programs that print the names on standard output, a line each, below a complaint.
void readLabelledArguments(int argc, char **argv, const char *complaint,
                           const std::vector<Argument> &arguments);

// The last of these arguments says how many more follow, at least one. They are returned.
std::vector<std::string> readCountedArguments(int argc, char **argv, const char *complaint,
                                              const std::vector<Argument> &arguments,
                                              const char *moreName);
