/*
 * Loads and saves volumes of vectors, and carries a field over to a grid of another size. On disk
 * the vectors stand bare or behind a header with side and slice count; findFirstVector tells the
 * two apart for the readers that accept either. Some readers return a new volume, others fill one
 * that the caller has already sized. Resizing interpolates the old field, scales its vectors and
 * then clamps them.
 */
#include "libfield/field_files.h"

#include <algorithm>

#include "libfield/trilinear.h"

Volume<Fvector3d> ReadSizedField(const std::string &path) {
  InputFile file(path);
  const int side = file.value<int>();
  const int slices = file.value<int>();
  if (side < 1 || slices < 1)
    fail("%s: %d x %d x %d is not the size of a field", path.c_str(), side, side, slices);
  // Dividing step by step avoids the product of three header numbers, which could overflow if the
  // header is garbage.
  if ((file.length() - sizedFieldHeader) / (long long)sizeof(Fvector3d) / side / side < slices)
    fail("%s: the file is shorter than the %d x %d x %d vectors that it announces", path.c_str(),
         side, side, slices);
  return ReadImg<Fvector3d>(path, side, side, slices, sizedFieldHeader);
}

Volume<Fvector3d> ReadFieldOfEitherForm(const std::string &path, int bareSide) {
  Volume<Fvector3d> field = bareSide ? ReadField(path, bareSide) : ReadSizedField(path);
  if (!bareSide) printf("image_size=%d z_size=%d\n", field.rows(), field.slices());
  printf("vector field size: image_size=%d  z_size=%d\n", field.rows(), field.slices());
  puts("Vector fields reading finished!");
  return field;
}

void printSizeWords(const std::string &path) {
  InputFile file(path);
  const int side = file.value<int>(), slices = file.value<int>();
  printf("Last_image_size=%d Last_z_size=%d\n", side, slices);
}

// Takes the header as real only if its numbers account for the whole length: with 2 and 3 in
// front, exactly 2 * 2 * 3 = 12 vectors must follow. Either way the file is left at the first
// vector, which Open3dDeformationField relies on.
long long findFirstVector(InputFile &file, int rows, int columns) {
  const long long vectors = (file.length() - sizedFieldHeader) / (long long)sizeof(Fvector3d);
  if (file.length() == sizedFieldHeader + vectors * (long long)sizeof(Fvector3d)) {
    const long long side = file.value<int>(), slices = file.value<int>();
    if (side > 0 && slices > 0 && vectors % (side * side) == 0 &&
        vectors / (side * side) == slices) {
      if (side != rows || side != columns)
        fail("%s: the field's slices have %lld x %lld vectors, not %d x %d", file.path().c_str(),
             side, side, rows, columns);
      return sizedFieldHeader;
    }
  }
  file.seek(0);
  return 0;
}

Volume<Fvector3d> ReadField(const std::string &path, int side, int slices, bool header) {
  InputFile file(path);
  const long long found = findFirstVector(file, side, side);
  // `header` overrides the detected start, but a recognised header with another side has already
  // ended the program.
  return ReadImg<Fvector3d>(path, side, side, slices, header ? sizedFieldHeader : found);
}

void Open3dDeformationField(const std::string &path, Volume<Fvector3d> &field) {
  InputFile file(path);
  const long long skip = findFirstVector(file, field.rows(), field.columns());
  const int stored = sliceCount(file, field.rows(), field.columns(), sizeof(Fvector3d), skip);
  printf("given: Last_image_size=%d Last_z_size=%d\n", field.rows(), stored);
  // If the file has fewer slices than the field, the remaining ones keep their contents; surplus
  // slices are not read.
  const int slices = std::min(stored, field.slices());
  file.readAll(field.data(), size_t(slices) * field.rows() * field.columns());
}

void WriteDeformationField(const std::string &path, const Volume<Fvector3d> &field) {
  // The column count is not stored, so readers assume square slices.
  WriteImg(path, field, {field.rows(), field.slices()});
}

void carryField(const Volume<Fvector3d> &old, float ratio, float factor, Volume<Fvector3d> &field) {
#pragma omp parallel for
  for (int k = 0; k < field.slices(); k++)
    for (int i = 0; i < field.rows(); i++)
      for (int j = 0; j < field.columns(); j++) {
        Fvector3d v;
        // Where the interpolation reports failure, the voxel keeps its earlier vector.
        if (InterpolatedDisplacement(v, old, i * ratio, j * ratio, k * ratio))
          field[k][i][j] = v * factor;
      }
}

void OpenDeformationField(const Volume<Fvector3d> &previous, float unscaledShare,
                          Volume<Fvector3d> &field) {
  printf("Last_image_size=%d Last_z_size=%d\n", previous.rows(), previous.slices());
  const float ratio = float(previous.slices()) / field.slices();
  // From 32 to 64 slices, ratio is 0.5 and vectors double at share 0, stay unchanged at share 1,
  // and grow by 1.75 at share 0.25.
  carryField(previous, ratio, unscaledShare + (1.0 - unscaledShare) * (1 / ratio), field);
  clampToVolume(field);
}

void clampToVolume(Volume<Fvector3d> &field) {
  for (int k = 0; k < field.slices(); k++)
    for (int i = 0; i < field.rows(); i++)
      for (int j = 0; j < field.columns(); j++)
        clampToVolume(field[k][i][j], i, j, k, field.rows(), field.columns(), field.slices());
}
