#include "lib/volume/canny.h"

#include "tests/support/support.h"
#include "toolkit/volume/canny_core.h"

namespace {

struct Edges {
  std::vector<unsigned char> gradient, edges, direction;
};

// All outputs are 9 at first, so that untouched pixels can be recognised.
Edges detect(int cols, int rows, const std::vector<unsigned char> &image, double sigma) {
  const std::vector<unsigned char> before(image.size(), 9);
  Edges result{before, before, before};
  canny_core(cols, rows, image.data(), result.gradient.data(), result.edges.data(),
             result.direction.data(), sigma);
  return result;
}

}  // namespace

TEST(Canny, KernelWidthsDependOnSigma) {
  const double widths[][2] = {{0.5, 2}, {1, 4},  {1.5, 5}, {2, 7},
                              {3, 10},  {4, 14}, {6, 20},  {60, 20}};
  for (const auto &[sigma, width] : widths) {
    const EdgeKernel kernel(sigma);
    EXPECT_EQ(kernel.width, width);
    // Smoothing also doubles the values. The derivative of a rising ramp is positive.
    const std::vector<int> flat(100, 10);
    EXPECT_NEAR(kernel.smooth(flat, 50, 1), 20, 1e-12);
    std::vector<int> ramp;
    for (int i = 0; i < 100; i++) ramp.push_back(i);
    EXPECT_GT(kernel.derive(ramp, 50, 1), 0);
  }
  EXPECT_EQ(gaussian(0, 3), 1);
  EXPECT_FLOAT_EQ(gaussian(2, 1), std::exp(-2.0));
  EXPECT_EQ(hypotenuse(0, 0), 0);
  EXPECT_EQ(hypotenuse(3, 4), 5);
}

TEST(Canny, FindsAStepAsAnEdgeOfOnePixel) {
  // Steps in brightness in four directions, with their direction codes.
  constexpr int cols = 40, rows = 30, width = 4;
  const struct {
    int x, y;  // the direction in which the image gets brighter
    int direction;
  } cases[] = {{1, 0, 113}, {-1, 0, 37}, {0, 1, 75}, {0, -1, 150}};
  for (const auto &c : cases) {
    const auto image = makeVolume<unsigned char>(rows, cols, 1, [&](int, int y, int x) {
      return c.x * (x - 19.5) + c.y * (y - 14.5) > 0 ? 100 : 0;
    });
    const Edges found = detect(cols, rows, image, 1);
    for (int y = 0; y < rows; y++)
      for (int x = 0; x < cols; x++) {
        const int p = y * cols + x;
        const bool inside = x >= width && x < cols - width && y >= width && y < rows - width;
        EXPECT_EQ(found.gradient[p] == 9, !inside);
        if (!inside) {
          EXPECT_EQ(found.edges[p] + found.direction[p], 18);
        }
        // Closer to the edge of the image, one of the derivatives is still affected by the border.
        if (x < 2 * width || x >= cols - 2 * width || y < 2 * width || y >= rows - 2 * width)
          continue;
        // The two pixels next to the step have the same magnitude, but only one of them is marked.
        const bool edge = c.x ? x == 19 : y == 15;
        EXPECT_EQ(found.edges[p], edge ? 255 : 9) << x << ", " << y;
        EXPECT_EQ(found.direction[p], edge ? c.direction : 9);
      }
  }
}

TEST(Canny, FlatAndSmallImagesHaveNoEdges) {
  const Edges flat = detect(20, 20, std::vector<unsigned char>(400, 77), 1.5);
  for (int p = 0; p < 400; p++) EXPECT_EQ(flat.edges[p] + flat.direction[p], 18);
  EXPECT_EQ(flat.gradient[10 * 20 + 10], 0);

  const auto step = makeVolume<unsigned char>(20, 8, 1, [](int, int, int x) { return x * 30; });
  const Edges narrow = detect(8, 20, step, 1);
  EXPECT_EQ(narrow.gradient, std::vector<unsigned char>(160, 9));
}
