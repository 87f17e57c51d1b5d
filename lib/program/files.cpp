#include "lib/program/files.h"

#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <cstdarg>
#include <cstdlib>
#include <cstring>
#include <map>
#include <mutex>
#include <utility>
#include <vector>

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
  FILE *stream = openFile(path, mode);
  return stream && fclose(stream) == 0;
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

OutputFile::OutputFile(const std::string &path, const char *mode, const char *complaint)
    : path_(path), stream_(myopen(path, mode)), appending_(mode[0] == 'a'), complaint_(complaint) {}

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
}

void OutputFile::abandon() {
  const int error = errno;
  struct stat status;
  // A device or pipe is not ours to remove, and a log keeps the entries it had.
  if (!appending_ && stat(path_.c_str(), &status) == 0 && S_ISREG(status.st_mode))
    unlink(path_.c_str());
  fputs(complaint_, stdout);
  errno = error;
  failWithSystemMessage(path_);
}
