// Folders for files that are not ready for others to see.
#pragma once

#include <filesystem>
#include <map>
#include <string>

// What goes wrong throws std::runtime_error with the file and the reason.
class ScratchFolder {
 public:
  // In the working folder, for files through which the programs of one run meet: runs side by side
  // would take each other's for their own. The folder's name begins with the purpose. It goes with
  // all that it holds, also when the program ends early.
  explicit ScratchFolder(const std::string &purpose) : ScratchFolder(purpose, purpose, "") {}
  ~ScratchFolder();
  ScratchFolder(const ScratchFolder &) = delete;
  ScratchFolder &operator=(const ScratchFolder &) = delete;

  const std::string &path() const { return path_; }

  // Its files take their places, in the working folder or where the new file belongs. An older one
  // is replaced at once where that can be, so that nobody reads half of it. Links, rights and
  // further names stay. A file that finds no place, or only that of voxels which another header
  // names, stays here, and the message says so.
  void handOver(const std::map<std::filesystem::path, std::filesystem::path> &inputs = {});

 protected:
  ScratchFolder(const std::string &name, const std::string &told, const std::string &destination);

 private:
  std::string path_, destination_;
};

// For a file's new content, and for the files that belong to it: on a full disk, or when the
// program ends early, nobody loses what he had.
class PartFolder : public ScratchFolder {
 public:
  // Throws when the file may not be written.
  explicit PartFolder(const std::string &file);

  const std::string &newFile() const { return newFile_; }

 private:
  std::string newFile_;
};

std::string temporaryFolder();
std::string fileBehindLinks(const std::string &path);
