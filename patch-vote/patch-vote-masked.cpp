// Votes only where a mask leaves the label open.
#include "patch-vote/vote.h"

int main(int argc, char **argv) {
  VoteSettings vote;
  vote.masked = true;
  readArguments(argc, argv, scaledPartArguments(vote, {{"InitialMaskName", &vote.mask}}));
  return runVote(vote);
}
