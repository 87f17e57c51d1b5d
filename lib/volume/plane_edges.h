// Finds edges in volumes, plane by plane, with the two-dimensional detector.
#pragma once

#include <cstdio>
#include <vector>

#include "lib/volume/canny.h"
#include "lib/volume/volume.h"
#include "lib/volume/voxel_value.h"

// Names the index that is constant within a plane. In planes of constant row or column, each slice
// gives one row of the plane.
enum class Planes { slices, rows, columns };

// Prints "0th slice", "10th slice" and so on.
void printPlanes(int n, int interval = 10, const char *format = "%dth slice\n");

// Calls detect(columns, rows, plane, found) for each plane, and raises `strengths` where `found` is
// higher. `found` is zero-filled before each call. Several threads call `detect` at the same time.
template <class T, class Detect>
void detectInPlanes(const Volume<T> &volume, Planes planes, Volume<unsigned char> &strengths,
                    Detect detect) {
  const bool inSlices = planes == Planes::slices, inColumns = planes == Planes::columns;
  const int n = inSlices    ? volume.slices()
                : inColumns ? volume.columns()
                            : volume.rows(),
            rows = inSlices ? volume.rows() : volume.slices(),
            columns = inColumns ? volume.rows() : volume.columns();
  // Distances in the volume's memory between the pixels, rows and planes.
  const size_t step = inColumns ? volume.columns() : 1,
               sliceSize = size_t(volume.rows()) * volume.columns(),
               rowStep = inSlices ? volume.columns() : sliceSize,
               planeStep = inSlices    ? sliceSize
                           : inColumns ? 1
                                       : volume.columns();
#pragma omp parallel
  {
    std::vector<T> plane(size_t(rows) * columns);
    std::vector<unsigned char> found(plane.size());
#pragma omp for schedule(dynamic)
    for (int at = 0; at < n; at++) {
      auto forEach = [&](auto use) {
        for (int i = 0; i < rows; i++)
          for (int j = 0; j < columns; j++)
            use(size_t(i) * columns + j, at * planeStep + i * rowStep + j * step);
      };
      forEach([&](size_t pixel, size_t voxel) { plane[pixel] = volume.data()[voxel]; });
      std::fill(found.begin(), found.end(), 0);
      detect(columns, rows, plane.data(), found.data());
      forEach([&](size_t pixel, size_t voxel) {
        unsigned char &strength = strengths.data()[voxel];
        strength = std::max(strength, found[pixel]);
      });
    }
  }
}

// The lines printed about the planes of each axis.
struct PlaneLog {
  const char *heading = "\n\n%c dimension\n", *line = "%dth slice\n";
  int rowInterval = 10;
  const char *end = "";  // printed after the lines of an axis

  void print(char axis, int planes, int interval = 10) const {
    printf(heading, axis);
    printPlanes(planes, interval, line);
    fputs(end, stdout);
  }
};

// Detects edges in slices and in planes of constant row.
template <class T, class Detect>
Volume<unsigned char> detectInSlicesAndRows(const Volume<T> &volume, Detect detect,
                                            const PlaneLog &log = {}) {
  auto strengths = Volume<unsigned char>::like(volume);
  log.print('Z', volume.slices());
  detectInPlanes(volume, Planes::slices, strengths, detect);
  log.print('X', volume.rows(), log.rowInterval);
  detectInPlanes(volume, Planes::rows, strengths, detect);
  return strengths;
}

// The detector for bytes. The strength of an edge pixel is the magnitude of its gradient times
// `scale`.
class ByteEdges {
 public:
  explicit ByteEdges(double sigma, double scale = 1.5) : kernel_(sigma), scale_(scale) {}
  void operator()(int columns, int rows, const unsigned char *plane,
                  unsigned char *strengths) const;

 private:
  EdgeKernel kernel_;
  double scale_;
};

// The first function finds edges in slices only. The second one also uses planes of constant row
// and, with `inColumns`, of constant column; it prints `gap` before and after its title.
Volume<unsigned char> Cubic_edgeDetectionBy2DcannyMethod(const Volume<unsigned char> &volume,
                                                         double sigma);
Volume<unsigned char> Cubic_edgeDetectionBythree2DcannyMethod(const Volume<unsigned char> &volume,
                                                              double sigma, bool inColumns = false,
                                                              const PlaneLog &log = {},
                                                              const char *gap = "\n\n");

// Ends the program if `sigma` is too small for edge detection. `option` is the letter named in the
// message.
void requireEdgeSigma(char option, double sigma);
