// Warps a volume of floats by a deformation field.
#include "fields/warp_apply.h"

int main(int argc, char **argv) {
  return applyWarp<float>(argc, argv);
}
