// A further pass for the joint registration of a grey-level series.
#pragma once

#include "registration/intensity-series/joint_matching.h"

// Lets neighbouring frames move each other.
template <class Rules>
void AffinDeform3D_SameSubj(const Rules &rules, Series &series, int resolution) {
  jointPass(
      rules, series, resolution, "SameSubj",
      [&](const StepPlan<Rules> &plan, int frame) {
        std::vector<Visit> visits;
        for (int neighbour : {frame - 1, frame + 1}) {
          if (neighbour < 1 || neighbour >= series.frames()) continue;
          const auto further = moveFrame(series, plan, neighbour, {{frame, 0}});
          visits.insert(visits.end(), further.begin(), further.end());
        }
        return visits;
      },
      false);
}
