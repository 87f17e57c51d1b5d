// Runs a registration and prints one line: the seconds that each phase took, in the order of
// `Phase` below, their total, the CPU time in seconds and the peak memory. Phases are recognised by
// the lines that the registration prints.
#include <sys/resource.h>

#include <chrono>
#include <cstdio>
#include <cstring>
#include <string>

#include "lib/program/command_line.h"

constexpr char usage[] = "time-phases '<command>'\n";

int main(int argc, char **argv) {
  if (argc != 2) showUsage(usage);
  enum Phase { attributes, forces, visits, smoothing, results, phases };
  const struct {
    const char *lineStart;
    Phase next;
  } marks[] = {{"****", visits},         {"   incre=", forces}, {"incre=", visits},
               {"smoothing", smoothing}, {"End", results},      {"Deformation step", results}};

  // stdbuf makes the program write line by line; otherwise the lines would arrive in blocks.
  FILE *run = popen(("stdbuf -oL " + std::string(argv[1])).c_str(), "r");
  if (!run) fail("%s: cannot be run", argv[1]);
  double seconds[phases] = {};
  Phase phase = attributes;
  auto before = std::chrono::steady_clock::now();
  for (char line[4096]; fgets(line, sizeof line, run);) {
    const auto now = std::chrono::steady_clock::now();
    seconds[phase] += std::chrono::duration<double>(now - before).count();
    before = now;
    for (const auto &mark : marks)
      if (strncmp(line, mark.lineStart, strlen(mark.lineStart)) == 0) phase = mark.next;
  }
  if (pclose(run) != 0) fail("%s: the run failed", argv[1]);

  double total = 0;
  for (double s : seconds) {
    printf("%10.2f ", s);
    total += s;
  }
  rusage usage;
  getrusage(RUSAGE_CHILDREN, &usage);
  const double cpu = usage.ru_utime.tv_sec + usage.ru_stime.tv_sec +
                     (usage.ru_utime.tv_usec + usage.ru_stime.tv_usec) / 1e6;
  printf("%10.2f %10.2f %7ld MB\n", total, cpu, usage.ru_maxrss / 1024);
}
