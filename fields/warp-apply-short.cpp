// Warps a volume of 16-bit integers by a deformation field.
#include "fields/warp_apply.h"

int main(int argc, char **argv) {
  return applyWarp<short>(argc, argv);
}
