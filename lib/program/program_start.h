// What --help means to a program.
#pragma once

// The usage text stands alone then, without a complaint about the missing arguments.
inline bool isHelpWanted = false;
