// Labels from patches: around every point the atlases' patches are looked up and weighed, and each
// votes for the labels that its atlas has there.
#pragma once

#include <cstdio>
#include <string>

#include "label-fusion/label_maps.h"
#include "label-fusion/patch_search.h"
#include "lib/program/progress.h"

// The voxels where neither volume is 0, by slice, row and column.
Points listPoints(const Bytes &mask, const Bytes &image);
// An extent without voxels for an empty list.
Extent extentOf(const Points &points);

// The offsets of a cube by slice, row and column.
Points offsetCube(int radius);

// Positions outside the volume count as the border voxel next to them.
template <class T>
T clampedVoxel(const Volume<T> &volume, const Ivector3d &p) {
  return volume[std::clamp(p.z, 0, volume.slices() - 1)][std::clamp(p.x, 0, volume.rows() - 1)]
               [std::clamp(p.y, 0, volume.columns() - 1)];
}

// The first of the largest scores.
int bestClass(const float *scores, int classes);

// The place of each voxel in the list, counted from 1, for a volume like the mask.
Volume<int> numberVoxels(const Points &voxels, const Bytes &mask);

// Gives each of the voxels the label whose class has the largest of its scores.
Bytes labelVoxels(const Points &voxels, const std::vector<float> &scores,
                  const ClassTables &classes, const Bytes &mask);

// A point's votes for one class: the sum of their weights at each offset.
struct ClassVotes {
  int classIndex;
  std::vector<float> weights;
};
// Contains only the classes with votes, in ascending order.
using Votes = std::vector<ClassVotes>;

class PatchVoting {
 public:
  // Every point votes for the labels within the radius around it, too.
  PatchVoting(PatchSearch search, std::vector<const Bytes *> atlasLabels,
              const ClassTables &classes, int radius)
      : search_(std::move(search)),
        atlasLabels_(std::move(atlasLabels)),
        classes_(classes),
        radius_(radius),
        offsets_(offsetCube(radius)) {}

  const PatchSearch &search() const { return search_; }
  unsigned char labelOf(const Candidate &candidate) const {
    return clampedVoxel(*atlasLabels_[candidate.atlas], candidate.centre);
  }
  const Points &offsets() const { return offsets_; }

  // Calls take(index, votes) for each point, in the order of the list. Many points are computed in
  // parallel, each by weigh(point, candidates, log), which removes the candidates that must not
  // vote and sets the weights of the others. The logs are printed in the order of the points.
  template <class Weigh, class Take>
  void vote(const Points &points, const Weigh &weigh, Take take) const;

  // The sums of all votes for each of the voxels, one class after the other.
  template <class Weigh>
  std::vector<float> sumVotes(const Points &points, const Weigh &weigh, const Points &voxels,
                              const Bytes &mask) const;

 private:
  Votes castVotes(const Candidates &candidates) const;

  PatchSearch search_;
  std::vector<const Bytes *> atlasLabels_;
  const ClassTables &classes_;
  int radius_;
  Points offsets_;
};

template <class Weigh, class Take>
void PatchVoting::vote(const Points &points, const Weigh &weigh, Take take) const {
  Progress progress("labelling", points.size());
  // The votes of all points could need gigabytes. A block needs at most 4 MB times the mean number
  // of classes that a point votes for.
  const size_t blockSize = std::clamp<size_t>(1000000 / offsets_.size(), 1, 50000);
  for (size_t first = 0; first < points.size(); first += blockSize) {
    const size_t end = std::min(first + blockSize, points.size());
    std::vector<size_t> rows;  // where a new row of neighbours begins
    for (size_t i = first; i < end; i++) {
      const Ivector3d &p = points[i], &start = points[rows.empty() ? i : rows.back()];
      if (rows.empty() || p.z != start.z || p.x != start.x || p.y - start.y >= laneCount)
        rows.push_back(i);
    }
    rows.push_back(end);
    std::vector<Votes> votes(end - first);
    std::vector<std::string> logs(end - first);
#pragma omp parallel for schedule(dynamic)
    for (size_t row = 0; row < rows.size() - 1; row++) {
      Candidates candidates[laneCount];
      search_.find(&points[rows[row]], rows[row + 1] - rows[row], candidates);
      for (size_t i = rows[row]; i < rows[row + 1]; i++) {
        Candidates &own = candidates[i - rows[row]];
        weigh(points[i], own, logs[i - first]);
        votes[i - first] = castVotes(own);
      }
      progress.step(rows[row + 1] - rows[row]);
    }
    for (size_t i = first; i < end; i++) {
      fputs(logs[i - first].c_str(), stdout);
      take(i, votes[i - first]);
    }
  }
}

template <class Weigh>
std::vector<float> PatchVoting::sumVotes(const Points &points, const Weigh &weigh,
                                         const Points &voxels, const Bytes &mask) const {
  const int classes = classes_.count();
  const Volume<int> numbers = numberVoxels(voxels, mask);
  std::vector<float> sums(voxels.size() * classes);
  vote(points, weigh, [&](size_t point, const Votes &votes) {
    for (size_t j = 0; j < offsets_.size(); j++) {
      const int voxel = clampedVoxel(numbers, points[point] + offsets_[j]);
      if (!voxel) continue;
      for (const ClassVotes &own : votes)
        sums[(voxel - 1LL) * classes + own.classIndex] += own.weights[j];
    }
  });
  return sums;
}
