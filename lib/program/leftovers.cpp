#include "lib/program/leftovers.h"

#include <omp.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <iterator>

namespace {

// A signal handler may read the list at any moment: entries are only prepended, never changed or
// freed.
struct Leftover {
  const std::string path;
  Leftover *next;
};
std::atomic<Leftover *> newest{nullptr};

// These two functions are async-signal-safe.
void tryToRemove(const char *path) {
  const pid_t child = vfork();
  if (child == 0) {
    close(STDERR_FILENO);
    execl("/bin/rm", "rm", "-rf", "--", path, nullptr);
    _exit(127);
  }
  if (child != -1) waitpid(child, nullptr, 0);
}

void removeTree(const char *path) {
  // Programs that still write into this folder are being stopped as well, but may need a moment.
  for (int tries = 0; tries < 20 && access(path, F_OK) == 0; tries++) {
    usleep(tries * 10'000);
    tryToRemove(path);
  }
}

void removeLeftovers() {
  for (Leftover *leftover = newest; leftover; leftover = leftover->next)
    removeTree(leftover->path.c_str());
}

std::atomic<pid_t> self{0}, atWork[256];
std::atomic<int> waits{0}, received{0};
thread_local int depth = 0;

// After cleaning up, the handler lets the signal end the program: otherwise shells would continue
// their loops after Ctrl-C.
void stop(int signal, siginfo_t *sender, void *) {
  if (getpid() != self) _exit(128 + signal);  // a child that has not started its program yet
  // Set `received` before reading `waits`: a SignalsWait that is created at this moment then either
  // finds the signal or is counted.
  received = signal;
  if (waits > 0 && signal != SIGABRT) {
    // Send SIGTERM, as shell scripts defer SIGINT. Signals from the keyboard (SI_KERNEL) reach the
    // started programs anyway.
    for (const pid_t program : atWork)
      if (program > 0 && sender->si_code != SI_KERNEL) kill(program, SIGTERM);
    return;
  }
  removeLeftovers();
  ::signal(signal, SIG_DFL);
  raise(signal);
  _exit(128 + signal);  // process 1 of a container survives the signal
}

struct End {
  ~End() {
    if (received) raise(received);  // report the signal, not the failures it caused
    removeLeftovers();
  }
} end;

}  // namespace

void handleSignals() {
  self = getpid();
  for (int signal :
       {SIGINT, SIGQUIT, SIGTERM, SIGHUP, SIGPIPE, SIGXFSZ, SIGXCPU, SIGABRT, SIGUSR1, SIGUSR2}) {
    struct sigaction action;
    // Signals that are ignored, as under nohup, stay ignored.
    if (sigaction(signal, nullptr, &action) != 0 || action.sa_handler != SIG_DFL) continue;
    action.sa_sigaction = stop;
    action.sa_flags = SA_SIGINFO | SA_NODEFER;  // lets the handler raise the signal again
    sigaction(signal, &action, nullptr);
  }
}

void removeAtEnd(const std::string &path) {
  Leftover *leftover = new Leftover{path, newest};
  while (!newest.compare_exchange_weak(leftover->next, leftover)) continue;
}

static void letGo() {
  if (--waits == 0 && received) raise(received);
}

SignalsWait::SignalsWait() {
  if (depth++ > 0) return;
  waits++;
  if (!received) return;
  letGo();
  while (true) pause();  // the program is ending: start nothing new
}

SignalsWait::~SignalsWait() {
  if (--depth == 0) letGo();
}

bool SignalsWait::isStopped() {
  return received;
}

void SignalsWait::handOnTo(pid_t program) {
  atWork[omp_get_thread_num() % std::size(atWork)] = program;
  // A signal that arrived before the program was entered in `atWork` has not been passed on to it.
  if (program > 0 && received) kill(program, SIGTERM);
}
