/*
 * Runs a vote with the scaled part arguments, after useCtNames has adjusted the settings.
 */
#include "patch-vote/vote.h"

int main(int argc, char **argv) {
  VoteSettings vote;
  vote.useCtNames();
  readVoteArguments(argc, argv, vote, scaledPartArguments(vote));
  return runVote(vote);
}
