// Brings images to the grey levels and the position of the first one, and numbers them from 0.
#include "atlas/alignment.h"
#include "atlas/subject_folder.h"
#include "lib/image/float_image.h"
#include "lib/image/guard.h"

int main(int argc, char **argv) {
  const AlignmentArguments arguments(argc, argv);
  ImageCommands commands;
  guarded({}, [&] { alignImages(arguments, {"../flirt_old", false, false}, commands); });
  // The list may name images of these very names: they are replaced only when all are complete.
  const std::vector<std::string> aligned = readNames("AffineList.txt");
  if (!commands.missingOf(aligned).empty()) return 0;  // already reported
  guarded({}, [&] {
    for (const std::string &image : aligned) readFloatImage<3>(image);
  });
  for (int i = 0; i < arguments.images; i++)
    commands.copyPair("Affine_Atlas" + std::to_string(i + 1) + "_M", "Img" + std::to_string(i));
}
