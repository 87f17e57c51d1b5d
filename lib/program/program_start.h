// The state of a program from start to end.
#pragma once

#include <atomic>

// Set by --help: the usage text is printed without a complaint about missing arguments.
inline bool isHelpWanted = false;

// Set when a command started by the program has failed. The program then ends with status 1.
inline std::atomic<bool> hasFailed{false};

// Set when an external program made all its files, but returned an odd status. Unless something
// else failed, the program then ends with `doubtfulStatus`: its own files are complete, too.
inline std::atomic<bool> isDoubtful{false};
constexpr int doubtfulStatus = 4;
