// Command lines: a fixed number of names, then single-letter options.
//
//   Settings settings;
//   readCommandLine(argc, argv, 3, usage, {
//       {'v', &settings.fieldSide},                                   // takes a number
//       {'s', &settings.pieces, 0},                                   // takes a number, at least 0
//       {'o', &settings.output},                                      // takes a text
//       {'I', &settings.nearest},                                     // a switch, sets true
//       {'N', &settings.forces, false},                               // a switch, sets false
//       {'p', &settings.coefficient, &settings.times},                // takes 0.5,3; both required
//       partialOption('q', &settings.rows, &settings.columns),        // only the first is required
//       {'a', [&](const char *value) { ... }},                        // anything else with a value
//       {'r', [&] { ... }},                                           // or without
//   });
//   argv[1] ... argv[3] are the names.
#pragma once

#include <cmath>
#include <cstdio>
#include <cstring>
#include <functional>
#include <limits>
#include <string>
#include <type_traits>
#include <vector>

#include "lib/program/fail.h"

[[noreturn]] void failForOption(char letter, const char *value);

// Reads the `char`, `float` or `double` at the start of `text`, and moves `text` past it. Returns
// false if there is none.
template <class Target>
bool readNext(const char *&text, Target *target);

// Reads numbers with a separator between them, each as the type of its target; a `char` takes any
// character. Missing numbers leave their targets unchanged. Returns how many were read, or -1 if
// one is invalid: out of range, "nan", "inf", a fraction for a whole number, or a decimal comma
// where only one float is expected. Moves `text` past the numbers.
template <char separator = ',', class... Target>
int takeNumbers(const char *&text, Target *...targets) {
  int given = 0;
  const auto read = [&](auto *target) {
    using Number = std::remove_pointer_t<decltype(target)>;
    static_assert(!std::is_same_v<Number, bool>, "a switch is no number");
    if (given > 0) {
      if (*text != separator) return false;
      text++;
    }
    bool fits;
    if constexpr (std::is_integral_v<Number> && !std::is_same_v<Number, char>) {
      using Limits = std::numeric_limits<Number>;
      static_assert(sizeof(Number) < sizeof(double));  // so that a double can hold all values
      double number;                                   // whole numbers may end in ".0"
      if (!readNext(text, &number)) return false;
      fits = number >= Limits::min() && number <= Limits::max() && number == std::trunc(number);
      if (fits) *target = Number(number);
    } else {
      if (!readNext(text, target)) return false;
      fits = std::isfinite(*target) && (sizeof...(Target) > 1 || *text != separator);
    }
    given = fits ? given + 1 : -1;
    return fits;
  };
  (read(targets) && ...);
  return given;
}
template <char separator = ',', class... Target>
int readNumbers(const char *text, Target *...targets) {
  return takeNumbers<separator>(text, targets...);
}

// The same for an option. Ends the program if there are fewer than `least` numbers, or if one is
// invalid.
template <char separator = ',', class... Target>
void readAtLeast(int least, char letter, const char *value, Target *...targets) {
  const char *rest = value;
  const int given = takeNumbers<separator>(rest, targets...);
  if (given < least) failForOption(letter, value);
  if (given > 0 && strpbrk(rest, "0123456789"))
    warn("option -%c: '%s' at the end of '%s' is ignored", letter, rest, value);
}

// The same for options in which scripts omit numbers or write other text. Missing numbers leave
// their targets unchanged.
template <class... Target>
void readGivenNumbers(char letter, const char *value, Target *...targets) {
  readAtLeast(0, letter, value, targets...);
}
template <class Number>
void readNumberOrZero(char letter, const char *value, Number *target) {
  *target = 0;
  readGivenNumbers(letter, value, target);
  if (*target == 0 && !strpbrk(value, "0123456789"))
    warn("option -%c: '%s' is not a number and counts as 0", letter, value);
}
template <class Number>
Number numberOrZero(char letter, const char *value) {
  Number number;
  readNumberOrZero(letter, value, &number);
  return number;
}

// Returns an action for an Option, which passes the option's value to readAtLeast.
template <char separator = ',', class... Number>
auto numbersFor(char letter, int least, Number *...targets) {
  return [=](const char *value) { readAtLeast<separator>(least, letter, value, targets...); };
}

struct Option {
  Option(char letter, int *target, int atLeast)
      : Option(letter, [=](const char *value) {
          readAtLeast(1, letter, value, target);
          if (*target < atLeast) failForOption(letter, value);
        }) {}
  Option(char letter, std::string *target)
      : Option(letter, [=](const char *value) { *target = value; }) {}
  Option(char letter, bool *target, bool value = true) : Option(letter, [=] { *target = value; }) {}
  Option(char letter, std::function<void(const char *value)> action)
      : letter(letter), value(":"), apply(std::move(action)) {}
  Option(char letter, std::function<void()> action)
      : letter(letter), value(""), apply([=](const char *) { action(); }) {}

  // One number or several, separated by commas. All are required.
  template <class... Number, class = std::enable_if_t<(std::is_arithmetic_v<Number> && ...)>>
  Option(char letter, Number *...targets)
      : Option(letter, numbersFor(letter, sizeof...(targets), targets...)) {}

  char letter;
  // As for getopt: "" no value, ":" a value, "::" an optional value without a space before it.
  const char *value;
  std::function<void(const char *value)> apply;
};

// An option that is accepted, with its value if it takes one, and ignored.
Option ignoredOption(char letter, bool takesValue);

// A switch that ignores a value after it, as in -I1 or -I 1.
Option switchWithValue(char letter, bool *target);

// An option with several numbers, of which only the first is required.
template <class... Number>
Option partialOption(char letter, Number *...targets) {
  return {letter, numbersFor(letter, 1, targets...)};
}

// The same, but even the first may be missing: a single target is then set to 0.
template <class... Number>
Option lenientOption(char letter, Number *...targets) {
  return {letter, [=](const char *value) {
            if constexpr (sizeof...(targets) == 1)
              readNumberOrZero(letter, value, targets...);
            else
              readGivenNumbers(letter, value, targets...);
          }};
}

// Adds an action to an option, such as a check of its value.
Option followedBy(Option option, std::function<void()> action);

// Warns about each argument from argv[first] on. Empty ones, such as "$unset", are skipped.
void warnAboutSurplus(int argc, char **argv, int first);

// Prints the usage text on standard output and ends the program with status 1.
[[noreturn]] void showUsage(const char *usage);

// Applies the options that follow the first `names` arguments, in the order of the command line. If
// names are missing, or with --help, prints the usage text and ends the program. It also ends if
// there is a name too many, if one of the names is an option such as -d (a name was forgotten), or
// if an option needs a number and its value does not start with one.
//
// Unknown letters, missing values and other surplus arguments are reported and skipped, and
// `unknown` is called for each of the first two.
void readCommandLine(int argc, char **argv, int names, const char *usage,
                     const std::vector<Option> &options, const std::function<void()> &unknown = {});

// For sizes, steps and rates: ends the program unless all numbers of the option are above 0.
template <class... Number>
void requirePositive(char letter, Number... numbers) {
  for (double number : {double(numbers)...})
    if (!(number > 0)) fail("option -%c: must be greater than 0, not %g", letter, number);
}
// For fractions: ends the program unless all numbers of the option are from 0 to 1.
template <class... Number>
void requireFraction(char letter, Number... numbers) {
  for (double number : {double(numbers)...})
    if (!(number >= 0 && number <= 1)) fail("option -%c: must be 0 to 1, not %g", letter, number);
}
