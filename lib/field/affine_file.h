// The global affine file stores an affine map between the voxel positions (row, column, slice) of
// two volumes.
//
// It contains the matrix M, row by row, as nine doubles, and two centres of three floats each. The
// map is q -> center2 + M^-1 (q - center1), and its inverse p -> center1 + M (p - center2).
#pragma once

#include <string>

#include "lib/numeric/matrix_numeric.h"
#include "lib/volume/trilinear.h"

// Programs pass the map to each other in this file, in the current folder.
constexpr char globalTransformation[] = "GlobalTransformation.Affine";

struct AffineFile {
  DenseMatrix M{3, 3};
  Fvector3d center1 = {}, center2 = {};
};

// Ends the program if the file cannot be written. If it cannot even be created, `message` is
// printed first.
void Write_Transformation(const std::string &path, const AffineFile &affine,
                          const char *message = "cannot open file");

// Prints `message` and returns false if the file cannot be opened or has another length. Ends the
// program if it is a text file.
bool Open_Transformation(const std::string &path, AffineFile &affine,
                         const char *message = "cannot open file");

// The same, but ends the program if the file cannot be read.
AffineFile RequireTransformation(const std::string &path, const char *message = "cannot open file");

// Reads the first `rows` rows of a text file written by flirt: a 4 x 4 matrix that maps positions
// in millimetres.
DenseMatrix readFlirtMatrix(const std::string &path, int rows,
                            const char *message = "cannot open file");

void printTransformation(const AffineFile &affine);

// Maps p to `to` + `matrix` (p - `from`). Offsets and results are rounded to single precision.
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

// The map stored in the file, and its inverse.
AffineMap fileMap(const AffineFile &affine);
AffineMap inverseFileMap(const AffineFile &affine);

// Fills `result`: each voxel takes the value of `source` at its mapped position.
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
