// Linked into every program: what all of them do before main begins and after it has ended.
#include "lib/program/program_start.h"

#include <fcntl.h>
#include <poll.h>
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
  // For many programs the result is what they print: a full disk must not pass as success. But who
  // has logged out wants no lines.
  pollfd reader = {STDOUT_FILENO, 0, 0};
  if ((fflush(stdout) != 0 || ferror(stdout)) && poll(&reader, 1, 0) == 0) {
    fprintf(stderr, "standard output: %s\n", strerror(errno));
    _exit(1);
  }
  if (isHelpWanted) _exit(0);
  // A program that fails early leaves threads of the image library that are just starting. They
  // would crash when the library clears away what they are about to use.
  if (status != 0 || hasFailed) _exit(status != 0 ? status : 1);
}

// The priority lets this come before all objects of the program, and `end` after them.
__attribute__((constructor(101))) void start() {
  on_exit(end, nullptr);
  // In place of a closed stream the first file opened would get what is printed.
  for (int stream : {0, 1, 2})
    if (fcntl(stream, F_GETFD) == -1) open("/dev/null", O_RDWR);
  // The image library has threads of its own, also in the programs that this one starts.
  if (const char *const threads = getenv("OMP_NUM_THREADS"))
    setenv("ITK_GLOBAL_DEFAULT_NUMBER_OF_THREADS", threads, 0);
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
