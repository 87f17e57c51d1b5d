// Compares all ways to smooth a sequence's fields with a plain implementation of the same steps.
#include "registration/tissue-series/cycle_smoothing.h"
#include "tests/registration/tissue-series/plain_smoothing.h"

using namespace plain;

TEST(SequenceSmoothing, EqualsThePlainImplementation) {
  WorkingFolder folder;
  // The motion between the frames. Some slices are missing from the second file.
  std::vector<Volume<Fvector3d>> motion;
  // File t holds the field of frame t, counted from 1, while motion is filled from index 0.
  for (int t = 1; t < frames; t++) {
    Series other;
    const std::string name = "Field.1.img.RigSubj" + std::to_string(t) + "ToNext";
    // From slice 4 on, this motion is zero in memory, while the file for t = 2 ends after 4
    // slices. The expected fields therefore treat a missing slice as no motion.
    if (t == 2)
      for (Fvector3d *v = other.fields[t][4][0]; v != other.fields[t].end(); v++) *v = {};
    const size_t stored = (t == 2 ? 4 : slices) * side * side;
    // This has to come before the move below, which takes the field out of other.
    writeFile(name, Vectors(other.fields[t].begin(), other.fields[t].begin() + stored));
    motion.push_back(std::move(other.fields[t]));
  }
  const Correspondences correspondences(frames, side, slices);
  const auto follow = [&](int t, const Place &p) {
    // Field t is at index t - 1, so t must be from 1 to frames - 1.
    return nearest(position(p) + motion[t - 1][p]);
  };

  SequenceSmoothing s;
  const float c = s.Laplacian_SmoothCoeff, h = s.Hippo_Weight * c;
  for (float ratio : {0.5f, 0.51f}) {
    // The parameter hides the outer correspondences, so each caller has to pass either their
    // address or null.
    const auto sequence = [=](Series &series, const Correspondences *correspondences) {
      return SmoothedSequence{series.all, series.attributes, series.masks, ratio, correspondences};
    };
    expectSame(
        "along the subject's motion",
        [&](Series &series) { SmoothDeformationField(sequence(series, &correspondences), s); },
        [&](Series &series) {
          // The order counts: the tracks start from the fields that smoothing within the frames
          // leaves behind.
          series.smoothFrames(0, series.shares(ratio, s));
          series.smoothTracks(0, c, frames, frames, false, true, follow);
        });
    // With null, the expected fields have no smoothing over time at all. The edge-preserving case
    // below differs: without correspondences it still smooths over time.
    expectSame(
        "within the frames",
        [&](Series &series) { SmoothDeformationField(sequence(series, nullptr), s); },
        [&](Series &series) { series.smoothFrames(0, series.shares(ratio, s)); });
    for (bool follows : {false, true}) {
      SequenceSmoothing overTime = s;
      overTime.NoCorrespondence = !follows;
      SmoothingSettings edges;
      // Must equal the number of passes in the plain loop below. Each pass does frames, then
      // tracks, so the second pass starts from fields already smoothed over time.
      edges.SmoothingTimes = 2;
      expectSame(
          "edge-preserving",
          [&](Series &series) {
            SmoothDeformationField_edgePreseving(
                sequence(series, follows ? &correspondences : nullptr), overTime, edges);
          },
          [&](Series &series) {
            for (int pass = 0; pass < 2; pass++) {
              series.smoothFrames(0, [&](int t, const Place &p) {
                const ImgAttribute &a = series.models[t][p];
                // The order of the cases matters: Tiss 0 wins over the mask, and the mask over the
                // edge. A masked voxel with Edge 100 gets h, not c / 100.
                if (a.Tiss == 0) return 0.0f;
                if (series.isMasked(ratio, t, p)) return h;
                return a.Edge == 100 || a.Edge == 180 ? c / 100 : c;
              });
              // When nothing is followed, a track stays at the same place p from frame to frame.
              series.smoothTracks(0, c, frames, frames, false, true, [&](int t, const Place &p) {
                return follows ? follow(t, p) : p;
              });
            }
          });
    }
  }
}

TEST(CycleSmoothing, EqualsThePlainImplementation) {
  SeriesSmoothing s;
  // The second declarator also changes s, so smoothMotion and the plain steps use the same 0.3.
  const float c = s.Laplacian_SmoothCoeff_Spatial,
              temporal = s.Laplacian_SmoothCoeff_Temporal = 0.3f;
  const auto everywhere = [=](int, const Place &) { return c; };
  expectSame(
      "along the motion", [&](Series &series) { smoothMotion(series.all, s); },
      [&](Series &series) {
        series.smoothFrames(0, everywhere);
        series.smoothTracks(0, temporal, 1, 0.5, true, false, series.alongMotion());
      });
}

TEST(CycleSmoothing, ComputesTheDifferenceFromTheNeighbours) {
  Series series;
  testing::internal::CaptureStdout();
  const auto differences = DifferenceOfInitialDeformationFieldFromLastResolution(series.all);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "total 27 in the search area!\n");
  for (const Place &p : allPlaces())
    for (int t = 0; t < frames; t++) {
      // Frame 0 is expected to be exactly zero; the other frames hold the mean minus the voxel's
      // own vector.
      const Fvector3d expected = t ? series.mean(t, p) - series.at(t, p) : Fvector3d{};
      // Comparing bytes allows no tolerance: another order of rounding, or -0 in place of 0, would
      // fail.
      EXPECT_EQ(memcmp(&differences[t][p], &expected, sizeof expected), 0);
    }
}
