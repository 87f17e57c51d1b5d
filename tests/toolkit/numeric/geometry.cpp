/*
 * Checks the resampling of polylines, surface normals, spherical coordinates and curvature
 * estimates on shapes whose answers are known exactly. The polyline routines work in place and
 * take the new number of points before the old one. For curvature, a height function is sampled
 * around the origin and passed to estimate_kappa, or a whole grid of points goes to
 * Fvector3dcurvature2d, whose mode chooses what is written.
 */
#include <algorithm>
#include <cmath>

#include "lib/volume/volume.h"
#include "tests/support/support.h"
#include "toolkit/numeric/polylines.h"
#include "toolkit/numeric/solver_kit.h"

namespace {

void expectNear(Fvector3d found, Fvector3d expected) {
  EXPECT_NEAR(found.x, expected.x, 1e-5);
  EXPECT_NEAR(found.y, expected.y, 1e-5);
  EXPECT_NEAR(found.z, expected.z, 1e-5);
}

}  // namespace

TEST(Polyline, IsResampledByArcLength) {
  const std::vector<Fvector3d> corner = {{0, 0, 0}, {9, 0, 0}, {10, 0, 0}, {10, 0, 0}, {10, 5, 0}};
  // The corner is 9 + 1 + 0 + 5 = 15 long, so four points lie 5 apart, and the repeated point adds
  // no length. A single new point is the first old one, a curve without length repeats its place,
  // and a lone point is continued in steps of 0.0001.
  const struct {
    std::vector<Fvector3d> points, expected;
  } cases[] = {
      {{{0, 0, 0}, {0, 0, 10}}, {{0, 0, 0}, {0, 0, 5}, {0, 0, 10}}},
      {corner, {{0, 0, 0}, {5, 0, 0}, {10, 0, 0}, {10, 5, 0}}},
      {corner, {{0, 0, 0}}},
      {{{1, 2, 3}, {1, 2, 3}}, {{1, 2, 3}, {1, 2, 3}, {1, 2, 3}}},
      {{{1, 2, 0}}, {{1, 2, 0}, {1.0001f, 2.0001f, 0.0001f}, {1.0002f, 2.0002f, 0.0002f}}},
  };
  for (const auto &c : cases) {
    const int n = int(c.points.size()), m = int(c.expected.size());
    std::vector<Fvector3d> points = c.points;
    // The result overwrites the input, so the array must hold the larger of the two counts.
    points.resize(std::max(n, m));
    std::vector<Fvector2d> flat;
    for (const Fvector3d &p : points) flat.push_back({p.x, p.y});
    Fvector3dredistribute1d(points.data(), m, n);
    for (int i = 0; i < m; i++) expectNear(points[i], c.expected[i]);
    // The flat copy has lost z, so its arc length agrees only for curves that stay in the plane z
    // = 0.
    if (c.points.back().z != 0) continue;
    Fvector2dredistribute1d(flat.data(), m, n);
    for (int i = 0; i < m; i++)
      expectNear({flat[i].x, flat[i].y, 0}, {points[i].x, points[i].y, 0});
  }
}

TEST(Polyline, CarriesVectorsAndValuesAlong) {
  Fvector3d points[] = {{0, 0, 0}, {4, 0, 0}, {8, 0, 0}};
  Fvector3d vectors[] = {{2, 0, 0}, {0, 2, 0}, {0, -2, 0}};
  float values[] = {1, 3, 7};
  Fvector3dinterpCurve1d(points, vectors, values, 2, 3);
  expectNear(points[1], {8, 0, 0});
  expectNear(vectors[0], {1, 0, 0});
  expectNear(vectors[1], {0, -1, 0});
  EXPECT_NEAR(values[1], 7, 1e-5);

  Fvector3d pair[3] = {{0, 0, 0}, {4, 0, 0}}, directions[3] = {{2, 0, 0}, {0, 2, 0}};
  float numbers[3] = {1, 3};
  Fvector3dinterpCurve1d(pair, directions, numbers, 3, 2);
  // Halfway between the two directions the mean is scaled back to length 1, while the value 2 is
  // the plain mean of 1 and 3.
  expectNear(directions[1], {float(M_SQRT1_2), float(M_SQRT1_2), 0});
  EXPECT_NEAR(numbers[1], 2, 1e-5);
}

TEST(Polyline, WithoutLengthIsReported) {
  const Outcome outcome = runHere([] {
    Fvector3d points[2] = {}, vectors[2] = {};
    float values[2] = {};
    Fvector3dredistribute1d(points, 2, 2);
    Fvector3dinterpCurve1d(points, vectors, values, 2, 2);
  });
  EXPECT_EQ(outcome.out, "Warning:length <= 0\nWarning:length = 0\n");
}

TEST(Surface, NormalsOfInnerPoints) {
  const Volume<Fvector3d> P = [] {
    Volume<Fvector3d> surface(4, 4, 1);
    for (int i = 0; i < 4; i++)
      for (int j = 0; j < 4; j++) surface[0][i][j] = {float(2 * i), float(j), 0};
    surface[0][2][2] = surface[0][2][3];  // coincides with its neighbour, so it has no normal
    return surface;
  }();
  Volume<Fvector3d> N(4, 4, 1);
  Fvector3dnorms2d(4, 4, P[0], N[0]);
  for (int i = 0; i < 4; i++)
    for (int j = 0; j < 4; j++) {
      const bool inner = i > 0 && i < 3 && j > 0 && j < 3 && !(i == 2 && j == 2);
      // Points on the border have no neighbours on one side and keep a zero vector. Rows are 2
      // apart, so a length of 1 also shows that the normals are scaled.
      expectNear(N[0][i][j], {0, 0, float(inner)});
    }
}

TEST(Vectors, SphericalCoordinates) {
  // Angles are in degrees, the polar one from +z and the azimuth from +x. (0, 3, -4) has the
  // radius 5 and points 180 - 36.87 = 143.13 degrees away from +z. The zero vector must give
  // zeros, not NaN.
  const struct {
    Fvector3d p;
    Fsphere expected;
  } cases[] = {{{0, 0, 1}, {1, 0, 0}},
               {{0, 1, 0}, {1, 90, 90}},
               {{-1, 0, 0}, {1, 90, 180}},
               {{0, 3, -4}, {5, float(180 - std::acos(0.8) * 180 / M_PI), 90}},
               {{0, 0, 0}, {0, 0, 0}}};
  for (const auto &c : cases) {
    Fsphere s;
    cartesianToSpherical(&s, &c.p, 1);
    expectNear({s.radius, s.polar, s.azimuth},
               {c.expected.radius, c.expected.polar, c.expected.azimuth});
  }
}

namespace {

// Curvature at the origin of the surface z(x, y), which must be horizontal there.
template <class Height>
cres::KappaEstimate curvature(Height z) {
  // The point of interest comes first, followed by a tiny step along each axis. These steps have
  // height 0, which is why the surface must be horizontal at the origin.
  std::vector<Fvector3d> points = {{0, 0, 0}, {0.001f, 0, 0}, {0, 0.001f, 0}};
  for (float x = -2; x <= 2; x++)
    for (float y = -2; y <= 2; y++) points.push_back({x, y, float(z(x, y))});
  return cres::estimate_kappa(points.data(), int(points.size()), {});
}

}  // namespace

TEST(Curvature, OfKnownSurfaces) {
  // H is the mean of k1 and k2, K is their product, and k1 is the smaller one: x * x / 2 + y * y
  // bends by 1 and 2, so H = 1.5 and K = 2.
  const struct {
    double (*z)(double x, double y);
    float H, K, k1, k2;
  } cases[] = {
      {[](double, double) { return 0.0; }, 0, 0, 0, 0},
      {[](double x, double y) { return x * y; }, 0, -1, -1, 1},
      {[](double x, double y) { return x * x / 2 + y * y; }, 1.5, 2, 1, 2},
  };
  for (const auto &c : cases) {
    const cres::KappaEstimate found = curvature(c.z);
    EXPECT_NEAR(found.H, c.H, 1e-5);
    EXPECT_NEAR(found.K, c.K, 1e-5);
    EXPECT_NEAR(found.k1, c.k1, 1e-5);
    EXPECT_NEAR(found.k2, c.k2, 1e-5);
    EXPECT_NEAR(found.residual, 0, 1e-5);
  }
}

TEST(Curvature, WithoutADirectionIsTheSameInAll) {
  // For some of these bowls, rounding would make the principal curvatures complex.
  const Outcome outcome = runHere([] {
    for (int radius = 1; radius < 20; radius++) {
      const cres::KappaEstimate found =
          curvature([=](double x, double y) { return (x * x + y * y) / (2 * radius); });
      if (std::fabs(found.k1 - 1.0 / radius) > 1e-3 || std::fabs(found.k2 - 1.0 / radius) > 1e-3 ||
          std::isnan(found.k1 + found.k2))
        printf("%d: %g %g\n", radius, found.k1, found.k2);
    }
  });
  // The estimator's own message must come first. A colon is printed only by the check above, so
  // finding none means that every radius passed.
  EXPECT_EQ(outcome.out.substr(0, 10), "OOOOPS!!!\n");
  EXPECT_EQ(outcome.out.find(':'), std::string::npos) << outcome.out;
}

TEST(Curvature, OfAGridOfPoints) {
  Volume<Fvector3d> P(32, 33, 1);
  for (int i = 0; i < 32; i++)
    for (int j = 0; j < 33; j++)
      P[0][i][j] = {float(i), float(j), float((i - 15) * (j - 15) * 0.01)};
  // At (15, 15) the saddle has the principal curvatures -0.01 and 0.01 and K = -0.0001, from which
  // the expected values derive. The last case shows that the limit caps the result.
  const struct {
    int mode;
    float limit, expected;
  } cases[] = {{0, 1, 0.01f}, {1, 1, 0.01f}, {2, 1, 1e-4f}, {3, 1, 0.02f}, {3, 0, 0}};
  for (const auto &c : cases) {
    Volume<float> out(32, 33, 1);
    cres::Fvector3dcurvature2d(32, 33, P[0], out[0], c.mode, c.limit);
    EXPECT_NEAR(out[0][15][15], c.expected, 1e-6) << c.mode;
    EXPECT_EQ(out[0][15][16] != 0, c.limit > 0);
    // Results appear only at some grid points: columns 15 and 16 of row 15 have one, but the
    // columns and rows next to them do not.
    EXPECT_EQ(out[0][15][17] + out[0][15][14] + out[0][14][15] + out[0][16][15], 0);
  }
  Volume<float> grid(20, 20, 1);
  // Mode 4 draws a grid of lines instead of curvatures, so the limit of 0 does not blank it.
  cres::Fvector3dcurvature2d(20, 20, P[0], grid[0], 4, 0);
  for (int i = 0; i < 20; i++)
    for (int j = 0; j < 20; j++) EXPECT_EQ(grid[0][i][j], i % 5 == 0 || j % 10 == 0);
}
