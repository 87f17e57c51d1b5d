// Warps a volume of bytes by a deformation field.
#include "fields/warp_apply.h"

int main(int argc, char **argv) {
  return applyWarp<unsigned char>(argc, argv);
}
