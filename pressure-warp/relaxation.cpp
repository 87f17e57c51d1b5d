#include "pressure-warp/relaxation.h"

#include <cstdio>

bool isFifth(int counter, int sweeps) {
  return counter > 5 && sweeps >= 5 && counter % (sweeps / 5) == 0;
}

int warp(Body &body) {
  const Settings &s = body.settings;
  if (s.tumour) return s.sweeps;
  // With ventricles, one sweep is enough: the landmarks keep pulling in the next stage.
  const int sweeps = s.ventricles ? std::min(s.sweeps, 1) : s.sweeps;
  const auto announce = [&](int sweep) {
    if (isFifth(sweep, s.sweeps)) printf("COUNTER=%d\n", sweep);
  };
  relax<float>(body, sweeps, announce,
               [] { return [](int, int, int, int) { return PointTerms(); }; });
  return s.ventricles ? s.sweeps + sweeps : s.sweeps;
}
