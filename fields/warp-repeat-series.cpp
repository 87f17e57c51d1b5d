// Writes a field as a sequence field file with equal frames.
#include "fields/repeat_series.h"

int main(int argc, char **argv) {
  return repeatField(argc, argv, [](const Volume<Fvector3d> &, int) {});
}
