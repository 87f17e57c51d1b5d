// The elastic body: sweep by sweep, the position of each grid point is relaxed towards the balance
// of elasticity, landmark springs and the forces of the current stage.
#pragma once

#include <vector>

#include "lib/numeric/lanes.h"
#include "lib/program/ordered_pipeline.h"
#include "pressure-warp/landmarks.h"

// `position` contains the current position (row, column, slice) of each grid point. Points on the
// grid's faces never move.
struct Body {
  const Settings &settings;
  Volume<Spring> springs;
  Volume<Lanes> position;
};

// The terms that a stage adds to the equation at one grid point. Vectors are (row, column, slice).
struct PointTerms {
  Lanes force = {};
  float hold = 0;  // weight of a second spring; its pull is included in `force`

  // For tissue with uneven stiffness, which needs relax<Real, true>.
  float stiffness = 1;
  Lanes growth = {};  // increase in stiffness to the next grid point along each axis
};

// The movement of a point in one sweep: `alone`, plus multiples of movements already made in the
// same row. `before` and `others` are the factors.
struct PointChange {
  Lanes alone;
  Lanes before;  // for the previous point's movement, component by component
  Lanes others;  // for this point's own movement: effect of x on y, x on z, y on z
};

class Equation {
 public:
  explicit Equation(const Body &body)
      : L_(body.settings.laplacian),
        M_(L_ / 2),
        omega_(body.settings.omega),
        row_(body.position.columns()),
        slice_(row_ * body.position.rows()) {}

  // `u` points to the grid point's position. All terms are differences of positions, which are
  // exactly 0 where the body is only shifted. Otherwise, rounding errors would make the body creep.
  template <bool uneven>
  PointChange change(const Lanes *u, const Spring &spring, const PointTerms &terms) const {
    const Lanes here = u[0], down = u[row_] - here, right = u[1] - here, up = u[slice_] - here;
    const float L = L_ * terms.stiffness, M = M_ * terms.stiffness, own = 2 * L + M, both = L + M;
    Lanes pull = terms.force;
    Lanes diagonal = Lanes{} + (8 * L + 2 * M + spring.tied + terms.hold);
    PointChange change = {{}, {L, own, L, 0}, {both, both, both, 0}};
    if (spring.tied) pull += Lanes{spring.target[0], spring.target[1], spring.target[2]} - here;

    if constexpr (uneven) {
      const Lanes g = terms.growth, x = down - Lanes{1, 0, 0}, y = right - Lanes{0, 1, 0},
                  z = up - Lanes{0, 0, 1};
      pull += L_ * (x * g[0] + y * g[1] + z * g[2] + Lanes{sum(x * g), sum(y * g), sum(z * g)}) +
              M_ * (x[0] + y[1] + z[2]) * g;
      diagonal += (L_ + M_) * g + L_ * sum(g);
      change.others -= L_ * Lanes{g[0], g[0], g[1]} + M_ * Lanes{g[1], g[2], g[2]};
    }

    pull += Lanes{own, L, L} * (down + (u[-row_] - here)) +
            Lanes{L, own, L} * (right + (u[-1] - here)) +
            Lanes{L, L, own} * (up + (u[-slice_] - here));
    // Mixed differences along two axes. The fourth lane is 0.
    const Lanes downRight = u[row_ + 1] - u[row_] - right, downUp = u[row_ + slice_] - u[row_] - up,
                rightUp = u[slice_ + 1] - u[slice_] - right;
    pull += both * (__builtin_shufflevector(downRight, downRight, 1, 0, 3, 3) +
                    __builtin_shufflevector(downUp, downUp, 2, 3, 0, 3) +
                    __builtin_shufflevector(rightUp, rightUp, 3, 2, 1, 3));

    const Lanes rate = omega_ / diagonal;
    change.alone = rate * pull;
    change.before *= rate;
    change.others *= Lanes{rate[1], rate[2], rate[2]};
    return change;
  }

 private:
  static float sum(Lanes v) { return v[0] + v[1] + v[2]; }

  const float L_, M_, omega_;
  const ptrdiff_t row_, slice_;
};

// Moves the points of a row in order. Each change depends on the previous ones.
template <class Real>
void moveRow(Lanes *positions, const std::vector<PointChange> &changes) {
  Real x = 0, y = 0, z = 0;
  for (size_t j = 1; j + 1 < changes.size(); j++) {
    const PointChange &c = changes[j];
    x = c.alone[0] + c.before[0] * x;
    y = c.alone[1] + c.before[1] * y + c.others[0] * x;
    z = c.alone[2] + c.before[2] * z + c.others[1] * x + c.others[2] * y;
    positions[j] += Lanes{float(x), float(y), float(z)};
  }
}

// Runs several sweeps at the same time, each at least two slices behind the previous one. The
// result is the same as if the sweeps ran one after another, and announce(sweep) is called in
// order. Each thread calls makeTerms() for its own function terms(sweep, slice, row, column), which
// returns PointTerms. Real is the type in which changes are passed along a row.
template <class Real, bool uneven = false, class Announce, class MakeTerms>
void relax(Body &body, int sweeps, Announce announce, MakeTerms makeTerms) {
  const Equation equation(body);
  const int n = body.settings.gridSide, slices = body.settings.gridSlices;
  orderedPipeline(sweeps, slices, 1, [&] {
    return [&, terms = makeTerms(), changes = std::vector<PointChange>(n)](int sweep,
                                                                           int k) mutable {
      if (k == 0) announce(sweep);
      if (k == 0 || k == slices - 1) return;
      for (int i = 1; i < n - 1; i++) {
        Lanes *const positions = body.position[k][i];
        const Spring *const springs = body.springs[k][i];
        for (int j = 1; j < n - 1; j++)
          changes[j] = equation.change<uneven>(positions + j, springs[j], terms(sweep, k, i, j));
        moveRow<Real>(positions, changes);
      }
    };
  });
}

// Whether the log announces this sweep.
bool isFifth(int counter, int sweeps);

// The solver's first stage, driven by landmarks only. Returns the number of the next stage's first
// sweep.
int warp(Body &body);
