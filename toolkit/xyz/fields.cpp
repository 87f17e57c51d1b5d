/*
 * Moves displacement fields between memory and raw binary files, and provides small vector
 * helpers. The plain reader and writer transfer whole volumes of three floats per voxel, but pass
 * a single slice through two-component vectors. The variants with a switch exchange x and y after
 * reading, or in a copy before writing, so that the caller's field is not altered by output.
 * Fields of shorts are scaled and converted as they are read.
 */
#include "toolkit/xyz/fields.h"

#include <cmath>

#include "lib/field/field_files.h"
#include "lib/volume/voxel_value.h"

namespace xyz {

namespace {

void announceReadFailure(const std::string &path) {
  announceOpenFailure(path, "r", "file open error in read_deformationfield\n");
}

void announceWriteFailure(const std::string &path) {
  announceOpenFailure(path, "a", "file open failed in write_deformationfield()\n");
}

template <class Vector>
void exchangeComponents(Volume<Vector> &field) {
  for (Vector &v : field) std::swap(v.x, v.y);
}

}  // namespace

void read_deformationfield(deformationfield &field, const std::string &path) {
  announceReadFailure(path);
  InputFile file(path);
  if (field.slices() != 1) {
    findFirstVector(file, field.rows(), field.columns());
    file.read(field.data(), field.size() * sizeof(Fvector3d));
    return;
  }
  // The file holds only x and y for a single slice, so they go through a buffer and z keeps its
  // old value. Dividing the byte count by the vector size drops an incomplete last vector.
  std::vector<Fvector2d> plane(field.size());
  const size_t read = file.read(plane.data(), plane.size() * sizeof(Fvector2d)) / sizeof(Fvector2d);
  for (size_t i = 0; i < read; i++) {
    field.data()[i].x = plane[i].x;
    field.data()[i].y = plane[i].y;
  }
}

void write_deformationfield(const deformationfield &field, const std::string &path) {
  announceWriteFailure(path);
  OutputFile file(path);
  if (field.slices() == 1)
    for (const Fvector3d &v : field) file.value(Fvector2d{v.x, v.y});
  else
    file.write(field.data(), field.size());
  file.close();
}

void read_deformationfield_with_switch(deformationfield &field, const std::string &path,
                                       bool exchange) {
  if (exchange) puts("switch X<->Y is ON");
  read_deformationfield(field, path);
  // This swaps the whole field, including any voxels that the file did not fill.
  if (exchange) exchangeComponents(field);
}

void write_deformationfield_with_switch(const deformationfield &field, const std::string &path,
                                        bool exchange) {
  if (exchange) puts("switching X<->Y");
  announceWriteFailure(path);
  deformationfield stored = field.copy();
  if (exchange) exchangeComponents(stored);
  WriteImg(path, stored);
  float largest = 0;
  // Swapping x and y does not change a length, so the unswapped field serves here. Comparing
  // squares leaves a single root for the end: (3, 4, 0) gives 25 and prints 5.
  for (const Fvector3d &v : field) largest = std::max(largest, v.x * v.x + v.y * v.y + v.z * v.z);
  printf("max df = %f\n", std::sqrt(largest));
}

void read_small_deformationfield(deformationfield &destination, const std::string &path,
                                 const Box &box, int nx, int ny, int nz) {
  deformationfield whole = new_deformationfield(nx, ny, nz);
  read_deformationfield(whole, path);
  cutBox(whole, box, destination);
}

void read_short_deformationfield_with_switch_and_scale(short_deformationfield &field,
                                                       const std::string &path,
                                                       const std::string &format, bool exchange,
                                                       float scale) {
  printf("reading file:%s\n", path.c_str());
  announceReadFailure(path);
  InputFile file(path);
  if (format == "float") {
    // Adding 0.5 before floor rounds halves up: 2.5 becomes 3, and -2.5 becomes -2.
    const auto rounded = [=](float v) { return limitToVoxel<short>(std::floor(0.5 + v * scale)); };
    readConverted<Fvector3d>(file, field.data(), field.size(), [=](const Fvector3d &v) {
      return Svector3d{rounded(v.x), rounded(v.y), rounded(v.z)};
    });
  } else if (format == "byte") {
    const auto scaled = [=](short n) { return limitToVoxel<short>(n * scale); };
    readConverted<Svector3d>(file, field.data(), field.size(), [=](const Svector3d &v) {
      return Svector3d{scaled(v.x), scaled(v.y), scaled(v.z)};
    });
  } else {
    stop("wrong option in function read_short_deformationfield\n");
  }
  if (exchange) exchangeComponents(field);
}

float distance_3d_f(const Fvector3d &a, const Fvector3d &b) {
  const Fvector3d d = a - b;
  return std::sqrt(d.z * d.z + d.x * d.x + d.y * d.y);
}

Fvector3d normalize_fpoint(const Fvector3d &a) {
  // The length is also 0 for tiny vectors whose squares underflow, such as (1e-30, 0, 0). They are
  // returned unchanged too.
  const float divisor = length(a);
  return divisor == 0 ? a : a / divisor;
}

Ivector3d nearestVoxel(const Fvector3d &position) {
  const auto nearest = [](float coordinate) {
    // The argument order matters: std::max returns its first argument if the comparison with NaN
    // fails, so NaN becomes -1e9. Both limits fit in an int with more than 1e9 to spare.
    return int(std::min(std::max(-1e9, std::floor(coordinate + 0.5)), 1e9));
  };
  return {nearest(position.x), nearest(position.y), nearest(position.z)};
}

}  // namespace xyz
