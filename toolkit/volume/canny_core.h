// The edge detector (lib/volume/canny.h) for a byte image, with all that it finds on the way.
#pragma once

#include "lib/volume/canny.h"
#include "lib/volume/voxel_value.h"

// Gets the gradient's magnitude (1.5 times, at most 255), the same at edge pixels only, and there a
// code for the direction. Pixels near the border and, in the last two, beside the edges are left as
// they were.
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
