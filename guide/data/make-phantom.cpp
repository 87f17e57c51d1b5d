// Writes a made-up model and subject, for the demonstration and the benchmark.
#include "guide/data/phantom.h"
#include "lib/program/command_line.h"
#include "lib/program/files.h"

constexpr char usage[] = "make-phantom <model> <subject> -s <side>,<slices> -f <folding>\n";

int main(int argc, char **argv) {
  int side = 64, slices = 32;
  double folding = 1;
  readCommandLine(argc, argv, 2, usage, {{'s', &side, &slices}, {'f', &folding}});
  requirePositive('s', side, slices);
  for (int bend : {0, 1}) {
    const std::vector<unsigned char> voxels = phantom(side, slices, {0, double(bend), folding});
    OutputFile file(argv[1 + bend]);
    file.write(voxels.data(), voxels.size());
    file.close();
  }
}
