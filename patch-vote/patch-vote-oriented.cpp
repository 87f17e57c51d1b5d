// Votes on slices that are perpendicular to any chosen axis.
#include "lib/program/fail.h"
#include "patch-vote/vote.h"

int main(int argc, char **argv) {
  VoteSettings vote;
  vote.useCtNames();
  vote.extractor = "plane-cut-single";
  readVoteArguments(argc, argv, vote,
                    scaledPartArguments(vote, {{"Direction(X=0,Y=1,Z=2)", &vote.direction}}));
  vote.axis = toInteger(vote.direction.c_str());
  if (vote.axis < 0 || vote.axis > 2)
    fail("Direction: %s is not 0, 1 or 2", vote.direction.c_str());
  return runVote(vote);
}
