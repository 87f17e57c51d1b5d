// What --help tells ahead of the usage text, which scripts know as it is.
#pragma once

#include <cstdio>

#include "lib/program/program_start.h"

inline void printForHelp(const char *note) {
  if (isHelpWanted) fprintf(stderr, "%s\n", note);
}

constexpr char aboutRows[] =
    "Rows must run from back to front, or the region of interest misses the prostate";
