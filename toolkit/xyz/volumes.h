// Volumes and sequences, and their files.
//
// In this folder volumes are indexed v[z][y][x], and sizes and positions are given as (x, y, z),
// which is (column, row, slice). lib/ uses (row, column, slice), and so do v[p] and v.contains(p):
// write v[p.z][p.y][p.x] here.
#pragma once

#include <algorithm>
#include <exception>
#include <string>
#include <vector>

#include "lib/program/files.h"
#include "lib/volume/extent.h"
#include "lib/volume/volume.h"

namespace xyz {

// Print a message to standard output and end the program with status 1.
[[noreturn]] void stop(const char *format, ...) __attribute__((format(printf, 1, 2)));
[[noreturn]] void no_mem_exit(const char *allocator);
[[noreturn]] void file_open_error(const std::string &name);

// The voxels from (x0, y0, z0) to (x1, y1, z1) inclusive.
struct Box {
  int x0, x1, y0, y1, z0, z1;
};
template <class T>
Box extent(const Volume<T> &volume) {
  return {0, volume.columns() - 1, 0, volume.rows() - 1, 0, volume.slices() - 1};
}
inline Box intersection(const Box &a, const Box &b) {
  return {std::max(a.x0, b.x0), std::min(a.x1, b.x1), std::max(a.y0, b.y0),
          std::min(a.y1, b.y1), std::max(a.z0, b.z0), std::min(a.z1, b.z1)};
}
// The cube of voxels around (x, y, z) that extends `radius` voxels from it in each direction.
inline Box around(int x, int y, int z, int radius) {
  return {x - radius, x + radius, y - radius, y + radius, z - radius, z + radius};
}
// Calls visit(x, y, z) for each voxel, in file order.
template <class Visit>
void forEachVoxel(const Box &box, Visit visit) {
  for (int z = box.z0; z <= box.z1; z++)
    for (int y = box.y0; y <= box.y1; y++)
      for (int x = box.x0; x <= box.x1; x++) visit(x, y, z);
}
// The same with several threads, for visits that do not depend on each other.
template <class Visit>
void forEachVoxelAtOnce(const Box &box, Visit visit) {
#pragma omp parallel for schedule(dynamic)
  for (int z = box.z0; z <= box.z1; z++)
    forEachVoxel({box.x0, box.x1, box.y0, box.y1, z, z}, visit);
}

// Returns a zero-filled volume. If there is not enough memory, ends the program with a message that
// names the allocator.
template <class T>
Volume<T> newVolume(int x, int y, int z, const char *allocator) {
  Volume<T> volume = Volume<T>::tryMake(y, x, z);
  if (volume.slices() != z) no_mem_exit(allocator);
  return volume;
}
template <class T>
void freeVolume(Volume<T> &volume) {
  volume = Volume<T>();
}
template <class T>
void clearVolume(Volume<T> &volume) {
  std::fill(volume.begin(), volume.end(), T());
}
// The destination may be larger than the source.
template <class T, class Result = T>
void copyVolume(const Volume<T> &source, Volume<Result> &destination) {
  for (int z = 0; z < source.slices(); z++)
    for (int y = 0; y < source.rows(); y++)
      std::copy_n(source[z][y], source.columns(), destination[z][y]);
}

inline Volume<float> Falloc3d(int x, int y, int z) {
  return newVolume<float>(x, y, z, "Falloc3d");
}
inline Volume<unsigned short> USalloc3d(int x, int y, int z) {
  return newVolume<unsigned short>(x, y, z, "USalloc3d");
}
inline Volume<short> Salloc3d(int x, int y, int z) {
  return newVolume<short>(x, y, z, "Salloc3d");
}
inline Volume<unsigned char> Balloc3d(int x, int y, int z) {
  return newVolume<unsigned char>(x, y, z, "Balloc3d");
}
inline Volume<float> Falloc2d(int x, int y) {
  return newVolume<float>(x, y, 1, "Falloc2d");
}
inline Volume<unsigned char> Balloc2d(int x, int y) {
  return newVolume<unsigned char>(x, y, 1, "Balloc2d");
}
constexpr auto Bfree3d = freeVolume<unsigned char>;
constexpr auto Bfree2d = freeVolume<unsigned char>;

// An image is a volume with a single slice.
using dbox = Volume<float>;
using bbox = Volume<unsigned char>;
using image = Volume<float>;
using image3d = Volume<float>;

constexpr auto new_dbox = Falloc3d;
constexpr auto new_bbox = Balloc3d;
constexpr auto new_image = Falloc2d;
constexpr auto new_image3d = Falloc3d;
inline void init_dbox(dbox &d, int x, int y, int z) {
  d = new_dbox(x, y, z);
}
inline void calloc_bbox(bbox &b, int x, int y, int z) {
  b = new_bbox(x, y, z);
}
constexpr auto free_dbox = freeVolume<float>;
constexpr auto free_bbox = freeVolume<unsigned char>;
constexpr auto free_bbox_data = freeVolume<unsigned char>;
constexpr auto free_image = freeVolume<float>;
constexpr auto free_image3d = freeVolume<float>;
constexpr auto clear_dbox = clearVolume<float>;
constexpr auto clear_bbox = clearVolume<unsigned char>;
constexpr auto copy_dbox = copyVolume<float>;
constexpr auto copy_bbox = copyVolume<unsigned char>;

void display_dbox(const dbox &d);
void display_bbox(const bbox &b);

// Voxels below the threshold become 0, all others 255.
void threshold_dbox(dbox &d, float threshold);
// Halves all values and rounds up.
void half_intensity_bbox(bbox &b);
// a - b modulo 256.
void minux_bbox(const bbox &a, const bbox &b, bbox &out);
// The number of voxels in which the two differ.
long long difference_bbox(const bbox &a, const bbox &b);
// Copies the voxels above the threshold; all others become 0.
void mask_bbox(const bbox &in, bbox &out, int threshold);

// Read raw volumes. The size of the given volume determines how many voxels are read; those missing
// from the file keep their values. The voxel type of the file is "float", "unshort" (unsigned 16
// bits) or "byte".
void read_dbox(dbox &d, const std::string &path, const std::string &type);
// The type is "float" or "byte".
void read_image3d(image3d &volume, const std::string &path, const std::string &type);
void read_bbox(bbox &b, const std::string &path);

// The type is one of those for read_dbox, or "short" (signed 16 bits). The mode only affects the
// unsigned types.
// "unshort": 0 sets negative values to 0, 1 takes absolute values. "byte": 0 rescales the volume
// to the range 0 to 255, where a negative maximum counts as 0; 1 clamps it to the range 0 to 255.
void write_dbox(const dbox &d, const std::string &path, const std::string &type, int mode);
// The type is "float", or "byte" for the low 8 bits of each value.
void write_image3d(const image3d &volume, const std::string &path, const std::string &type);
void write_bbox(const bbox &b, const std::string &path);

// Copies the box to the start of the destination. Voxels outside the source become 0.
template <class T, class Result>
void cutBox(const Volume<T> &source, const Box &box, Volume<Result> &destination) {
  copyVolume(::cutBox(source, {box.y0, box.x0, box.z0}, box.y1 - box.y0 + 1, box.x1 - box.x0 + 1,
                      box.z1 - box.z0 + 1),
             destination);
}
// The same from a file of nx * ny * nz bytes.
template <class T>
void readBox(Volume<T> &destination, const std::string &path, const Box &box, int nx, int ny,
             int nz) {
  bbox whole = new_bbox(nx, ny, nz);
  read_bbox(whole, path);
  cutBox(whole, box, destination);
}
constexpr auto read_small_bbox = readBox<unsigned char>;
constexpr auto read_small_dbox = readBox<float>;

using signal = std::vector<float>;
using vector = std::vector<double>;

inline signal new_signal(int n) {
  return signal(n);
}
vector new_vector(int n);
template <class T>
void freeSequence(std::vector<T> &sequence) {
  std::vector<T>().swap(sequence);
}
// The destination may be longer than the source.
template <class T>
void copySequence(const std::vector<T> &source, std::vector<T> &destination) {
  std::copy(source.begin(), source.end(), destination.begin());
}
constexpr auto free_signal = freeSequence<float>;
constexpr auto free_vector = freeSequence<double>;
constexpr auto copy_signal = copySequence<float>;
inline void clear_signal(signal &s) {
  std::fill(s.begin(), s.end(), 0.0f);
}
void display_signal(const signal &s);
void display_vector(const vector &v);

int fileExists(const std::string &path);

// Random numbers from rand(): uniform from 0 to below 1, and normally distributed.
void vesk_randomize();
double uniform_noise();
double gaussian_noise(double mean, double variance);

// Reads items that the file stores as another type. Items missing from the file keep their values.
template <class Stored, class T, class Convert>
void readConverted(InputFile &file, T *items, size_t count, Convert convert) {
  std::vector<Stored> stored(count);
  const size_t read = file.read(stored.data(), count * sizeof(Stored)) / sizeof(Stored);
  std::transform(stored.begin(), stored.begin() + read, items, convert);
}

}  // namespace xyz
