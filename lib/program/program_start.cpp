// Linked into every program: what all of them do before main begins and after it has ended.
#include "lib/program/program_start.h"

#include <fcntl.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>

namespace {

// Runs when the program has cleared up its own things, and before libraries do so.
void end(int status, void *) {
  // For many programs the result is what they print: a full disk must not pass as success.
  if (fflush(stdout) != 0 || ferror(stdout)) {
    fprintf(stderr, "standard output: %s\n", strerror(errno));
    _exit(1);
  }
  // A program that fails early leaves threads of the image library that are just starting. They
  // would crash when the library clears away what they are about to use.
  if (status != 0) _exit(status);
}

// `program --help` prints what the program says when it is started without arguments, and is no
// failure. The priority lets this come before all objects of the program, and `end` after them.
__attribute__((constructor(101))) void start(int argc, char **argv) {
  on_exit(end, nullptr);
  if (argc != 2 || strcmp(argv[1], "--help") != 0) return;
  if (&helpText) {
    fputs(helpText, stdout);
    exit(0);
  }
  const pid_t child = fork();
  if (child == 0) {
    dup2(STDOUT_FILENO, STDERR_FILENO);
    dup2(open("/dev/null", O_RDONLY), STDIN_FILENO);
    argv[1] = nullptr;
    execv("/proc/self/exe", argv);
    _exit(127);
  }
  if (child != -1) waitpid(child, nullptr, 0);
  _exit(child == -1);
}

}  // namespace
