// Command lines with a fixed order of names and numbers, without options.
#pragma once

#include <climits>
#include <cstdio>
#include <string>
#include <variant>
#include <vector>

// Prints the usage text and ends the program if there are fewer than `count` arguments. The first
// %s in the text becomes the program's name. With --help, the text before "Usage" is left out.
void requireArguments(int argc, char **argv, int count, const char *usage, int status = 1,
                      FILE *stream = stderr);

// Prints a note before the usage text, with --help only: scripts may rely on the usage text itself.
void printForHelp(const char *note);

// The whole number at the start of the argument. Ends the program if there is none.
int toInteger(const char *argument);

// An argument and where its value goes. Without a target the value is not stored.
struct Argument {
  const char *name;
  std::variant<std::monostate, std::string *, int *, float *, double *> target = {};
  int atLeast = INT_MIN;  // minimum for integers, also for those kept as text
};

std::vector<Argument> joined(std::vector<Argument> first, const std::vector<Argument> &more);

// Prints the arguments' names and ends the program if one is missing. Surplus arguments are
// ignored.
void readArguments(int argc, char **argv, const std::vector<Argument> &arguments);

// The same, but prints the complaint and one name per line on standard output.
void readLabelledArguments(int argc, char **argv, const char *complaint,
                           const std::vector<Argument> &arguments);

// The last of `arguments` is the number of arguments that follow, at least one. Returns those.
std::vector<std::string> readCountedArguments(int argc, char **argv, const char *complaint,
                                              const std::vector<Argument> &arguments,
                                              const char *moreName);
