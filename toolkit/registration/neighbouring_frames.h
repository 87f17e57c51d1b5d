// An additional pass for the joint registration of a grey-level series.
#pragma once

#include "registration/intensity-series/joint_matching.h"

// For each frame, aligns the frames before and after it to this frame. The first frame of the
// series never moves, and no frame is aligned to it.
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
