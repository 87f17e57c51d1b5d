// Warps an image file onto the grid of a field image, with cubic spline interpolation.
#include "fields/field_resample.h"

int main(int argc, char **argv) {
  printForHelp(
      "field-resample-rebuild warps an image onto the grid of the field, with cubic splines. For "
      "labels, use field-resample-nearest");
  return resampleOntoField(argc, argv, 3);
}
