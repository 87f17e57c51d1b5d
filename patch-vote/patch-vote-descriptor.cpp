// Compares single pixels by their values in many feature maps.
#include "patch-vote/vote.h"

int main(int argc, char **argv) {
  VoteSettings vote;
  vote.without5And7 = true;
  vote.comparesChannels = true;
  vote.preselection = VoteSettings::byDistance;
  vote.fixedScale = true;
  vote.maps = {"FProbSlice"};
  readArguments(argc, argv,
                {{"TestImageName", &vote.target},
                 {"AlignedAtalsImagePrefix", &vote.atlasPrefix},
                 {"TestImageFeaturePrefix", &vote.targetFeatures},
                 {"AlignedAtlasFeaturePrefix", &vote.atlasFeatures},
                 {"NumberofAtlas", &vote.atlasCount},
                 {"NumberofFeatureDim", &vote.channels, 1},
                 {"OutputProbMapName"},
                 {"PatchSize"},
                 {"SearchVolumeSize", &vote.searchSide, 1},
                 {"PreSelectionDiff", &vote.threshold},
                 {"ConverstionSemaphore", &vote.cutsSlices},
                 {"BeginSliceIndex", &vote.firstSlice},
                 {"EndSliceIndex", &vote.lastSlice}});
  vote.lastAtlas = vote.atlasCount;
  return runVote(vote);
}
