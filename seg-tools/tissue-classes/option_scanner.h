// How the tissue segmentation reads its command line: options first, names last.
#pragma once

#include <string>

// Finds options before the last word, skipping other words; returns a letter, '?' for an unknown
// one and -1 at the end. The letters that take a value are followed by a colon.
int getopts(int argc, char **argv, const char *letters);
extern int optsind;          // the word to look at next
extern std::string optsarg;  // the value of the last option
