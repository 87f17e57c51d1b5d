// Command line options together with their lines of the usage text. Value types and defaults are
// taken from the settings, so that the text cannot get out of date.
//
//   readOptionLines(argc, argv, 2, "<labels> <result>",
//                   {{'h', "maximum number of neighbours", &max_nbr},
//                    {'c', "colour the vertices", &colours}});
#pragma once

#include <algorithm>
#include <filesystem>
#include <sstream>

#include "lib/program/command_line.h"

// An option's value types and defaults in the usage text, such as "<float,int>" and "0.5,1".
struct ValueText {
  std::string form, initial;
};

// Returns the value types and defaults of an option's targets. Both are empty for switches and
// actions.
template <class... Target>
ValueText textOf(Target... targets) {
  std::ostringstream form, initial;
  const auto add = [&](auto target) {
    using Setting = std::remove_pointer_t<decltype(target)>;
    if constexpr (std::is_pointer_v<decltype(target)> && !std::is_same_v<Setting, bool>) {
      form << (form.tellp() == 0 ? "<" : ",")
           << (std::is_same_v<Setting, char>       ? "char"
               : std::is_integral_v<Setting>       ? "int"
               : std::is_floating_point_v<Setting> ? "float"
                                                   : "string");
      initial << (initial.tellp() == 0 ? "" : ",") << *target;
    }
  };
  (add(targets), ...);
  return {form.tellp() == 0 ? "" : form.str() + ">", initial.str()};
}

struct OptionLine : Option {
  OptionLine(Option option, const std::string &meaning, const ValueText &value = {})
      : Option(std::move(option)), line(std::string(" -") + letter + " " + value.form) {
    line.resize(std::max<size_t>(line.size(), 24), ' ');
    line = "\t" + line + ": " + meaning;
    if (!value.initial.empty()) line += "; default: " + value.initial;
    line += "\n";
  }
  // The targets are the same as for Option.
  template <class... Target>
  OptionLine(char letter, const std::string &meaning, Target... targets)
      : OptionLine(Option(letter, targets...), meaning, textOf(targets...)) {}
  // `action` is called after the value has been read, for example to check it.
  template <class Setting, class Action, class = std::enable_if_t<std::is_invocable_v<Action>>>
  OptionLine(char letter, const std::string &meaning, Setting *setting, Action action)
      : OptionLine(followedBy({letter, setting}, action), meaning, textOf(setting)) {}
  // Options without a line of their own are listed at the end, as accepted but ignored.
  OptionLine(Option option) : Option(std::move(option)) {}

  std::string line;
};
using OptionLines = std::vector<OptionLine>;

// Like partialOption and lenientOption.
template <class... Number>
OptionLine partialLine(char letter, const std::string &meaning, Number *...targets) {
  return {partialOption(letter, targets...), meaning, textOf(targets...)};
}
template <class... Number>
OptionLine lenientLine(char letter, const std::string &meaning, Number *...targets) {
  return {lenientOption(letter, targets...), meaning, textOf(targets...)};
}

// An option whose real numbers are fractions: the program ends unless they are from 0 to 1.
template <class... Number>
OptionLine fractionLine(char letter, const std::string &meaning, Number *...targets) {
  const auto check = [=] {
    ((std::is_integral_v<Number> ? void() : requireFraction(letter, *targets)), ...);
  };
  return {followedBy({letter, targets...}, check), meaning, textOf(targets...)};
}

inline OptionLines joined(std::initializer_list<OptionLines> groups) {
  OptionLines all;
  for (const OptionLines &group : groups) all.insert(all.end(), group.begin(), group.end());
  return all;
}

inline OptionLines without(const std::string &letters, OptionLines options) {
  const auto named = [&](const Option &option) {
    return letters.find(option.letter) != letters.npos;
  };
  options.erase(std::remove_if(options.begin(), options.end(), named), options.end());
  return options;
}

enum class UnknownOption { skipped, showsUsage };

// Like readCommandLine. Builds the usage text from the program's name, `nameList` and the options,
// and returns it.
inline std::string readOptionLines(int argc, char **argv, int names, const std::string &nameList,
                                   const OptionLines &options,
                                   UnknownOption unknown = UnknownOption::skipped) {
  std::string usage =
      "USAGE: " + std::filesystem::path(argv[0]).filename().string() + " " + nameList + "\n";
  std::string idle;
  for (const OptionLine &option : options)
    if (option.line.empty())
      idle += std::string(" -") + option.letter + (*option.value ? " <any>" : "");
    else
      usage += option.line;
  if (!idle.empty()) usage += "\tAccepted but ignored:" + idle + "\n";
  readCommandLine(argc, argv, names, usage.c_str(), {options.begin(), options.end()}, [&] {
    if (unknown == UnknownOption::showsUsage) showUsage(usage.c_str());
  });
  return usage;
}
