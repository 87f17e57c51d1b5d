// Reads command lines with MetaIO. Each option has a short tag, a long tag and one value.
#pragma once

#include <metaCommand.h>

#include <initializer_list>
#include <iostream>
#include <sstream>
#include <string>
#include <variant>

#include "lib/program/program_start.h"

struct OptionRow {
  std::string name, tag, longTag, description, field;
  std::variant<std::string *, float *, int *, bool *> target;  // its type is the type of the value
  std::string initial = "";
  bool required = false, valueRequired = true;
  std::string low = "", high = "";
};

// Declares the options, reads the command line and sets the targets. An invalid command line ends
// the program with status 1. `notes` is part of the usage text.
inline void parseOptions(MetaCommand &command, int argc, char **argv, const std::string &notes,
                         std::initializer_list<OptionRow> rows) {
  const MetaCommand::TypeEnumType types[] = {MetaCommand::STRING, MetaCommand::FLOAT,
                                             MetaCommand::INT, MetaCommand::FLAG};
  command.SetParseFailureOnUnrecognizedOption(true);
  static bool isListed;
  command.SetHelpCallBack([] { isListed = true; });
  for (const OptionRow &row : rows) {
    command.SetOption(row.name, row.tag, row.required, row.description);
    command.SetOptionLongTag(row.name, row.longTag);
    command.AddOptionField(row.name, row.field, types[row.target.index()], row.valueRequired,
                           row.initial);
    if (!row.low.empty()) command.SetOptionRange(row.name, row.field, row.low, row.high);
  }
  if (isHelpWanted) {
    std::cout << notes << std::endl;
    command.ListOptionsSimplified(false);
    exit(1);
  }
  // The parser prints everything to standard output. If it complains, the first line of its report
  // is the reason, and is repeated on the error stream.
  std::ostringstream report;
  std::streambuf *const output = std::cout.rdbuf(report.rdbuf());
  const bool isValid = command.Parse(argc, argv);
  std::cout.rdbuf(output);
  std::cout << report.str();
  if (!report.str().empty() && !(isValid && isListed))
    std::cerr << report.str().substr(0, report.str().find('\n')) << std::endl;
  if (isListed) std::cout << "\n" << notes;
  if (isListed || !isValid) exit(1);

  for (const OptionRow &row : rows) {
    const std::string value = command.GetValueAsString(row.name, row.field);
    if (auto text = std::get_if<std::string *>(&row.target)) {
      **text = value;
    } else if (auto flag = std::get_if<bool *>(&row.target)) {
      **flag = command.GetValueAsBool(row.name, row.field);
    } else {
      std::istringstream text(value);
      std::visit([&](auto *target) { text >> *target; }, row.target);
      // The parser itself accepts any text as a number.
      if (text.fail() || !(text >> std::ws).eof()) {
        std::cout << row.name << "." << row.field << " : Value (" << value << ") is not a number"
                  << std::endl;
        std::cerr << "option -" << row.tag << ": '" << value << "' is not a number" << std::endl;
        exit(1);
      }
    }
  }
}
