// A folder for the files through which the programs of one run meet. Runs side by side in one
// working folder use the same names, and would take each other's files for their own.
#pragma once

#include <string>

class ScratchFolder {
 public:
  // It lies in the working folder, and its name begins like this. It goes with all that it holds,
  // also when the program ends early.
  explicit ScratchFolder(const std::string &purpose);
  ~ScratchFolder();
  ScratchFolder(const ScratchFolder &) = delete;
  ScratchFolder &operator=(const ScratchFolder &) = delete;

  const std::string &path() const { return path_; }

 private:
  std::string path_;
};

// Moves the files of a folder into the working folder, where each takes the place of an older one
// at once: nobody reads half of it.
void handOverFiles(const std::string &folder);
