/*
 * Stores affine transformations as binary records, reads matrices from text, and turns a record
 * into a map for either direction. Writing and reading must agree on the layout: the matrix row by
 * row, then center1 and center2. Open_Transformation leaves a failure to its caller, while
 * RequireTransformation ends the program.
 */
#include "lib/field/affine_file.h"

#include <cstdio>

#include "lib/field/field_files.h"

void Write_Transformation(const std::string &path, const AffineFile &affine, const char *message) {
  announceOpenFailure(path, "a", message + std::string("\n"));
  OutputFile file(path);
  for (int i = 0; i < affine.M.rows; i++) file.write(affine.M[i], affine.M.cols);
  file.value(affine.center1);
  file.value(affine.center2);
  file.close();
}

bool Open_Transformation(const std::string &path, AffineFile &affine, const char *message) {
  struct {
    double M[3][3];
    Fvector3d center1, center2;
  } stored;
  // Nine doubles take 72 bytes and the two centres 12 each, so there must be no padding.
  static_assert(sizeof stored == 96, "the record must have the layout of the file");
  bool isWhole = false;
  if (canOpen(path)) {
    InputFile file(path);
    refuseText(file, "an affine file; convert matrices of flirt with external-affine-convert");
    isWhole = file.length() == sizeof stored && file.read(&stored, sizeof stored) == sizeof stored;
  }
  if (!isWhole) {
    puts(message);
    return false;
  }
  // Copied only after the whole record was read, so `affine` is unchanged on failure. Its M must
  // already have room for 3 x 3 values.
  for (int i = 0; i < 3; i++) std::copy(stored.M[i], stored.M[i] + 3, affine.M[i]);
  affine.center1 = stored.center1;
  affine.center2 = stored.center2;
  return true;
}

AffineFile RequireTransformation(const std::string &path, const char *message) {
  AffineFile affine;
  if (!Open_Transformation(path, affine, message))
    fail("%s: cannot be read as an affine file", path.c_str());
  return affine;
}

DenseMatrix readFlirtMatrix(const std::string &path, int rows, const char *message) {
  announceOpenFailure(path, "r", message + std::string("\n"));
  InputFile file(path);
  DenseMatrix matrix(rows, 4);
  for (int i = 0; i < rows; i++)
    for (int j = 0; j < 4; j++) {
      // Values pass through float, so digits beyond its precision are lost. Anything after the
      // first rows * 4 numbers is ignored.
      float number;
      if (fscanf(file.stream(), "%f", &number) != 1)
        fail("%s: does not contain a matrix of %d x 4 numbers", path.c_str(), rows);
      matrix[i][j] = number;
    }
  return matrix;
}

void printTransformation(const AffineFile &affine) {
  Mat_Print(affine.M);
  printf("center1=(%f, %f, %f)\n", affine.center1.x, affine.center1.y, affine.center1.z);
  printf("center2=(%f, %f, %f)\n", affine.center2.x, affine.center2.y, affine.center2.z);
}

// Holds the inverse of the stored matrix, with the centres in stored order: twice the identity
// becomes half of it.
AffineMap fileMap(const AffineFile &affine) {
  DenseMatrix inverse(3, 3);
  Mat_Inverse(affine.M, inverse);
  return {std::move(inverse), affine.center1, affine.center2};
}

// The opposite direction needs no inversion, only the stored matrix with the centres swapped. M is
// copied because the map takes over its matrix and `affine` is const.
AffineMap inverseFileMap(const AffineFile &affine) {
  DenseMatrix M(3, 3);
  Mat_EqualCopy(M, affine.M);
  return {std::move(M), affine.center2, affine.center1};
}
