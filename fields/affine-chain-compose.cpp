// Composes two affine files. The result applies A first, then B.
#include "lib/field/affine_file.h"
#include "lib/program/option_lines.h"

namespace {

AffineMap readMap(const char *path, char name) {
  const AffineFile affine = RequireTransformation(path, "cannot open transformation file");
  AffineMap map = fileMap(affine);
  Mat_Print(map.matrix);
  printf("center%c1=(%f, %f, %f)\n", name, map.from.x, map.from.y, map.from.z);
  printf("center%c2=(%f, %f, %f)\n", name, map.to.x, map.to.y, map.to.z);
  return map;
}

}  // namespace

int main(int argc, char **argv) {
  readOptionLines(argc, argv, 3,
                  "<affine_file_B> <affine_file_A> <output_file: maps positions by A, then by B>",
                  {});
  // The second argument is the map that is applied first.
  const AffineMap a = readMap(argv[2], 'A'), b = readMap(argv[1], 'B');

  AffineFile chain;
  Mat_A_equal_BxC(chain.M, b.matrix, a.matrix);
  // An affine file holds the inverse of the matrix that maps positions, so the product B * A is
  // inverted before it is stored.
  Mat_Inverse(chain.M, chain.M);
  chain.center1 = a.from;
  // A sends a.from to a.to, and B sends that on to b(a.to). With these two centres the file needs
  // no separate translation.
  chain.center2 = b(a.to);
  printf("2nd center of toal transformation=(%f, %f, %f)\n", chain.center2.x, chain.center2.y,
         chain.center2.z);
  Write_Transformation(argv[3], chain);
  return 0;
}
