// What every test needs: a folder of its own, typed files, programs run as a user runs them.
#pragma once

#include <gtest/gtest.h>

#include <cstdio>
#include <functional>
#include <map>
#include <string>
#include <vector>

// A fresh working folder, entered on creation; left and removed at the end.
class WorkingFolder {
 public:
  WorkingFolder();
  ~WorkingFolder();
  const std::string &path() const { return path_; }

 private:
  std::string path_, before_;
};

struct Outcome {
  int status;  // the exit status, or 128 + the signal that ended it
  std::string out, err;
};

// Runs a program of the collection in the current folder.
Outcome run(const std::string &program, const std::vector<std::string> &arguments,
            const std::string &input = "");

// The number behind this label in what a program printed, or behind the label's later places.
double printed(const Outcome &outcome, const std::string &label, int which = 0);

// Arguments followed by more of them.
std::vector<std::string> with(std::vector<std::string> arguments,
                              const std::vector<std::string> &more);

// Expects a run that ends with status 1, says why on the error stream, or with `usage` how to use
// it on the standard output, and leaves no file "out".
void expectRefusal(const std::string &program, const std::vector<std::string> &arguments,
                   bool usage = false);

// Expects that a run works, and that it fails where what it prints has no room.
void expectCheckedOutput(const std::string &program, const std::vector<std::string> &arguments);

// Runs library code in a process of its own: for what prints, and for what ends the program.
Outcome runHere(const std::function<void()> &code);

// Expects the same output and the same files of one thread and of eight. Each run has a folder of
// its own, for which it makes its input.
void expectSameForAnyThreads(const std::function<Outcome()> &run);

bool exists(const std::string &path);
std::string readText(const std::string &path);
std::map<std::string, std::string> folderContents();  // of every file, by its name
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

// A volume in file order from its value at (slice, row, column).
template <class T, class Value>
std::vector<T> makeVolume(int rows, int columns, int slices, Value value) {
  std::vector<T> voxels;
  voxels.reserve(size_t(rows) * columns * slices);
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < rows; i++)
      for (int j = 0; j < columns; j++) voxels.push_back(value(k, i, j));
  return voxels;
}
