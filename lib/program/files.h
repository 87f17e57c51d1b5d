// Opening, reading and writing files, with the one rule for failures: a message that names the
// file, and status 1. A file gets its new content all at once: until then, and after a failure, the
// old one stays. Named and unnamed pipes serve as files.
#pragma once

#include <cstdio>
#include <optional>
#include <string>
#include <vector>

#include "lib/program/fail.h"
#include "lib/program/scratch_folder.h"

// Never returns a failed stream.
FILE *myopen(const std::string &path, const char *mode);

// Whether myopen would succeed. Mode "a" answers for a file to be written, without touching one
// that exists.
bool canOpen(const std::string &path, const char *mode = "r");

// For results of long work: ends the program when the file may not be written.
void requireWritable(const std::string &path);

// Prints the notice when the file cannot be opened. Opening it then names the reason.
void announceOpenFailure(const std::string &path, const char *mode, const std::string &notice);

// Ends the program when it would write over one of its own inputs, by whatever name.
void keepInputs(const std::vector<std::string> &inputs, const std::vector<std::string> &results);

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

  // Reads up to this many bytes and returns how many the file still held.
  size_t read(void *data, size_t bytes);

  // Reads whole items; ends the program when the file holds fewer.
  template <class T>
  void readAll(T *items, size_t count) {
    if (read(items, count * sizeof(T)) != count * sizeof(T))
      fail("%s: the file ends too early", path_.c_str());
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

// Every whole item of a file that holds nothing else.
template <class T>
std::vector<T> readItems(const std::string &path) {
  InputFile file(path);
  std::vector<T> items(file.length() / sizeof(T));
  file.readAll(items.data(), items.size());
  return items;
}

// Create it only after all input has been read: people name one file twice.
class OutputFile {
 public:
  // When writing fails, the complaint is printed before the system's message.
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
  void drop();  // the old file stays
  int number() const { return fileno(stream_); }

 private:
  [[noreturn]] void abandon(std::string reason = "");

  std::string path_;
  std::optional<PartFolder> part_;  // none for pipes, devices and files that grow
  FILE *stream_;
  long long keep_ = 0;  // what a file that grows has held before
  const char *complaint_;
};
