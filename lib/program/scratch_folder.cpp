#include "lib/program/scratch_folder.h"

#include <fcntl.h>
#include <sys/sendfile.h>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <system_error>
#include <vector>

#include "lib/program/leftovers.h"

namespace fs = std::filesystem;

namespace {

[[noreturn]] void throwSystemError(const std::string &file) {
  throw std::system_error(errno, std::generic_category(), file);
}

bool isReadOnly(const std::string &file) {
  return access(file.c_str(), W_OK) != 0 && errno != ENOENT;
}

// Gives a new file the owner, permissions and access list of the one it replaces. Returns false if
// the old one must be overwritten in place instead, for example because it has hard links.
bool becomeLike(const std::string &old, const std::string &file) {
  struct stat status;
  if (stat(old.c_str(), &status) != 0) return errno == ENOENT;
  if (!S_ISREG(status.st_mode) || status.st_nlink > 1 ||
      chown(file.c_str(), status.st_uid, status.st_gid) != 0)
    return false;
  const char *const name = "system.posix_acl_access";
  std::vector<char> list(1 << 16);
  const ssize_t length = getxattr(old.c_str(), name, list.data(), list.size());
  if (length > 0 ? setxattr(file.c_str(), name, list.data(), length, 0) != 0
                 : removexattr(file.c_str(), name) != 0 && errno != ENODATA && errno != ENOTSUP)
    return false;
  return chmod(file.c_str(), status.st_mode & 07777) == 0;
}

// Overwrites the file `to`. The part beyond its old length is written first: if the disk is full,
// the old content is still intact.
bool copyInto(const std::string &from, const std::string &to) {
  const int create = access(to.c_str(), F_OK) == 0 ? 0 : O_CREAT;
  const int in = open(from.c_str(), O_RDONLY | O_CLOEXEC),
            out = open(to.c_str(), O_WRONLY | O_CLOEXEC | create, 0666);
  if (in == -1 || out == -1) return false;
  // Devices and pipes have no length and cannot be truncated.
  const off_t length = lseek(in, 0, SEEK_END), old = std::max(lseek(out, 0, SEEK_END), off_t(0));
  const auto copy = [&](off_t at, off_t end) {
    lseek(out, at, SEEK_SET);
    while (at < end && sendfile(out, in, &at, end - at) > 0) continue;
    return at >= end;
  };
  const bool hasRoom = copy(old, length), works = hasRoom && copy(0, std::min(old, length));
  const off_t end = hasRoom ? length : old;
  const bool isCut = lseek(out, 0, SEEK_END) <= end || ftruncate(out, end) == 0;
  close(in);
  return close(out) == 0 && works && isCut;
}

}  // namespace

std::string fileBehindLinks(const std::string &path) {
  fs::path target = path;
  std::error_code error;
  // Links in /proc refer to files that are already open, such as standard output.
  for (int links = 0;
       links < 40 && fs::is_symlink(target, error) && target.native().compare(0, 6, "/proc/") != 0;
       links++)
    target = target.parent_path() / fs::read_symlink(target, error);
  return target;
}

ScratchFolder::ScratchFolder(const std::string &name, const std::string &told,
                             const std::string &destination)
    : path_(name + "-XXXXXX"), destination_(destination) {
  const SignalsWait wait;
  path_.insert(path_.rfind('/') + 1, ".");  // hidden, as it remains after a SIGKILL
  if (!mkdtemp(path_.data())) throwSystemError(told);
  removeAtEnd(path_);
}

ScratchFolder::~ScratchFolder() {
  std::error_code ignored;
  fs::remove_all(path_, ignored);
}

void ScratchFolder::handOver(const std::map<fs::path, fs::path> &inputs) {
  const SignalsWait wait;
  std::vector<fs::directory_entry> files;
  for (const fs::directory_entry &entry : fs::directory_iterator(path_))
    if (!entry.is_symlink() && entry.is_regular_file()) files.push_back(entry);
  // Largest first: if the disk is full, no new header ends up with old voxels.
  std::sort(files.begin(), files.end(),
            [](const auto &a, const auto &b) { return a.file_size() > b.file_size(); });
  const auto place = [&](const fs::path &file) {
    return fileBehindLinks(fs::path(destination_) / file.filename());
  };
  const auto failFor = [&](const fs::path &file, int error = errno) {
    std::string kept = path_ + ".kept";
    kept.erase(kept.rfind('/') + 1, 1);
    fs::rename(path_, kept);
    throw std::runtime_error(place(file) + ": " + strerror(error) +
                             "; the new content is kept in " + kept + "/" +
                             file.filename().string());
  };
  for (const fs::path &file : files) {
    for (const auto &[header, voxels] : inputs)
      if (std::error_code none; fs::equivalent(voxels, place(file), none)) failFor(file, EEXIST);
    if (isReadOnly(place(file))) failFor(file);
  }
  for (const fs::path &file : files) {
    const std::string old = place(file);
    const bool isReplaced = becomeLike(old, file) && rename(file.c_str(), old.c_str()) == 0;
    if (!isReplaced && !copyInto(file, old)) failFor(file);
  }
}

std::string temporaryFolder() {
  const char *const named = getenv("TMPDIR");  // this folder may not exist
  return named && access(named, W_OK) == 0 ? named : "/tmp";
}

// Returns where a PartFolder is created: next to the old file or, if that folder is read-only, in
// the temporary folder. Even in a read-only folder, the old file may be writable.
static fs::path placeForPart(const std::string &file) {
  const fs::path old = fileBehindLinks(file), folder = old.parent_path();
  if (isReadOnly(old)) throwSystemError(file);
  return fs::exists(old) && isReadOnly(folder / ".") ? fs::path(temporaryFolder()) : folder;
}

PartFolder::PartFolder(const std::string &file)
    : ScratchFolder(placeForPart(file) / "part", file, fs::path(file).parent_path()),
      newFile_(fs::path(path()) / fs::path(file).filename()) {}
