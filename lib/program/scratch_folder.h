// Folders for unfinished files.
#pragma once

#include <filesystem>
#include <map>
#include <string>

// Failures throw std::runtime_error with the file and the reason.
class ScratchFolder {
 public:
  // Creates the hidden folder .PURPOSE-XXXXXX, for files that the programs of one run exchange, so
  // that concurrent runs don't overwrite each other's files. It is in the current folder unless
  // `purpose` starts with the path of another one. The folder is deleted with its content, even if
  // the program ends early.
  explicit ScratchFolder(const std::string &purpose) : ScratchFolder(purpose, purpose, "") {}
  ~ScratchFolder();
  ScratchFolder(const ScratchFolder &) = delete;
  ScratchFolder &operator=(const ScratchFolder &) = delete;

  const std::string &path() const { return path_; }

  // Moves the files to the current folder or, from a PartFolder, to the folder of the old file. Old
  // files are replaced atomically if possible; symbolic links, hard links and permissions are kept.
  // If a file cannot be moved, or would overwrite the voxels of one of `inputs` (header, voxel
  // file), the folder is kept as PURPOSE-XXXXXX.kept, and the exception says so.
  void handOver(const std::map<std::filesystem::path, std::filesystem::path> &inputs = {});

 protected:
  ScratchFolder(const std::string &name, const std::string &told, const std::string &destination);

 private:
  std::string path_, destination_;
};

// Holds the new version of a file until it is complete and replaces the old version. Files that
// belong to the new one, such as the voxels of a header, can be written there as well. If the disk
// is full or the program ends early, the old files are intact.
class PartFolder : public ScratchFolder {
 public:
  // Throws if the file cannot be written.
  explicit PartFolder(const std::string &file);

  const std::string &newFile() const { return newFile_; }

 private:
  std::string newFile_;
};

std::string temporaryFolder();
std::string fileBehindLinks(const std::string &path);
