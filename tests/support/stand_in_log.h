// What the stand-ins for outside programs have in common. They do without the test libraries, which
// would make their start slow.
#pragma once

#include <cstdlib>
#include <filesystem>
#include <fstream>

// With STAND_IN_LOG a program only writes its name and arguments there, or does its work as well
// when there is STAND_IN_WORKS; with STAND_IN_FAILS a command that holds this text fails. Says
// whether that was all.
inline bool onlyLogs(int argc, char **argv) {
  std::string line = std::filesystem::path(argv[0]).filename();
  for (int i = 1; i < argc; i++) line += std::string("|") + argv[i];
  const char *log = getenv("STAND_IN_LOG"), *failing = getenv("STAND_IN_FAILS");
  if (log) std::ofstream(log, std::ios::app) << line << "\n";
  if (failing && line.find(failing) != std::string::npos) exit(3);
  return log && !getenv("STAND_IN_WORKS");
}
