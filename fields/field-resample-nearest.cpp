// Warps an image file onto the grid of a field image, with nearest-neighbour interpolation.
#include "fields/field_resample.h"

int main(int argc, char **argv) {
  return resampleOntoField(argc, argv, 0);
}
