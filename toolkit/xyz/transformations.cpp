/*
 * Reads, writes, prints, converts and applies affine transformations, and stores matrices in
 * binary files. A matrix from flirt takes two steps: it is first read as a plain matrix and
 * translation in millimetres, then rescaled once to voxels and moved to the image centre. Only
 * then does it fit the resampling function, which works in voxel coordinates.
 */
#include "toolkit/xyz/transformations.h"

#include "lib/volume/voxel_value.h"
#include "toolkit/xyz/filters.h"

namespace xyz {

void read_transformation(transformation &t, const std::string &path) {
  const std::string notice = "file open failed, in read_transformation, filename = " + path;
  t = RequireTransformation(path, notice.c_str());
}

void write_transformation(const std::string &path, const transformation &t) {
  const std::string notice = "file open failed, in write_transformation, filename = " + path;
  Write_Transformation(path, t, notice.c_str());
}

void display_transformation(const transformation &t) {
  puts("A:");
  for (int i = 0; i < 3; i++) printf("%9.5f %9.5f %9.5f \n", t.M[i][0], t.M[i][1], t.M[i][2]);
  printf("Ty (center2): %9.5f %9.5f %9.5f \n", t.center2.x, t.center2.y, t.center2.z);
  printf("Tx (center1): %9.5f %9.5f %9.5f \n", t.center1.x, t.center1.y, t.center1.z);
}

void read_transformation_fsl(transformation &t, const std::string &path) {
  const DenseMatrix matrix = readFlirtMatrix(path, 3, "file open failed");
  Mat_Copy(t.M, matrix, 0, 0, 0, 0, 2, 2);
  // With center1 at the origin, the map is simply M q plus the fourth column, which is the
  // translation.
  t.center1 = {0, 0, 0};
  t.center2 = {float(matrix[0][3]), float(matrix[1][3]), float(matrix[2][3])};
}

// Must run exactly once after reading, since each call rescales M and center2 again.
void adjust_fsl_transform_to_myformat(transformation &t, int nx, int ny, int nz) {
  // Voxel coordinates are scaled to millimetres, mapped by M and scaled back, which multiplies by
  // the input size and divides by the output size. An M[0][2] of 0.1 becomes 0.1 / 0.9375 * 1.5 =
  // 0.16, while the diagonal keeps its values.
  const double voxel[] = {0.9375, 0.9375, 1.5};
  for (int i = 0; i < 3; i++)
    for (int j = 0; j < 3; j++) t.M[i][j] = t.M[i][j] / voxel[i] * voxel[j];
  t.center2 = {float(t.center2.x / voxel[0]), float(t.center2.y / voxel[1]),
               float(t.center2.z / voxel[2])};
  printf("image size is %d,%d,%d\n", nx, ny, nz);
  t.center1 = {float(nx / 2.0), float(ny / 2.0), float(nz / 2.0)};
  // Moving center1 away from the origin must not change the map. Therefore center2 becomes the
  // image of the new center1, which needs the rescaled M and translation and the new center1
  // first.
  t.center2 = fpoint_affine_transform(t.M, t.center2, t.center1);
}

// The translation comes before the vector. Both have the same type, so the compiler does not
// notice swapped arguments.
Fvector3d fpoint_affine_transform(const DenseMatrix &M, const Fvector3d &t, const Fvector3d &v) {
  const auto row = [&](int i, double start) {
    return float(start + M[i][0] * v.x + M[i][1] * v.y + M[i][2] * v.z);
  };
  return {row(0, t.x), row(1, t.y), row(2, t.z)};
}

void perform_global_image_transformation(const bbox &source, bbox &destination, bool inverse,
                                         bool interpolation, const transformation &t) {
  DenseMatrix M(3, 3);
  Copy_Mat(t.M, M);
  if (inverse) Mat_Inverse(t.M, M);
  // The inverse of p = center2 + M (q - center1) is q = center1 + M^-1 (p - center2), so the
  // centres swap roles along with the matrix.
  const Fvector3d from = inverse ? t.center2 : t.center1, to = inverse ? t.center1 : t.center2;
  forEachVoxelAtOnce(extent(destination), [&](int x, int y, int z) {
    const Fvector3d q{float(x), float(y), float(z)};
    // The map leads from the destination to the source, so each destination voxel gets a value.
    // With an identity matrix, center1.x = 0 and center2.x = 5, voxel x = 10 takes its value from
    // x = 15. The source must not be the destination, as it is read while voxels are written.
    const Fvector3d p = fpoint_affine_transform(M, to, q - from);
    const Ivector3d nearest = nearestVoxel(p);
    if (interpolation)
      destination[z][y][x] = limitToVoxel<unsigned char>(interpolate_bbox(source, p.x, p.y, p.z));
    else
      destination[z][y][x] = source.contains(nearest.z, nearest.y, nearest.x)
                                 ? source[nearest.z][nearest.y][nearest.x]
                                 : 0;
  });
}

void write_matrix(const DenseMatrix &M, const std::string &path) {
  announceOpenFailure(path, "a", "file open failed\n");
  OutputFile file(path);
  file.value(float(M.rows));
  file.value(float(M.cols));
  for (int i = 0; i < M.rows; i++)
    for (int j = 0; j < M.cols; j++) file.value(float(M[i][j]));
  file.close();
}

DenseMatrix read_matrix(const std::string &path) {
  announceOpenFailure(path, "r", "file open failed\n");
  InputFile file(path);
  const float rows = file.value<float>(), cols = file.value<float>();
  // The two size fields are subtracted: a file of 32 bytes holds 8 floats and so 6 elements,
  // enough for 2 x 3 but not for 3 x 3.
  const double elements = double(file.length()) / sizeof(float) - 2;
  // The negated condition also rejects NaN. Limiting each side on its own matters when the other
  // is 0, because the product is then 0 however large the side is.
  if (!(rows >= 0 && cols >= 0 && rows <= elements && cols <= elements &&
        double(rows) * cols <= elements))
    fail("%s: the matrix size at the start of the file is invalid", path.c_str());
  DenseMatrix M{int(rows), int(cols)};
  for (int i = 0; i < M.rows; i++)
    for (int j = 0; j < M.cols; j++) M[i][j] = file.value<float>();
  return M;
}

}  // namespace xyz
