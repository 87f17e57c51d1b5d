// Converts a flirt matrix, which is in millimetres, to an affine file, which is in voxels.
#include "lib/field/affine_file.h"
#include "lib/program/files.h"
#include "lib/program/option_lines.h"

namespace {

// Distances between rows, columns and slices, in millimetres.
struct VoxelSize {
  float along[3] = {0.9375f, 0.9375f, 1.5f};
};

// The value may have fewer than three numbers. Missing ones keep their defaults, with a warning.
OptionLine voxelSizeOption(char letter, const char *image, VoxelSize *size) {
  float *const s = size->along;
  return {Option(letter,
                 [=](const char *value) {
                   const int given = readNumbers(value, s, s + 1, s + 2);
                   if (given < 1 || s[0] == 0 || s[1] == 0 || s[2] == 0)
                     failForOption(letter, value);
                   if (given < 3)
                     warn("option -%c: %s is not three numbers; read as %g,%g,%g", letter, value,
                          s[0], s[1], s[2]);
                 }),
          std::string("distance between the rows, columns and slices of the ") + image + ", in mm",
          textOf(s, s + 1, s + 2)};
}

// flirt's positions are (column, row, slice), ours are (row, column, slice).
void exchangeFirstAxes(DenseMatrix &matrix) {
  for (int j = 0; j < 4; j++) std::swap(matrix[0][j], matrix[1][j]);
  for (int i = 0; i < 4; i++) std::swap(matrix[i][0], matrix[i][1]);
}

// Changes the units of `matrix` from millimetres to voxels. The matrix maps positions in the
// reference image to the moving image.
void useVoxels(DenseMatrix &matrix, const VoxelSize &floating, const VoxelSize &reference) {
  for (int i = 0; i < 3; i++) {
    for (int j = 0; j < 4; j++) matrix[i][j] /= floating.along[i];
    for (int j = 0; j < 3; j++) matrix[i][j] *= reference.along[j];
  }
}

}  // namespace

int main(int argc, char **argv) {
  VoxelSize floating, reference;
  readOptionLines(argc, argv, 2,
                  "<flirt matrix> <output affine file>\n\tThe result maps positions in the moving "
                  "image to the reference image. Apply it with affine-resample-volume -I.\n\tIf "
                  "the matrix in a scan's header has a positive determinant, flirt counts the "
                  "columns from the other end. In this case, reverse the columns of the raw volume "
                  "with volume-calc-byte -F 1 before you apply the map.",
                  {voxelSizeOption('r', "moving image (flirt's -in)", &floating),
                   voxelSizeOption('R', "reference image", &reference)});
  printMatricesInFull();
  // The two sizes are swapped on purpose: scripts rely on this line as it is.
  const float *r = floating.along, *R = reference.along;
  printf("float: (%f,%f,%f); Reference: (%f,%f,%f)\n", R[0], R[1], R[2], r[0], r[1], r[2]);

  DenseMatrix map = readFlirtMatrix(argv[1], 4);
  Mat_Inverse(map, map);
  exchangeFirstAxes(map);
  printf("Matrix before transforming to my format:");
  Mat_Print(map);
  useVoxels(map, floating, reference);
  Mat_Inverse(map, map);

  const Fvector3d translation = {float(map[0][3]), float(map[1][3]), float(map[2][3])};
  AffineMap inVoxels{DenseMatrix(3, 3), {}, translation};
  Mat_Copy(inVoxels.matrix, map, 0, 0, 0, 0, 2, 2);

  AffineFile affine;
  affine.center1 = {128, 128, 62};  // the centre of a volume with 256 x 256 x 124 voxels
  affine.center2 = inVoxels(affine.center1);
  Mat_Inverse(inVoxels.matrix, affine.M);
  printf("Matrix at my format:");
  Mat_Print(affine.M);
  Write_Transformation(argv[2], affine);
  return 0;
}
