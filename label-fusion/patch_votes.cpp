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
  for (size_t i = 0; i < voxels.size(); i++) numbers[voxels[i].z][voxels[i].x][voxels[i].y] = i + 1;
  return numbers;
}

Bytes labelVoxels(const Points &voxels, const std::vector<float> &scores,
                  const ClassTables &classes, const Bytes &mask) {
  Bytes result = Bytes::like(mask);
  const int n = classes.count();
  for (size_t i = 0; i < voxels.size(); i++)
    result[voxels[i].z][voxels[i].x][voxels[i].y] = classes.labels[bestClass(&scores[i * n], n)];
  return result;
}

void PatchVoting::castVotes(const Candidates &candidates, float *votes) const {
  for (const Candidate &candidate : candidates) {
    const Bytes &labels = *atlasLabels_[candidate.atlas];
    float *next = votes;
    for (const Ivector3d &offset : offsets_) {
      next[classes_.classOf[clampedVoxel(labels, candidate.centre + offset)]] += candidate.weight;
      next += classes_.count();
    }
  }
}
