// Code that every program runs before main and at exit. The header describes the order.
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

// Runs after the program's own destructors and before those of the libraries.
void end(int status, void *) {
  // Many programs print their result: a full disk must not pass as success. If nobody can read the
  // output any more, for example because the terminal is closed, this is not an error.
  pollfd reader = {STDOUT_FILENO, 0, 0};
  if ((fflush(stdout) != 0 || ferror(stdout)) && poll(&reader, 1, 0) == 0) {
    fprintf(stderr, "standard output: %s\n", strerror(errno));
    _exit(1);
  }
  if (isHelpWanted) _exit(0);
  // After an early failure, threads of the image library may still be starting. These threads would
  // crash if the library cleaned up now.
  if (status == 0) status = hasFailed ? 1 : isDoubtful ? doubtfulStatus : 0;
  if (status != 0) _exit(status);
}

// With this priority, start() runs before the program's constructors, and `end` after its
// destructors.
__attribute__((constructor(101))) void start() {
  on_exit(end, nullptr);
  // If one of these streams is closed, the first file opened would take its place and receive the
  // output.
  for (int stream : {0, 1, 2})
    if (fcntl(stream, F_GETFD) == -1) open("/dev/null", O_RDWR);
  // ITK reads its number of threads from its own variable, also in programs started by this one.
  if (const char *const threads = getenv("OMP_NUM_THREADS"))
    setenv("ITK_GLOBAL_DEFAULT_NUMBER_OF_THREADS", threads, 0);
  signal(SIGCHLD, SIG_DFL);  // if ignored, the exit status of started programs is lost
  handleSignals();
}

}  // namespace

// What the program does: its row in PROGRAMS.md, see CMakeLists.txt. Tests and the programs of the
// guide have none.
extern const char programPurpose[] __attribute__((weak));

// The linker replaces `main` with this function. With --help, the program is run without arguments,
// so that it prints its usage text, but on standard output and with status 0.
extern "C" int __real_main(int argc, char **argv);
extern "C" int __wrap_main(int argc, char **argv) {
  isHelpWanted = argc == 2 && strcmp(argv[1], "--help") == 0;
  if (!isHelpWanted) return __real_main(argc, argv);
  dup2(STDOUT_FILENO, STDERR_FILENO);
  if (programPurpose) puts(programPurpose);
  fflush(stdout);
  argv[1] = nullptr;
  return __real_main(1, argv);
}
