// Smooths the fields of a series over time. A track starts at every voxel of the first frame, and
// continues with one voxel per frame. The vectors along the track are filtered, and each vector is
// pulled towards its filtered value.
#pragma once

#include "lib/field/field_files.h"
#include "lib/field/frame_filters.h"
#include "lib/program/ordered_pipeline.h"

// The members that every rule needs. By default, a track stays at the same voxel in all frames.
struct TrackRule {
  float factor;
  int firstPulled = 0;  // the vectors of frames before this one are not changed

  // Returns the track's voxel in frame t. The track starts at voxel `start`; `before` is its voxel
  // in frame t - 1.
  Ivector3d voxel(int /*t*/, const Ivector3d & /*start*/, const Ivector3d &before) const {
    return before;
  }
  // Replaces some of the track's vectors before they are filtered.
  void adjust(const std::vector<Ivector3d> & /*track*/, FrameVectors & /*vectors*/) const {}
  // How far the vector is pulled, 0 to 1. `voxel` is an index into the data of the frame's field.
  float share(int /*t*/, size_t /*voxel*/) const { return factor; }
  // Whether displaced positions are filtered instead of displacements.
  static constexpr bool positions = false;
};

// Value of `reach` for tracks that stay at the same voxel in all frames, so that no two tracks
// share a voxel.
constexpr int separateTracks = -1;

// Returns the index nearest to a coordinate, from 0 to n - 1.
inline int nearestOf(float coordinate, int n) {
  const double rounded = coordinate + 0.5;
  return rounded > 0 ? int(std::min<double>(rounded, n - 1)) : 0;
}

// Tracks that follow the motion. Each field must map its frame to the next one.
struct AlongMotion : TrackRule {
  const FieldFrames &fields;

  Ivector3d voxel(int t, const Ivector3d &, const Ivector3d &p) const {
    const Volume<Fvector3d> &field = *fields[t - 1];
    const Fvector3d &u = field[p];
    return {nearestOf(p.x + u.x, field.rows()), nearestOf(p.y + u.y, field.columns()),
            nearestOf(p.z + u.z, field.slices())};
  }
};

// Smooths the fields along every track. `reach` is the largest distance, in rows, between a track's
// voxels and its start. If the filter is for fewer frames than there are, the first frames are left
// out.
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
          vectors[t] = origin(t) + toLanes((*fields[t])[p]);
        }
        rule.adjust(track, vectors);
        filter(vectors.data() + leftOut, scratch);
        for (int t = rule.firstPulled; t < frames; t++) {
          const Ivector3d &p = track[t];
          Fvector3d &v = (*fields[t])[p];
          const Lanes old = toLanes(v), filtered = vectors[t] - origin(t);
          v = toVector(old + (filtered - old) * rule.share(t, &v - fields[t]->data()));
          clampToVolume(v, p, rows, columns, slices);
        }
      }
    };
  });
}
