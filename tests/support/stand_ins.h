// Replaces external programs in a test with stand-ins, from a folder at the start of the search
// path.
#pragma once

#include <cstdlib>
#include <filesystem>

#include "tests/support/support.h"

class StandIns {
 public:
  explicit StandIns(const std::vector<std::string> &names) {
    std::filesystem::create_directory("stand-ins");
    for (const std::string &name : names)
      std::filesystem::create_symlink(STAND_IN, "stand-ins/" + name);
    setenv("PATH", (folder_.path() + "/stand-ins:" PROGRAM_FOLDER ":/usr/bin:/bin").c_str(), 1);
  }
  ~StandIns() {
    for (const char *name : {"STAND_IN_LOG", "STAND_IN_WORKS", "STAND_IN_FAILS"}) unsetenv(name);
  }

  // From now on, the stand-ins only log how they are called.
  void logTo(const char *file) { setenv("STAND_IN_LOG", file, 1); }
  // From now on, the stand-ins log how they are called and also do their work.
  void workAndLogTo(const char *file) {
    logTo(file);
    setenv("STAND_IN_WORKS", "yes", 1);
  }
  // From now on, stand-ins fail if their command contains this text.
  void failOn(const char *text) { setenv("STAND_IN_FAILS", text, 1); }
  // Replaces a stand-in with a shell script.
  void replace(const std::string &name, const std::string &script) const {
    const std::string file = folder_.path() + "/stand-ins/" + name;
    std::filesystem::remove(file);
    writeText(file, "#!/bin/sh\n" + script);
    std::filesystem::permissions(file, std::filesystem::perms::owner_all);
  }

 private:
  WorkingFolder folder_;
};
