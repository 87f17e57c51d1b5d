// Opens, reads and writes files. After a failure, a message names the file, and the program ends
// with status 1. An old file is only replaced once the new content is complete. Named and unnamed
// pipes work like files.
#pragma once

#include <cstdio>
#include <optional>
#include <string>
#include <vector>

#include "lib/program/fail.h"
#include "lib/program/scratch_folder.h"

// Ends the program if the file cannot be opened.
FILE *myopen(const std::string &path, const char *mode);

// Whether myopen would succeed. With modes "a" and "w", nothing is created or changed.
bool canOpen(const std::string &path, const char *mode = "r");

// Ends the program if the result could not be written, so that long runs fail at the start.
void requireWritable(const std::string &path);

// Prints the notice if the file cannot be opened. The caller then tries to open it, which reports
// the reason and ends the program.
void announceOpenFailure(const std::string &path, const char *mode, const std::string &notice);

// Ends the program if a result is the same file as an input, even under another name.
void keepInputs(const std::vector<std::string> &inputs, const std::vector<std::string> &results);

// Sets a file of an earlier run aside by renaming it to NAME.earlier, so that it cannot be mistaken
// for a new one. The destructor removes it if there is a new file, and restores it if there is
// none. If the program ends by `fail`, the file stays aside. Later runs leave it alone and use the
// names NAME.earlier2 and so on.
class EarlierFile {
 public:
  explicit EarlierFile(const std::string &path);
  ~EarlierFile();
  EarlierFile(const EarlierFile &) = delete;
  EarlierFile &operator=(const EarlierFile &) = delete;

 private:
  std::string path_, kept_;
};

class InputFile {
 public:
  explicit InputFile(const std::string &path);
  ~InputFile();
  InputFile(const InputFile &) = delete;
  InputFile &operator=(const InputFile &) = delete;

  const std::string &path() const { return path_; }
  long long length() const { return length_; }
  FILE *stream() { return stream_; }
  void seek(long long offset);

  // Reads up to `bytes` bytes and returns how many were read.
  size_t read(void *data, size_t bytes);
  // Returns the first bytes of the file and keeps the position for `read`.
  std::string start(size_t bytes) const;

  // Reads exactly `count` items. Ends the program if fewer are left in the file.
  template <class T>
  void readAll(T *items, size_t count) {
    if (read(items, count * sizeof(T)) != count * sizeof(T))
      fail("%s: the file is too short", path_.c_str());
  }
  template <class T>
  T value() {
    T result;
    readAll(&result, 1);
    return result;
  }

 private:
  std::string path_;
  FILE *stream_;
  long long length_;
};

// The whole file as an array. An incomplete last item is ignored.
template <class T>
std::vector<T> readItems(const std::string &path) {
  InputFile file(path);
  std::vector<T> items(file.length() / sizeof(T));
  file.readAll(items.data(), items.size());
  return items;
}

// A file to be written. Create the object only after all input has been read, since the same file
// may be input and output.
class OutputFile {
 public:
  // If writing fails, `complaint` is printed on standard output before the system's message.
  explicit OutputFile(const std::string &path, const char *mode = "wb", const char *complaint = "");
  ~OutputFile();
  OutputFile(const OutputFile &) = delete;
  OutputFile &operator=(const OutputFile &) = delete;

  template <class T>
  void write(const T *items, size_t count) {
    if (count && fwrite(items, sizeof(T), count, stream_) != count) abandon();
  }
  template <class T>
  void value(const T &item) {
    write(&item, 1);
  }
  void print(const char *format, ...) __attribute__((format(printf, 2, 3)));
  void close();
  void drop();  // discards the new content and keeps the old file
  int number() const { return fileno(stream_); }

 private:
  [[noreturn]] void abandon(std::string reason = "");

  std::string path_;
  std::optional<PartFolder> part_;  // not used for pipes, devices and appending
  FILE *stream_;
  long long keep_ = 0;  // length before appending
  const char *complaint_;
};
