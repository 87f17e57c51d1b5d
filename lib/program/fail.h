#pragma once

// Prints the message as one line on the error stream and ends the program with status 1. The
// message must name the file or option at fault.
[[noreturn]] void fail(const char *format, ...) __attribute__((format(printf, 1, 2)));
// The same, but the program goes on.
void warn(const char *format, ...) __attribute__((format(printf, 1, 2)));
