// For the few programs that begin to work when they get no arguments: the text that --help prints.
// All others print theirs anyway.
#pragma once

extern const char *const helpText __attribute__((weak));
