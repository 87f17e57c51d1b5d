#include "lib/program/fail.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>

void fail(const char *format, ...) {
  fflush(stdout);
  va_list values;
  va_start(values, format);
  vfprintf(stderr, format, values);
  va_end(values);
  fputc('\n', stderr);
  exit(1);
}
