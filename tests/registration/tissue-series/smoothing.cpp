// Every smoothing of a sequence's fields against the same steps written down plainly: the bits must
// agree.
#include <cmath>
#include <cstring>
#include <random>

#include "registration/tissue-series/cycle_smoothing.h"
#include "registration/tissue-series/sequence_smoothing.h"
#include "tests/support/support.h"

namespace {

constexpr int side = 9, slices = 6, frames = 4;

using Vectors = std::vector<Fvector3d>;
using Place = Ivector3d;  // row, column, slice

std::vector<Place> allPlaces() {
  std::vector<Place> places;
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < side; i++)
      for (int j = 0; j < side; j++) places.push_back({i, j, k});
  return places;
}

int whole(float coordinate, int n) {
  return std::min(std::max(int(coordinate + 0.5), 0), n - 1);
}
Place nearest(const Fvector3d &p) {
  return {whole(p.x, side), whole(p.y, side), whole(p.z, slices)};
}
Fvector3d position(const Place &p) {
  return {float(p.x), float(p.y), float(p.z)};
}

struct Series {
  std::vector<Volume<Fvector3d>> fields;
  std::vector<Volume<ImgAttribute>> models;
  std::vector<Volume<unsigned char>> masks;
  FieldFrames all;
  AttributeFrames attributes;

  Series() {
    std::mt19937 random(11);
    std::uniform_real_distribution<float> component(-2, 2);
    for (int t = 0; t < frames; t++) {
      fields.emplace_back(side, side, slices);
      models.emplace_back(side, side, slices);
      masks.emplace_back(side, side, slices);
      for (Fvector3d &v : fields[t]) v = {component(random), component(random), component(random)};
      const unsigned char edges[] = {0, 100, 180, 255};
      for (ImgAttribute &a : models[t])
        a = {edges[random() % 4], (unsigned char)(random() % 3), 0, 0, 0};
      for (unsigned char &m : masks[t]) m = random() % 3 == 0;
    }
    for (int t = 0; t < frames; t++) {
      all.push_back(&fields[t]);
      attributes.push_back(&models[t]);
    }
  }

  Fvector3d &at(int t, const Place &p) { return fields[t][p.z][p.x][p.y]; }
  void pull(int t, const Place &p, const Fvector3d &target, float share) {
    Fvector3d &v = at(t, p);
    v = v + (target - v) * share;
    clampToVolume(v, p.x, p.y, p.z, side, side, slices);
  }
  Fvector3d mean(int t, const Place &p) {
    Fvector3d sum = {};
    int count = 0;
    for (const Ivector3d &o : offsetsByShell(3)) {
      const Place q = p + o;
      if ((!o.x && !o.y && !o.z) || !fields[t].contains(q.z, q.x, q.y)) continue;
      sum = sum + at(t, q);
      count++;
    }
    return sum / float(count);
  }

  // Pulls the vectors of the frames from `first` on to the means around them.
  template <class Share>
  void smoothFrames(int first, Share share) {
    for (int t = first; t < frames; t++)
      for (const Place &p : allPlaces())
        if (const float factor = share(t, p)) pull(t, p, mean(t, p), factor);
  }
  // Pulls those along tracks to their weighted means. next(t, p) is where one goes from p to t.
  template <class Next>
  void smoothTracks(int first, float factor, int reach, double sigma, bool cyclic, bool positions,
                    Next next, bool closes = false) {
    for (const Place &start : allPlaces()) {
      std::vector<Place> track = {start};
      for (int t = 1; t < frames; t++) track.push_back(next(t, track.back()));
      Vectors vectors;
      for (int t = 0; t < frames; t++)
        vectors.push_back(positions ? position(track[t]) + at(t, track[t]) : at(t, track[t]));
      if (closes) vectors.back() = position(start) - position(track.back());
      for (int t = first; t < frames; t++) {
        const Fvector3d target = average(vectors, t, reach, sigma, cyclic);
        pull(t, track[t], positions ? target - position(track[t]) : target, factor);
      }
    }
  }
  static Fvector3d average(const Vectors &vectors, int t, int reach, double sigma, bool cyclic) {
    Fvector3d sum = {};
    float weights = 0;
    for (int j = t - reach; j <= t + reach; j++) {
      if (!cyclic && (j < 0 || j >= frames)) continue;
      const float weight = std::exp(-(j - t) * (j - t) / (2 * sigma * sigma));
      sum = sum + vectors[(j + frames) % frames] * weight;
      weights += weight;
    }
    return sum / weights;
  }
  // Pulls each vector to what filter(means, t) makes of the means around it in all frames.
  template <class Share, class Filter>
  void smoothTogether(Share share, Filter filter) {
    for (const Place &p : allPlaces()) {
      Vectors means;
      for (int t = 0; t < frames; t++) means.push_back(mean(t, p));
      for (int t = 0; t < frames; t++) pull(t, p, filter(means, t), share(t, p));
    }
  }
};

const auto stay = [](int, const Place &p) { return p; };

// Runs both on equal series, and compares.
template <class Smooth, class Plain>
void expectSame(const char *name, Smooth smooth, Plain plain) {
  Series series, expected;
  testing::internal::CaptureStdout();
  smooth(series);
  testing::internal::GetCapturedStdout();
  plain(expected);
  for (int t = 0; t < frames; t++)
    EXPECT_EQ(memcmp(series.fields[t].data(), expected.fields[t].data(),
                     series.fields[t].size() * sizeof(Fvector3d)),
              0)
        << name << ", frame " << t;
}

}  // namespace

TEST(SequenceSmoothing, EveryFormDoesItsSteps) {
  WorkingFolder folder;
  // Motion between the frames; the second file lacks slices.
  std::vector<Volume<Fvector3d>> motion;
  for (int t = 1; t < frames; t++) {
    Series other;
    const std::string name = "Field.1.img.RigSubj" + std::to_string(t) + "ToNext";
    if (t == 2)
      for (Fvector3d *v = other.fields[t][4][0]; v != other.fields[t].end(); v++) *v = {};
    const size_t stored = (t == 2 ? 4 : slices) * side * side;
    writeFile(name, Vectors(other.fields[t].begin(), other.fields[t].begin() + stored));
    motion.push_back(std::move(other.fields[t]));
  }
  const Correspondences correspondences(frames, side, slices);
  const auto follow = [&](int t, const Place &p) {
    return nearest(position(p) + motion[t - 1][p.z][p.x][p.y]);
  };

  SequenceSmoothing s;
  const float c = s.Laplacian_SmoothCoeff, h = s.Hippo_Weight * c;
  for (float ratio : {0.5f, 0.8f}) {
    const auto masked = [=](Series &series, int t, const Place &p) {
      return ratio > 0.5 && series.masks[t][p.z][p.x][p.y];
    };
    const auto share = [=](Series &series) {
      return [=, &series](int t, const Place &p) { return masked(series, t, p) ? h : c; };
    };
    const auto sequence = [=](Series &series, const Correspondences *correspondences) {
      return SmoothedSequence{series.all, series.attributes, series.masks, ratio, correspondences};
    };
    expectSame(
        "along the subject's motion",
        [&](Series &series) { SmoothDeformationField(sequence(series, &correspondences), s); },
        [&](Series &series) {
          series.smoothFrames(0, share(series));
          series.smoothTracks(0, c, frames, frames, false, true, follow);
        });
    expectSame(
        "within the frames",
        [&](Series &series) { SmoothDeformationField(sequence(series, nullptr), s); },
        [&](Series &series) { series.smoothFrames(0, share(series)); });
    for (bool follows : {false, true}) {
      SequenceSmoothing overTime = s;
      overTime.NoCorrespondence = !follows;
      SmoothingSettings edges;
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
                const ImgAttribute &a = series.models[t][p.z][p.x][p.y];
                if (a.Tiss == 0) return 0.0f;
                if (masked(series, t, p)) return h;
                return a.Edge == 100 || a.Edge == 180 ? c / 100 : c;
              });
              series.smoothTracks(0, c, frames, frames, false, true, [&](int t, const Place &p) {
                return follows ? follow(t, p) : p;
              });
            }
          });
    }
    expectSame(
        "Dec30",
        [&](Series &series) { SmoothDeformationField_Dec30(sequence(series, nullptr), s); },
        [&](Series &series) {
          series.smoothTogether(share(series), [](const Vectors &means, int t) {
            return Series::average(means, t, 1, 0.5, false);
          });
        });
    SequenceSmoothing weighted = s;
    weighted.T_weig = 0.7f;
    expectSame(
        "Dec2",
        [&](Series &series) { SmoothDeformationField_Dec2(sequence(series, nullptr), weighted); },
        [&](Series &series) {
          const float w = weighted.T_weig;
          const int last = frames - 1;
          series.smoothTogether(share(series), [=](const Vectors &m, int t) {
            const Fvector3d sum = t == 0      ? m[1] * w + m[0] * (1 + w)
                                  : t == last ? m[last - 1] * w + m[last] * (1 + w)
                                              : m[t - 1] * w + m[t] + m[t + 1] * w;
            return sum / (1 + 2 * w);
          });
        });
  }
}

TEST(CycleSmoothing, EveryFormDoesItsSteps) {
  SeriesSmoothing s;
  s.AdaptiveSmoothing = true;
  const float c = s.Laplacian_SmoothCoeff_Spatial,
              temporal = s.Laplacian_SmoothCoeff_Temporal = 0.3f;
  const auto everywhere = [=](int, const Place &) { return c; };
  const auto moving = [](Series &series) {
    return [&series](int t, const Place &p) { return nearest(position(p) + series.at(t - 1, p)); };
  };
  expectSame(
      "along the motion", [&](Series &series) { smoothMotion(series.all, s); },
      [&](Series &series) {
        series.smoothFrames(0, everywhere);
        series.smoothTracks(0, temporal, 1, 0.5, true, false, moving(series));
      });
  expectSame(
      "record",
      [&](Series &series) { SmoothDeformationField_record(series.all, series.attributes, s); },
      [&](Series &series) {
        for (Fvector3d &v : series.fields[0]) v = {};
        series.smoothFrames(1, [&](int t, const Place &p) {
          return series.models[t][p.z][p.x][p.y].Edge ? c / 15 : c;
        });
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
            if (late) series.smoothTracks(0, temporal, 1, 0.5, true, false, moving(series), true);
            if (!late && rate == 4) return;
            for (const Place &p : allPlaces())
              for (auto [a, b] :
                   {std::pair(0, 3), std::pair(3, 0), std::pair(1, 2), std::pair(2, 1)}) {
                const Fvector3d u = series.at(a, p), q = position(p) + u;
                const Place w = {int(q.x + 0.5), int(q.y + 0.5), int(q.z + 0.5)};
                if (!series.fields[b].contains(w.z, w.x, w.y)) continue;
                Fvector3d &v = series.at(b, w);
                v = v + (Fvector3d{} - u - v) * (late ? temporal : c);
              }
          });
}

TEST(CycleSmoothing, KeepsTheDifferenceFromTheNeighbours) {
  Series series;
  testing::internal::CaptureStdout();
  const auto differences = DifferenceOfInitialDeformationFieldFromLastResolution(series.all);
  EXPECT_EQ(testing::internal::GetCapturedStdout(), "total 27 in the search area!\n");
  for (const Place &p : allPlaces())
    for (int t = 0; t < frames; t++) {
      const Fvector3d expected = t ? series.mean(t, p) - series.at(t, p) : Fvector3d{};
      EXPECT_EQ(memcmp(&differences[t][p.z][p.x][p.y], &expected, sizeof expected), 0);
    }
}
