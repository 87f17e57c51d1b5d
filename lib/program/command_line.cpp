/*
 * Applies single-letter options by means of getopt. readCommandLine checks the names, joins the
 * letters of all options into getopt's format and calls the action of each option found. The small
 * functions before it build or extend such options, and readNext converts the texts for the number
 * templates in the header.
 */
#include "lib/program/command_line.h"

#include <getopt.h>

#include <cstdio>
#include <cstdlib>
#include <utility>

#include "lib/program/fail.h"
#include "lib/program/program_start.h"

// %n stores the number of characters consumed but does not count in sscanf's result, so 1 means
// success. Reading a float from "0.5,3" leaves `text` at ",3"; on failure it does not move.
template <class Target>
bool readNext(const char *&text, Target *target) {
  const char *const format = std::is_same_v<Target, char>    ? "%c%n"
                             : std::is_same_v<Target, float> ? "%f%n"
                                                             : "%lf%n";
  int length = 0;
  if (sscanf(text, format, target, &length) != 1) return false;
  text += length;
  return true;
}
template bool readNext(const char *&, char *);
template bool readNext(const char *&, float *);
template bool readNext(const char *&, double *);

Option ignoredOption(char letter, bool takesValue) {
  return takesValue ? Option(letter, [](const char *) {}) : Option(letter, [] {});
}

Option switchWithValue(char letter, bool *target) {
  // With "::", getopt only accepts a value without a space before it. readCommandLine skips a
  // value after a space.
  Option option(letter, target);
  option.value = "::";
  return option;
}

// The option's own action runs first, so that the added one sees the value already stored.
Option followedBy(Option option, std::function<void()> action) {
  option.apply = [apply = std::move(option.apply), action](const char *value) {
    apply(value);
    action();
  };
  return option;
}

void failForOption(char letter, const char *value) {
  fail("option -%c: '%s' is not a valid value", letter, value);
}

void warnAboutSurplus(int argc, char **argv, int first) {
  for (int i = first; i < argc; i++)
    if (*argv[i]) warn("surplus argument '%s' is ignored", argv[i]);
}

void showUsage(const char *usage) {
  fputs(usage, stdout);
  exit(1);
}

void readCommandLine(int argc, char **argv, int names, const char *usage,
                     const std::vector<Option> &options, const std::function<void()> &unknown) {
  if (argc - 1 < names || isHelpWanted) showUsage(usage);
  std::string letters;
  for (const Option &option : options) {
    letters += option.letter + std::string(option.value);
    for (int i = 1; i <= names; i++)
      if (argv[i] == std::string("-") + option.letter)
        fail("a name is missing before %s; options follow the names", argv[i]);
  }
  // If a name too many were skipped, the program could overwrite an input.
  if (argc - 1 > names && *argv[names + 1] && *argv[names + 1] != '-')
    fail("'%s' is one name too many", argv[names + 1]);
  // getopt starts its messages with its first argument, so this must be the program's name.
  char *const lastName = std::exchange(argv[names], argv[0]);
  int found;
  // getopt takes argv[names] for the program's name and counts from there, so names + optind is an
  // index into the full argv. With 3 names, the options start at argv[4].
  while ((found = getopt(argc - names, argv + names, letters.c_str())) != -1) {
    if (found == '?') {
      if (unknown) unknown();
      warn("option -%c is ignored", optopt);
    }
    for (const Option &option : options) {
      if (option.letter != found) continue;
      option.apply(optarg);
      // For "-I 1", getopt reports no value and leaves the 1 as the next argument. Moving optind
      // past it keeps it from being reported as surplus.
      const bool isValueNext = names + optind < argc && argv[names + optind][0] != '-';
      if (option.value == std::string("::") && !optarg && isValueNext) optind++;
    }
  }
  argv[names] = lastName;
  warnAboutSurplus(argc, argv, names + optind);
}
