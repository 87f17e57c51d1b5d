// The global affine file: an affine map of voxel positions (row, column, slice) between two
// volumes.
//
// It holds nine doubles, the matrix M row by row, and two centres of three floats each. It stands
// for the map q -> center2 + M^-1 (q - center1). Its inverse is p -> center1 + M (p - center2).
#pragma once

#include <string>

#include "lib/numeric/matrix_numeric.h"
#include "lib/volume/trilinear.h"

// Where programs leave the file for each other, in the working folder.
constexpr char globalTransformation[] = "GlobalTransformation.Affine";

struct AffineFile {
  DenseMatrix M{3, 3};
  Fvector3d center1 = {}, center2 = {};
};

// Ends the program when the file cannot be written; when it cannot even be created, the message
// tells first.
void Write_Transformation(const std::string &path, const AffineFile &affine,
                          const char *message = "cannot open file");

// False when the file cannot be opened or is shorter than it must be; the message then tells.
bool Open_Transformation(const std::string &path, AffineFile &affine,
                         const char *message = "cannot open file");

// The same, but ends the program.
AffineFile RequireTransformation(const std::string &path, const char *message = "cannot open file");

// The text matrix that flirt writes: the first rows of a map in millimetres.
DenseMatrix readFlirtMatrix(const std::string &path, int rows,
                            const char *message = "cannot open file");

void printTransformation(const AffineFile &affine);

// to + matrix (p - from), with the point and the result in single precision.
struct AffineMap {
  DenseMatrix matrix;
  Fvector3d from, to;

  Fvector3d operator()(const Fvector3d &p) const {
    const float offset[3] = {p.x - from.x, p.y - from.y, p.z - from.z};
    float moved[3];
    Mat_times_Vector(moved, matrix, offset);
    return {to.x + moved[0], to.y + moved[1], to.z + moved[2]};
  }
};

// The map that the file stands for, and its inverse.
AffineMap fileMap(const AffineFile &affine);
AffineMap inverseFileMap(const AffineFile &affine);

// Each of the result's voxels takes the source's value at its mapped position.
template <class T>
void resample(const Volume<T> &source, const AffineMap &map, bool interpolate, Volume<T> &result) {
#pragma omp parallel for
  for (int k = 0; k < result.slices(); k++)
    for (int i = 0; i < result.rows(); i++)
      for (int j = 0; j < result.columns(); j++) {
        const Fvector3d p = map({float(i), float(j), float(k)});
        result[k][i][j] = interpolate ? InterpolatedIntensity(source, p.x, p.y, p.z)
                                      : NearestIntensity(source, p.x, p.y, p.z);
      }
}
