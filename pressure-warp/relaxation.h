// The elastic body: every grid point's position is relaxed, sweep after sweep, towards the balance
// of elasticity, landmarks and the forces of the stage at hand.
#pragma once

#include <vector>

#include "lib/numeric/lanes.h"
#include "lib/program/ordered_pipeline.h"
#include "pressure-warp/landmarks.h"

// The position (row, column, slice) of every grid point. The grid's faces are held, all other
// points move.
struct Body {
  const Settings &settings;
  Volume<Spring> springs;
  Volume<Lanes> position;
};

// What a stage adds at one grid point; vectors go along rows, columns and slices.
struct PointTerms {
  Lanes force = {};
  float hold = 0;  // of a further spring, whose pull is part of the force

  // Only where the tissue is not equally stiff everywhere.
  float stiffness = 1;
  Lanes growth = {};  // of the stiffness, to the next grid point
};

// How a point's position changes in a sweep: by `alone` when nothing in its row had moved yet, and
// by these shares of what has.
struct PointChange {
  Lanes alone;
  Lanes before;  // of the same component's change at the point before
  Lanes others;  // y for x, z for x and z for y, at this point
};

class Equation {
 public:
  explicit Equation(const Body &body)
      : L_(body.settings.laplacian),
        M_(L_ / 2),
        omega_(body.settings.omega),
        row_(body.position.columns()),
        slice_(row_ * body.position.rows()) {}

  // All terms are differences of positions: these vanish exactly where the body is only shifted,
  // and rounding does not make it creep.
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
    // Along two axes at once. The fourth lane is 0.
    typedef int Order __attribute__((vector_size(16)));
    const Lanes downRight = u[row_ + 1] - u[row_] - right, downUp = u[row_ + slice_] - u[row_] - up,
                rightUp = u[slice_ + 1] - u[slice_] - right;
    pull += both * (__builtin_shuffle(downRight, Order{1, 0, 3, 3}) +
                    __builtin_shuffle(downUp, Order{2, 3, 0, 3}) +
                    __builtin_shuffle(rightUp, Order{3, 2, 1, 3}));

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

// Moves the points of a row one after another, each with the changes before it.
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

// Every thread asks makeTerms() for terms(sweep, slice, row, column) of its own. A sweep uses what
// it and the one before have changed, and follows that two slices behind: the result is that of one
// sweep after another. announce(sweep) is called in this order, too. Changes are held as Real.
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

// Whether a line tells the user that this sweep begins.
bool isFifth(int counter, int sweeps);

// The first stage: only the landmarks pull. Returns the number of the next stage's first sweep.
int warp(Body &body);
