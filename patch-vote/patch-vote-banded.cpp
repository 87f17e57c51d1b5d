/*
 * Runs a vote that counts only labels between two limits from the command line, both included.
 */
#include "patch-vote/vote.h"

int main(int argc, char **argv) {
  VoteSettings vote;
  float lower, upper;
  readVoteArguments(
      argc, argv, vote,
      scaledPartArguments(vote, {{"LabelLowerValue", &lower}, {"LabelUpperValue", &upper}}));
  // Must follow the reading of the arguments, because the limits are copied here.
  vote.votesFor = [=](float label) { return label >= lower && label <= upper; };
  return runVote(vote);
}
