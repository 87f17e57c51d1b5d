/*
 * Detects edges in the planes of a byte volume and merges the results of one or three plane
 * directions into one volume of strengths. detectInPlanes hands copies of the planes to one
 * ByteEdges object from several threads, which works because its call operator is const. Since
 * merging keeps the higher strength, a further direction can add or raise edges but never remove
 * them.
 */
#include "lib/volume/plane_edges.h"

// The interval must be positive, or the loop would not advance.
void printPlanes(int n, int interval, const char *format) {
  for (int plane = 0; plane < n; plane += interval) printf(format, plane);
}

void ByteEdges::operator()(int columns, int rows, const unsigned char *plane,
                           unsigned char *strengths) const {
  const auto gradient = edgeGradient<float>(
      kernel_, columns, rows, [&](int p, int step) { return kernel_.smooth(plane, p, step); });
  // Pixels that are not edges are left untouched, so the caller must pass zero-filled strengths.
  // With a scale of 1.5, magnitude 100 is stored as 150, and magnitude 200 is clamped to 255.
  findEdges(kernel_, columns, rows, gradient.x.data(), gradient.y.data(),
            [&](int p, double magnitude, bool isEdge) {
              if (isEdge) strengths[p] = limitToVoxel<unsigned char>(scale_ * magnitude);
            });
}

Volume<unsigned char> Cubic_edgeDetectionBy2DcannyMethod(const Volume<unsigned char> &volume,
                                                         double sigma) {
  printf("\n\n2D Canny edge detector for 3D application, with Guassian sigma=%f\n\n", sigma);
  auto strengths = Volume<unsigned char>::like(volume);
  printPlanes(volume.slices());
  detectInPlanes(volume, Planes::slices, strengths, ByteEdges(sigma));
  return strengths;
}

Volume<unsigned char> Cubic_edgeDetectionBythree2DcannyMethod(const Volume<unsigned char> &volume,
                                                              double sigma, bool inColumns,
                                                              const PlaneLog &log,
                                                              const char *gap) {
  printf("%sthree 2D Canny edge detector for 3D application, with Guassian sigma=%f%s", gap, sigma,
         gap);
  const ByteEdges detect(sigma);
  auto strengths = detectInSlicesAndRows(volume, detect, log);
  log.print('Y', volume.columns());
  if (inColumns) detectInPlanes(volume, Planes::columns, strengths, detect);
  return strengths;
}

// Builds a trial kernel and checks one coefficient, instead of comparing sigma with a fixed limit.
void requireEdgeSigma(char option, double sigma) {
  if (!std::isfinite(EdgeKernel(sigma).derivative[1]))
    fail("option -%c: a sigma of %g pixels is too small for edge detection", option, sigma);
}
