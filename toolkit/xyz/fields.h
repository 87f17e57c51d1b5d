// Deformation fields: voxel p = (x, y, z) is sent to p + v[z][y][x].
#pragma once

#include "lib/volume/trilinear.h"
#include "toolkit/xyz/volumes.h"

namespace xyz {

// Its component x runs along the column index, y along the row index, z along the slices. Bare
// field files and all other libraries have the first two the other way round, so these
// displacements are a type of their own, and their fields cannot be taken for others. The readers
// and writers "with switch" exchange the two.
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

// Positions can be sampled where all eight voxels around them exist.
constexpr CellRules wholeCellsOnly = {false, false, false};

// The displacement at a real position, zero outside.
inline Fvector3d get_deformation_fpoint(const deformationfield &field, float x, float y, float z) {
  Fvector3d v{0, 0, 0};
  InterpolatedDisplacement(v, field, y, x, z, wholeCellsOnly);
  return v;
}

}  // namespace xyz
