/*
 * Resamples polylines in three steps: arcLengths adds up the segments, evenPlaces turns the total
 * into a segment and a fraction for each new point, and resample interpolates an array at these
 * places. The places depend only on the points, so the same ones can be applied to vectors and
 * values, which keeps the arrays matched. Separate functions compute grid normals and convert
 * points to spherical coordinates in degrees.
 */
#include "toolkit/numeric/polylines.h"

#include <algorithm>
#include <cstdio>
#include <vector>

namespace {

double distance(Fvector2d a, Fvector2d b) {
  return Fvector2dmag({b.x - a.x, b.y - a.y});
}
double distance(Fvector3d a, Fvector3d b) {
  return Fvector3dmag(b - a);
}

float between(float a, float b, double fraction) {
  return float(a + fraction * (b - a));
}
Fvector2d between(Fvector2d a, Fvector2d b, double fraction) {
  return {between(a.x, b.x, fraction), between(a.y, b.y, fraction)};
}
Fvector3d between(Fvector3d a, Fvector3d b, double fraction) {
  return {between(a.x, b.x, fraction), between(a.y, b.y, fraction), between(a.z, b.z, fraction)};
}

// A position on a polyline: on the segment that ends at point `end`, at this fraction of the
// segment.
struct Place {
  // Lies between 1 and n - 1, so that the point before it exists too.
  int end;
  double fraction;
};

// The length of the polyline up to each of its points.
template <class Point>
std::vector<double> arcLengths(const Point *points, int n) {
  // Entry i belongs to point i, starting with 0. The points (0, 0), (3, 4), (3, 10) give 0, 5, 11.
  std::vector<double> lengths(1, 0);
  for (int i = 1; i < n; i++)
    lengths.push_back(lengths.back() + distance(points[i - 1], points[i]));
  return lengths;
}

// Spaces m points evenly along the polyline, and returns the positions of all but the first.
std::vector<Place> evenPlaces(const std::vector<double> &lengths, int m) {
  std::vector<Place> places;
  // Slightly too short, so that rounding cannot move the last point beyond the end.
  const double step = (lengths.back() - 1e-6) / (m - 1);
  for (int i = 1; i < m; i++) {
    const double target = i * step;
    // Leaving out the first and last lengths keeps `end` within 1 ... n - 1, even if no length
    // reaches the target. For lengths 0, 5, 11 and m = 3, the first target is about 5.5, so end is
    // 2 and the fraction about 0.5 / 6.
    const auto found = std::lower_bound(lengths.begin() + 1, lengths.end() - 1, target);
    const int end = int(found - lengths.begin());
    const double segment = lengths[end] - lengths[end - 1];
    // Repeated points make a segment of length 0, which must not be divided by.
    places.push_back({end, segment > 0 ? (target - lengths[end - 1]) / segment : 0});
  }
  return places;
}

template <class T>
void resample(T *items, int n, const std::vector<Place> &places) {
  // The new items overwrite old ones that are still needed, so the interpolation reads a copy. The
  // first item is skipped and keeps its value.
  const std::vector<T> before(items, items + n);
  for (const Place &place : places)
    *++items = between(before[place.end - 1], before[place.end], place.fraction);
}

Fvector2d moved(Fvector2d p, double by) {
  return {float(p.x + by), float(p.y + by)};
}
Fvector3d moved(Fvector3d p, double by) {
  return {float(p.x + by), float(p.y + by), float(p.z + by)};
}

// A single point gives no direction, so it becomes a short diagonal line.
template <class Point>
void spread(Point *points, int m) {
  for (int i = 1; i < m; i++) points[i] = moved(points[i - 1], 1e-4);
}

}  // namespace

void Fvector2dredistribute1d(Fvector2d *points, int m, int n) {
  if (n < 2) return spread(points, m);
  resample(points, n, evenPlaces(arcLengths(points, n), m));
}

void Fvector3dredistribute1d(Fvector3d *points, int m, int n) {
  if (n < 2) return spread(points, m);
  const std::vector<double> lengths = arcLengths(points, n);
  // Work continues after the warning: every fraction becomes 0, and all m points coincide with the
  // first.
  if (lengths.back() <= 0) puts("Warning:length <= 0");
  resample(points, n, evenPlaces(lengths, m));
}

void Fvector3dinterpCurve1d(Fvector3d *points, Fvector3d *vectors, float *values, int m, int n) {
  if (n < 2) return spread(points, m);
  const std::vector<double> lengths = arcLengths(points, n);
  if (lengths.back() == 0) puts("Warning:length = 0");
  const std::vector<Place> places = evenPlaces(lengths, m);
  resample(points, n, places);
  resample(vectors, n, places);
  resample(values, n, places);
  // Interpolation shortens unit vectors: halfway between (1, 0, 0) and (0, 1, 0) the length is
  // only 0.71. The loop includes vector 0, which resample did not touch.
  for (int i = 0; i < m; i++) vectors[i] = dividedByLength(vectors[i], Fvector3dmag(vectors[i]));
}

void Fvector3dnorms2d(int rows, int cols, const Fvector3d *const *P, Fvector3d **N) {
  for (int i = 1; i < rows - 1; i++)
    for (int j = 1; j < cols - 1; j++) {
      // The order of the factors sets the side: a row step along x and a column step along y give
      // a normal along +z.
      const Fvector3d normal = crossProduct(P[i + 1][j] - P[i][j], P[i][j + 1] - P[i][j]);
      N[i][j] = dividedByLength(normal, float(Fvector3dmag(normal)));
    }
}

void cartesianToSpherical(Fsphere *out, const Fvector3d *in, int n) {
  for (int i = 0; i < n; i++) {
    const Fvector3d p = in[i];
    const float radius = float(Fvector3dmag(p));
    // The polar angle is measured from the z axis. The origin has no direction, so both angles are
    // set to 0 instead of dividing by 0.
    const double polar = radius == 0 ? 0 : std::acos(double(p.z) / radius);
    const double azimuth = radius == 0 ? 0 : std::atan2(double(p.y), double(p.x));
    out[i] = {radius, float(polar * 180 / M_PI), float(azimuth * 180 / M_PI)};
  }
}
