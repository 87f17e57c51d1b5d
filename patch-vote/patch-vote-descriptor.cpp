// Votes by comparing single pixels, using their values in many feature maps.
#include "patch-vote/vote.h"

int main(int argc, char **argv) {
  VoteSettings vote;
  vote.without5And7 = true;
  vote.comparesChannels = true;
  vote.fixedScale = true;
  vote.maps = {"FProbSlice"};
  // The order of this list is the order on the command line. PatchSize has no variable to store it
  // in, so it only holds its place.
  readVoteArguments(argc, argv, vote,
                    joined(featureArguments(vote), {{"PatchSize"},
                                                    {"SearchVolumeSize", &vote.searchSide, 1},
                                                    {"PreSelectionDiff", &vote.threshold},
                                                    {"ConverstionSemaphore", &vote.cutsSlices},
                                                    {"BeginSliceIndex", &vote.firstSlice},
                                                    {"EndSliceIndex", &vote.lastSlice}}));
  // Set after the arguments are read, because the number of atlases must be final when it is
  // copied.
  vote.lastAtlas = vote.atlasCount;
  return runVote(vote);
}
