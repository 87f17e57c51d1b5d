// The state of a program from start to end.
#pragma once

#include <atomic>

// Set by --help: the usage text is printed without a complaint about missing arguments.
inline bool isHelpWanted = false;

// Set when a command started by the program has failed. The program then ends with status 1.
inline std::atomic<bool> hasFailed{false};
