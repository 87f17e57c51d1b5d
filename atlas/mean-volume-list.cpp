// Computes the mean of the images named in a list.
#include "atlas/image_sum.h"
#include "atlas/subject_folder.h"
#include "lib/image/guard.h"
#include "lib/program/arguments.h"
#include "lib/program/fail.h"
#include "lib/program/freed_memory.h"

int main(int argc, char **argv) {
  printForHelp(
      "All images must have the same size and orientation: the mean is computed voxel by voxel");
  requireArguments(argc, argv, 2,
                   "Missing Parameters \nUsage: %s File Contain all the Registered Image Names\n"
                   "Output Average Brain Name\n");
  const std::vector<std::string> names = readNames(argv[1]);
  // Without this check, the division by the count below would be by 0.
  if (names.empty()) fail("%s: lists no images", argv[1]);
  keepFreedMemory();
  guarded({}, [&] {
    ImageSum sum;
    // The returned image is dropped, as only the sum counts here. Inside the rule, `sum` is a
    // single voxel and hides the ImageSum of the same name.
    for (const std::string &name : names)
      sum.add(name, [](float image, float sum) { return image + sum; });
    const double count = names.size();
    // Voxels of 1, 2 and 6 add up to 9 and give 3.
    for (float &voxel : sum.image().voxels) voxel = float(voxel / count);
    writeFloatImage(argv[2], sum.image());
  });
  return 0;
}
