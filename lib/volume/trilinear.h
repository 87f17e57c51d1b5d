// Interpolates volumes and fields at positions between voxels.
//
// A position is split into a cell and a fraction by truncation towards zero. A coordinate between
// -1 and 0 is therefore in cell 0 with a negative fraction, and the value is extrapolated. In the
// last row, column or slice there is no next voxel to interpolate with. A position in only one of
// the last row, column and slice gets the value of its own voxel. A position in two or three of
// them is treated as outside. Some programs need other rules: see CellRules.
#pragma once

#include "lib/volume/volume.h"
#include "lib/volume/voxel_value.h"

// Return the coordinate truncated towards zero, or rounded to the nearest voxel; -1 if the result
// is not in 0 ... n - 1. Because truncation is towards zero, coordinates between -1 and 0 give
// index 0, and with nearestIndex even those between -1.5 and -1 do. There are no branches, so that
// the compiler can vectorise loops.
inline int truncatedIndex(double coordinate, int n) {
  coordinate = coordinate > -1 ? coordinate : -1;
  return int(coordinate < n ? coordinate : -1);
}
inline int nearestIndex(float coordinate, int n) {
  return truncatedIndex(coordinate + 0.5, n);
}

// Return the voxel at the truncated or nearest position, or null outside the volume.
template <class T>
const T *truncatedVoxel(const Volume<T> &volume, double row, double column, double slice) {
  if (!(row > -1 && row < volume.rows() && column > -1 && column < volume.columns() && slice > -1 &&
        slice < volume.slices()))
    return nullptr;
  return &volume[int(slice)][int(row)][int(column)];
}
template <class T>
const T *truncatedVoxel(const Volume<T> &volume, const Fvector3d &p) {
  return truncatedVoxel(volume, p.x, p.y, p.z);
}
template <class T>
const T *nearestVoxel(const Volume<T> &volume, const Fvector3d &p) {
  return truncatedVoxel(volume, p.x + 0.5, p.y + 0.5, p.z + 0.5);
}

struct CellRules {
  bool extrapolate = true;         // false: coordinates below 0 are outside
  bool severalLastPlanes = false;  // true: positions on two or three last planes are inside
  bool lastPlane = true;           // false: positions on any last plane are outside
};

struct Cell {
  enum Kind { outside, lastPlane, interior } kind = outside;
  int row, column, slice;
  float rowFraction, columnFraction, sliceFraction;

  bool onVoxel() const { return rowFraction == 0 && columnFraction == 0 && sliceFraction == 0; }
};

// NaN and very large coordinates are also handled: they are outside.
inline Cell locate(float row, float column, float slice, int rows, int columns, int slices,
                   CellRules rules = {}) {
  Cell cell;
  if (!(row > -1 && row < rows && column > -1 && column < columns && slice > -1 && slice < slices))
    return cell;
  if (!rules.extrapolate && (row < 0 || column < 0 || slice < 0)) return cell;
  cell.row = int(row);
  cell.column = int(column);
  cell.slice = int(slice);
  cell.rowFraction = row - cell.row;
  cell.columnFraction = column - cell.column;
  cell.sliceFraction = slice - cell.slice;
  const int last =
      (cell.row == rows - 1) + (cell.column == columns - 1) + (cell.slice == slices - 1);
  if (last == 0)
    cell.kind = Cell::interior;
  else if (rules.lastPlane && (last == 1 || rules.severalLastPlanes))
    cell.kind = Cell::lastPlane;
  return cell;
}

template <class T>
Cell locate(float row, float column, float slice, const Volume<T> &grid, CellRules rules = {}) {
  return locate(row, column, slice, grid.rows(), grid.columns(), grid.slices(), rules);
}

// The weights of the eight voxels of a cell. `inSlice` has the weights at (row, column), (row + 1,
// column), (row, column + 1) and (row + 1, column + 1); `lower` and `upper` are the weights of the
// two slices. Because of rounding, the sum of all weights is not always 1, so results are divided
// by `sum`.
struct CellWeights {
  explicit CellWeights(const Cell &cell)
      : inSlice{(1 - cell.rowFraction) * (1 - cell.columnFraction),
                cell.rowFraction * (1 - cell.columnFraction),
                (1 - cell.rowFraction) * cell.columnFraction,
                cell.rowFraction * cell.columnFraction},
        lower(1 - cell.sliceFraction),
        upper(cell.sliceFraction) {
    const float slice = inSlice[0] + inSlice[1] + inSlice[2] + inSlice[3];
    sum = slice * upper + slice * lower;
  }

  float inSlice[4], lower, upper, sum;
};

// Returns the weighted mean of value(voxel) over the voxels of an interior cell.
template <class T, class Value>
auto cellMean(const CellWeights &weights, const Cell &cell, const Volume<T> &volume, Value value) {
  const T *below = &volume[cell.slice][cell.row][cell.column];
  const size_t nextRow = volume.columns();
  auto planar = [&](const T *voxel) {
    return value(voxel[0]) * weights.inSlice[0] + value(voxel[nextRow]) * weights.inSlice[1] +
           value(voxel[1]) * weights.inSlice[2] + value(voxel[nextRow + 1]) * weights.inSlice[3];
  };
  return (planar(below) * weights.lower + planar(below + nextRow * volume.rows()) * weights.upper) /
         weights.sum;
}

// Interpolates the displacement at a position. Outside the field, returns false and leaves `result`
// unchanged.
template <class Vector>
bool InterpolatedDisplacement(Fvector3d &result, const Volume<Vector> &field, float row,
                              float column, float slice, CellRules rules = {}) {
  const Cell cell = locate(row, column, slice, field, rules);
  if (cell.kind == Cell::outside) return false;
  if (cell.kind == Cell::lastPlane) {
    result = field[cell.slice][cell.row][cell.column];
    return true;
  }
  const CellWeights weights(cell);
  result = {cellMean(weights, cell, field, [](const Fvector3d &v) { return v.x; }),
            cellMean(weights, cell, field, [](const Fvector3d &v) { return v.y; }),
            cellMean(weights, cell, field, [](const Fvector3d &v) { return v.z; })};
  return true;
}

// Interpolates within an interior cell, one axis after the other. Between equal voxels, the result
// is exactly their value; a weighted mean could differ slightly.
template <class T>
float valueBetween(const Cell &cell, const Volume<T> &volume) {
  const auto between = [](float a, float b, float fraction) { return a + fraction * (b - a); };
  const size_t nextRow = volume.columns(), nextSlice = nextRow * volume.rows();
  const auto planar = [&](const T *voxel) {
    return between(between(voxel[0], voxel[nextRow], cell.rowFraction),
                   between(voxel[1], voxel[nextRow + 1], cell.rowFraction), cell.columnFraction);
  };
  const T *below = &volume[cell.slice][cell.row][cell.column];
  return between(planar(below), planar(below + nextSlice), cell.sliceFraction);
}

// Interpolates the volume at a position. Returns 0 outside.
template <class T>
T InterpolatedIntensity(const Volume<T> &volume, float row, float column, float slice,
                        CellRules rules = {}) {
  const Cell cell = locate(row, column, slice, volume, rules);
  if (cell.kind == Cell::outside) return 0;
  // Exactly on a voxel, return its value unchanged: single precision would round large integers.
  if (cell.kind == Cell::lastPlane || cell.onVoxel())
    return volume[cell.slice][cell.row][cell.column];
  if constexpr (std::is_floating_point_v<T>)
    return cellMean(CellWeights(cell), cell, volume, [](T voxel) { return voxel; });
  else
    return limitToVoxel<T>(valueBetween(cell, volume));  // truncates
}

// Returns the value of the nearest voxel, or 0 outside.
template <class T>
T NearestIntensity(const Volume<T> &volume, float row, float column, float slice) {
  const T *voxel = nearestVoxel(volume, {row, column, slice});
  return voxel ? *voxel : T(0);
}

// Warps a volume: each voxel of the result gets the value of `source` at its displaced position.
// Volume and field must have the same size.
template <class T>
Volume<T> warpVolume(const Volume<T> &source, const Volume<Fvector3d> &field, bool interpolate) {
  auto result = Volume<T>::like(source);
#pragma omp parallel for
  for (int k = 0; k < result.slices(); k++)
    for (int i = 0; i < result.rows(); i++)
      for (int j = 0; j < result.columns(); j++) {
        const Fvector3d &v = field[k][i][j];
        result[k][i][j] = interpolate ? InterpolatedIntensity(source, i + v.x, j + v.y, k + v.z)
                                      : NearestIntensity(source, i + v.x, j + v.y, k + v.z);
      }
  return result;
}
