// A synthetic sequence, and a plain implementation of the steps that smooth its fields. The
// programs' own smoothing must agree with it in every bit.
#pragma once

#include <cmath>
#include <cstring>
#include <random>

#include "registration/tissue-series/sequence_smoothing.h"
#include "tests/support/support.h"

namespace plain {

constexpr int side = 9, slices = 6, frames = 4;

using Vectors = std::vector<Fvector3d>;
using Place = Ivector3d;  // row, column, slice

inline std::vector<Place> allPlaces() {
  std::vector<Place> places;
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < side; i++)
      for (int j = 0; j < side; j++) places.push_back({i, j, k});
  return places;
}

inline int whole(float coordinate, int n) {
  return std::min(std::max(int(coordinate + 0.5), 0), n - 1);
}
inline Place nearest(const Fvector3d &p) {
  return {whole(p.x, side), whole(p.y, side), whole(p.z, slices)};
}
inline Fvector3d position(const Place &p) {
  return {float(p.x), float(p.y), float(p.z)};
}

struct Series {
  std::vector<Volume<Fvector3d>> fields;
  std::vector<Volume<ImgAttribute>> models;
  std::vector<Volume<unsigned char>> masks;
  FieldFrames all;
  AttributeFrames<ImgAttribute> attributes;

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

  // The masks are used in the second half of the run.
  bool isMasked(float ratio, int t, const Place &p) const { return ratio > 0.5 && masks[t][p]; }
  // The smoothing factor for each voxel, inside and outside the masks.
  auto shares(float ratio, const SequenceSmoothing &s) const {
    return [this, ratio, c = s.Laplacian_SmoothCoeff, w = s.Hippo_Weight](int t, const Place &p) {
      return isMasked(ratio, t, p) ? w * c : c;
    };
  }

  // The next position of a track that follows the fields from frame to frame.
  auto alongMotion() {
    return [this](int t, const Place &p) { return nearest(position(p) + at(t - 1, p)); };
  }

  Fvector3d &at(int t, const Place &p) { return fields[t][p]; }
  void pull(int t, const Place &p, const Fvector3d &target, float share) {
    Fvector3d &v = at(t, p);
    v = v + (target - v) * share;
    clampToVolume(v, {p.x, p.y, p.z}, side, side, slices);
  }
  Fvector3d mean(int t, const Place &p) {
    Fvector3d sum = {};
    int count = 0;
    for (const Ivector3d &o : offsetsByShell(3)) {
      const Place q = p + o;
      if ((!o.x && !o.y && !o.z) || !fields[t].contains(q)) continue;
      sum = sum + at(t, q);
      count++;
    }
    return sum / float(count);
  }

  // Pulls all vectors, except in the frames before `first`, towards the mean of their neighbours.
  template <class Share>
  void smoothFrames(int first, Share share) {
    for (int t = first; t < frames; t++)
      for (const Place &p : allPlaces())
        if (const float factor = share(t, p)) pull(t, p, mean(t, p), factor);
  }
  // Pulls the vectors along each track towards their weighted mean over time. next(t, p) returns
  // the voxel of frame t that follows voxel p of the previous frame.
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
  // Pulls each vector towards filter(means, t), where `means` are the means of its neighbours in
  // all frames.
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

// Applies `smooth` and `plain` to equal series and compares the results.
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

}  // namespace plain
