/*
 * Turns the command line into typed variables. The usage text is built from the names in the
 * argument list, and the program ends with it if arguments are lacking. Otherwise each text is
 * stored through the pointer of the list entry at the same position, so the order of the list is
 * the order on the command line.
 */
#include "patch-vote/arguments.h"

#include <algorithm>
#include <cstdlib>

#include "libvolume/fail.h"

void requireArguments(int argc, char **argv, int count, const char *usage, int status,
                      FILE *stream) {
  // argc also counts the program name: with a count of 3, argc must be at least 4. Additional
  // arguments are accepted.
  if (argc > count) return;
  std::string text = usage;
  const size_t name = text.find("%s");
  // Only the first %s is replaced. The text is not used as a format afterwards, so other percent
  // signs are printed as they are.
  if (name != std::string::npos) text.replace(name, 2, argc > 0 ? argv[0] : "");
  fputs(text.c_str(), stream);
  exit(status);
}

int toInteger(const char *text) {
  // Text without a leading number gives 0, and "12abc" gives 12. Clamping prevents a large value
  // from wrapping around: 3000000000 becomes 2147483647.
  return int(std::clamp(strtol(text, nullptr, 10), long(INT_MIN), long(INT_MAX)));
}

std::vector<Argument> joined(std::vector<Argument> first, const std::vector<Argument> &more) {
  first.insert(first.end(), more.begin(), more.end());
  return first;
}

void readArguments(int argc, char **argv, const std::vector<Argument> &arguments) {
  std::string usage = "Missing Parameters \nUsage: %s";
  for (const Argument &argument : arguments) usage += std::string(" ") + argument.name;
  requireArguments(argc, argv, int(arguments.size()), (usage + "\n").c_str());
  for (size_t i = 0; i < arguments.size(); i++) {
    const char *text = argv[i + 1];
    const auto &target = arguments[i].target;
    // An entry with none of these three pointer types still takes up a position, but its text is
    // not stored.
    if (auto *word = std::get_if<std::string *>(&target)) **word = text;
    if (auto *integer = std::get_if<int *>(&target)) {
      **integer = toInteger(text);
      if (**integer < arguments[i].atLeast)
        fail("%s: %s is below %d", arguments[i].name, text, arguments[i].atLeast);
    }
    if (auto *real = std::get_if<float *>(&target)) **real = float(strtod(text, nullptr));
  }
}
