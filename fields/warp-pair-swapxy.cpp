// Composes two fields whose grids may differ: maps positions by the first, then by the second.
#include "fields/chain.h"

namespace {

const char usage[] =
    "This program synthesizes two deformation fields\n"
    "\n"
    "warp-pair-swapxy inputdeformationfield1 inputdeformationfield2 outputdeformationfield "
    "[-d X,Y,Z] [-e X,Y,Z] [-S]\n"
    "\n"
    "The result warps a volume as if by the second field, then by the first. In its last row, "
    "column and slice, the second field counts as 0. For fields of a single slice, use "
    "warp-pair-chain.\n"
    "\n"
    "-d X,Y,Z number of columns, rows and slices of the first deformation field, default is the "
    "size given with -e, or else 256,256,124\n"
    "\n"
    "-e X,Y,Z the same for the second deformation field, default is the size of the first\n"
    "\n"
    "-S always give this for fields of this collection: their vectors are (row, column, slice); "
    "without -S, they are read as (column, row, slice)\n"
    "Questions and bug reports: see the project's README\n";

// Without -S, files store vectors as (column, row, slice). In memory, vectors are always (row,
// column, slice).
void exchangeFirstComponents(Volume<Fvector3d> &field) {
  for (Fvector3d &v : field) std::swap(v.x, v.y);
}

Volume<Fvector3d> readVectors(const char *path, const FieldSize &size) {
  if (size.z > 1) return ReadOblongField(path, size.y, size.x, size.z);
  // In the field of a single slice, vectors have no slice component. Registrations write the width
  // of the slice before the vectors.
  const long long side = sizeof(int), vectors = sizeof(Fvector2d) * size.x * size.y;
  const bool hasSide = InputFile(path).length() == side + vectors;
  const auto plane = ReadImg<Fvector2d>(path, size.y, size.x, size.z, hasSide ? side : 0);
  auto field = Volume<Fvector3d>::like(plane);
  std::transform(plane.begin(), plane.end(), field.begin(), [](const Fvector2d &v) {
    return Fvector3d{v.x, v.y, 0};
  });
  return field;
}

Volume<Fvector3d> readField(const char *path, const FieldSize &size, bool rowsFirst) {
  if (rowsFirst) puts("switch X<->Y is ON");
  announceOpenFailure(path, "r", "file open error in read_deformationfield\n");
  Volume<Fvector3d> field = readVectors(path, size);
  if (!rowsFirst) exchangeFirstComponents(field);
  return field;
}

void requireMemory(const FieldSize &size) {
  if (Volume<Fvector3d>::tryMake(size.y, size.x, size.z).size() > 0) return;
  printf("Error : Could not allocate memory: new_deformationfield");
  fail("a field of %d x %d x %d vectors does not fit into memory", size.x, size.y, size.z);
}

}  // namespace

int main(int argc, char **argv) {
  FieldSize firstSize, secondSize;
  bool rowsFirst = false;
  readCommandLine(
      argc, argv, 3, usage,
      {sizeOption('d', &firstSize, usage), sizeOption('e', &secondSize, usage), {'S', &rowsFirst}},
      warnAboutUnknownOption);
  // If only one size is given, it applies to both fields.
  if (firstSize.x == 0) firstSize = secondSize.x ? secondSize : FieldSize{256, 256, 124};
  if (secondSize.x == 0) secondSize = firstSize;
  for (const FieldSize &size : {firstSize, secondSize}) requireMemory(size);

  Volume<Fvector3d> field = readField(argv[1], firstSize, rowsFirst);
  const Volume<Fvector3d> next = readField(argv[2], secondSize, rowsFirst);
  CellRules wholeCells;
  wholeCells.extrapolate = wholeCells.lastPlane = false;
  chain(field, next, wholeCells);
  if (rowsFirst)
    puts("switching X<->Y");
  else
    exchangeFirstComponents(field);
  writeChain(argv[3], field);
}
