// Deformation fields: voxel p = (x, y, z) moves to p + v[z][y][x].
#pragma once

#include "lib/volume/trilinear.h"
#include "toolkit/xyz/volumes.h"

namespace xyz {

// A displacement as (column, row, slice). Bare field files and the fields in lib/ use (row, column,
// slice). This is a separate type so that the compiler rejects fields with the wrong order.
// Functions with "_with_switch" in their names can swap the first two components.
struct Displacement : Fvector3d {
  Displacement() = default;
  Displacement(float x, float y, float z) : Fvector3d{x, y, z} {}
  Displacement(const Fvector3d &alongColumnsRowsSlices) : Fvector3d(alongColumnsRowsSlices) {}
};
static_assert(sizeof(Displacement) == sizeof(Fvector3d), "fields are read and written whole");

using deformationfield = Volume<Displacement>;
using short_deformationfield = Volume<Svector3d>;

inline deformationfield new_deformationfield(int x, int y, int z) {
  return newVolume<Displacement>(x, y, z, "new_deformationfield");
}
inline short_deformationfield new_short_deformationfield(int x, int y, int z) {
  return newVolume<Svector3d>(x, y, z, "new_deformationfield");
}
constexpr auto free_deformationfield = freeVolume<Displacement>;
constexpr auto free_short_deformationfield = freeVolume<Svector3d>;
constexpr auto copy_deformationfield = copyVolume<Displacement>;
constexpr auto clear_deformationfield = clearVolume<Displacement>;

// Read and write raw field files. The size of `field` determines how many voxels are read; those
// missing from the file keep their values. Fields with a single slice are stored as two floats per
// voxel.
void read_deformationfield(deformationfield &field, const std::string &path);
void write_deformationfield(const deformationfield &field, const std::string &path);
void read_deformationfield_with_switch(deformationfield &field, const std::string &path,
                                       bool exchange);
// Always stores three floats per voxel, and prints the length of the largest displacement.
void write_deformationfield_with_switch(const deformationfield &field, const std::string &path,
                                        bool exchange);

// Reads the voxels of a box from a field file of nx * ny * nz voxels. Parts of the box that lie
// outside this field become 0.
void read_small_deformationfield(deformationfield &destination, const std::string &path,
                                 const Box &box, int nx, int ny, int nz);

// Reads displacements, multiplies them by `scale` and converts them to integers. The format is
// "float" for field files (rounded) or "byte" for files of 16-bit integers (truncated).
void read_short_deformationfield_with_switch_and_scale(short_deformationfield &field,
                                                       const std::string &path,
                                                       const std::string &format, bool exchange,
                                                       float scale);
inline void read_short_deformationfield_with_switch(short_deformationfield &field,
                                                    const std::string &path,
                                                    const std::string &format, bool exchange) {
  read_short_deformationfield_with_switch_and_scale(field, path, format, exchange, 1);
}

float distance_3d_f(const Fvector3d &a, const Fvector3d &b);
inline Fvector3d subtract_fpoint(const Fvector3d &a, const Fvector3d &b) {
  return a - b;
}
inline Fvector3d scale_fpoint(const Fvector3d &a, float s) {
  return a * s;
}
inline float length(const Fvector3d &a) {
  return distance_3d_f(a, {0, 0, 0});
}
// Scales a vector to length 1, but returns a zero vector unchanged.
Fvector3d normalize_fpoint(const Fvector3d &a);

// The position to which the field moves a voxel.
inline Fvector3d get_deformation_point(const deformationfield &field, int x, int y, int z) {
  return Fvector3d{float(x), float(y), float(z)} + field[z][y][x];
}

// The voxel nearest to a position; halves are rounded up. NaN and very distant positions give a
// voxel outside any volume, but offsets can still be added without overflow.
Ivector3d nearestVoxel(const Fvector3d &position);

// Allows sampling only at positions that are surrounded by eight voxels.
constexpr CellRules wholeCellsOnly = {false, false, false};

// The interpolated displacement at a position; 0 outside the field and on its last column, row and
// slice.
inline Fvector3d get_deformation_fpoint(const deformationfield &field, float x, float y, float z) {
  Fvector3d v{0, 0, 0};
  InterpolatedDisplacement(v, field, y, x, z, wholeCellsOnly);
  return v;
}

}  // namespace xyz
