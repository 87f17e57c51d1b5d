// The patches of the atlases that resemble one of the target, looked for around the same place.
#pragma once

#include <limits>
#include <vector>

#include "label-fusion/patch_image.h"

using Points = std::vector<Ivector3d>;

struct PatchSearchRules {
  int patchRadius = 0, searchRadius = 0;
  bool normalised = false;  // how patches are compared
  // The least structural similarity. A factor that falls by `relaxation` lowers it until there are
  // enough candidates.
  float threshold = -std::numeric_limits<float>::infinity();
  double relaxation = 0;
  int atLeast = 0;
};

struct Candidate {
  int atlas;
  Ivector3d centre;
  float distance;  // the mean squared difference to the target's patch
  float weight = 0;
};
using Candidates = std::vector<Candidate>;

class PatchSearch {
 public:
  template <class T>
  PatchSearch(const Volume<T> &target, const std::vector<const Volume<T> *> &atlases,
              const Extent &points, const PatchSearchRules &rules)
      : rules_(rules),
        rows_(target.rows()),
        columns_(target.columns()),
        slices_(target.slices()),
        target_(target, points, rules.searchRadius, rules.patchRadius) {
    for (const Volume<T> *atlas : atlases)
      atlases_.emplace_back(*atlas, points, rules.searchRadius, rules.patchRadius);
  }

  // The candidates of each of some points, which lie in one row less than laneCount columns apart:
  // ordered by slice, row and column, then by atlas.
  void find(const Ivector3d *points, int count, Candidates *candidates) const;

  int patchLength() const { return target_.patchLength(); }
  // Patches as they are compared.
  void copyTargetPatch(const Ivector3d &centre, float *patch) const {
    target_.copyPatch(centre, rules_.normalised, patch);
  }
  void copyPatch(const Candidate &candidate, float *patch) const {
    atlases_[candidate.atlas].copyPatch(candidate.centre, rules_.normalised, patch);
  }

  // Calls visit(position) for the search window around a point, as far as it lies in the volume.
  template <class Visit>
  void visitWindow(const Ivector3d &p, Visit visit) const {
    const int s = rules_.searchRadius;
    for (int z = std::max(p.z - s, 0); z <= std::min(p.z + s, slices_ - 1); z++)
      for (int x = std::max(p.x - s, 0); x <= std::min(p.x + s, rows_ - 1); x++)
        for (int y = std::max(p.y - s, 0); y <= std::min(p.y + s, columns_ - 1); y++)
          visit(Ivector3d{x, y, z});
  }

 private:
  struct Place;
  std::vector<Place> placesAround(const Ivector3d &start) const;
  std::vector<int> choosePlaces(const std::vector<Place> &places, int column, int lane) const;
  void measureSimilarities(const Ivector3d &start, Place &place) const;
  void measureDistances(const std::vector<float> &patches, const Ivector3d &start,
                        Place &place) const;

  PatchSearchRules rules_;
  int rows_, columns_, slices_;
  PatchImage target_;
  std::vector<PatchImage> atlases_;
};
