/*
 * Compares patches of one target slice with patches of atlas slices and sums weighted votes per
 * pixel and map. The constructor prepares the target rows, each call of ask adds one atlas slice,
 * and writeShares turns the sums into fractions. compare handles one pair of rows at one column
 * shift and keeps its results in distances_ and passed_, so threads must not share an object.
 */
#include "patch-vote/slice_vote.h"

#include <algorithm>
#include <cmath>

SliceVote::SliceVote(const VoteSettings &settings, const std::vector<const Slice *> &target,
                     const std::vector<Span> &spans)
    : settings_(settings),
      form_{settings.patchSide / 2, settings.standardised, settings.comparesChannels} {
  // Long spans are cut so that no row exceeds patchesAtOnce pixels, the size of distances_,
  // passed_ and the local weights in compare.
  for (const Span &span : spans)
    for (int from = span.from; from < span.to; from += patchesAtOnce) {
      const int to = std::min(span.to, from + patchesAtOnce);
      const std::vector<float> zeros(to - from);
      const std::vector<std::vector<float>> votes(settings.maps.size(), zeros);
      rows_.push_back({makePatchRow(form_, target, span.y, from, to), zeros, votes,
                       std::vector<float>(to - from, INFINITY), votes});
    }
}

// Computes the patches of each atlas row once and compares them with all target pixels whose search
// range includes that row. The votes for each pixel are still added in the order of the atlas's
// rows and columns.
void SliceVote::ask(const std::vector<const Slice *> &atlas, const Slice &labels) {
  // An even side reaches one pixel further right and down: 5 gives 2 and 2, but 4 gives 1 and 2.
  const int before = (settings_.searchSide - 1) / 2, after = settings_.searchSide - 1 - before;
  int from = labels.width(), to = 0;
  for (const Row &row : rows_) {
    from = std::min(from, row.patches.from);
    to = std::max(to, row.patches.to);
  }
  from = std::max(0, from - before);
  to = std::min(labels.width(), to + after);
  // Needs at least one row, and rows in ascending order of y, since the first and last bound the
  // search.
  const int top = std::max(0, rows_.front().patches.y - before),
            bottom = std::min(labels.height() - 1, rows_.back().patches.y + after);

  std::vector<std::vector<float>> counts(settings_.maps.size(), std::vector<float>(to - from));
  for (int y = top; y <= bottom; y++) {
    const PatchRow patches = makePatchRow(form_, atlas, y, from, to);
    for (int x = from; x < to; x++) {
      const int maps = settings_.votesFor(labels.row(y)[x]);
      // Bit m tells whether the label counts for map m: the value 5 gives 1, 0 and 1 for maps 0, 1
      // and 2.
      for (size_t m = 0; m < counts.size(); m++) counts[m][x - from] = float(maps >> m & 1);
    }
    for (Row &row : rows_) {
      if (y < row.patches.y - before || y > row.patches.y + after) continue;
      // Shifts without any shared column are left out, so compare gets at least one pixel. For row
      // columns 0 and 1, before = 3 and from = 0, the first shift is -1: column 1 meets atlas
      // column 0.
      const int first = std::max(-before, from - row.patches.to + 1),
                last = std::min(after, to - row.patches.from - 1);
      for (int shift = first; shift <= last; shift++) compare(row, patches, counts, shift);
    }
  }
}

// Compares every pixel of the row with the atlas pixel `shift` columns to its right, and adds the
// votes.
void SliceVote::compare(Row &row, const PatchRow &atlas,
                        const std::vector<std::vector<float>> &counts, int shift) {
  const PatchRow &target = row.patches;
  const int from = std::max(target.from, atlas.from - shift),
            count = std::min(target.to, atlas.to - shift) - from;
  // Indices of the first shared pixel in each row. With target columns 0 to 7, atlas columns 0 to
  // 9 and shift -2, from is 2, count 6, a 2 and b 0.
  const int a = from - target.from, b = from + shift - atlas.from;
  const auto measure = [&] { measureDistances(target, a, atlas, b, count, distances_); };
  const auto isBelow = [&](float distance) { return distance + 1e-6f < settings_.threshold; };
  if (settings_.comparesChannels) {
    measure();
    std::transform(&distances_[0], &distances_[count], passed_, isBelow);
  } else {
    compareMoments(target, a, atlas, b, count);
    if (std::find(&passed_[0], &passed_[count], true) == &passed_[count]) return;
    measure();
  }

  // Rejected patches get weight 0, so the sums need no branches.
  const double fixedScale = 2.0 * target.values.size() / target.length();
  float weights[patchesAtOnce];
  for (int c = 0; c < count; c++)
    weights[c] = settings_.fixedScale ? float(distances_[c] / fixedScale)
                                      : distances_[c] / settings_.weightScale;
  for (int c = 0; c < count; c++) {
    const float distance = weights[c];
    // In single precision the weight becomes 0 from a distance of about 104. A patch that passed
    // then competes to be the nearest; at equal distance the earlier one stays.
    weights[c] = passed_[c] ? float(std::exp(-double(distance))) : 0;
    if (weights[c] > 0 || !passed_[c] || !(distance < row.nearest[a + c])) continue;
    row.nearest[a + c] = distance;
    for (size_t m = 0; m < counts.size(); m++) row.nearestVotes[m][a + c] = counts[m][b + c];
  }
  float *sums = &row.weights[a];
  for (int c = 0; c < count; c++) sums[c] += weights[c];
  for (size_t m = 0; m < counts.size(); m++) {
    float *votes = &row.votes[m][a];
    const float *counting = &counts[m][b];
    for (int c = 0; c < count; c++) votes[c] += weights[c] * counting[c];
  }
}

// Sets passed_ for patches whose means and variances are similar enough.
void SliceVote::compareMoments(const PatchRow &target, int a, const PatchRow &atlas, int b,
                               int count) {
  const float *meanA = &target.mean[a], *meanB = &atlas.mean[b];
  const float *varianceA = &target.variance[a], *varianceB = &atlas.variance[b];
  const double *deviationA = &target.deviation[a], *deviationB = &atlas.deviation[b];
  const float threshold = settings_.threshold, varianceThreshold = settings_.varianceThreshold;
  const double most = 1.0 / threshold, mostVariance = 1.0 / varianceThreshold;
  bool *passed = passed_;
  // Means 100 and 50 give a level of 0.8, which fails a threshold of 0.95 even if the spread is 1.
  // Two patches with variance and deviation 0 give NaN, which fails too.
  if (settings_.preselection == VoteSettings::bySimilarity) {
    for (int c = 0; c < count; c++) {
      const double spread =
          2 * deviationA[c] * deviationB[c] / (double(varianceA[c]) + varianceB[c]);
      const float level = 2 * meanA[c] * meanB[c] / (meanA[c] * meanA[c] + meanB[c] * meanB[c]);
      passed[c] = float(spread * level + 1e-6f) > threshold;
    }
  } else {
    for (int c = 0; c < count; c++) {
      // For a threshold of 0.9 the ratio must lie between 0.9 and about 1.11: means 95 and 100
      // pass, 100 and 85 give 1.18 and fail. Division by zero gives infinity or NaN, which also
      // fails.
      const float level = float(double(meanA[c]) / meanB[c] + 1e-6),
                  spread = float(double(varianceA[c]) / varianceB[c] + 1e-6);
      passed[c] =
          level > threshold && level < most && spread > varianceThreshold && spread < mostVariance;
    }
  }
}

// Without any vote the quotient is 0 / 0, which is the NaN that marks such pixels. Only pixels of
// the object's own rows are written.
void SliceVote::writeShares(std::vector<FloatImage<2>> &maps) const {
  for (size_t m = 0; m < maps.size(); m++)
    for (const Row &row : rows_)
      for (int c = 0; c < row.patches.length(); c++)
        maps[m].voxels[size_t(row.patches.y) * maps[m].size[0] + row.patches.from + c] =
            row.weights[c] == 0 && row.nearest[c] < INFINITY ? row.nearestVotes[m][c]
                                                             : row.votes[m][c] / row.weights[c];
}
