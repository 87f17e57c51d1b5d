#include "label-fusion/patch_votes.h"

Points listPoints(const Bytes &mask, const Bytes &image) {
  Points points;
  for (int z = 0; z < mask.slices(); z++)
    for (int x = 0; x < mask.rows(); x++)
      for (int y = 0; y < mask.columns(); y++)
        if (mask[z][x][y] && image[z][x][y]) points.push_back({x, y, z});
  return points;
}

Extent extentOf(const Points &points) {
  if (points.empty()) return {{0, 0, 0}, {-1, -1, -1}};
  Extent extent = {points[0], points[0]};
  for (const Ivector3d &p : points) {
    extent.min = {std::min(extent.min.x, p.x), std::min(extent.min.y, p.y),
                  std::min(extent.min.z, p.z)};
    extent.max = {std::max(extent.max.x, p.x), std::max(extent.max.y, p.y),
                  std::max(extent.max.z, p.z)};
  }
  return extent;
}

Points offsetCube(int radius) {
  Points offsets;
  for (int z = -radius; z <= radius; z++)
    for (int x = -radius; x <= radius; x++)
      for (int y = -radius; y <= radius; y++) offsets.push_back({x, y, z});
  return offsets;
}

int bestClass(const float *scores, int classes) {
  return std::max_element(scores, scores + classes) - scores;
}

Volume<int> numberVoxels(const Points &voxels, const Bytes &mask) {
  auto numbers = Volume<int>::like(mask);
  for (size_t i = 0; i < voxels.size(); i++) numbers[voxels[i]] = i + 1;
  return numbers;
}

Bytes labelVoxels(const Points &voxels, const std::vector<float> &scores,
                  const ClassTables &classes, const Bytes &mask) {
  Bytes result = Bytes::like(mask);
  const int n = classes.count();
  for (size_t i = 0; i < voxels.size(); i++)
    result[voxels[i]] = classes.labels[bestClass(&scores[i * n], n)];
  return result;
}

Votes PatchVoting::castVotes(const Candidates &candidates) const {
  // The weights are added up per class and offset. All classes get room in advance, because adding
  // them on demand would slow down the loop below.
  const size_t count = offsets_.size();
  std::vector<float> weights(classes_.count() * count);
  std::vector<char> hasVotes(classes_.count());

  // A hot loop: clampedVoxel(labels, centre + offset) for all offsets, with the address of each row
  // computed once.
  for (const Candidate &candidate : candidates) {
    if (candidate.weight == 0) continue;  // true for most candidates of a sparse sum
    const Bytes &labels = *atlasLabels_[candidate.atlas];
    const auto [row, column, slice] = candidate.centre;
    int j = 0;  // index of the offset, in the order of offsetCube
    for (int z = slice - radius_; z <= slice + radius_; z++)
      for (int x = row - radius_; x <= row + radius_; x++) {
        const unsigned char *line =
            labels[std::clamp(z, 0, labels.slices() - 1)][std::clamp(x, 0, labels.rows() - 1)];
        for (int y = column - radius_; y <= column + radius_; y++, j++) {
          const int c = classes_.classOf[line[std::clamp(y, 0, labels.columns() - 1)]];
          weights[c * count + j] += candidate.weight;
          hasVotes[c] = true;
        }
      }
  }

  Votes votes;
  for (int c = 0; c < classes_.count(); c++) {
    const float *own = &weights[c * count];
    if (hasVotes[c]) votes.push_back({c, {own, own + count}});
  }
  return votes;
}
