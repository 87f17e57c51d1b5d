// Votes for all labels and for two ranges of labels at once.
#include "patch-vote/vote.h"

namespace {

// Both limits belong to the band. If lower is above upper, it holds no label.
struct Band {
  float lower, upper;
  bool holds(float label) const { return label >= lower && label <= upper; }
};

}  // namespace

int main(int argc, char **argv) {
  VoteSettings vote;
  Band first, second;
  readVoteArguments(argc, argv, vote,
                    scaledPartArguments(vote, {{"FirstLabelLowerValue", &first.lower},
                                               {"FirstLabelUpperValue", &first.upper},
                                               {"SecondLabelLowerValue", &second.lower},
                                               {"SecondLabelUpperValue", &second.upper}}));
  vote.maps = {"ProbSlice", "ProbSliceFirstLabel", "ProbSliceSecondLabel"};
  // Returns a sum of bits: 1 for any label above 0, plus 2 for the first band or 4 for the second.
  // The first band wins where they overlap: with bands 1 to 5 and 4 to 9, label 4 gives 3, label 7
  // gives 5 and label 20 gives 1.
  vote.votesFor = [=](float label) {
    if (!(label > 0)) return 0;
    return first.holds(label) ? 1 | 2 : second.holds(label) ? 1 | 4 : 1;
  };
  return runVote(vote);
}
