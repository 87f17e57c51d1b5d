// Writes a made-up model and subject, for the demonstration and the benchmark.
#include "guide/data/phantom.h"
#include "lib/program/command_line.h"
#include "lib/program/files.h"

constexpr char usage[] =
    "make-phantom <model> <subject> -s <side>,<slices> -f <folding> -b <bend> -v <ventricle>\n"
    "\tThe last two say how much the subject differs from the model, and how large its ventricle "
    "is.\n";

int main(int argc, char **argv) {
  int side = 64, slices = 32;
  double folding = 1, bend = 1, ventricle = 1;
  readCommandLine(argc, argv, 2, usage,
                  {{'s', &side, &slices}, {'f', &folding}, {'b', &bend}, {'v', &ventricle}});
  requirePositive('s', side, slices);
  const PhantomShape shapes[] = {{0, 0, folding}, {0, bend, folding, ventricle}};
  for (int i : {0, 1}) {
    const std::vector<unsigned char> voxels = phantom(side, slices, shapes[i]);
    OutputFile file(argv[1 + i]);
    file.write(voxels.data(), voxels.size());
    file.close();
  }
}
