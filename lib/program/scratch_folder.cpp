#include "lib/program/scratch_folder.h"

#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <set>
#include <system_error>

#include "lib/program/fail.h"

namespace fs = std::filesystem;

namespace {

struct Leftovers {
  std::set<std::string> folders;
  ~Leftovers() {
    std::error_code ignored;
    for (const std::string &folder : folders) fs::remove_all(folder, ignored);
  }
};

Leftovers &leftovers() {
  static Leftovers all;
  return all;
}

}  // namespace

ScratchFolder::ScratchFolder(const std::string &purpose) : path_(purpose + "-XXXXXX") {
  if (!mkdtemp(path_.data())) fail("%s: %s", path_.c_str(), strerror(errno));
  leftovers().folders.insert(path_);
}

ScratchFolder::~ScratchFolder() {
  std::error_code ignored;
  fs::remove_all(path_, ignored);
  leftovers().folders.erase(path_);
}

void handOverFiles(const std::string &folder) {
  for (const fs::directory_entry &entry : fs::directory_iterator(folder)) {
    const fs::path name = entry.path().filename();
    if (entry.is_symlink() || !entry.is_regular_file()) continue;
    if (rename(entry.path().c_str(), name.c_str()) != 0)
      fail("%s: %s", name.c_str(), strerror(errno));
  }
}
