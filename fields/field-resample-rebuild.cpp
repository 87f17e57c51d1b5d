// Warps an image file onto the grid of a field image, with cubic spline interpolation.
#include "fields/field_resample.h"

int main(int argc, char **argv) {
  printForHelp("For labels, use field-resample-nearest");
  return resampleOntoField(argc, argv, 3);
}
