/*
 * Checks a command line against a list of named arguments and stores the values in their targets.
 * The reading functions first settle the number of arguments, which may end the program with a
 * usage text, and only then call assign, which indexes argv without a check of its own. toNumber
 * converts the texts and ends the program if one is invalid. As argc includes the program's name,
 * argc > count means that `count` arguments are present.
 */
#include "lib/program/arguments.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "lib/program/command_line.h"
#include "lib/program/program_start.h"

static void refuseSurplus(int argc, char **argv, int count) {
  for (int i = count + 1; i < argc; i++)
    if (*argv[i]) fail("'%s' is one argument too many", argv[i]);
}

// The result still counts the program's name: with a count of 2 and argc 5, argv[3] and argv[4]
// are reported and 3 is returned.
int withoutSurplus(int argc, char **argv, int count) {
  warnAboutSurplus(argc, argv, count + 1);
  return std::min(argc, count + 1);
}

// Returns only if there are enough arguments. The text goes through fputs, not printf, so any %
// after the first %s is printed as it stands.
void requireArguments(int argc, char **argv, int count, const char *usage, int status,
                      FILE *stream) {
  if (argc > count) return refuseSurplus(argc, argv, count);
  std::string text = usage;
  if (isHelpWanted) text.erase(0, text.find("Usage"));
  const size_t name = text.find("%s");
  if (name != std::string::npos) text.replace(name, 2, argc > 0 ? argv[0] : "");
  fputs(text.c_str(), stream);
  exit(status);
}

void printForHelp(const char *note) {
  if (isHelpWanted) fprintf(stderr, "%s\n", note);
}

namespace {

template <class Number>
Number toNumber(const std::string &name, const char *text) {
  Number number;
  const char *rest = text;
  // Text after the number is accepted only without digits: "12px" gives 12, but "12a3" ends the
  // program, as part of the input would be lost.
  if (takeNumbers(rest, &number) != 1 || strpbrk(rest, "0123456789"))
    fail("%s%s is not a %snumber", name.c_str(), *text ? text : "''",
         std::is_integral_v<Number> ? "whole " : "");
  return number;
}

}  // namespace

int toInteger(const char *argument) {
  return toNumber<int>("", argument);
}

void warnIfEmptyRange(int firstSlice, int lastSlice) {
  if (firstSlice > lastSlice) warn("Slices %d to %d: this range is empty", firstSlice, lastSlice);
}

std::pair<int, int> toSliceRange(const char *first, const char *last) {
  const std::pair<int, int> range(toInteger(first), toInteger(last));
  warnIfEmptyRange(range.first, range.second);
  return range;
}

std::vector<Argument> joined(std::vector<Argument> first, const std::vector<Argument> &more) {
  first.insert(first.end(), more.begin(), more.end());
  return first;
}

static void assign(char **argv, const std::vector<Argument> &arguments) {
  for (size_t i = 0; i < arguments.size(); i++) {
    const char *text = argv[i + 1];
    const auto &[name, target, atLeast] = arguments[i];
    const std::string label = std::string(name, strcspn(name, ":")) + ": ";
    // The minimum is compared as a whole number whatever the target is, so once one is set, 0.5 is
    // refused even for a float.
    if (atLeast != INT_MIN && toNumber<int>(label, text) < atLeast)
      fail("%s%s is below %d", label.c_str(), text, atLeast);
    if (auto *word = std::get_if<std::string *>(&target)) **word = text;
    if (auto *integer = std::get_if<int *>(&target)) **integer = toNumber<int>(label, text);
    if (auto *real = std::get_if<float *>(&target)) **real = toNumber<float>(label, text);
    if (auto *real = std::get_if<double *>(&target)) **real = toNumber<double>(label, text);
  }
}

void readArguments(int argc, char **argv, const std::vector<Argument> &arguments) {
  std::string usage = "Missing Parameters \nUsage: %s";
  for (const Argument &argument : arguments) usage += std::string(" ") + argument.name;
  const int count = int(arguments.size());
  // requireArguments receives the reduced argc, so it finds no surplus to refuse after the
  // warning.
  requireArguments(withoutSurplus(argc, argv, count), argv, count, (usage + "\n").c_str());
  assign(argv, arguments);
}

static void showLabelledUsage(const char *program, const char *complaint,
                              const std::vector<Argument> &arguments) {
  std::string usage =
      isHelpWanted ? std::string("Usage: ") + program : std::string(complaint) + "\nUsage: ";
  for (const Argument &argument : arguments) {
    const std::string label = argument.name;
    // Colons and spaces at the end are cut for --help: "Number of Images: " becomes " <Number of
    // Images>".
    usage += isHelpWanted ? " <" + label.substr(0, label.find_last_not_of(": ") + 1) + ">"
                          : "\n" + label;
  }
  showUsage((usage + "\n").c_str());
}

void readLabelledArguments(int argc, char **argv, const char *complaint,
                           const std::vector<Argument> &arguments) {
  const int count = int(arguments.size());
  if (argc <= count) showLabelledUsage(argv[0], complaint, arguments);
  refuseSurplus(argc, argv, count);
  assign(argv, arguments);
}

std::vector<std::string> readCountedArguments(int argc, char **argv, const char *complaint,
                                              const std::vector<Argument> &arguments,
                                              const char *moreName) {
  const int fixed = int(arguments.size()), more = argc - 1 - fixed;
  // With argc 6 and two entries in `arguments`, 3 further values remain, so argv[2] must be 3, and
  // argv[3] to argv[5] are returned. The test of `more` comes first because argv[fixed] may not
  // exist.
  if (more < 1 || toInteger(argv[fixed]) != more) {
    if (more > 0)
      warn("%smust be %d, the number of values after it, not %s", arguments.back().name, more,
           argv[fixed]);
    showLabelledUsage(argv[0], complaint, joined(arguments, {{moreName}}));
  }
  assign(argv, arguments);
  return {argv + 1 + fixed, argv + argc};
}
