/*
 * Counts, compares and reshapes volumes of labels, matching voxels by index, so maps used together
 * must have the same size. Dilation works on squared distances: they start at 0 in the object and
 * infinity elsewhere, are extended along one axis after another, and are finally compared with the
 * squared radius. Closing uses this twice, for the label and then for its background, and writes
 * the result back into the map, where the next label sees it.
 */
#include "label-fusion/label_maps.h"

#include <algorithm>
#include <functional>
#include <limits>
#include <numeric>

#include "lib/volume/extent.h"

std::vector<const Bytes *> pointersTo(const std::vector<Bytes> &maps) {
  std::vector<const Bytes *> pointers;
  for (const Bytes &map : maps) pointers.push_back(&map);
  return pointers;
}

// `labels` already holds the background, so its size before push_back() is the next class number.
// Target labels 0, 3 and 7 give classOf[3] = 1 and classOf[7] = 2.
ClassTables::ClassTables(const Bytes &targetLabels) {
  std::array<bool, 256> present = {};
  for (unsigned char label : targetLabels) present[label] = true;
  for (int label = 1; label < 256; label++) {
    if (!present[label]) continue;
    classOf[label] = labels.size();
    labels.push_back(label);
  }
}

std::vector<float> ComputeDiceRatio(const Bytes &truth, const Bytes &map,
                                    const ClassTables &classes) {
  std::vector<std::array<long, 256>> counts(256);
  for (size_t i = 0; i < truth.size(); i++) counts[truth.data()[i]][map.data()[i]]++;
  std::vector<float> ratios;
  for (int c = 1; c < classes.count(); c++) {
    const int label = classes.labels[c];
    long inTruth = 0, inMap = 0;
    for (int other = 0; other < 256; other++) {
      inTruth += counts[label][other];
      inMap += counts[other][label];
    }
    // With 10 voxels in the truth, 6 in the map and 4 in common, the ratio is 2 * 4 / 16 = 0.5.
    // Testing `common` also avoids 0 / 0 for a label that neither map contains.
    const float common = counts[label][label];
    ratios.push_back(common ? 2 * common / (float(inTruth) + float(inMap)) : 0);
  }
  return ratios;
}

float sumOf(const std::vector<float> &ratios) {
  return std::accumulate(ratios.begin(), ratios.end(), 0.0f);
}
float meanOf(const std::vector<float> &ratios) {
  return sumOf(ratios) / ratios.size();
}

std::vector<int> SelectBestAtlases(const std::vector<float> &scores, int count) {
  std::vector<int> order(scores.size());
  std::iota(order.begin(), order.end(), 0);
  std::stable_sort(order.begin(), order.end(), [&](int a, int b) { return scores[a] > scores[b]; });
  // Scores 0.5, 0.9, 0.5 give the order 1, 0, 2, and a count of 4 extends it to 1, 0, 2, 2. back()
  // needs at least one score.
  order.resize(count, order.back());
  return order;
}

Bytes MajorityVoting(const std::vector<const Bytes *> &maps, const Bytes &mask) {
  Bytes result = Bytes::like(mask);
#pragma omp parallel for
  for (size_t i = 0; i < mask.size(); i++) {
    if (!mask.data()[i]) continue;
    std::array<int, 256> counts = {};
    for (const Bytes *map : maps) counts[map->data()[i]]++;
    result.data()[i] = std::max_element(counts.begin(), counts.end()) - counts.begin();
  }
  return result;
}

namespace {

constexpr float infinite = std::numeric_limits<float>::infinity();

// Extends squared distances to an object by one more axis. For each voxel, returns the minimum of
// distance + d^2 over the voxels that are d = 0 ... radius steps away along this axis.
Volume<float> addAxis(const Volume<float> &distances, Ivector3d axis, int radius) {
  // The minimum must be taken over the old distances, which other threads may still be reading, so
  // the result needs its own volume.
  auto result = Volume<float>::like(distances);
  const int columns = distances.columns();
#pragma omp parallel for
  for (int k = 0; k < distances.slices(); k++)
    for (int i = 0; i < distances.rows(); i++) {
      float *__restrict nearest = result[k][i];
      std::fill_n(nearest, columns, infinite);
      for (int d = -radius; d <= radius; d++) {
        const int slice = k + d * axis.z, row = i + d * axis.x, shift = d * axis.y;
        if (!distances.contains(slice, row, 0)) continue;
        const float *from = distances[slice][row];
        const float square = float(d) * d;
        // Keeps j + shift inside the row: j starts at 2 for shift = -2, and stops before columns -
        // 2 for shift = 2.
        for (int j = std::max(0, -shift); j < std::min(columns, columns - shift); j++)
          nearest[j] = std::min(nearest[j], from[j + shift] + square);
      }
    }
  return result;
}

}  // namespace

Bytes EnlargeMask(const Bytes &map, int radius) {
  // No two voxels are further apart than this sum, so the upper limit only shortens the loops. A
  // negative radius acts as 0.
  radius = std::clamp(radius, 0, map.rows() + map.columns() + map.slices());
  auto distances = Volume<float>::like(map);
  std::transform(map.begin(), map.end(), distances.begin(),
                 [](unsigned char label) { return label ? 0 : infinite; });
  for (const Ivector3d &axis : {Ivector3d{0, 1, 0}, {1, 0, 0}, {0, 0, 1}})
    distances = addAxis(distances, axis, radius);
  Bytes mask = Bytes::like(map);
  // A voxel one row and two columns from the object has distance 1 + 4 = 5: outside for radius 2
  // (limit 4), inside for radius 3 (limit 9).
  std::transform(distances.begin(), distances.end(), mask.begin(),
                 [&](float distance) { return distance <= float(radius) * radius ? 255 : 0; });
  return mask;
}

Bytes GetEnlargedMask(const std::vector<const Bytes *> &maps, int radius) {
  Bytes all = Bytes::like(*maps[0]);
  for (const Bytes *map : maps)
    std::transform(all.begin(), all.end(), map->begin(), all.begin(), std::bit_or<>());
  return EnlargeMask(all, radius);
}

void LabelClosing(Bytes &map, int radius, const ClassTables &classes) {
  auto invert = [](Bytes &mask) {
    for (unsigned char &voxel : mask) voxel = voxel == 0;
  };
  for (int c = 1; c < classes.count(); c++) {
    const unsigned char label = classes.labels[c];
    auto isLabel = [=](unsigned char voxel) { return voxel == label; };
    const Extent extent = extentWhere(map, 0, -1, isLabel);
    // Closing an earlier label may have overwritten the last voxels of this one.
    if (extent.max.x < 0) continue;

    // Process only a box around the label. It extends one voxel beyond the dilated label, which is
    // enough background for the second dilation.
    const int frame = radius + 1;
    const Ivector3d first = {std::max(extent.min.x - frame, 0), std::max(extent.min.y - frame, 0),
                             std::max(extent.min.z - frame, 0)};
    // The maximum is inclusive, hence the + 1. For radius 2 and a label in rows 5 to 8, the box
    // covers rows 2 to 11 if the map reaches that far.
    Bytes closed = cutBox(map, first, std::min(extent.max.x + frame + 1, map.rows()) - first.x,
                          std::min(extent.max.y + frame + 1, map.columns()) - first.y,
                          std::min(extent.max.z + frame + 1, map.slices()) - first.z);
    std::transform(closed.begin(), closed.end(), closed.begin(), isLabel);
    for (int step = 0; step < 2; step++) {  // dilate the label, then the background
      // After the first step, 1 marks voxels further than the radius from the label. The second
      // step dilates those, and inverting leaves 1 where none of them is within the radius.
      closed = EnlargeMask(closed, radius);
      invert(closed);
    }
    for (int k = 0; k < closed.slices(); k++)
      for (int i = 0; i < closed.rows(); i++)
        for (int j = 0; j < closed.columns(); j++)
          if (closed[k][i][j]) map[first + Ivector3d{i, j, k}] = label;
  }
}
