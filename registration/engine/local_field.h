// A copy of the field around a driving voxel. Outside the volume the copy is 0, so that sums over
// neighbours need no border tests.
#pragma once

#include <vector>

#include "lib/numeric/lanes.h"
#include "registration/engine/matching.h"

class LocalField {
 public:
  // The copy covers the neighbourhood and the neighbours of all its voxels.
  explicit LocalField(const Surroundings &around) : around_(around) {
    for (const Ivector3d &o : around.offsets)
      reach_ = std::max({reach_, std::abs(o.x) + 1, std::abs(o.y) + 1, std::abs(o.z) + 1});
    side_ = 2 * reach_ + 1;
    vectors_.resize(size_t(side_) * side_ * side_);
    for (const Ivector3d &o : around.offsets) places_.push_back(place(o));
    for (int n = 0; n < 26; n++) neighbours_[n] = place(around.neighbours[n]) - place({0, 0, 0});
  }

  void load(const Volume<Fvector3d> &field, const Ivector3d &centre) {
    centre_ = centre;
    inside_ = isInner(centre, reach_, field);
    Lanes *to = vectors_.data();
    const Ivector3d corner = centre - Ivector3d{reach_, reach_, reach_};
    for (int z = 0; z < side_; z++)
      for (int x = 0; x < side_; x++) {
        if (inside_) {
          const Fvector3d *from = &field[corner + Ivector3d{x, 0, z}];
          for (int y = 0; y < side_; y++) *to++ = toLanes(from[y]);
        } else {
          for (int y = 0; y < side_; y++) {
            const Ivector3d p = corner + Ivector3d{x, y, z};
            *to++ = field.contains(p) ? toLanes(field[p]) : Lanes{};
          }
        }
      }
  }

  // Adds step(i, toMean) to the i-th vector of the neighbourhood, one vector after the other.
  // `toMean` is the mean of the neighbouring vectors, some of which have already been changed,
  // minus the vector itself.
  template <class Step>
  void update(const Volume<Fvector3d> &field, Step step) {
    for (size_t i = 0; i < places_.size(); i++) {
      if (!inside_ && !field.contains(centre_ + around_.offsets[i])) continue;
      Lanes &u = vectors_[places_[i]];
      Lanes mean = {};
#pragma GCC unroll 26
      for (int n = 0; n < 26; n++) mean += (&u)[neighbours_[n]];
      const int count = inside_ ? 26 : countNeighbours(field, around_.offsets[i]);
      if (count) mean /= float(count);
      u += step(i, mean - u);
    }
  }

  // Copies the neighbourhood back into the field.
  void store(Volume<Fvector3d> &field) const {
    const int edge = reach_ - 1;
    for (int z = -edge; z <= edge; z++)
      for (int x = -edge; x <= edge; x++)
        for (int y = -edge; y <= edge; y++) {
          const Ivector3d o = {x, y, z}, p = centre_ + o;
          if (inside_ || field.contains(p)) field[p] = toVector(vectors_[place(o)]);
        }
  }

 private:
  int place(const Ivector3d &o) const {
    return ((o.z + reach_) * side_ + o.x + reach_) * side_ + o.y + reach_;
  }
  int countNeighbours(const Volume<Fvector3d> &field, const Ivector3d &o) const {
    int count = 0;
    for (const Ivector3d &next : around_.neighbours) count += field.contains(centre_ + o + next);
    return count;
  }

  const Surroundings &around_;
  int reach_ = 1, side_;
  std::vector<Lanes> vectors_;
  std::vector<ptrdiff_t> places_;
  ptrdiff_t neighbours_[26];
  Ivector3d centre_ = {};
  bool inside_ = false;
};
