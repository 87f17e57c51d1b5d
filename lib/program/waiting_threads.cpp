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
  // OpenMP looks at the policy only once, before main.
  setenv(policy, "passive", 1);
  // The link leads to the program, and its name stays in `ps`. Without an interpreter the dynamic
  // loader was started itself, and the link leads there.
  std::error_code error;
  if (getauxval(AT_BASE))
    execv(std::filesystem::read_symlink("/proc/self/exe", error).c_str(), argv);
}
