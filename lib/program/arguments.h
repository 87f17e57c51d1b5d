// Command lines with a fixed order of names and numbers, without options.
#pragma once

#include <climits>
#include <cstdio>
#include <string>
#include <utility>
#include <variant>
#include <vector>

// Prints the usage text and ends the program if there are fewer than `count` arguments. The first
// %s in the text becomes the program's name. With --help, the text before "Usage" is left out.
//
// Surplus arguments also end the program: with a name too many, it could overwrite an input. Empty
// ones, such as "$unset", are ignored.
void requireArguments(int argc, char **argv, int count, const char *usage, int status = 1,
                      FILE *stream = stderr);

// For programs that accept surplus arguments: warns about those after the first `count` and returns
// `argc` without them.
int withoutSurplus(int argc, char **argv, int count);

// With --help, prints a note to be shown before the usage text. The usage text itself must not
// change, as scripts may rely on it.
void printForHelp(const char *note);

// Returns the whole number at the start of the argument. Ends the program if there is none.
int toInteger(const char *argument);

// The same for the first and the last slice of a range. Warns if the range is empty.
std::pair<int, int> toSliceRange(const char *first, const char *last);
// Only warns.
void warnIfEmptyRange(int firstSlice, int lastSlice);

// An argument and the variable that receives its value. If there is no target, the value is not
// stored.
struct Argument {
  const char *name;
  std::variant<std::monostate, std::string *, int *, float *, double *> target = {};
  int atLeast = INT_MIN;  // minimum for whole numbers, even if stored as text
};

std::vector<Argument> joined(std::vector<Argument> first, const std::vector<Argument> &more);

// Reads the arguments. If one is missing, prints the names of all arguments and ends the program.
// Surplus ones only cause a warning, so that several patch votes can be given the same list.
void readArguments(int argc, char **argv, const std::vector<Argument> &arguments);

// The same, but surplus arguments end the program, and if one is missing, `complaint` and one name
// per line are printed on standard output. With --help, the names are printed on one line, as
// <Number of Images>.
void readLabelledArguments(int argc, char **argv, const char *complaint,
                           const std::vector<Argument> &arguments);

// Reads `arguments`, the last of which is the number of further arguments, at least one. Returns
// the further arguments.
std::vector<std::string> readCountedArguments(int argc, char **argv, const char *complaint,
                                              const std::vector<Argument> &arguments,
                                              const char *moreName);
