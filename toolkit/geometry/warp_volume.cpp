/*
 * Holds a volume of 3D vectors read from a raw file and answers queries about it by slice, by
 * voxel and at positions between voxels. The caller gives the slice size, and the number of slices
 * follows from the file length. The vectors may be absolute coordinates or relative displacements;
 * reorganize() converts between the two in place, but nothing here records which form is current.
 * Derivatives come from differences between neighbouring voxels, and JacobiRotationMatrix turns
 * them into a local rotation.
 */
#include "toolkit/geometry/warp_volume.h"

#include <algorithm>
#include <cstdio>
#include <new>

#include "lib/numeric/vector_geometry.h"
#include "lib/program/files.h"

namespace {

// Interpolates between eight corners, given in the same order as for triInterpolation.
template <class T>
T blend(const Pt3d &f, const T (&c)[8]) {
  // Handles the four corners of one z slice, which go round the square. The eight weights add up
  // to 1: for f = (0.5, 0, 0), the first two corners count half each and the others nothing.
  const auto onSlice = [&](int first, float wz) {
    return c[first] * ((1 - f.x) * (1 - f.y) * wz) + c[first + 1] * (f.x * (1 - f.y) * wz) +
           c[first + 2] * (f.x * f.y * wz) + c[first + 3] * ((1 - f.x) * f.y * wz);
  };
  return onSlice(0, 1 - f.z) + onSlice(4, f.z);
}

// Must keep the order that blend() expects, round the square and not in binary counting order: the
// third corner is (1, 1, 0).
const int cornerOffsets[8][3] = {{0, 0, 0}, {1, 0, 0}, {1, 1, 0}, {0, 1, 0},
                                 {0, 0, 1}, {1, 0, 1}, {1, 1, 1}, {0, 1, 1}};

void showProgress(int slice) {
  printf("ZZ = %d\r", slice);
  // The text ends in a carriage return, not a newline, so without flushing it could stay in the
  // buffer.
  fflush(stdout);
}

}  // namespace

WarpVolume::WarpVolume(const std::string &name, int x, int y, float rx, float ry, float rz,
                       int swap)
    : xSize(x), ySize(y), rx(rx), ry(ry), rz(rz), name(name) {
  // Must come before loading, which divides by the slice size.
  if (x < 1 || y < 1) fail("%s: invalid slice size, %d x %d voxels", name.c_str(), x, y);
  loadVolume(name, data, zSize);
  if (swap) reorganize(data, zSize);
}

void WarpVolume::loadVolume(const std::string &path, Pt3d *&vectors, int &z) {
  printf("--opening file: %s\n", path.c_str());
  announceOpenFailure(path, "rb", "\nWarpVoluem::loadVolume():file open ERROR: " + path + "\n");
  InputFile file(path);
  const long long length = file.length(), count = length / (long long)(sizeof(Pt3d));
  printf("total= %lld\n", length);
  // The pointer must be null or own an array from new[], since the old contents are released here.
  delete[] vectors;
  // The parentheses zero the array, so vectors that the read doesn't fill are zero.
  vectors = new (std::nothrow) Pt3d[count]();
  if (!vectors) fail("%s: not enough memory for %lld vectors", path.c_str(), count);
  // Only complete slices count. With 4 x 5 voxels per slice, 65 vectors give z = 3, and the last 5
  // are out of reach for isInside().
  z = int(count / ((long long)xSize * ySize));
  printf("\n Got memory for vector volume data\n\n");
  const size_t read = file.read(vectors, count * sizeof(Pt3d)) / sizeof(Pt3d);
  printf("\n\n WarpVolume size = %lld; should read = %lld, while read =%zu\n", length, count, read);
}

const Pt3d *WarpVolume::getZslice(int &k) const {
  // Points into the volume itself, so the caller must not free it. For an index out of range, k is
  // moved to the nearest valid slice and the result is null.
  if (k >= 0 && k < zSize) return data + indexOf(0, 0, k);
  k = k < 0 ? 0 : zSize - 1;
  return nullptr;
}

Pt3d *WarpVolume::getXslice(int &k) const {
  if (k < 0 || k >= xSize) {
    k = k < 0 ? 0 : xSize - 1;
    return nullptr;
  }
  // The caller owns this copy and must release it with delete[]. In it, z runs fastest. A null
  // result with k unchanged means that memory ran out.
  Pt3d *const slice = new (std::nothrow) Pt3d[size_t(ySize) * zSize];
  if (!slice) printf("ERROR: WarpVolume::getXslice(): no memory\n");
  for (int y = 0; slice && y < ySize; y++)
    for (int z = 0; z < zSize; z++) slice[size_t(y) * zSize + z] = data[indexOf(k, y, z)];
  return slice;
}

Pt3d *WarpVolume::getYslice(int &k) const {
  if (k < 0 || k >= ySize) {
    k = k < 0 ? 0 : ySize - 1;
    return nullptr;
  }
  Pt3d *const slice = new (std::nothrow) Pt3d[size_t(zSize) * xSize];
  if (!slice) printf("ERROR: WarpVolume::getYslice(): no memory\n");
  // Voxels with successive x are adjacent in memory, so whole rows can be copied. The caller owns
  // this slice too.
  for (int z = 0; slice && z < zSize; z++)
    std::copy_n(data + indexOf(0, k, z), xSize, slice + size_t(z) * xSize);
  return slice;
}

bool WarpVolume::isInside(int x, int y, int z) const {
  return x >= 0 && x < xSize && y >= 0 && y < ySize && z >= 0 && z < zSize;
}

bool WarpVolume::isInside(const Pt3d &p) const {
  // The limit is the last voxel, not the size: with xSize = 10, 9 is inside and 9.5 is not, as
  // there is nothing beyond to interpolate with.
  return p.x >= 0 && p.x <= xSize - 1 && p.y >= 0 && p.y <= ySize - 1 && p.z >= 0 &&
         p.z <= zSize - 1;
}

int WarpVolume::getVectorAt(int x, int y, int z, Pt3d &v) const {
  const bool inside = isInside(x, y, z);
  // Outside the volume, v becomes zero. The overload below drops the status, so its callers can't
  // tell this from a stored zero vector.
  v = inside ? data[indexOf(x, y, z)] : Pt3d{0, 0, 0};
  return inside ? 1 : -1;
}

Pt3d WarpVolume::getVectorAt(int x, int y, int z) const {
  Pt3d v;
  getVectorAt(x, y, z, v);
  return v;
}

void WarpVolume::setVectorAt(int x, int y, int z, const Pt3d &v) {
  if (isInside(x, y, z)) data[indexOf(x, y, z)] = v;
}

int WarpVolume::triInterpolationXYZ(const Pt3d &p, Pt3d &out) const {
  if (!isInside(p)) return -1;
  // Truncation rounds down here because isInside() has ruled out negative values. On the last
  // voxel, the upper neighbour doesn't exist; clamping keeps the index valid, and the neighbour's
  // weight is 0 anyway.
  const int x = int(p.x), y = int(p.y), z = int(p.z);
  Pt3d corners[8];
  for (int i = 0; i < 8; i++)
    corners[i] = data[indexOf(std::min(x + cornerOffsets[i][0], xSize - 1),
                              std::min(y + cornerOffsets[i][1], ySize - 1),
                              std::min(z + cornerOffsets[i][2], zSize - 1))];
  out = blend({p.x - x, p.y - y, p.z - z}, corners);
  return 1;
}

float WarpVolume::triInterpolation(const float *f, float c000, float c100, float c110, float c010,
                                   float c001, float c101, float c111, float c011) {
  return blend({f[0], f[1], f[2]}, {c000, c100, c110, c010, c001, c101, c111, c011});
}

int WarpVolume::JacobiGrid(int x, int y, int z, float *J) const {
  if (!isInside(x, y, z)) return -1;
  // Subtracting the voxel's own position turns an absolute coordinate into a displacement, so the
  // volume must hold absolute coordinates.
  const auto displacement = [&](int i, int j, int k) {
    // At the border, the voxel itself replaces the missing neighbour.
    if (!isInside(i, j, k)) i = x, j = y, k = z;
    return data[indexOf(i, j, k)] - Pt3d{float(i), float(j), float(k)};
  };
  const float sizes[] = {rx, ry, rz};
  for (int axis = 0; axis < 3; axis++) {
    const int dx = axis == 0, dy = axis == 1, dz = axis == 2;
    const Pt3d change =
        (displacement(x + dx, y + dy, z + dz) - displacement(x - dx, y - dy, z - dz)) /
        (2 * sizes[axis]);
    // Each axis fills a column of J, a 3 x 3 matrix stored by rows. If the x displacements of the
    // two x neighbours are 0.5 and 0.1 and rx = 2, J[0] = 0.4 / 4 = 0.1.
    J[axis] = change.x;
    J[3 + axis] = change.y;
    J[6 + axis] = change.z;
  }
  return 1;
}

int WarpVolume::Jacobi(float x, float y, float z, float *J) const {
  if (!isInside(Pt3d{x, y, z})) return -1;
  const int x0 = int(x), y0 = int(y), z0 = int(z);
  float corners[8][9];
  // All eight surrounding voxels must exist, unlike in triInterpolationXYZ. With xSize = 10, x = 9
  // fails because it needs voxel 10. J is untouched on failure.
  for (int i = 0; i < 8; i++)
    if (JacobiGrid(x0 + cornerOffsets[i][0], y0 + cornerOffsets[i][1], z0 + cornerOffsets[i][2],
                   corners[i]) == -1)
      return -1;
  const float f[] = {x - x0, y - y0, z - z0};
  for (int e = 0; e < 9; e++)
    J[e] = triInterpolation(f, corners[0][e], corners[1][e], corners[2][e], corners[3][e],
                            corners[4][e], corners[5][e], corners[6][e], corners[7][e]);
  return 1;
}

int WarpVolume::JacobiGridHalfVoxel(int x, int y, int z, float *J) const {
  if (!isInside(x, y, z)) return -1;
  constexpr float implausible = 500;
  for (int axis = 0; axis < 3; axis++) {
    Pt3d samples[2];
    for (int side : {0, 1}) {
      // The samples lie half a voxel to either side, one voxel apart, so their difference needs no
      // division and is a derivative per voxel. On border voxels, one sample falls outside and the
      // result is -1. J may then already hold the columns of earlier axes.
      const float step = side - 0.5f;
      Pt3d &s = samples[side];
      if (triInterpolationXYZ(
              Pt3d{x + (axis == 0) * step, y + (axis == 1) * step, z + (axis == 2) * step}, s) ==
              -1 ||
          std::max({std::fabs(s.x), std::fabs(s.y), std::fabs(s.z)}) > implausible)
        return -1;
    }
    const Pt3d change = samples[1] - samples[0];
    J[axis] = change.x;
    J[3 + axis] = change.y;
    J[6 + axis] = change.z;
  }
  return 1;
}

int WarpVolume::JacobiRotationMatrix(float x, float y, float z, Matrix &M) const {
  float J[9];
  if (Jacobi(x, y, z, J) == -1) return -1;
  // For a small rotation w, the displacement is w x p, whose derivatives include -w.x in J[5],
  // -w.y in J[6] and -w.z in J[1]. So r is the rotation axis times the angle in radians.
  const Pt3d r = {-J[5], -J[6], -J[1]};
  const float angle = float(Fvector3dmag(r));
  M.loadIdentity();
  // Without a rotation there is no axis to divide by, and M stays the identity. The negated test
  // also catches NaN.
  if (!(angle > 0)) return 1;
  const float n[] = {r.x / angle, r.y / angle, r.z / angle};
  const float c = std::cos(angle), s = std::sin(angle);
  // Rodrigues' formula. Each pass sets one diagonal element and one mirrored pair, which covers
  // the 3 x 3 part. The signs suit column vectors, M * v, and are the transpose of what
  // Matrix::rotate builds.
  for (int i = 0; i < 3; i++) {
    const int next = (i + 1) % 3, last = (i + 2) % 3;
    M.setValue(i, i, c + (1 - c) * n[i] * n[i]);
    M.setValue(i, next, (1 - c) * n[i] * n[next] - s * n[last]);
    M.setValue(next, i, (1 - c) * n[i] * n[next] + s * n[last]);
  }
  return 1;
}

void WarpVolume::reorganize(Pt3d *&vectors, int n) {
  printf("reorganize() ZZ = %d; XX, YY = %d,%d\n", n, xSize, ySize);
  // Swaps the x and y components within each vector; the voxels keep their places.
  std::for_each(vectors, vectors + indexOf(0, 0, n), [](Pt3d &v) { std::swap(v.x, v.y); });
  printf(" At the end of reorganize()\n");
}

void WarpVolume::reorganize(int swap, int mode) {
  printf("WarpVolume::reorgainze() ZZ = %d", zSize);
  const auto forEachVoxel = [&](auto change) {
    for (int z = 0; z < zSize; z++) {
      showProgress(z);
      for (int y = 0; y < ySize; y++)
        for (int x = 0; x < xSize; x++)
          change(data[indexOf(x, y, z)], Pt3d{float(x), float(y), float(z)});
    }
    printf("\n");
  };
  // Swapping comes first, so that the components are in the order of the voxel position that is
  // added or subtracted next.
  if (swap) {
    printf("  ...switching X-Y values ....\n");
    forEachVoxel([](Pt3d &v, const Pt3d &) { std::swap(v.x, v.y); });
  }
  if (mode == 1) {
    printf(" ...relative displacement -> absolute coordinates\n");
    // At voxel (3, 4, 5), the displacement (0.5, 0, 0) becomes (3.5, 4, 5). A second call would
    // add the position again.
    forEachVoxel([](Pt3d &v, const Pt3d &p) { v = v + p; });
  } else if (mode == -1) {
    printf(" ... absolute coordinates -> relative displacement.... \n\n");
    forEachVoxel([](Pt3d &v, const Pt3d &p) { v = v - p; });
    printf("\n");
  }
}
