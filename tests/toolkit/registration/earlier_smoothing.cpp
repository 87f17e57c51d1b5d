/*
 * Compares smoothing functions for sequences and for cycles with their steps spelled out in plain
 * code. Each check gives expectSame a label, a call of the function and the expected steps, both
 * acting on a Series. The ratio and the rate decide which steps are expected.
 */
#include "toolkit/registration/earlier_smoothing.h"

#include "tests/registration/tissue-series/plain_smoothing.h"

using namespace plain;

TEST(EarlierSmoothing, OfSequencesDoesItsSteps) {
  SequenceSmoothing s;
  for (float ratio : {0.5f, 0.8f}) {
    const auto sequence = [=](Series &series) {
      return SmoothedSequence{series.all, series.attributes, series.masks, ratio, nullptr};
    };
    expectSame(
        "Dec30", [&](Series &series) { SmoothDeformationField_Dec30(sequence(series), s); },
        [&](Series &series) {
          series.smoothTogether(series.shares(ratio, s), [](const Vectors &means, int t) {
            return Series::average(means, t, 1, 0.5, false);
          });
        });
    SequenceSmoothing weighted = s;
    weighted.T_weig = 0.7f;
    expectSame(
        "Dec2", [&](Series &series) { SmoothDeformationField_Dec2(sequence(series), weighted); },
        [&](Series &series) {
          const float w = weighted.T_weig;
          const int last = frames - 1;
          series.smoothTogether(series.shares(ratio, s), [=](const Vectors &m, int t) {
            // The weights add up to 1 + 2w in every frame, 2.4 for w = 0.7. The first and last
            // frames take over the share of their missing neighbour, 1.7 against 0.7, so a
            // constant track stays constant.
            const Fvector3d sum = t == 0      ? m[1] * w + m[0] * (1 + w)
                                  : t == last ? m[last - 1] * w + m[last] * (1 + w)
                                              : m[t - 1] * w + m[t] + m[t + 1] * w;
            return sum / (1 + 2 * w);
          });
        });
  }
}

TEST(EarlierSmoothing, OfCyclesDoesItsSteps) {
  SeriesSmoothing s;
  s.AdaptiveSmoothing = true;
  // The chained assignment gives the setting and the expected steps the same 0.3.
  const float c = s.Laplacian_SmoothCoeff_Spatial,
              temporal = s.Laplacian_SmoothCoeff_Temporal = 0.3f;
  const auto everywhere = [=](int, const Place &) { return c; };
  expectSame(
      "record",
      [&](Series &series) { SmoothDeformationField_record(series.all, series.attributes, s); },
      [&](Series &series) {
        for (Fvector3d &v : series.fields[0]) v = {};
        series.smoothFrames(
            1, [&](int t, const Place &p) { return series.models[t][p].Edge ? c / 15 : c; });
        series.smoothTracks(1, temporal, 1, 0.5, true, false, stay);
      });
  for (float ratio : {0.5f, 0.9f})
    for (float rate : {1, 4})
      expectSame(
          "Record",
          [&](Series &series) { SmoothDeformationField_Record(series.all, rate, ratio, s); },
          [&](Series &series) {
            series.smoothFrames(0, everywhere);
            const bool late = ratio > 0.8;
            if (late)
              series.smoothTracks(0, temporal, 1, 0.5, true, false, series.alongMotion(), true);
            // Ratio 0.5 goes on to the pairs only at rate 1, while ratio 0.9 does so at both
            // rates.
            if (!late && rate == 4) return;
            for (const Place &p : allPlaces())
              for (auto [a, b] :
                   {std::pair(0, 3), std::pair(3, 0), std::pair(1, 2), std::pair(2, 1)}) {
                const Fvector3d u = series.at(a, p), q = position(p) + u;
                // The cast truncates towards zero, so -1.2 becomes int(-0.7) and lands on index 0,
                // not outside.
                const Place w = {int(q.x + 0.5), int(q.y + 0.5), int(q.z + 0.5)};
                if (!series.fields[b].contains(w)) continue;
                Fvector3d &v = series.at(b, w);
                // This pulls v towards -u, the way back: with u = 1, v = 0 and a factor of 0.3, v
                // becomes -0.3. The update is in place, so the order of voxels and pairs matters.
                v = v + (Fvector3d{} - u - v) * (late ? temporal : c);
              }
          });
}
