#include "label-fusion/patch_search.h"

#include <cmath>

// One atlas and one offset from the points to its patches, with the results for all points that are
// searched at once.
struct PatchSearch::Place {
  Ivector3d offset;
  int atlas;
  bool chosen = false;  // true if it is a candidate for any of the points
  float similarities[laneCount] = {}, distances[laneCount] = {};
};

std::vector<PatchSearch::Place> PatchSearch::placesAround(const Ivector3d &start) const {
  std::vector<Place> places;
  const int s = rules_.searchRadius, atlases = atlases_.size();
  for (int z = std::max(-s, -start.z); z <= std::min(s, slices_ - 1 - start.z); z++)
    for (int x = std::max(-s, -start.x); x <= std::min(s, rows_ - 1 - start.x); x++)
      for (int y = -s; y <= s; y++)
        for (int atlas = 0; atlas < atlases; atlas++) places.push_back({{x, y, z}, atlas});
  return places;
}

// Computes the structural similarity of patches from their means and variances. For two constant
// patches it is NaN, which passes any threshold.
void PatchSearch::measureSimilarities(const Ivector3d &start, Place &place) const {
  const PatchImage &atlas = atlases_[place.atlas];
  const Ivector3d there = start + place.offset;
  const float *means = target_.mean(start), *atlasMeans = atlas.mean(there);
  const float *variances = target_.variance(start), *atlasVariances = atlas.variance(there);
  for (int i = 0; i < laneCount; i++) {
    const float m = means[i], n = atlasMeans[i], v = variances[i], w = atlasVariances[i];
    place.similarities[i] = 4 * m * n * std::sqrt(double(v * w)) / ((m * m + n * n) * (v + w));
  }
}

std::vector<int> PatchSearch::choosePlaces(const std::vector<Place> &places, int column,
                                           int lane) const {
  std::vector<int> inside, chosen;
  for (size_t i = 0; i < places.size(); i++) {
    const int there = column + places[i].offset.y;
    if (there >= 0 && there < columns_) inside.push_back(i);
  }
  // Lower the threshold until there are enough candidates. Give up if it no longer decreases, or
  // after 1000 steps.
  float factor = 1, threshold = rules_.threshold;
  for (int step = 0; step < 1000; step++) {
    chosen.clear();
    for (int i : inside)
      if (!(threshold > places[i].similarities[lane])) chosen.push_back(i);
    if (int(chosen.size()) >= rules_.atLeast || chosen.size() == inside.size()) break;
    factor = factor - rules_.relaxation;
    if (!(rules_.threshold * factor < threshold)) break;
    threshold = rules_.threshold * factor;
  }
  return chosen;
}

// `patches` contains the target's patches: the first value of every patch, then all second values,
// and so on.
void PatchSearch::measureDistances(const std::vector<float> &patches, const Ivector3d &start,
                                   Place &place) const {
  const PatchImage &atlas = atlases_[place.atlas];
  const Ivector3d there = start + place.offset;
  const float *means = atlas.mean(there), *deviations = atlas.deviation(there);
  const float *values = patches.data();
  const int r = rules_.patchRadius;
  LaneSums sums;
  for (int slice = there.z - r; slice <= there.z + r; slice++)
    for (int row = there.x - r; row <= there.x + r; row++)
      for (int column = there.y - r; column <= there.y + r; column++, values += laneCount)
        if (rules_.normalised)
          sums.addSquaredDifferences(values, atlas.voxel(slice, row, column), means, deviations);
        else
          sums.addSquaredDifferences(values, atlas.voxel(slice, row, column));
  sums.storeMeans(patchLength(), place.distances);
}

void PatchSearch::find(const Ivector3d *points, int count, Candidates *candidates) const {
  const Ivector3d start = points[0];
  std::vector<Place> places = placesAround(start);
  for (Place &place : places) measureSimilarities(start, place);

  std::vector<std::vector<int>> chosen(count);
  std::vector<float> patches(patchLength() * laneCount), patch(patchLength());
  for (int n = 0; n < count; n++) {
    const int lane = points[n].y - start.y;
    chosen[n] = choosePlaces(places, points[n].y, lane);
    for (int i : chosen[n]) places[i].chosen = true;
    copyTargetPatch(points[n], patch.data());
    for (int i = 0; i < patchLength(); i++) patches[i * laneCount + lane] = patch[i];
  }
  for (Place &place : places)
    if (place.chosen) measureDistances(patches, start, place);

  for (int n = 0; n < count; n++) {
    candidates[n].clear();
    for (int i : chosen[n])
      candidates[n].push_back({places[i].atlas, points[n] + places[i].offset,
                               places[i].distances[points[n].y - start.y]});
  }
}
