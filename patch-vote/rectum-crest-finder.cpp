// For every slice, lists the column of the rectum's centre and the last row of the rectum.
#include "lib/program/arguments.h"
#include "lib/program/text_files.h"
#include "patch-vote/rectum.h"

// Reads the first number of every line. Missing numbers are 0. Warns if the number of lines is not
// `count`.
static std::vector<float> readColumns(const char *name, int count) {
  std::istringstream list = openText(name);
  // A negative count gives an empty list instead of a huge size.
  std::vector<float> columns(size_t(std::max(0, count)));
  // Takes numbers in pairs and drops the second, the centroid's row. After a failed read, the
  // remaining columns keep their initial 0.
  for (float &x : columns) {
    float y;
    list >> x >> y;
  }
  // Reading one number beyond the expected ones reveals a list that is too long.
  if (!list)
    warn("%s: contains fewer than %d points", name, count);
  else if (float x; list >> x)
    warn(
        "%s: contains more than %d points; use the list that slice-mass-center wrote for the same "
        "slices",
        name, count);
  return columns;
}

int main(int argc, char **argv) {
  printForHelp(
      "The landmark is in the last row of the rectum, and in the column of its centre. "
      "inputCentroidTextFileName is the list from slice-mass-center. Voxels above 200 are rectum. "
      "For slices without any, TopSurfacePointTextFileName lists 0 0: remove these lines with grep "
      "-v '^0 0 ' before you align or cut images");
  printForHelp(
      "Row numbers must increase from posterior to anterior, or the region of interest misses the "
      "prostate");
  requireArguments(argc, argv, 4,
                   "Missing parameters. \nUsage: \n%s inputRectumBinaryImageName "
                   "inputCentroidTextFileName TotalNumSlices TopSurfacePointTextFileName\n",
                   255);
  const int asked = toInteger(argv[3]);
  const FloatImage<3> image = readRectum(argv[1]);
  const int slices = std::min(asked, image.size[2]);
  // Uses the limited number of slices, since slice-mass-center limits its list in the same way.
  const std::vector<float> columns = readColumns(argv[2], slices);
  OutputFile list(argv[4]);
  puts("Here Begins the Main Loop");
  for (int k = 0; k < slices; k++) {
    // The row is 0 without rectum. Together with the centroid column 0, this gives the "0 0" lines
    // that have to be removed before alignment.
    const float row = measureRectum(image, k).lastRow;
    printf("%g     %g\n", columns[k], row);
    // Slices are counted from 1 in the file, so k = 0 is written as 1.
    list.print("%g %g %d\n", columns[k], row, k + 1);
  }
  list.close();
  // Checked last, so that the list for the existing slices is complete before the program fails.
  if (slices < asked) fail("%s has only %d slices", argv[1], slices);
  return 0;
}
