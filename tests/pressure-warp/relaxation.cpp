/*
 * Checks relax against PlainSweep, a plain double-precision solver of the same equation. Both
 * start from the same random positions, springs and terms, make three sweeps and must then agree
 * at every grid point. PlainSweep copies the positions but only refers to the settings, springs
 * and terms, so these must outlive it.
 */
#include "pressure-warp/relaxation.h"

#include <gtest/gtest.h>

#include <array>
#include <random>

namespace {

// A plain implementation of the equation: one point and one component at a time.
class PlainSweep {
 public:
  PlainSweep(const Body &body, const std::vector<PointTerms> &terms)
      : settings_(body.settings), springs_(body.springs), terms_(terms) {
    for (int c = 0; c < 3; c++)
      for (const Lanes &position : body.position) u_[c].push_back(position[c]);
  }

  // Points are updated in place, so each one sees the new values of the points before it and the
  // old values of those after it. The faces of the grid are skipped, which also keeps the offsets
  // used in update() inside the arrays.
  void operator()() {
    const int n = settings_.gridSide;
    for (int k = 1; k < settings_.gridSlices - 1; k++)
      for (int i = 1; i < n - 1; i++)
        for (int j = 1; j < n - 1; j++)
          for (int c = 0; c < 3; c++) update((k * n + i) * n + j, c);
  }

  double operator()(int point, int component) const { return u_[component][point]; }

 private:
  void update(int point, int c) {
    const double L = settings_.laplacian, M = L / 2;
    // Component 0 runs along rows, 1 along columns and 2 along slices. With a side of 9, the
    // neighbours are 9, 1 and 81 elements away.
    const int n = settings_.gridSide, step[] = {n, 1, n * n};
    const Spring &spring = springs_.data()[point];
    const PointTerms &t = terms_[point];
    const auto u = [&](int component, int offset) { return u_[component][point + offset]; };
    const double here = u(c, 0), s = t.stiffness;

    double neighbours = 0, cross = u(c, step[c]) + u(c, -step[c]);
    double diagonal = (8 * L + 2 * M) * s + spring.tied + t.hold + (2 * L + M) * t.growth[c];
    double residual = -spring.target[c] - t.force[c] - (2 * L + M) * t.growth[c] * u(c, step[c]) +
                      (3 * M + 2 * L) * t.growth[c];
    for (int a = 0; a < 3; a++) {
      neighbours += u(c, step[a]) + u(c, -step[a]);
      if (a == c) continue;
      cross += u(a, 0) + u(a, step[a] + step[c]) - u(a, step[a]) - u(a, step[c]);
      diagonal += L * t.growth[a];
      residual -= L * t.growth[a] * (u(c, step[a]) + u(a, step[c]) - u(a, 0)) +
                  M * t.growth[c] * (u(a, step[a]) - u(a, 0));
    }
    // The second spring pulls relative to the point's current position, so its weight, `hold`,
    // cancels out here.
    residual += (diagonal - t.hold) * here - L * s * neighbours - (L + M) * s * cross;
    // With L = 1, stiffness 1 and no spring, force, hold or growth, the diagonal is 9. If every
    // component is uniform and component c is h, neighbours is 6h and cross is 2h, so the residual
    // is 9h - 6h - 1.5 * 2h = 0 and the point stays.
    u_[c][point] -= settings_.omega * residual / diagonal;
  }

  const Settings &settings_;
  const Volume<Spring> &springs_;
  const std::vector<PointTerms> &terms_;
  std::array<std::vector<double>, 3> u_;
};

}  // namespace

TEST(Relaxation, AgreesWithAPlainImplementation) {
  Settings s;
  s.gridSide = 9;
  s.gridSlices = 7;
  s.omega = 1.2f;
  std::mt19937 random;
  const auto number = [&] { return random() % 1000 / 1000.0f; };
  for (bool uneven : {false, true}) {
    Body body = {s, Volume<Spring>(9, 9, 7), Volume<Lanes>(9, 9, 7)};
    std::vector<PointTerms> terms(body.position.size());
    for (int k = 0; k < 7; k++)
      for (int i = 0; i < 9; i++)
        for (int j = 0; j < 9; j++) {
          const int point = (k * 9 + i) * 9 + j;
          body.position[k][i][j] = Lanes{i + number(), j + number(), k + number()};
          if (random() % 5 == 0) body.springs[k][i][j] = {1, {4, 5, 3}};
          PointTerms &t = terms[point];
          t.force = Lanes{number(), number(), number()};
          t.hold = random() % 2;
          if (!uneven) continue;
          t.stiffness = 1 + number();
          t.growth = Lanes{number(), number(), number()} - 0.5f;
        }

    // Must be built before relax changes the positions, because it copies them here.
    PlainSweep plain(body, terms);
    const int sweeps = 3;
    for (int n = 0; n < sweeps; n++) plain();
    const auto makeTerms = [&] {
      return [&](int, int k, int i, int j) { return terms[(k * 9 + i) * 9 + j]; };
    };
    if (uneven)
      relax<float, true>(
          body, sweeps, [](int) {}, makeTerms);
    else
      relax<float>(
          body, sweeps, [](int) {}, makeTerms);
    // The faces are compared too, so relax must leave them as they were.
    for (size_t n = 0; n < terms.size(); n++)
      for (int c = 0; c < 3; c++)
        ASSERT_NEAR(body.position.data()[n][c], plain(n, c), 1e-5) << n << " " << c << uneven;
  }
}
