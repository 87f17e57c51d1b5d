// Built twice: moments-vote-lite compares the patches as they are.
#include "patch-vote/vote.h"

int main(int argc, char **argv) {
  VoteSettings vote;
  vote.without5And7 = true;
  vote.loadsAhead = false;
  vote.preselection = VoteSettings::byMoments;
  vote.standardised = STANDARDISED;
  vote.fixedScale = true;
  readArguments(argc, argv,
                {{"TestImageName", &vote.target},
                 {"AlignedAtalsImagePrefix", &vote.atlasPrefix},
                 {"TestImageFeaturePrefix", &vote.targetFeatures},
                 {"AlignedAtlasFeaturePrefix", &vote.atlasFeatures},
                 {"NumberofAtlas", &vote.atlasCount},
                 {"NumberofFeatureDim", &vote.channels},
                 {"OutputProbMapName"},
                 {"PatchSize", &vote.patchSide, 1},
                 {"SearchVolumeSize", &vote.searchSide, 1},
                 {"PreSelectionMean", &vote.threshold},
                 {"PreSelectionVar", &vote.varianceThreshold},
                 {"ConverstionSemaphore", &vote.cutsSlices},
                 {"BeginSliceIndex", &vote.firstSlice},
                 {"EndSliceIndex", &vote.lastSlice}});
  vote.lastAtlas = vote.atlasCount;
  return runVote(vote);
}
