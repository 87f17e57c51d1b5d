// Helpers for all tests: temporary folders, files, and running programs as a user would.
#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <functional>
#include <map>
#include <string>
#include <vector>

// A new temporary folder, which is the current folder until the object is destroyed. Then the
// folder is deleted.
class WorkingFolder {
 public:
  WorkingFolder();
  ~WorkingFolder();
  const std::string &path() const { return path_; }

 private:
  std::string path_, before_;
};

struct Outcome {
  int status;  // exit status, or 128 + the number of the signal that ended the process
  std::string out, err;
};

// Runs a program of the collection in the current folder.
Outcome run(const std::string &program, const std::vector<std::string> &arguments,
            const std::string &input = "");

// Returns the number after `label` in a program's output. `which` selects the occurrence of the
// label, counted from 0.
double printed(const Outcome &outcome, const std::string &label, int which = 0);

// Returns `arguments` followed by `more`.
std::vector<std::string> with(std::vector<std::string> arguments,
                              const std::vector<std::string> &more);

// Expects a run to end with status 1 and an error message. If `usage` is set, expects the usage
// text on standard output instead of the message. The run must not leave a file named "out".
void expectRefusal(const std::string &program, const std::vector<std::string> &arguments,
                   bool usage = false);

// Expects a run to succeed, and to fail if its standard output is a full disk.
void expectCheckedOutput(const std::string &program, const std::vector<std::string> &arguments);

// Runs code in a child process, to test what it prints or whether it ends the program.
Outcome runHere(const std::function<void()> &code);

// Expects the same output and the same files with one thread and with eight. `run` is called once
// for each, in an empty folder, and must create its own input.
void expectSameForAnyThreads(const std::function<Outcome()> &run);

bool exists(const std::string &path);
std::string readText(const std::string &path);
std::map<std::string, std::string> folderContents();  // file names and contents
void writeText(const std::string &path, const std::string &text);

template <class T>
void writeFile(const std::string &path, const std::vector<T> &items) {
  writeText(path,
            std::string(reinterpret_cast<const char *>(items.data()), items.size() * sizeof(T)));
}

template <class T>
std::vector<T> readFile(const std::string &path) {
  const std::string bytes = readText(path);
  EXPECT_EQ(bytes.size() % sizeof(T), 0u) << path;
  const T *items = reinterpret_cast<const T *>(bytes.data());
  return std::vector<T>(items, items + bytes.size() / sizeof(T));
}

// Makes the voxels of a volume in file order; `value` returns the voxel at (slice, row, column).
template <class T, class Value>
std::vector<T> makeVolume(int rows, int columns, int slices, Value value) {
  std::vector<T> voxels;
  voxels.reserve(size_t(rows) * columns * slices);
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < rows; i++)
      for (int j = 0; j < columns; j++) voxels.push_back(value(k, i, j));
  return voxels;
}
