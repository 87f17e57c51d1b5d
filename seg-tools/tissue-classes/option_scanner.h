// Reads the command line of the tissue segmentation: options first, file names last.
#pragma once

#include <string>

// Returns the letter of the next option, '?' if it is unknown, or -1 if there are no more. Skips
// words that are not options, and never reads the last word as an option. In `letters`, a colon
// follows each letter that takes a value.
int getopts(int argc, char **argv, const char *letters);
extern int optsind;          // index of the next word in argv
extern std::string optsarg;  // the value of the last option
