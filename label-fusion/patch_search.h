// Finds atlas patches that are similar to a patch of the target, near the same position.
#pragma once

#include <limits>
#include <vector>

#include "label-fusion/patch_image.h"

using Points = std::vector<Ivector3d>;

struct PatchSearchRules {
  int patchRadius = 0, searchRadius = 0;
  bool normalised = false;  // compare patches after NormalizePatch()
  // Minimum structural similarity of a candidate. While there are fewer than `atLeast` candidates,
  // the threshold is lowered in steps of `relaxation` times its original value.
  float threshold = -std::numeric_limits<float>::infinity();
  double relaxation = 0;
  int atLeast = 0;
};

struct Candidate {
  int atlas;
  Ivector3d centre;
  float distance;  // mean squared difference from the target's patch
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

  // Finds the candidates for each of `count` points. The candidates of a point are ordered by
  // slice, row, column and atlas. The points must lie in one row, in ascending order, and span at
  // most laneCount columns.
  void find(const Ivector3d *points, int count, Candidates *candidates) const;

  int patchLength() const { return target_.patchLength(); }
  // Copy a patch in the form that is compared: normalised if the rules say so.
  void copyTargetPatch(const Ivector3d &centre, float *patch) const {
    target_.copyPatch(centre, rules_.normalised, patch);
  }
  void copyPatch(const Candidate &candidate, float *patch) const {
    atlases_[candidate.atlas].copyPatch(candidate.centre, rules_.normalised, patch);
  }

  // Calls visit(position) for each voxel of the search window around a point, except those outside
  // the volume.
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
