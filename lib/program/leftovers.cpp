#include "lib/program/leftovers.h"

#include <omp.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <csignal>
#include <iterator>

namespace {

// A signal may come at any moment. So entries are never changed or freed, only put in front.
struct Leftover {
  const std::string path;
  Leftover *next;
};
std::atomic<Leftover *> newest{nullptr};

// Calls only what a signal's handler may call.
void removeTree(const char *path) {
  // The programs that write into it are being stopped, too, but may need a moment.
  for (int tries = 0; tries < 20 && access(path, F_OK) == 0; tries++) {
    usleep(tries * 10'000);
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
    removeTree(leftover->path.c_str());
}

std::atomic<pid_t> self{0}, atWork[256];
std::atomic<int> waits{0}, received{0};
thread_local int depth = 0;

// The signal has its usual effect afterwards: shells end their loops when a program dies of Ctrl-C.
void stop(int signal, siginfo_t *sender, void *) {
  if (getpid() != self) _exit(128 + signal);  // a child that is about to become another program
  received = signal;  // first: a thread that begins to wait either sees it or is seen
  if (waits > 0 && signal != SIGABRT) {
    // Scripts let an interruption wait. What comes from the keyboard reaches them anyway.
    for (const pid_t program : atWork)
      if (program > 0 && sender->si_code != SI_KERNEL) kill(program, SIGTERM);
    return;
  }
  removeLeftovers();
  ::signal(signal, SIG_DFL);
  raise(signal);
  _exit(128 + signal);  // the first process of a container outlives the signal
}

struct End {
  ~End() {
    if (received) raise(received);  // what has failed only missed files that are gone already
    removeLeftovers();
  }
} end;

}  // namespace

void handleSignals() {
  self = getpid();
  for (int signal :
       {SIGINT, SIGQUIT, SIGTERM, SIGHUP, SIGPIPE, SIGXFSZ, SIGXCPU, SIGABRT, SIGUSR1, SIGUSR2}) {
    struct sigaction action;
    // Who ignores one, as nohup does, goes on ignoring it.
    if (sigaction(signal, nullptr, &action) != 0 || action.sa_handler != SIG_DFL) continue;
    action.sa_sigaction = stop;
    action.sa_flags = SA_SIGINFO | SA_NODEFER;  // so that it can end by the same signal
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
  while (true) pause();  // the program is ending: nothing new begins
}

SignalsWait::~SignalsWait() {
  if (--depth == 0) letGo();
}

bool SignalsWait::isStopped() {
  return received;
}

void SignalsWait::handOnTo(pid_t program) {
  atWork[omp_get_thread_num() % std::size(atWork)] = program;
  if (program > 0 && received) kill(program, SIGTERM);  // it came in between
}
