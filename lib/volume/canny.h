// The parts of a two-dimensional Canny edge detector. They also work on floats, tensors and images
// with many channels.
//
//   const EdgeKernel kernel(sigma);
//   const auto gradient = edgeGradient<float>(kernel, cols, rows, [&](int p, int step) {
//     return kernel.smooth(image, p, step);
//   });
//   findEdges(kernel, cols, rows, gradient.x.data(), gradient.y.data(),
//             [&](int p, double magnitude, bool isEdge) { ... });
//
// Images are row-major: pixel (x, y) is p = y * cols + x.
#pragma once

#include <cmath>

#include "lib/program/fail.h"
#include "lib/volume/volume.h"

// exp(-x^2 / (2 s^2))
float gaussian(float x, float s);

inline double hypotenuse(double a, double b) {
  return a == 0 && b == 0 ? 0 : std::hypot(a, b);
}

// A symmetric smoothing kernel and an antisymmetric derivative kernel; only one half of each is
// stored. `step` is the distance in memory between the pixels that are combined: 1 within a row,
// the number of columns within a column.
struct EdgeKernel {
  // normalised = false: keeps the sampled weights as they are.
  explicit EdgeKernel(double sigma, bool normalised = true);

  template <class Image>
  auto smooth(const Image &image, int p, int step) const {
    auto sum = smoothing[0] * image[p];
    for (int k = 1; k < width; k++)
      sum = sum + smoothing[k] * (image[p - k * step] + image[p + k * step]);
    return sum;
  }
  template <class Image>
  auto derive(const Image &image, int p, int step) const {
    decltype(derivative[0] * (image[p] - image[p])) sum{};
    for (int k = 1; k < width; k++)
      sum = sum + derivative[k] * (image[p - k * step] - image[p + k * step]);
    return sum;
  }

  static constexpr int maxWidth = 20;
  int width;
  double smoothing[maxWidth], derivative[maxWidth];
};

// Returns a zero-filled plane. `name` appears in the message if there is not enough memory.
template <class T>
Volume<T> makeEdgePlane(int cols, int rows, const char *name) {
  Volume<T> plane = Volume<T>::tryMake(rows, cols, 1);
  if (plane.slices() == 0) fail("can't alloc %s", name);
  return plane;
}

// Derivatives in the direction of increasing column (x) and row (y). They are 0 near the border.
template <class T>
struct Gradient {
  Volume<T> x, y;
};

// Computes the gradient. smoothed(p, step) returns the image at pixel p, smoothed in the direction
// of `step`; the derivative is computed in the other direction. The names appear in the message if
// there is not enough memory for the smoothed planes.
template <class T, class Smoothed>
Gradient<T> edgeGradient(const EdgeKernel &kernel, int cols, int rows, Smoothed smoothed,
                         const char *nameX = "gsmooth_x", const char *nameY = "gsmooth_y") {
  const int margin = kernel.width - 1;
  const auto derivative = [&](int smoothStep, int deriveStep, int columnMargin,
                              const char *smoothName, const char *name) {
    Volume<T> smoothPlane = makeEdgePlane<T>(cols, rows, smoothName);
    T *const smooth = smoothPlane.data();
    for (int y = margin; y < rows - margin; y++)
      for (int p = y * cols + margin; p < (y + 1) * cols - margin; p++)
        smooth[p] = T(smoothed(p, smoothStep));
    Volume<T> result = makeEdgePlane<T>(cols, rows, name);
    for (int y = margin; y < rows - margin; y++)
      for (int p = y * cols + columnMargin; p < (y + 1) * cols - columnMargin; p++)
        result.data()[p] = T(kernel.derive(smooth, p, deriveStep));
    return result;
  };
  Volume<T> x = derivative(cols, 1, margin, nameX, "x");
  Volume<T> y = derivative(1, cols, margin + 1, nameY, "y");
  return {std::move(x), std::move(y)};
}

// Calls visit(p, magnitude, isEdge) for every pixel at least the kernel's width from the border.
// `isEdge` is true if the gradient's magnitude at this pixel is a maximum along the gradient's
// direction.
template <class Visit>
void findEdges(const EdgeKernel &kernel, int cols, int rows, const float *gradientX,
               const float *gradientY, Visit visit) {
  Volume<double> magnitudes = makeEdgePlane<double>(cols, rows, "magnitude");
  double *const magnitude = magnitudes.data();
  for (int p = 0; p < cols * rows; p++) magnitude[p] = hypotenuse(gradientX[p], gradientY[p]);

  for (int y = kernel.width; y < rows - kernel.width; y++)
    for (int p = y * cols + kernel.width; p < (y + 1) * cols - kernel.width; p++) {
      // Compares the pixel with the two points where the line along the gradient crosses the ring
      // of neighbours. The magnitude there is interpolated between a diagonal neighbour and a
      // direct one. To avoid a division, all magnitudes are multiplied by the larger component of
      // the gradient.
      const double gx = gradientX[p], gy = gradientY[p];
      const bool steep = std::fabs(gy) > std::fabs(gx), falling = gx * gy > 0;
      const double larger = steep ? gy : gx, smaller = steep ? gx : gy;
      const double rest = falling ? larger - smaller : -(larger + smaller);
      const int across = falling ? cols : -cols;
      const int diagonal = across + 1, next = steep ? across : 1;
      const auto neighbour = [&](int side) {
        return std::fabs(smaller * magnitude[p + side * diagonal] +
                         rest * magnitude[p + side * next]);
      };
      const double here = std::fabs(larger * magnitude[p]);
      // If two adjacent pixels across the edge have the same magnitude, only one of them is marked.
      visit(p, magnitude[p], neighbour(1) <= here && neighbour(-1) < here);
    }
}
