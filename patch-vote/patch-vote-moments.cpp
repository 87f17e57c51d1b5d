// Only patches with a similar mean and variance vote. Built twice: moments-vote-lite compares the
// raw patches, without normalising them.
#include "patch-vote/vote.h"

int main(int argc, char **argv) {
  VoteSettings vote;
  vote.without5And7 = true;
  vote.loadsAhead = false;
  vote.preselection = VoteSettings::byMoments;
  vote.standardised = STANDARDISED;
  vote.fixedScale = true;
  readVoteArguments(argc, argv, vote, joined(featureArguments(vote), momentArguments(vote)));
  vote.lastAtlas = vote.atlasCount;
  return runVote(vote);
}
