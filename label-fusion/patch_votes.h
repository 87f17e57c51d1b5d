// Patch-based labelling: finds similar atlas patches for every point of the target. Each of these
// patches votes for the label that its atlas has at the centre of the patch.
#pragma once

#include <cstdio>
#include <string>

#include "label-fusion/label_maps.h"
#include "label-fusion/patch_search.h"
#include "lib/program/progress.h"

// Lists the voxels that are non-zero in both volumes, ordered by slice, row and column.
Points listPoints(const Bytes &mask, const Bytes &image);
// The smallest box around the points. For an empty list, it contains no voxels.
Extent extentOf(const Points &points);

// Offsets from the centre of a cube to its voxels, ordered by slice, row and column.
Points offsetCube(int radius);

// The voxel at a position. For positions outside the volume, the nearest border voxel is returned.
template <class T>
T clampedVoxel(const Volume<T> &volume, const Ivector3d &p) {
  return volume[std::clamp(p.z, 0, volume.slices() - 1)][std::clamp(p.x, 0, volume.rows() - 1)]
               [std::clamp(p.y, 0, volume.columns() - 1)];
}

// Index of the highest score; ties go to the first one.
int bestClass(const float *scores, int classes);

// Returns a volume of the same size as the mask. It is 1 at the first voxel of the list, 2 at the
// second one, and so on, and 0 elsewhere.
Volume<int> numberVoxels(const Points &voxels, const Bytes &mask);

// Assigns the label with the highest score to each voxel of the list. `scores` contains one value
// per class for the first voxel, then for the second one, and so on.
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
  // Each point also votes for the labels of the voxels around it, in a cube with this radius.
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

  // Calls weigh(point, candidates, log) for every point, many of them in parallel. `weigh` must set
  // the weights of the candidates, and remove those that must not vote. Then prints the logs and
  // calls take(index, votes), both in the order of `points`.
  template <class Weigh, class Take>
  void vote(const Points &points, const Weigh &weigh, Take take) const;

  // For each of the `voxels`, returns the sum of all votes per class, in the order that
  // labelVoxels() expects.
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
  // Work in blocks, because the votes of all points could need gigabytes. For each class that its
  // points vote for, a block needs at most 4 MB.
  const size_t blockSize = std::clamp<size_t>(1000000 / offsets_.size(), 1, 50000);
  for (size_t first = 0; first < points.size(); first += blockSize) {
    const size_t end = std::min(first + blockSize, points.size());
    std::vector<size_t> rows;  // first points of the groups that are searched at once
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
