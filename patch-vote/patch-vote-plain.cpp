/*
 * Runs a vote with the part arguments, a fixed scale and slicesAside set to 5.
 */
#include "patch-vote/vote.h"

int main(int argc, char **argv) {
  VoteSettings vote;
  vote.without5And7 = true;
  vote.slicesAside = 5;
  vote.fixedScale = true;
  readVoteArguments(argc, argv, vote, partArguments(vote));
  return runVote(vote);
}
