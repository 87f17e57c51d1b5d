// Options that the programs of this folder share.
#pragma once

#include "lib/program/command_line.h"

struct GridSize {
  int x = 0, y = 0, z = 0;
};

// A letter with the value X,Y,Z. Anything but three positive numbers prints the usage text and ends
// the program.
inline Option sizeOption(char letter, GridSize *size, const char *usage) {
  return Option(letter, [=](const char *value) {
    const int read = readNumbers(value, &size->x, &size->y, &size->z);
    if (read != 3 || size->x < 1 || size->y < 1 || size->z < 1) showUsage(usage);
  });
}

inline Option unknownOption() {
  return Option('?', [] { puts("option error"); });
}
