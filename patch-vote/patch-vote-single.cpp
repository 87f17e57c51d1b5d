/*
 * Runs a vote with preselection by moments, in which the command line names the first and last
 * atlas as well as their number.
 */
#include "patch-vote/vote.h"

int main(int argc, char **argv) {
  VoteSettings vote;
  vote.without5And7 = true;
  vote.slicesAside = 5;
  vote.preselection = VoteSettings::byMoments;
  vote.fixedScale = true;
  // NumberofFeatureDim and OutputProbMapName have no variable here and only hold their places, so
  // that the arguments after them keep their positions.
  readVoteArguments(argc, argv, vote,
                    joined({{"TestImageName", &vote.target},
                            {"AlignedAtalsImagePrefix", &vote.atlasPrefix},
                            {"BeginAtlasPrefix", &vote.firstAtlas},
                            {"EndAtlasPrefix", &vote.lastAtlas},
                            {"NumberofAtlas", &vote.atlasCount},
                            {"NumberofFeatureDim"},
                            {"OutputProbMapName"}},
                           momentArguments(vote)));
  return runVote(vote);
}
