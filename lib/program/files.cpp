#include "lib/program/files.h"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstdarg>
#include <cstring>
#include <filesystem>
#include <map>
#include <mutex>
#include <utility>
#include <vector>

namespace {

[[noreturn]] void failWithSystemMessage(const std::string &path) {
  fail("%s: %s", path.c_str(), strerror(errno));
}

// Programs need the length of a file, seek in it and may open it twice. Pipes allow none of this,
// so the whole content of each pipe is kept in memory, under its name.
FILE *openPipeToRead(const std::string &path, const char *mode) {
  static std::mutex mutex;
  static std::map<std::string, std::string> kept;
  const std::lock_guard<std::mutex> lock(mutex);
  if (!kept.count(path)) {
    const int pipe = open(path.c_str(), O_RDONLY | O_CLOEXEC);
    if (pipe == -1) return nullptr;
    const int memory = memfd_create("pipe", MFD_CLOEXEC);
    ssize_t moved;
    while ((moved = splice(pipe, nullptr, memory, nullptr, 1 << 20, 0)) > 0) continue;
    if (moved != 0) return nullptr;
    close(pipe);
    kept[path] = "/proc/self/fd/" + std::to_string(memory);
  }
  return fopen(kept[path].c_str(), mode);
}

// Returns null and sets errno if the file cannot be opened. Folders are refused: fopen accepts
// them, but they cannot be read, and their reported size is impossibly large.
FILE *openFile(const std::string &path, const char *mode) {
  std::error_code none;
  if (mode[0] == 'r' && std::filesystem::is_fifo(path, none)) return openPipeToRead(path, mode);
  if (!std::filesystem::is_directory(path, none)) return fopen(path.c_str(), mode);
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
  if (mode[0] == 'r') {
    FILE *stream = openFile(path, mode);
    return stream && fclose(stream) == 0;
  }
  std::filesystem::path target = fileBehindLinks(path);
  struct stat status;
  if (!path.empty() && stat(target.c_str(), &status) != 0) target = target.parent_path() / ".";
  const bool isFolder = stat(path.c_str(), &status) == 0 && S_ISDIR(status.st_mode);
  if (isFolder) errno = EISDIR;
  return !isFolder && access(target.c_str(), W_OK) == 0;
}

void requireWritable(const std::string &path) {
  if (!canOpen(path, "a")) failWithSystemMessage(path);
}

void announceOpenFailure(const std::string &path, const char *mode, const std::string &notice) {
  if (!canOpen(path, mode)) fputs(notice.c_str(), stdout);
}

void keepInputs(const std::vector<std::string> &inputs, const std::vector<std::string> &results) {
  std::error_code error;
  for (const std::string &input : inputs)
    for (const std::string &result : results)
      if (std::filesystem::equivalent(input, result, error))
        fail("%s: this input would be overwritten by the result %s. Rename the input",
             input.c_str(), result.c_str());
}

EarlierFile::EarlierFile(const std::string &path) : path_(path), kept_(path + ".earlier") {
  std::error_code none;
  for (int n = 2; std::filesystem::exists(kept_, none); n++)
    kept_ = path + ".earlier" + std::to_string(n);
  rename(path_.c_str(), kept_.c_str());
}

EarlierFile::~EarlierFile() {
  std::error_code none;
  if (std::filesystem::exists(path_, none))
    remove(kept_.c_str());
  else
    rename(kept_.c_str(), path_.c_str());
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

std::string InputFile::start(size_t bytes) const {
  std::string text(bytes, '\0');
  text.resize(std::max<ssize_t>(0, pread(fileno(stream_), text.data(), bytes, 0)));
  return text;
}

OutputFile::OutputFile(const std::string &path, const char *mode, const char *complaint)
    : path_(path), complaint_(complaint) {
  struct stat status;
  const bool isPlain =
      !path.empty() && (stat(path.c_str(), &status) != 0 || S_ISREG(status.st_mode));
  // Files in /proc are already open, for example standard output redirected to a file.
  if (mode[0] == 'w' && isPlain && fileBehindLinks(path).compare(0, 6, "/proc/") != 0) {
    try {
      part_.emplace(path);
    } catch (const std::runtime_error &error) {
      fail("%s", error.what());
    }
    stream_ = myopen(part_->newFile(), mode);
  } else {
    stream_ = myopen(path, mode);
    if (mode[0] == 'a' && fseeko(stream_, 0, SEEK_END) == 0) keep_ = ftello(stream_);
  }
}

OutputFile::~OutputFile() {
  // After an exception the file is incomplete.
  if (stream_) std::uncaught_exceptions() ? drop() : close();
}

void OutputFile::print(const char *format, ...) {
  va_list values;
  va_start(values, format);
  const int written = vfprintf(stream_, format, values);
  va_end(values);
  if (written < 0) abandon();
}

void OutputFile::close() {
  const bool hasFailed = ferror(stream_);
  errno = EIO;  // for a write that failed earlier, whose errno is lost
  if (fclose(std::exchange(stream_, nullptr)) != 0 || hasFailed) abandon();
  try {
    if (part_) part_->handOver();
  } catch (const std::runtime_error &error) {
    abandon(error.what());
  }
}

void OutputFile::drop() {
  fclose(std::exchange(stream_, nullptr));
  part_.reset();
}

void OutputFile::abandon(std::string reason) {
  if (reason.empty()) reason = path_ + ": " + strerror(errno);
  // Flush the buffer now, not at exit: the file is truncated below.
  if (stream_) fclose(std::exchange(stream_, nullptr));
  struct stat status;
  if (!part_ && stat(path_.c_str(), &status) == 0 && S_ISREG(status.st_mode)) {
    // A log keeps its earlier entries. If the path is a link, only its target is removed: the link
    // may be one in /dev.
    if (truncate(path_.c_str(), keep_) != 0 || keep_ == 0) unlink(fileBehindLinks(path_).c_str());
  }
  fputs(complaint_, stdout);
  fail("%s", reason.c_str());
}
