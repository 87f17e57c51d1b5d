#include "lib/program/leftovers.h"

#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <csignal>
#include <ctime>

namespace {

// A signal may come at any moment. So entries are never changed or freed, only put in front and
// switched off.
struct Leftover {
  const std::string path;
  Leftover *next;
  std::atomic<bool> isThere{true};
};
std::atomic<Leftover *> newest{nullptr};

// Calls only what a signal's handler may call.
void removeFolder(const char *path) {
  // The programs that write into it are being stopped, too, but may need a moment.
  for (int tries = 0; tries < 20 && access(path, F_OK) == 0; tries++) {
    const timespec moment = {0, tries * 10'000'000};
    nanosleep(&moment, nullptr);
    const pid_t child = vfork();
    if (child == 0) {
      close(STDERR_FILENO);
      execl("/bin/rm", "rm", "-rf", "--", path, nullptr);
      _exit(127);
    }
    if (child != -1) waitpid(child, nullptr, 0);
  }
}

void removeLeftovers() {
  for (Leftover *leftover = newest; leftover; leftover = leftover->next)
    if (leftover->isThere && unlink(leftover->path.c_str()) != 0 && errno == EISDIR)
      removeFolder(leftover->path.c_str());
}

// The signal has its usual effect afterwards: shells end their loops when a program dies of Ctrl-C.
void stop(int signal) {
  removeLeftovers();
  raise(signal);
}

bool handleSignals() {
  for (int signal : {SIGINT, SIGTERM, SIGHUP}) {
    struct sigaction action;
    // Who ignores one, as nohup does, goes on ignoring it.
    if (sigaction(signal, nullptr, &action) != 0 || action.sa_handler != SIG_DFL) continue;
    action.sa_handler = stop;
    action.sa_flags = SA_RESETHAND;
    sigaction(signal, &action, nullptr);
  }
  return true;
}

struct End {
  ~End() { removeLeftovers(); }
} end;

}  // namespace

void removeAtEnd(const std::string &path) {
  static const bool handled = handleSignals();
  (void)handled;
  Leftover *leftover = new Leftover{path, newest};
  while (!newest.compare_exchange_weak(leftover->next, leftover)) continue;
}

void forgetLeftover(const std::string &path) {
  for (Leftover *leftover = newest; leftover; leftover = leftover->next)
    if (leftover->isThere && leftover->path == path) {
      leftover->isThere = false;
      return;
    }
}
