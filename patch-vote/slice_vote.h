// The vote over the pixels of one slice.
#pragma once

#include "patch-vote/patch_row.h"
#include "patch-vote/vote.h"

struct Span {
  int y, from, to;
};

class SliceVote {
 public:
  SliceVote(const VoteSettings &settings, const std::vector<const Slice *> &target,
            const std::vector<Span> &spans);

  // Adds the votes of a slice of an atlas.
  void ask(const std::vector<const Slice *> &atlas, const Slice &labels);

  // Writes each map's share of the votes. Where nobody voted it is not a number.
  void writeShares(std::vector<FloatImage<2>> &maps) const;

 private:
  // Neighbouring pixels and what they have got so far.
  struct Row {
    PatchRow patches;
    std::vector<float> weights;
    std::vector<std::vector<float>> votes;  // for each map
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
