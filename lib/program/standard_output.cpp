// Linked into every program: for many the result is what they print, and a full disk must not pass
// as success.
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>

static void checkStandardOutput() {
  if (fflush(stdout) == 0 && !ferror(stdout)) return;
  fprintf(stderr, "standard output: %s\n", strerror(errno));
  _exit(1);
}

static const int registered = atexit(checkStandardOutput);
