// Reads text files.
#pragma once

#include <algorithm>
#include <sstream>

#include "lib/program/files.h"

// Ends the program if the file cannot be read or is binary: users may give an image instead of a
// list of images. Line ends may be those of Windows.
inline std::istringstream openText(const std::string &path) {
  std::vector<char> text = readItems<char>(path);
  if (std::count(text.begin(), text.end(), '\0') > 0)
    fail("%s: this is a binary file, not a text file", path.c_str());
  text.erase(std::remove(text.begin(), text.end(), '\r'), text.end());
  return std::istringstream({text.begin(), text.end()});
}

// Reads names separated by white space.
inline std::vector<std::string> readWords(const std::string &path) {
  std::istringstream stream = openText(path);
  std::vector<std::string> words;
  for (std::string word; stream >> word;) words.push_back(word);
  return words;
}

// Reads and prints the names in an image list file. Ends the program if it cannot be opened.
inline std::vector<std::string> ReadFileList(const std::string &listFile) {
  announceOpenFailure(listFile, "r", "Could not open file list:" + listFile + "\n");
  const std::vector<std::string> names = readWords(listFile);
  puts("files in the list.................");
  for (const std::string &name : names) puts(name.c_str());
  fflush(stdout);
  return names;
}
