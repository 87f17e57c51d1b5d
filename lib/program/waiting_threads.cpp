#include "lib/program/waiting_threads.h"

#include <omp.h>
#include <sys/auxv.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>

#include "lib/program/program_start.h"

void letWaitingThreadsSleep(char **argv) {
  const char *const policy = "OMP_WAIT_POLICY";
  if (isHelpWanted || omp_get_max_threads() == 1 || getenv(policy)) return;
  // OpenMP reads the policy only once, before main: start the program again.
  setenv(policy, "passive", 1);
  // Start the link's target, so that `ps` shows the program's name. AT_BASE is 0 if the program was
  // started through the dynamic loader, to which the link then points.
  std::error_code error;
  if (getauxval(AT_BASE))
    execv(std::filesystem::read_symlink("/proc/self/exe", error).c_str(), argv);
}
