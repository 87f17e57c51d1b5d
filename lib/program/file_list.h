// Reads text files that contain names separated by white space.
#pragma once

#include <sstream>

#include "lib/program/files.h"

inline std::vector<std::string> readWords(const std::string &path) {
  const std::vector<char> text = readItems<char>(path);
  std::istringstream stream({text.begin(), text.end()});
  std::vector<std::string> words;
  for (std::string word; stream >> word;) words.push_back(word);
  return words;
}

// Reads and prints the names in an image list file. Ends the program if it cannot be opened or is
// not a text.
inline std::vector<std::string> ReadFileList(const std::string &listFile) {
  announceOpenFailure(listFile, "r", "Could not open file list:" + listFile + "\n");
  const std::vector<std::string> names = readWords(listFile);
  for (const std::string &name : names)
    if (name.find('\0') != name.npos)
      fail("%s: not a list of image names, but a binary file", listFile.c_str());
  puts("files in the list.................");
  for (const std::string &name : names) puts(name.c_str());
  fflush(stdout);
  return names;
}
