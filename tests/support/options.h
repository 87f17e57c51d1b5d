// Checks that every option changes the result and that the documented defaults are right.
#pragma once

#include <filesystem>

#include "tests/support/support.h"

struct OptionEffects {
  std::string program;
  std::vector<std::string> arguments;
  std::string result;                                  // the file to compare; "": all files
  std::vector<std::string> defaults;                   // options with their default values
  std::vector<std::vector<std::string>> changes = {};  // each must give a different result
};

inline void expectOptionEffects(const OptionEffects &effects) {
  const std::filesystem::path input = std::filesystem::current_path();
  const auto resultWith = [&](const std::vector<std::string> &options) {
    WorkingFolder folder;  // without the files of the previous run
    std::filesystem::copy(input, ".");
    const Outcome outcome = run(effects.program, with(effects.arguments, options));
    EXPECT_EQ(outcome.status, 0) << effects.program << ": " << outcome.err;
    return effects.result.empty()
               ? folderContents()
               : std::map<std::string, std::string>{{effects.result, readText(effects.result)}};
  };
  const auto plain = resultWith({});
  EXPECT_TRUE(resultWith(effects.defaults) == plain)
      << effects.program << ": a default differs from the documented one";
  for (const std::vector<std::string> &options : effects.changes)
    EXPECT_FALSE(resultWith(options) == plain)
        << effects.program << " " << testing::PrintToString(options) << " changes nothing";
}
