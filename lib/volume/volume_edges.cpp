#include "lib/volume/volume_edges.h"

#include <cstdio>

#include "lib/volume/canny.h"

namespace {

// The kernel of the two-dimensional detector, with two differences: the smoothing weights sum to 1,
// and the derivative weights are not normalised.
EdgeKernel makeKernel(float sigma) {
  EdgeKernel kernel(sigma, false);
  for (int k = 0; k < kernel.width; k++)
    fprintf(stderr, "a,b,c: %f,%f,%f\n", gaussian(k, sigma), gaussian(k - 0.5f, sigma),
            gaussian(k + 0.5f, sigma));
  printf("n=%d\n", kernel.width);
  for (int k = 0; k < kernel.width; k++) printf("dG[%d]=%f\n", k, kernel.derivative[k]);

  float sum = kernel.smoothing[0];
  for (int k = 1; k < kernel.width; k++) sum += 2 * kernel.smoothing[k];
  for (int k = 0; k < kernel.width; k++) {
    kernel.smoothing[k] = float(kernel.smoothing[k]) / sum;
    kernel.derivative[k] = float(kernel.derivative[k]);
  }
  return kernel;
}

// Returns a volume in which each voxel has the value value(row, column), or 0 within the margin.
// `row` points to the first voxel of its row.
template <class T, class Value>
Volume<float> filter(const Volume<T> &volume, int margin, Value value) {
  auto result = Volume<float>::like(volume);
#pragma omp parallel for
  for (int k = margin; k < volume.slices() - margin; k++)
    for (int i = margin; i < volume.rows() - margin; i++)
      for (int j = margin; j < volume.columns() - margin; j++)
        result[k][i][j] = float(value(volume[k][i], j));
  return result;
}

void showRows(int first, int end) {
  for (int i = first; i < end; i++)
    if (i % 30 == 0) printf("i=%d\n", i);
}

}  // namespace

AxisEdges findAxisEdges(const Volume<unsigned char> &volume, float sigma, int derivatives,
                        bool showsRows) {
  printf("Sigma=%f\n", sigma);
  const EdgeKernel kernel = makeKernel(sigma);
  AxisEdges edges = {{}, kernel.width - 1};
  const int margin = edges.margin, end = volume.rows() - margin;
  fputs("smoothing pic\n", stderr);
  puts("succeeded in memory application!");
  showRows(margin, end);

  const int steps[] = {volume.columns(), 1, volume.rows() * volume.columns()};
  for (int axis = 0; axis < 3; axis++) {
    const int step = steps[axis];
    auto response = filter(volume, margin, [&](const unsigned char *row, int column) {
      return kernel.smooth(row, column, step);
    });
    for (int n = 0; n < derivatives; n++) {
      if (showsRows) showRows(margin, end);
      response = filter(response, margin, [&](const float *row, int column) {
        return kernel.derive(row, column, step);
      });
    }
    printf("pass %c\n", "xyz"[axis]);
    edges.along[axis] = std::move(response);
  }
  return edges;
}
