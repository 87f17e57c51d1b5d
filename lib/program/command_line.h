// Command lines: a fixed number of names, then single-letter options.
//
//   Settings settings;
//   readCommandLine(argc, argv, 3, usage, {
//       {'v', &settings.fieldSide},                                   // takes a number
//       {'s', &settings.pieces, 0},                                   // takes a number, at least 0
//       {'o', &settings.output},                                      // takes a text
//       {'I', &settings.nearest},                                     // a switch, sets true
//       {'N', &settings.forces, false},                               // a switch, sets false
//       {'p', &settings.coefficient, &settings.times},                // takes 0.5,3, not less
//       partialOption('q', &settings.rows, &settings.columns),        // the last may be missing
//       {'a', [&](const char *value) { ... }},                        // anything else with a value
//       {'r', [&] { ... }},                                           // or without
//   });
//   argv[1] ... argv[3] are the names.
#pragma once

#include <cmath>
#include <functional>
#include <limits>
#include <string>
#include <type_traits>
#include <vector>

#include "lib/program/fail.h"

[[noreturn]] void failForOption(char letter, const char *value);

// The step of readNumbers: reads what the text begins with, a `char`, `long long`, `float` or
// `double`, and moves the text behind it.
template <class Target>
bool readNext(const char *&text, Target *target);

// Reads numbers with a separator between them, each in the type of its target; a `char` takes any
// character. Returns how many were given, or -1 when one does not fit its type, is "nan" or "inf".
// What is missing keeps its value.
template <char separator = ',', class... Target>
int readNumbers(const char *text, Target *...targets) {
  int given = 0;
  const auto read = [&](auto *target) {
    using Number = std::remove_pointer_t<decltype(target)>;
    static_assert(!std::is_same_v<Number, bool>, "a switch is no number");
    if (given > 0 && *text++ != separator) return false;
    bool fits;
    if constexpr (std::is_integral_v<Number> && !std::is_same_v<Number, char>) {
      using Limits = std::numeric_limits<Number>;
      static_assert(sizeof(Number) < sizeof(long long));
      long long number;
      if (!readNext(text, &number)) return false;
      fits = number >= Limits::min() && number <= Limits::max();
      if (fits) *target = Number(number);
    } else {
      if (!readNext(text, target)) return false;
      fits = std::isfinite(*target);
    }
    given = fits ? given + 1 : -1;
    return fits;
  };
  (read(targets) && ...);
  return given;
}

// For values in which scripts leave numbers out or write something else: what is missing keeps its
// value. A number that does not fit its type ends the program all the same.
template <class... Target>
void readGivenNumbers(char letter, const char *value, Target *...targets) {
  if (readNumbers(value, targets...) < 0) failForOption(letter, value);
}
template <class Number>
Number numberOrZero(char letter, const char *value) {
  Number number = 0;
  readGivenNumbers(letter, value, &number);
  return number;
}

// Reads an option's numbers, of which at least so many must be given.
template <char separator = ',', class... Number>
auto numbersFor(char letter, int least, Number *...targets) {
  return [=](const char *value) {
    if (readNumbers<separator>(value, targets...) < least) failForOption(letter, value);
  };
}

struct Option {
  Option(char letter, int *target, int atLeast)
      : Option(letter, [=](const char *value) {
          if (readNumbers(value, target) != 1 || *target < atLeast) failForOption(letter, value);
        }) {}
  Option(char letter, std::string *target)
      : Option(letter, [=](const char *value) { *target = value; }) {}
  Option(char letter, bool *target, bool value = true) : Option(letter, [=] { *target = value; }) {}
  Option(char letter, std::function<void(const char *value)> action)
      : letter(letter), value(":"), apply(std::move(action)) {}
  Option(char letter, std::function<void()> action)
      : letter(letter), value(""), apply([=](const char *) { action(); }) {}

  // One number or several, separated by commas: all must be given.
  template <class... Number, class = std::enable_if_t<(std::is_arithmetic_v<Number> && ...)>>
  Option(char letter, Number *...targets)
      : Option(letter, numbersFor(letter, sizeof...(targets), targets...)) {}

  char letter;
  const char
      *value;  // as getopt marks it: "" for none, ":" for one, "::" for one behind the letter
  std::function<void(const char *value)> apply;
};

// An option that is accepted, with a value when it takes one, and changes nothing.
Option ignoredOption(char letter, bool takesValue);

// A switch behind which some people put a value all the same. It says nothing.
Option switchWithValue(char letter, bool *target);

// An option with several numbers whose last ones may be missing: those keep their values.
template <class... Number>
Option partialOption(char letter, Number *...targets) {
  return {letter, numbersFor(letter, 1, targets...)};
}

// The same for scripts that leave numbers out or write something else: a single number is 0 then.
template <class... Number>
Option lenientOption(char letter, Number *...targets) {
  return {letter, [=](const char *value) {
            if (sizeof...(targets) == 1) ((*targets = 0), ...);
            readGivenNumbers(letter, value, targets...);
          }};
}

// An option that is followed by a check of its value, or by more to set.
Option followedBy(Option option, std::function<void()> action);

// For programs that need more arguments than their names.
[[noreturn]] void showUsage(const char *usage);

// Fewer than `names` names, and --help, print the usage text and end the program. Options are
// looked for behind the last name, and applied one by one in their order. A letter that is not in
// the table is reported and skipped, unless the program does more about it; a value that does not
// begin with the number asked for ends the program.
void readCommandLine(int argc, char **argv, int names, const char *usage,
                     const std::vector<Option> &options, const std::function<void()> &unknown = {});

// For sizes, steps and rates: ends the program unless all numbers that the option gave are above 0.
template <class... Number>
void requirePositive(char letter, Number... numbers) {
  for (double number : {double(numbers)...})
    if (!(number > 0)) fail("option -%c: %g is not above 0", letter, number);
}
