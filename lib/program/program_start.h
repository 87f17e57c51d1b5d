// What --help means to a program.
#pragma once

// The usage text stands alone then, without a complaint about the missing arguments.
inline bool isHelpWanted = false;

// For the few programs that begin to work when they get no arguments: the text that --help prints.
// All others print theirs anyway.
extern const char *const helpText __attribute__((weak));
