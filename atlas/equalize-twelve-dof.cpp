// Matches the intensities of the images in a list to the first one, aligns them with it if the last
// argument is 1, and saves the results as Img0, Img1 and so on.
#include "atlas/alignment.h"
#include "atlas/subject_folder.h"
#include "lib/image/float_image.h"
#include "lib/image/guard.h"
#include "lib/program/arguments.h"

int main(int argc, char **argv) {
  printForHelp(
      "Without affine registration, only the intensities are matched. The list names one Analyze "
      "image per line. The results are Img0.img, Img1.img and so on. The numbers of iterations "
      "have no effect");
  printForHelp(flirtInParent);
  const AlignmentArguments arguments(argc, argv);
  ImageCommands commands;
  guarded({}, [&] { alignImages(arguments, {"../flirt_old", false, false}, commands); });
  // The list may name Img0, Img1 ... themselves, so replace them only once all results are
  // complete.
  const std::vector<std::string> aligned = readNames("AffineList.txt");
  if (!commands.missingOf(aligned).empty()) return 0;  // already reported
  guarded({}, [&] {
    for (const std::string &image : aligned) readFloatImage<3>(image);
  });
  for (int i = 0; i < arguments.images; i++)
    commands.copyPair("Affine_Atlas" + std::to_string(i + 1) + "_M", "Img" + std::to_string(i));
}
