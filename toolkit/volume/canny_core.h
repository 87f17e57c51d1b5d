// The edge detector of lib/volume/canny.h for a byte image, with its intermediate results.
#pragma once

#include "lib/volume/canny.h"
#include "lib/volume/voxel_value.h"

// `gradient` receives 1.5 times the magnitude of the gradient, at most 255. At edge pixels, `edges`
// receives the same value and `direction` the gradient's direction as 24 * (atan2(x, y) + pi);
// other pixels of these two images are not changed. Pixels near the border are not changed in any
// image.
inline void canny_core(int cols, int rows, const unsigned char *image, unsigned char *gradient,
                       unsigned char *edges, unsigned char *direction, double sigma) {
  const EdgeKernel kernel(sigma);
  const auto derivatives = edgeGradient<float>(
      kernel, cols, rows, [&](int p, int step) { return kernel.smooth(image, p, step); });
  const float *const x = derivatives.x.data(), *const y = derivatives.y.data();
  findEdges(kernel, cols, rows, x, y, [&](int p, double magnitude, bool isEdge) {
    gradient[p] = limitToVoxel<unsigned char>(1.5 * magnitude);
    if (!isEdge) return;
    edges[p] = gradient[p];
    direction[p] =
        limitToVoxel<unsigned char>(24 * (std::atan2(double(x[p]), double(y[p])) + M_PI));
  });
}
