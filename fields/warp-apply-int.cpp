// Warps a volume of 32-bit integers by a deformation field.
#include "fields/warp_apply.h"

int main(int argc, char **argv) {
  return applyWarp<int>(argc, argv);
}
