// Compares the smoothing of a series with a plain implementation of the same steps.
#include "registration/engine/series_smoothing.h"

#include <cmath>
#include <random>

#include "lib/volume/neighbourhood.h"
#include "tests/support/support.h"

namespace {

constexpr int side = 7, slices = 5;

struct Series {
  std::vector<Volume<Fvector3d>> fields, residuals;
  std::vector<Volume<ImgAttribute>> attributes;

  explicit Series(int frames) {
    // The seed is fixed, so that two series with the same number of frames are equal. The
    // comparison below needs this: it smooths one of them plainly and the other with the tested
    // function.
    std::mt19937 random(5);
    std::uniform_real_distribution<float> component(-3, 3);
    for (int t = 0; t < frames; t++) {
      for (auto *volumes : {&fields, &residuals}) {
        volumes->emplace_back(side, side, slices);
        for (Fvector3d &v : volumes->back())
          v = {component(random), component(random), component(random)};
      }
      attributes.emplace_back(side, side, slices);
      // Edge becomes 1 at about half of the voxels and 0 at the others, so both branches of the
      // adaptive smoothing occur.
      for (ImgAttribute &a : attributes.back()) a.Edge = component(random) > 0;
    }
  }
};

Fvector3d pulled(const Fvector3d &v, const Fvector3d &target, float share, int k, int i, int j) {
  // A share of 0 keeps v and a share of 1 replaces it by the target. The limit applies to the
  // position, voxel plus displacement, which is why the voxel is passed too, as row, column and
  // slice.
  Fvector3d result = v + (target - v) * share;
  clampToVolume(result, {i, j, k}, side, side, slices);
  return result;
}

// The plain implementation: visits one voxel after the other and reads all voxels of the cube
// around it.
void smoothPlainly(Series &series, float ratio, const SeriesSmoothing &s, bool residuals) {
  const int frames = series.fields.size(), times = s.SmoothingTimes;
  // With 4 times, weaker is (3 - 2 * 0.8825) / 4 = 0.309, and with one time it stays 1. fading
  // starts at a ratio of 0.8 with 1.01 and falls to 0.01 at a ratio of 1. A ratio of 0.9 gives
  // 0.01 + 0.1 / 0.2 = 0.51.
  const float weaker = s.AdaptiveSmoothing && times > 1
                           ? (3 - 2 * std::exp(-times * times / 128.0)) / times
                           : 1.0,
              fading = s.fadesLate && ratio >= 0.8f ? 0.01 + (1 - ratio) / (1 - 0.8f) : 1.0;
  auto share = [&](float factor, int t, int k, int i, int j) {
    // The ratio is a float and 0.1 a double. The float 0.1f is slightly larger than 0.1, so the
    // test's lower ratio passes this condition as well.
    const bool adaptive =
        ratio > 0.1 && s.AdaptiveSmoothing && series.attributes[t][k][i][j].Edge != 0;
    return adaptive ? factor * weaker : factor;
  };
  auto forAll = [](auto visit) {
    for (int k = 0; k < slices; k++)
      for (int i = 0; i < side; i++)
        for (int j = 0; j < side; j++) visit(k, i, j);
  };
  // Frame 0 is the reference and has no displacement. It must be cleared before the smoothing over
  // time, which reads it if the series is cyclic.
  for (Fvector3d &v : series.fields[0]) v = {};
  for (int t = 1; t < frames; t++)
    forAll([&](int k, int i, int j) {
      // The field is smoothed in place: a voxel sees the new values of the neighbours visited
      // before it and the old values of the others. The result therefore depends on the order of
      // slices, rows and columns in forAll.
      Volume<Fvector3d> &field = series.fields[t];
      double x = 0, y = 0, z = 0, n = 0;
      for (const Ivector3d &o : offsetsByShell(3)) {
        const Ivector3d p = Ivector3d{i, j, k} + o;
        // The voxel itself does not count towards the mean. At the faces fewer neighbours remain,
        // so n is counted instead of assumed.
        if (!field.contains(p) || (!o.x && !o.y && !o.z)) continue;
        const Fvector3d &v = field[p];
        x += v.x;
        y += v.y;
        z += v.z;
        n++;
      }
      Fvector3d mean = {float(x / n), float(y / n), float(z / n)};
      // The target is the displacement that equals the neighbours' mean once the residual is added
      // to it.
      if (residuals) mean = mean - series.residuals[t][k][i][j];
      field[k][i][j] = pulled(field[k][i][j], mean,
                              share(fading * s.Laplacian_SmoothCoeff_Spatial, t, k, i, j), k, i, j);
    });
  forAll([&](int k, int i, int j) {
    // The means of all frames are computed before any frame changes. Otherwise frame 2 would be
    // averaged with the smoothed frame 1. means[0] stays unused.
    std::vector<Fvector3d> means(frames);
    for (int t = 1; t < frames; t++) {
      float weights = 0;
      for (int step = -1; step <= 1; step++) {
        int from = t + step;
        // In a cyclic series of 4 frames, frame 3 has the neighbours 2 and 0. With 2 frames, frame
        // 0 is both neighbours of frame 1 and counts twice. In an open series frame 0 is left out,
        // and frame 1 has no earlier neighbour.
        if (s.ends == Ends::cyclic)
          from = (from + frames) % frames;
        else if (from < 1 || from >= frames)
          continue;
        // The frame itself weighs 1 and a neighbour exp(-0.5) = 0.606531. Dividing by the sum of
        // the weights used keeps the mean right where a neighbour is left out.
        const float weight = std::exp(-step * step / 2.0);
        means[t] = means[t] + series.fields[from][k][i][j] * weight;
        weights += weight;
      }
      means[t] = means[t] / weights;
    }
    for (int t = 1; t < frames; t++) {
      Fvector3d &v = series.fields[t][k][i][j];
      v = pulled(v, means[t], share(s.Laplacian_SmoothCoeff_Temporal, t, k, i, j), k, i, j);
      const bool face = !k || !i || !j || k == slices - 1 || i == side - 1 || j == side - 1;
      // These come after the pull, because it could bring back a displacement at a face or across
      // slices.
      if (s.holdsFaces && face) v = {};
      if (s.withinSlices) v.z = 0;
    }
  });
}

}  // namespace

TEST(SeriesSmoothing, EqualsThePlainImplementation) {
  const auto form = [](bool fadesLate, Ends ends, bool holdsFaces, bool withinSlices) {
    SeriesSmoothing s;
    s.Laplacian_SmoothCoeff_Temporal = 0.4f;
    s.fadesLate = fadesLate;
    s.ends = ends;
    s.holdsFaces = holdsFaces;
    s.withinSlices = withinSlices;
    return s;
  };
  const SeriesSmoothing forms[] = {
      form(true, Ends::open, false, false), form(false, Ends::open, true, true),
      form(false, Ends::open, true, false), form(false, Ends::cyclic, true, false)};
  for (SeriesSmoothing s : forms)
    for (int frames : {1, 2, 4})
      for (float ratio : {0.1f, 0.9f})
        for (int times : {0, 1, 4}) {
          // 0 turns the adaptive smoothing off, 1 turns it on with an unchanged factor, and 4
          // weakens it to 0.309. The runs with 4 also use residuals.
          s.AdaptiveSmoothing = times > 0;
          s.SmoothingTimes = times;
          const bool residuals = times == 4;
          Series expected(frames), series(frames);
          smoothPlainly(expected, ratio, s, residuals);
          FieldFrames fields;
          AttributeFrames<ImgAttribute> attributes;
          for (int t = 0; t < frames; t++) {
            fields.push_back(&series.fields[t]);
            attributes.push_back(&series.attributes[t]);
          }
          // An empty vector stands for a run without residuals. The plain implementation gets the
          // flag instead.
          if (!residuals) series.residuals.clear();
          // The function prints its progress, which would clutter the output of these many runs.
          testing::internal::CaptureStdout();
          SmoothDeformationField(fields, attributes, ratio, s, series.residuals);
          testing::internal::GetCapturedStdout();
          float worst = 0;
          for (int t = 0; t < frames; t++)
            for (size_t v = 0; v < series.fields[t].size(); v++) {
              const Fvector3d d = series.fields[t].data()[v] - expected.fields[t].data()[v];
              worst = std::max({worst, std::abs(d.x), std::abs(d.y), std::abs(d.z)});
            }
          EXPECT_LT(worst, 1e-5) << frames << " frames, ratio " << ratio << ", times " << times;
        }
}

TEST(SeriesSmoothing, PrintsItsFactors) {
  Series series(2);
  SeriesSmoothing s;
  s.AdaptiveSmoothing = true;
  s.SmoothingTimes = 2;
  testing::internal::CaptureStdout();
  SmoothDeformationField<ImgAttribute>({&series.fields[0], &series.fields[1]},
                                       {&series.attributes[0], &series.attributes[1]}, 0.5, s);
  const std::string log = testing::internal::GetCapturedStdout();
  // The weights are exp(-0.5) and 1. With 2 times, the weaker factor is (3 - 2 * exp(-4 / 128)) /
  // 2 = 0.530767, and 0.58 * 0.530767 = 0.307845. A ratio of 0.5 is too low for any fading.
  EXPECT_EQ(log,
            "smoothing deformation field ...\ntotal 27 in the search area!\n"
            "Suggested Weights on t Directions ... \n-1:  0.606531\n 0:  1.000000\n 1:  0.606531\n"
            "LocalRatio=0.580000  AdpRatio=0.307845\n\nLocalRatio=0.580000  AdpRatio=0.307845\n\n"
            "Smoothing on t dimension!\nSmoothing finished!\nEnd\n");
}
