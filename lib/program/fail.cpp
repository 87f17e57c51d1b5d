#include "lib/program/fail.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>
#include <string>

// Standard output is flushed first, so that messages appear in the right place of a common log.
static void print(const char *format, va_list values) {
  fflush(stdout);
  vfprintf(stderr, (std::string(format) + "\n").c_str(), values);
}

void fail(const char *format, ...) {
  va_list values;
  va_start(values, format);
  print(format, values);
  va_end(values);
  exit(1);
}

void warn(const char *format, ...) {
  va_list values;
  va_start(values, format);
  print(format, values);
  va_end(values);
}
