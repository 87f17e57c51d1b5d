// Text logs that grow by an entry a run.
#pragma once

#include <filesystem>

#include "lib/program/files.h"

enum class SetOff { never, fromAnyLog, fromFilledLog };

// Appends the entry, as a rule behind a line end that sets it off from what the log holds.
inline void appendResult(const std::string &log, SetOff setOff, const std::string &entry) {
  const bool exists = std::filesystem::exists(log);
  const bool setsOff =
      exists && (setOff == SetOff::fromAnyLog ||
                 (setOff == SetOff::fromFilledLog && std::filesystem::file_size(log) > 0));
  OutputFile file(log, "a");
  file.print("%s%s", setsOff ? "\n" : "", entry.c_str());
  file.close();
}
