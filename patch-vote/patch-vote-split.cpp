/*
 * Runs a vote with the scaled part arguments and without5And7 switched on.
 */
#include "patch-vote/vote.h"

int main(int argc, char **argv) {
  VoteSettings vote;
  vote.without5And7 = true;
  readVoteArguments(argc, argv, vote, scaledPartArguments(vote));
  return runVote(vote);
}
