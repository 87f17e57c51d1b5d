// A field of vectors in memory: for each voxel the place that it is carried to, or its
// displacement, with x along columns, y along rows and z along slices.
#pragma once

#include <string>

#include "toolkit/geometry/basics.h"

class WarpVolume {
 public:
  WarpVolume() = default;
  // Reads slices of x * y voxels; the file's length gives their number. With `swap` the file's
  // vectors begin with the rows.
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

  // Planes across one axis. A number outside the volume is moved to the nearest plane, and the
  // result is null. The first one lies within the volume; the others belong to the caller, who
  // gives them back with delete[].
  const Pt3d *getZslice(int &k) const;  // rows of x
  Pt3d *getXslice(int &k) const;        // rows of z, one for each y
  Pt3d *getYslice(int &k) const;        // rows of x, one for each z

  // Outside the volume vectors are 0, and stay so.
  Pt3d getVectorAt(int x, int y, int z) const;
  int getVectorAt(int x, int y, int z, Pt3d &v) const;
  void setVectorAt(int x, int y, int z, const Pt3d &v);
  void setVectorAt(int x, int y, int z, float vx, float vy, float vz) {
    setVectorAt(x, y, z, {vx, vy, vz});
  }

  // All of these return 1, or -1 where they cannot tell.
  int triInterpolationXYZ(const Pt3d &p, Pt3d &out) const;
  int triInterpolationXYZ(const fPoint &p, Pt3d &out) const {
    return triInterpolationXYZ(p.coordinates(), out);
  }
  // How displacements change, for a field of places: J[3 * component + axis]. At a voxel, anywhere
  // between voxels, and from samples half a voxel away, which takes the vectors as they are.
  int JacobiGrid(int x, int y, int z, float *J) const;
  int Jacobi(float x, float y, float z, float *J) const;
  int JacobiGridHalfVoxel(int x, int y, int z, float *J) const;
  int JacobiRotationMatrix(float x, float y, float z, Matrix &M) const;
  int JacobiRotationMatrix(const fPoint &p, Matrix &M) const {
    return JacobiRotationMatrix(p.getX(), p.getY(), p.getZ(), M);
  }
  // The corners go around the lower slice, then around the upper one.
  static float triInterpolation(const float *f, float c000, float c100, float c110, float c010,
                                float c001, float c101, float c111, float c011);

  // Exchanges the first two components in the first n slices.
  void reorganize(Pt3d *&data, int n);
  // Exchanges them everywhere, if wished; then turns displacements into places (mode 1) or places
  // into displacements (mode -1).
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
