// What holds for a program from its start to its end.
#pragma once

#include <atomic>

// For --help. The usage text stands alone then, without a complaint about the missing arguments.
inline bool isHelpWanted = false;

// Set when a command that the program started did. The program then ends with status 1, too.
inline std::atomic<bool> hasFailed{false};
