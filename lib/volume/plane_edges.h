// Edge strengths of volumes, found plane by plane with the two-dimensional detector.
#pragma once

#include <cstdio>
#include <vector>

#include "lib/volume/canny.h"
#include "lib/volume/volume.h"
#include "lib/volume/voxel_value.h"

// Planes of a volume, by what is the same in one of them. Their rows are the rows of a slice, or
// the slices.
enum class Planes { slices, rows, columns };

// "0th slice", "10th slice" and so on.
void printPlanes(int n, int interval = 10, const char *format = "%dth slice\n");

// Raises the strengths to those that detect(columns, rows, plane, strengths) finds in any of the
// planes. The strengths that it is given are 0; the calls come from several threads.
template <class T, class Detect>
void detectInPlanes(const Volume<T> &volume, Planes planes, Volume<unsigned char> &strengths,
                    Detect detect) {
  const bool inSlices = planes == Planes::slices, inColumns = planes == Planes::columns;
  const int n = inSlices    ? volume.slices()
                : inColumns ? volume.columns()
                            : volume.rows(),
            rows = inSlices ? volume.rows() : volume.slices(),
            columns = inColumns ? volume.rows() : volume.columns();
  // The place in the volume of a plane's pixel.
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

// How the log tells of the planes.
struct PlaneLog {
  const char *heading = "\n\n%c dimension\n", *line = "%dth slice\n";
  int rowInterval = 10;
  const char *end = "";  // behind the lines of an axis

  void print(char axis, int planes, int interval = 10) const {
    printf(heading, axis);
    printPlanes(planes, interval, line);
    fputs(end, stdout);
  }
};

// The strengths in slices and in planes of equal row.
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

// The detector for bytes: an edge pixel's strength is its gradient's magnitude times `scale`.
class ByteEdges {
 public:
  explicit ByteEdges(double sigma, double scale = 1.5) : kernel_(sigma), scale_(scale) {}
  void operator()(int columns, int rows, const unsigned char *plane,
                  unsigned char *strengths) const;

 private:
  EdgeKernel kernel_;
  double scale_;
};

// Edges in slices only; or also across them, in planes of equal row and, when asked, of equal
// column. `gap` sets the title off.
Volume<unsigned char> Cubic_edgeDetectionBy2DcannyMethod(const Volume<unsigned char> &volume,
                                                         double sigma);
Volume<unsigned char> Cubic_edgeDetectionBythree2DcannyMethod(const Volume<unsigned char> &volume,
                                                              double sigma, bool inColumns = false,
                                                              const PlaneLog &log = {},
                                                              const char *gap = "\n\n");

// Ends the program when a sigma is too small for the detector's kernel.
void requireEdgeSigma(char option, double sigma);
