// Lists the centre of the rectum in every slice.
#include "lib/program/arguments.h"
#include "lib/program/files.h"
#include "patch-vote/rectum.h"

int main(int argc, char **argv) {
  printForHelp(
      "Writes column and row, one line per slice: 0 0 if there is no rectum. Voxels above 200 are "
      "rectum");
  requireArguments(
      argc, argv, 3,
      "Missing parameters. \nUsage: \n%s inputImageFile outputTextFileName TotalSliceNumber\n",
      255);
  const int asked = toInteger(argv[3]);
  const FloatImage<3> image = readRectum(argv[1]);
  // Asking for 40 slices of an image with 33 lists 33, and the program fails only after closing
  // the list.
  const int slices = std::min(asked, image.size[2]);
  OutputFile list(argv[2]);
  puts("Here Begins the Main Loop");
  for (int k = 0; k < slices; k++) {
    // Slices without rectum get a line as well: rectum-crest-finder assigns lines to slices by
    // their position, so a skipped line would move all later ones.
    const RectumSlice rectum = measureRectum(image, k);
    printf("%g         %g\n", rectum.x, rectum.y);
    list.print("%g %g\n", rectum.x, rectum.y);
  }
  list.close();
  if (slices < asked) fail("%s has only %d slices", argv[1], slices);
  return 0;
}
