// What the stand-ins for outside programs have in common. They do without the test libraries, which
// would make their start slow.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>

// With STAND_IN_LOG a program only writes its name and arguments there, and the file to which its
// output goes, or does its work as well when there is STAND_IN_WORKS; with STAND_IN_FAILS a command
// that holds this text fails. Says whether that was all.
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
