#include "lib/program/files.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdarg>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <map>
#include <mutex>
#include <utility>
#include <vector>

#include "lib/program/leftovers.h"

namespace {

[[noreturn]] void failWithSystemMessage(const std::string &path) {
  fail("%s: %s", path.c_str(), strerror(errno));
}

bool isPipe(const std::string &path) {
  struct stat status;
  return stat(path.c_str(), &status) == 0 && S_ISFIFO(status.st_mode);
}

// Programs ask how long a file is, go back in it and open it twice. A pipe can do none of this, so
// all that it holds is kept in memory under its name.
FILE *openPipeToRead(const std::string &path, const char *mode) {
  static std::mutex mutex;
  static std::map<std::string, std::string> kept;
  const std::lock_guard<std::mutex> lock(mutex);
  if (!kept.count(path)) {
    FILE *pipe = fopen(path.c_str(), mode);
    if (!pipe) return nullptr;
    const int memory = memfd_create("pipe", MFD_CLOEXEC);
    bool complete = memory != -1;
    std::vector<char> bytes(1 << 16);
    for (size_t n; complete && (n = fread(bytes.data(), 1, bytes.size(), pipe)) > 0;)
      complete = write(memory, bytes.data(), n) == ssize_t(n);
    complete = complete && !ferror(pipe);
    const int error = errno;
    fclose(pipe);
    errno = error;
    if (!complete) return nullptr;
    kept[path] = "/proc/self/fd/" + std::to_string(memory);
  }
  return fopen(kept[path].c_str(), mode);
}

// Null with errno when the file cannot be opened. The system opens folders, too, but cannot read
// them and gives them a length beyond all memory.
FILE *openFile(const std::string &path, const char *mode) {
  if (mode[0] == 'r' && isPipe(path)) return openPipeToRead(path, mode);
  FILE *stream = fopen(path.c_str(), mode);
  struct stat status;
  if (!stream || fstat(fileno(stream), &status) != 0 || !S_ISDIR(status.st_mode)) return stream;
  fclose(stream);
  errno = EISDIR;
  return nullptr;
}

}  // namespace

FILE *myopen(const std::string &path, const char *mode) {
  FILE *stream = openFile(path, mode);
  if (!stream) failWithSystemMessage(path);
  return stream;
}

bool canOpen(const std::string &path, const char *mode) {
  // Whoever reads a pipe takes the first closing for the end.
  if (mode[0] != 'r' && isPipe(path)) return access(path.c_str(), W_OK) == 0;
  const bool isNew = mode[0] != 'r' && access(path.c_str(), F_OK) != 0;
  FILE *stream = openFile(path, mode);
  const bool opened = stream && fclose(stream) == 0;
  // What was made by asking would pass for an empty result when the program fails later.
  if (stream && isNew) unlink(fileBehindLinks(path).c_str());
  return opened;
}

void announceOpenFailure(const std::string &path, const char *mode, const std::string &notice) {
  if (!canOpen(path, mode)) fputs(notice.c_str(), stdout);
}

InputFile::InputFile(const std::string &path) : path_(path), stream_(myopen(path, "rb")) {
  if (fseeko(stream_, 0, SEEK_END) != 0) failWithSystemMessage(path);
  length_ = ftello(stream_);
  rewind(stream_);
}

InputFile::~InputFile() {
  fclose(stream_);
}

void InputFile::seek(long long offset) {
  if (fseeko(stream_, offset, SEEK_SET) != 0) failWithSystemMessage(path_);
}

size_t InputFile::read(void *data, size_t bytes) {
  const size_t count = bytes ? fread(data, 1, bytes, stream_) : 0;
  if (ferror(stream_)) failWithSystemMessage(path_);
  return count;
}

std::string fileBehindLinks(const std::string &path) {
  namespace fs = std::filesystem;
  fs::path target = path;
  std::error_code error;
  // The links in /proc stand for what is open already, such as standard output.
  for (int links = 0;
       links < 40 && fs::is_symlink(target, error) && target.native().compare(0, 6, "/proc/") != 0;
       links++)
    target = target.parent_path() / fs::read_symlink(target, error);
  return target;
}

namespace {

// A new file beside the one to be replaced, with its rights. Null where that cannot be: the file is
// a pipe or a device, has further names, or its folder takes no new files.
FILE *openPart(const std::string &path, const char *mode, std::string &part) {
  if (mode[0] != 'w') return nullptr;
  const std::string target = fileBehindLinks(path);
  struct stat old;
  const bool exists = stat(target.c_str(), &old) == 0;
  if (exists && (!S_ISREG(old.st_mode) || old.st_nlink > 1 || access(target.c_str(), W_OK) != 0))
    return nullptr;
  part = target + ".part-" + std::to_string(getpid());
  const int file = open(part.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
  if (file == -1) {
    // To write over the old file would lose it.
    if (errno == ENOSPC || errno == EDQUOT) failWithSystemMessage(path);
    return nullptr;
  }
  removeAtEnd(part);
  if (exists) {
    // In a shared folder the others of the group keep their access. A new group can take rights
    // away, so these come last.
    if (fchown(file, -1, old.st_gid) != 0) errno = 0;
    fchmod(file, old.st_mode & 07777);
  }
  return fdopen(file, mode);
}

}  // namespace

OutputFile::OutputFile(const std::string &path, const char *mode, const char *complaint)
    : path_(path), stream_(openPart(path, mode, part_)), complaint_(complaint) {
  if (stream_) return;
  part_.clear();
  stream_ = myopen(path, mode);
  if (mode[0] == 'a' && fseeko(stream_, 0, SEEK_END) == 0) keep_ = ftello(stream_);
}

OutputFile::~OutputFile() {
  if (stream_) close();
}

void OutputFile::print(const char *format, ...) {
  va_list values;
  va_start(values, format);
  const int written = vfprintf(stream_, format, values);
  va_end(values);
  if (written < 0) abandon();
}

void OutputFile::close() {
  FILE *stream = std::exchange(stream_, nullptr);
  if (fclose(stream) != 0) abandon();
  if (part_.empty()) return;
  if (rename(part_.c_str(), fileBehindLinks(path_).c_str()) != 0) abandon();
  forgetLeftover(part_);
}

void OutputFile::abandon() {
  const int error = errno;
  // What is still in the buffer must not follow at the program's end.
  if (stream_) fclose(std::exchange(stream_, nullptr));
  struct stat status;
  if (part_.empty() && stat(path_.c_str(), &status) == 0 && S_ISREG(status.st_mode)) {
    // A log keeps the entries it had.
    if (keep_ == 0 || truncate(path_.c_str(), keep_) != 0) unlink(path_.c_str());
  }
  fputs(complaint_, stdout);
  errno = error;
  failWithSystemMessage(path_);
}
