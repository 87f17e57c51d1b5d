// Text files that list names, separated by white space.
#pragma once

#include <string>
#include <vector>

std::vector<std::string> readWords(const std::string &path);

// The names of an image list file. Prints them; a file that cannot be opened ends the program.
std::vector<std::string> ReadFileList(const std::string &listFile);
