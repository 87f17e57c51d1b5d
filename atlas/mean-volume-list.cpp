// The mean of the images that a list names.
#include "atlas/image_sum.h"
#include "atlas/subject_folder.h"
#include "lib/image/guard.h"
#include "lib/program/arguments.h"
#include "lib/program/fail.h"
#include "lib/program/freed_memory.h"

int main(int argc, char **argv) {
  printForHelp("The mean is taken voxel by voxel: all images must be stored alike");
  requireArguments(argc, argv, 2,
                   "Missing Parameters \nUsage: %s File Contain all the Registered Image Names\n"
                   "Output Average Brain Name\n");
  const std::vector<std::string> names = readNames(argv[1]);
  if (names.empty()) fail("%s: it names no image", argv[1]);
  keepFreedMemory();
  guarded({}, [&] {
    ImageSum sum;
    for (const std::string &name : names)
      sum.add(name, [](float image, float sum) { return image + sum; });
    const double count = names.size();
    for (float &voxel : sum.image().voxels) voxel = float(voxel / count);
    writeFloatImage(argv[2], sum.image());
  });
  return 0;
}
