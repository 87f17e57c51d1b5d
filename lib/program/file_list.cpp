/*
 * Reads a whole file into memory and splits it at white space. readWords leaves a failure to open
 * to myopen, while ReadFileList opens the file itself, to report the failure on standard output,
 * and also prints the names.
 */
#include "lib/program/file_list.h"

#include <cstdlib>
#include <sstream>

#include "lib/program/files.h"

namespace {

// Takes over the open file and closes it. An empty file gives an empty list.
std::vector<std::string> splitIntoWords(FILE *file) {
  std::string text;
  char buffer[4096];
  for (size_t n; (n = fread(buffer, 1, sizeof buffer, file)) > 0;) text.append(buffer, n);
  fclose(file);
  std::istringstream stream(text);
  std::vector<std::string> words;
  for (std::string word; stream >> word;) words.push_back(word);
  return words;
}

}  // namespace

std::vector<std::string> readWords(const std::string &path) {
  return splitIntoWords(myopen(path, "r"));
}

std::vector<std::string> ReadFileList(const std::string &listFile) {
  FILE *file = fopen(listFile.c_str(), "r");
  if (!file) {
    printf("Could not open file list:%s\n", listFile.c_str());
    exit(1);
  }
  puts("files in the list.................");
  const std::vector<std::string> names = splitIntoWords(file);
  for (const std::string &name : names) puts(name.c_str());
  fflush(stdout);
  return names;
}
