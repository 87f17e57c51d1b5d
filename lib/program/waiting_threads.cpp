#include "lib/program/waiting_threads.h"

#include <omp.h>
#include <unistd.h>

#include <cstdlib>

#include "lib/program/program_start.h"

void letWaitingThreadsSleep(char **argv) {
  const char *const policy = "OMP_WAIT_POLICY";
  if (isHelpWanted || omp_get_max_threads() == 1 || getenv(policy)) return;
  // OpenMP looks at the policy only once, before main.
  setenv(policy, "passive", 1);
  execv("/proc/self/exe", argv);
}
