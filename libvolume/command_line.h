// Command lines: a fixed number of names, then single-letter options.
//
//   Settings settings;
//   readCommandLine(argc, argv, 3, usage, {
//       {'v', &settings.fieldSide},                                   // takes a number
//       {'s', &settings.pieces, 0},                                   // takes a number, at least 0
//       {'o', &settings.output},                                      // takes a text
//       {'I', &settings.nearest},                                     // a switch, sets true
//       {'N', &settings.forces, false},                               // a switch, sets false
//       {'p', "%f,%d", &settings.coefficient, &settings.times},       // takes several numbers
//       {'a', [&](const char *value) { ... }},                        // anything else with a value
//       {'r', [&] { ... }},                                           // or without
//   });
//   argv[1] ... argv[3] are the names.
#pragma once

#include <climits>
#include <cstdio>
#include <functional>
#include <string>
#include <vector>

#include "libvolume/fail.h"

[[noreturn]] void failForOption(char letter, const char *value);

struct Option {
  Option(char letter, int *target, int atLeast = INT_MIN);
  Option(char letter, float *target);
  Option(char letter, double *target);
  Option(char letter, std::string *target);
  Option(char letter, bool *target, bool value = true);
  Option(char letter, std::function<void(const char *value)> action);
  Option(char letter, std::function<void()> action);

  // The format's conversions and the targets' types must agree; all numbers must be given.
  template <class... Target>
  Option(char letter, const char *format, Target *...targets);

  char letter;
  bool takesValue;
  std::function<void(const char *value)> apply;
};

// An option that is accepted, with a value when it takes one, and changes nothing.
Option ignoredOption(char letter, bool takesValue);

// A switch that is followed by a value all the same, which says nothing.
Option switchWithValue(char letter, bool *target);

// An option with several numbers whose last ones may be missing: those keep their values.
template <class... Target>
Option partialOption(char letter, const char *format, Target *...targets) {
  return {letter, [=](const char *value) {
            if (sscanf(value, format, targets...) < 1) failForOption(letter, value);
          }};
}

// For programs that need more arguments than their names.
[[noreturn]] void showUsage(const char *usage);

// Fewer than `names` names print the usage text and end the program with status 1. Options are
// looked for behind the last name, and applied one by one in their order. A letter that is not in
// the table is reported and then skipped, or answered with the usage text; a value that does not
// begin with the number asked for ends the program.
enum class UnknownOption { skipped, showsUsage };
void readCommandLine(int argc, char **argv, int names, const char *usage,
                     const std::vector<Option> &options,
                     UnknownOption unknown = UnknownOption::skipped);

// For sizes, steps and rates: ends the program unless all numbers that the option gave are above 0.
template <class... Number>
void requirePositive(char letter, Number... numbers) {
  for (double number : {double(numbers)...})
    if (!(number > 0)) fail("option -%c: %g is not above 0", letter, number);
}

template <class... Target>
Option::Option(char letter, const char *format, Target *...targets)
    : letter(letter), takesValue(true), apply([=](const char *value) {
        if (sscanf(value, format, targets...) != sizeof...(targets)) failForOption(letter, value);
      }) {}
