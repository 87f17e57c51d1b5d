// Shared by the stand-ins for external programs. Does not use the test libraries, so that the
// stand-ins start quickly.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>

// Handles the environment variables that control a stand-in:
//   STAND_IN_LOG    append the program's name and arguments to this file, and the name of the file
//                   that receives its standard output, if any
//   STAND_IN_WORKS  also do the work; by default, a stand-in that logs does nothing else
//   STAND_IN_FAILS  end with status 3 if the command contains this text
// Returns true if the stand-in has nothing else to do.
inline bool onlyLogs(int argc, char **argv) {
  std::string line = std::filesystem::path(argv[0]).filename();
  for (int i = 1; i < argc; i++) line += std::string("|") + argv[i];
  std::error_code error;
  const auto output = std::filesystem::read_symlink("/proc/self/fd/1", error);
  if (output.parent_path().filename().string().rfind(".part-", 0) == 0)
    line += "|>" + output.filename().string();
  const char *log = getenv("STAND_IN_LOG"), *failing = getenv("STAND_IN_FAILS");
  if (log) std::ofstream(log, std::ios::app) << line << "\n";
  if (failing && line.find(failing) != std::string::npos) exit(3);
  return log && !getenv("STAND_IN_WORKS");
}
