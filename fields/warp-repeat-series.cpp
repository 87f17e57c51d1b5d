// Writes a sequence field file in which all frames are the same field.
#include "fields/repeat_series.h"

int main(int argc, char **argv) {
  return repeatField(argc, argv, [](const Volume<Fvector3d> &, int) {});
}
