#include "patch-vote/vote.h"

int main(int argc, char **argv) {
  VoteSettings vote;
  vote.without5And7 = true;
  vote.slicesAside = 5;
  vote.preselection = VoteSettings::byMoments;
  vote.fixedScale = true;
  readArguments(argc, argv,
                {{"TestImageName", &vote.target},
                 {"AlignedAtalsImagePrefix", &vote.atlasPrefix},
                 {"BeginAtlasPrefix", &vote.firstAtlas},
                 {"EndAtlasPrefix", &vote.lastAtlas},
                 {"NumberofAtlas", &vote.atlasCount},
                 {"NumberofFeatureDim"},
                 {"OutputProbMapName"},
                 {"PatchSize", &vote.patchSide, 1},
                 {"SearchVolumeSize", &vote.searchSide, 1},
                 {"PreSelectionMean", &vote.threshold},
                 {"PreSelectionVar", &vote.varianceThreshold},
                 {"ConverstionSemaphore", &vote.cutsSlices},
                 {"BeginSliceIndex", &vote.firstSlice},
                 {"EndSliceIndex", &vote.lastSlice}});
  return runVote(vote);
}
