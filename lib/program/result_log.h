// Text logs that get one entry per run.
#pragma once

#include <filesystem>

#include "lib/program/text_files.h"

enum class SetOff { never, fromAnyLog, fromFilledLog };

// Appends the entry. `setOff`: when a line break separates it from the existing content. Ends the
// program if the file is binary: users may have named an image.
inline void appendResult(const std::string &log, SetOff setOff, const std::string &entry) {
  const bool exists = std::filesystem::exists(log);
  const bool setsOff =
      exists && (setOff == SetOff::fromAnyLog ||
                 (setOff == SetOff::fromFilledLog && std::filesystem::file_size(log) > 0));
  if (std::filesystem::is_regular_file(log)) openText(log);
  OutputFile file(log, "a");
  file.print("%s%s", setsOff ? "\n" : "", entry.c_str());
  file.close();
}
