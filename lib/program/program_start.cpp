// Linked into every program: what all of them do before main begins and after it has ended.
#include "lib/program/program_start.h"

#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "lib/program/leftovers.h"

namespace {

// Runs when the program has cleared up its own things, and before libraries do so.
void end(int status, void *) {
  // For many programs the result is what they print: a full disk must not pass as success.
  if (fflush(stdout) != 0 || ferror(stdout)) {
    fprintf(stderr, "standard output: %s\n", strerror(errno));
    _exit(1);
  }
  if (isHelpWanted) _exit(0);
  // A program that fails early leaves threads of the image library that are just starting. They
  // would crash when the library clears away what they are about to use.
  if (status != 0) _exit(status);
}

// The priority lets this come before all objects of the program, and `end` after them.
__attribute__((constructor(101))) void start() {
  on_exit(end, nullptr);
  signal(SIGCHLD, SIG_DFL);  // whoever ignores it never learns how the programs end that he starts
  handleSignals();
}

}  // namespace

// The linker puts this in front of every `main`. `program --help` prints what the program says when
// it is started without arguments, and is no failure.
extern "C" int __real_main(int argc, char **argv);
extern "C" int __wrap_main(int argc, char **argv) {
  isHelpWanted = argc == 2 && strcmp(argv[1], "--help") == 0;
  if (!isHelpWanted) return __real_main(argc, argv);
  dup2(STDOUT_FILENO, STDERR_FILENO);
  argv[1] = nullptr;
  return __real_main(1, argv);
}
