// Deformation fields of the composition library: voxel p = (x, y, z) is sent to p + v[z][y][x].
//
// A displacement's component x runs along the column index, y along the row index, z along the
// slices. Bare field files hold the first two the other way round: the readers and writers "with
// switch" exchange them.
#pragma once

#include "field-compose/volumes.h"
#include "libfield/trilinear.h"

namespace fieldcompose {

using deformationfield = Volume<Fvector3d>;
using short_deformationfield = Volume<Svector3d>;

inline deformationfield new_deformationfield(int x, int y, int z) {
  return newVolume<Fvector3d>(x, y, z, "new_deformationfield");
}
inline short_deformationfield new_short_deformationfield(int x, int y, int z) {
  return newVolume<Svector3d>(x, y, z, "new_deformationfield");
}
constexpr auto free_deformationfield = freeVolume<Fvector3d>;
constexpr auto free_short_deformationfield = freeVolume<Svector3d>;
constexpr auto copy_deformationfield = copyVolume<Fvector3d>;
constexpr auto clear_deformationfield = clearVolume<Fvector3d>;

// Files without a header: the field's sizes say what is read, and voxels that a short file lacks
// keep their values. Fields of one slice are stored as two floats a voxel.
void read_deformationfield(deformationfield &field, const std::string &path);
void write_deformationfield(const deformationfield &field, const std::string &path);
void read_deformationfield_with_switch(deformationfield &field, const std::string &path,
                                       bool exchange);
// Always stores three floats a voxel, and prints the largest displacement.
void write_deformationfield_with_switch(const deformationfield &field, const std::string &path,
                                        bool exchange);

// The box, both ends included, of a file of nx * ny * nz voxels; zero outside the file's field.
void read_small_deformationfield(deformationfield &destination, const std::string &path,
                                 const Box &box, int nx, int ny, int nz);

// Displacements in whole voxels, scaled: from a field file ("float", rounded) or from 16-bit
// integers ("byte", truncated).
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
// The zero vector stays.
Fvector3d normalize_fpoint(const Fvector3d &a);

// Where the field sends a voxel.
inline Fvector3d get_deformation_point(const deformationfield &field, int x, int y, int z) {
  return Fvector3d{float(x), float(y), float(z)} + field[z][y][x];
}

// The voxel nearest to a position, halves up. Not-a-number and what is far away stay outside of any
// volume, with room for steps to neighbours.
Ivector3d nearestVoxel(const Fvector3d &position);

// Where a field can be sampled. Both leave out positions below 0.
constexpr CellRules wholeCellsOnly = {false, false, false};
constexpr CellRules cellsAndLastPlanes = {false, false, true};

// The displacement at a real position, zero outside.
inline Fvector3d displacementAt(const deformationfield &field, float x, float y, float z,
                                CellRules rules) {
  Fvector3d v{0, 0, 0};
  InterpolatedDisplacement(v, field, y, x, z, rules);
  return v;
}
inline Fvector3d get_deformation_fpoint(const deformationfield &field, float x, float y, float z) {
  return displacementAt(field, x, y, z, wholeCellsOnly);
}

// out(p) = inner(p) + outer(p + inner(p)) on the inner field's grid; `out` may be `inner`. Fields
// held as bare field files store them have their component x along the row index: `rowFirst`.
void compose(const deformationfield &inner, const deformationfield &outer, deformationfield &out,
             bool rowFirst, CellRules rules);

}  // namespace fieldcompose
