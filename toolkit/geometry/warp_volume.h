// A vector field in memory. The vectors are either the positions to which voxels move or their
// displacements, as (column, row, slice).
#pragma once

#include <string>

#include "toolkit/geometry/basics.h"

class WarpVolume {
 public:
  WarpVolume() = default;
  // Reads all slices of x * y voxels in the file. rx, ry and rz are the voxel sizes. If `swap` is
  // set, the vectors in the file are stored as (row, column, slice).
  WarpVolume(const std::string &name, int x, int y, float rx, float ry, float rz, int swap);
  ~WarpVolume() { delete[] data; }
  WarpVolume(const WarpVolume &) = delete;
  WarpVolume &operator=(const WarpVolume &) = delete;
  void loadVolume(const std::string &name, Pt3d *&data, int &z);

  int getXdim() const { return xSize; }
  int getYdim() const { return ySize; }
  int getZdim() const { return zSize; }
  void getXYZdim(int &x, int &y, int &z) const { x = xSize, y = ySize, z = zSize; }
  Pt3d *getVolume() const { return data; }

  // Return plane k perpendicular to one axis. If k is outside the volume, return null and set k to
  // the nearest plane. getZslice returns a pointer into the volume; the other two allocate an
  // array, which the caller frees with delete[].
  const Pt3d *getZslice(int &k) const;  // indexed [y][x]
  Pt3d *getXslice(int &k) const;        // indexed [y][z]
  Pt3d *getYslice(int &k) const;        // indexed [z][x]

  // Vectors outside the volume are 0 and cannot be set.
  Pt3d getVectorAt(int x, int y, int z) const;
  int getVectorAt(int x, int y, int z, Pt3d &v) const;
  void setVectorAt(int x, int y, int z, const Pt3d &v);
  void setVectorAt(int x, int y, int z, float vx, float vy, float vz) {
    setVectorAt(x, y, z, {vx, vy, vz});
  }

  // These functions return 1, or -1 on failure, for example outside the volume.
  int triInterpolationXYZ(const Pt3d &p, Pt3d &out) const;
  int triInterpolationXYZ(const fPoint &p, Pt3d &out) const {
    return triInterpolationXYZ(p.coordinates(), out);
  }
  // Compute the derivatives of the displacements, J[3 * component + axis]. The field must contain
  // positions. JacobiGrid works at a voxel, Jacobi at any position before the last column, row and
  // slice. JacobiGridHalfVoxel instead computes the derivatives of the stored vectors, from samples
  // half a voxel to each side, and fails at the border.
  int JacobiGrid(int x, int y, int z, float *J) const;
  int Jacobi(float x, float y, float z, float *J) const;
  int JacobiGridHalfVoxel(int x, int y, int z, float *J) const;
  int JacobiRotationMatrix(float x, float y, float z, Matrix &M) const;
  int JacobiRotationMatrix(const fPoint &p, Matrix &M) const {
    return JacobiRotationMatrix(p.getX(), p.getY(), p.getZ(), M);
  }
  // f contains the fractions along x, y and z. The corners are listed in order around the lower
  // slice, then around the upper one.
  static float triInterpolation(const float *f, float c000, float c100, float c110, float c010,
                                float c001, float c101, float c111, float c011);

  // Swaps the first two components in the first n slices.
  void reorganize(Pt3d *&data, int n);
  // If `swap` is set, swaps the first two components of all vectors. Then converts displacements to
  // positions (mode 1) or positions to displacements (mode -1).
  void reorganize(int swap, int mode);

 private:
  bool isInside(int x, int y, int z) const;
  bool isInside(const Pt3d &p) const;
  size_t indexOf(int x, int y, int z) const { return x + size_t(xSize) * (y + size_t(ySize) * z); }

  int xSize = 0, ySize = 0, zSize = 0;
  Pt3d *data = nullptr;
  float rx = 1, ry = 1, rz = 1;
  std::string name;
};
