// Labels pixels of one slice by the votes of atlas slices.
#pragma once

#include "patch-vote/patch_row.h"
#include "patch-vote/vote.h"

// Pixels of row y, columns from ... to - 1.
struct Span {
  int y, from, to;
};

class SliceVote {
 public:
  SliceVote(const VoteSettings &settings, const std::vector<const Slice *> &target,
            const std::vector<Span> &spans);

  // Adds the votes of one atlas slice.
  void ask(const std::vector<const Slice *> &atlas, const Slice &labels);

  // Writes the fraction of votes for each map, or NaN if no patch was similar enough to vote.
  void writeShares(std::vector<FloatImage<2>> &maps) const;

 private:
  // Neighbouring pixels and the sums of their votes so far.
  struct Row {
    PatchRow patches;
    std::vector<float> weights;
    std::vector<std::vector<float>> votes;  // per map
    // The closest of the patches whose weight is 0 in single precision, and its votes. It decides
    // alone if no other patch votes.
    std::vector<float> nearest;
    std::vector<std::vector<float>> nearestVotes;  // per map
  };

  void compare(Row &row, const PatchRow &atlas, const std::vector<std::vector<float>> &counts,
               int shift);
  void compareMoments(const PatchRow &target, int a, const PatchRow &atlas, int b, int count);

  const VoteSettings &settings_;
  const PatchForm form_;
  std::vector<Row> rows_;
  float distances_[patchesAtOnce];
  bool passed_[patchesAtOnce];
};
