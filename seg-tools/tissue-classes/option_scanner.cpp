/*
 * Finds one option per call, resuming at optsind, which stays unchanged when -1 is returned, so
 * that callers can go on from there.
 */
#include "seg-tools/tissue-classes/option_scanner.h"

#include <cstring>

int optsind = 1;
std::string optsarg;

int getopts(int argc, char **argv, const char *letters) {
  int option = optsind;
  while (option < argc - 1 && argv[option][0] != '-') option++;
  if (option >= argc - 1) return -1;
  const char *word = argv[option];
  optsind = option + 1;
  const char *letter = word[1] && word[1] != ':' ? strchr(letters, word[1]) : nullptr;
  if (!letter) return '?';
  if (letter[1] == ':') {
    // Both -e2 and -e 2 give the value 2.
    const std::string value = word[2] ? word + 2 : argv[optsind++];
    optsarg = value.substr(0, value.find(' '));
  }
  return *letter;
}
