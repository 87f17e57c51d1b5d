// Smoothing of a series' fields over time. Every voxel of the first frame begins a track, which
// passes one voxel in each of the frames. The vectors along it are filtered, and each is pulled
// towards its filtered value.
#pragma once

#include "lib/field/field_files.h"
#include "lib/field/frame_filters.h"
#include "lib/program/ordered_pipeline.h"

// What a rule states. This one's tracks stay at their voxel.
struct TrackRule {
  float factor;
  int firstPulled = 0;  // frames before this one keep their vectors

  // The voxel at which the track from `start` passes frame t, given the one in the frame before.
  Ivector3d voxel(int /*t*/, const Ivector3d & /*start*/, const Ivector3d &before) const {
    return before;
  }
  // Replaces some of the track's vectors before they are filtered.
  void adjust(const std::vector<Ivector3d> & /*track*/, FrameVectors & /*vectors*/) const {}
  // How far the vector is pulled; `voxel` is an index into the frame's data.
  float share(int /*t*/, size_t /*voxel*/) const { return factor; }
  // Whether the positions to which the vectors lead are filtered, instead of the vectors.
  static constexpr bool positions = false;
};

// For tracks that stay at their voxel: none meets another.
constexpr int separateTracks = -1;

// The index nearest to a coordinate among the first n.
inline int nearestOf(float coordinate, int n) {
  const double rounded = coordinate + 0.5;
  return rounded > 0 ? int(std::min<double>(rounded, n - 1)) : 0;
}

// For fields that each lead to the next frame: a track follows them.
struct AlongMotion : TrackRule {
  const FieldFrames &fields;

  Ivector3d voxel(int t, const Ivector3d &, const Ivector3d &p) const {
    const Volume<Fvector3d> &field = *fields[t - 1];
    const Fvector3d &u = field[p.z][p.x][p.y];
    return {nearestOf(p.x + u.x, field.rows()), nearestOf(p.y + u.y, field.columns()),
            nearestOf(p.z + u.z, field.slices())};
  }
};

// `reach` is the greatest distance in rows between a voxel of a track and its start. A filter for
// fewer frames than there are leaves the first ones out.
template <class Rule>
void smoothAlongTracks(const FieldFrames &fields, const GuassianSmooth &filter, int reach,
                       const Rule &rule) {
  const int frames = fields.size(), leftOut = frames - filter.frames(), rows = fields[0]->rows(),
            columns = fields[0]->columns(), slices = fields[0]->slices();
  const int lag = reach == separateTracks ? -rows : 2 * std::min(reach, rows);
  orderedPipeline(slices, rows, lag, [&] {
    return [&, track = std::vector<Ivector3d>(frames), vectors = FrameVectors(frames),
            scratch = FrameVectors()](int slice, int row) mutable {
      const auto origin = [&](int t) {
        const Ivector3d &p = track[t];
        return Rule::positions ? Lanes{float(p.x), float(p.y), float(p.z)} : Lanes{};
      };
      for (int column = 0; column < columns; column++) {
        const Ivector3d start = {row, column, slice};
        Ivector3d p = start;  // kept in registers: reading track[t - 1] back takes longer
        for (int t = 0; t < frames; t++) {
          if (t > 0) p = rule.voxel(t, start, p);
          track[t] = p;
          vectors[t] = origin(t) + toLanes((*fields[t])[p.z][p.x][p.y]);
        }
        rule.adjust(track, vectors);
        filter(vectors.data() + leftOut, scratch);
        for (int t = rule.firstPulled; t < frames; t++) {
          const Ivector3d &p = track[t];
          Fvector3d &v = (*fields[t])[p.z][p.x][p.y];
          const Lanes old = toLanes(v), filtered = vectors[t] - origin(t);
          v = toVector(old + (filtered - old) * rule.share(t, &v - fields[t]->data()));
          clampToVolume(v, p.x, p.y, p.z, rows, columns, slices);
        }
      }
    };
  });
}
