// Lists of voxel positions and of real positions, and their text files: a line with the number of
// points, then a line "x,y,z" per point.
#pragma once

#include "toolkit/xyz/volumes.h"

namespace xyz {

using points = std::vector<Ivector3d>;
using fpoints = std::vector<Fvector3d>;

inline points new_points(int n) {
  return points(n);
}
inline fpoints new_fpoints(int n) {
  return fpoints(n);
}
constexpr auto free_points = freeSequence<Ivector3d>;
constexpr auto free_fpoints = freeSequence<Fvector3d>;
constexpr auto copy_points = copySequence<Ivector3d>;
constexpr auto copy_fpoints = copySequence<Fvector3d>;

// Points missing from the file are 0.
points read_points(const std::string &path);
fpoints read_fpoints(const std::string &path);
void write_points(const points &list, const std::string &path);
void write_fpoints(const fpoints &list, const std::string &path);
// Print the same text to standard output.
void display_points(const points &list);
void display_fpoints(const fpoints &list);

}  // namespace xyz
