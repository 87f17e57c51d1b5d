#include "lib/program/scratch_folder.h"

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <system_error>

#include "lib/program/fail.h"
#include "lib/program/leftovers.h"

namespace fs = std::filesystem;

ScratchFolder::ScratchFolder(const std::string &purpose) : path_(purpose + "-XXXXXX") {
  if (!mkdtemp(path_.data())) fail("%s: %s", path_.c_str(), strerror(errno));
  removeAtEnd(path_);
}

ScratchFolder::~ScratchFolder() {
  std::error_code ignored;
  fs::remove_all(path_, ignored);
  forgetLeftover(path_);
}

void handOverFiles(const std::string &folder) {
  for (const fs::directory_entry &entry : fs::directory_iterator(folder)) {
    const fs::path name = entry.path().filename();
    if (entry.is_symlink() || !entry.is_regular_file()) continue;
    if (rename(entry.path().c_str(), name.c_str()) != 0)
      fail("%s: %s", name.c_str(), strerror(errno));
  }
}
