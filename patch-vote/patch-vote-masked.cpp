// Votes only on pixels that are not already decided by a mask.
#include "patch-vote/vote.h"

int main(int argc, char **argv) {
  VoteSettings vote;
  vote.masked = true;
  readVoteArguments(argc, argv, vote, scaledPartArguments(vote, {{"InitialMaskName", &vote.mask}}));
  return runVote(vote);
}
