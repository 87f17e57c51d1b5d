// Labels the slices of a volume by the votes of atlases that are aligned with it.
//
// For every pixel of a box, the patch around it is compared with the patches near the same position
// in every atlas, in the same slice and its neighbours. Each patch that is similar enough votes for
// its own label; more similar patches have more weight. The result is the fraction of votes for a
// label.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "lib/program/arguments.h"

struct VoteSettings {
  // File names. '#' is replaced by the number of the atlas.
  std::string target, atlasPrefix, atlasImage = "#.img", atlasLabels = "#_Pro.img";
  std::string targetFeatures, atlasFeatures;
  int channels = 0;  // number of feature maps per image
  bool masked = false;
  std::string mask;  // its zeros and ones are copied to the result; only other pixels are voted on

  // Every slice is read from a file of its own. If cutsSlices is 1, an external program first cuts
  // these slices from the volumes; otherwise, the files of an earlier run are used.
  int cutsSlices = 0;
  std::string extractor = "ImageReadExtractWrite";
  int axis = 2;            // perpendicular to the slices: 0, 1 or 2
  std::string direction;   // last argument for the extractor, unless empty
  bool loadsAhead = true;  // load all slices before the first vote

  // Only atlases firstAtlas ... lastAtlas vote, but the files of atlases 1 ... atlasCount must
  // exist.
  int atlasCount = 0, firstAtlas = 1, lastAtlas = 0;
  bool without5And7 = false;  // whether atlases 5 and 7 have no vote
  // Neighbouring slices searched on each side, and the width of the searched square in pixels.
  int slicesAside = 1, searchSide = 1;

  // How patches are compared. The weight of a vote is exp(-distance / scale).
  int patchSide = 1;  // width in pixels
  bool standardised = true;
  bool comparesChannels = false;  // compare the pixels' values in all feature maps, not patches
  // Patches vote if their similarity is above `threshold`. With byMoments, the ratio of their means
  // must be between `threshold` and its reciprocal, and the ratio of their variances between
  // `varianceThreshold` and its reciprocal. With comparesChannels, the distance must be below
  // `threshold`.
  enum { bySimilarity, byMoments } preselection = bySimilarity;
  float threshold = 0, varianceThreshold = 0;
  // Whether `scale` is twice the number of values compared, instead of weightScale.
  bool fixedScale = false;
  float weightScale = 1;

  // Slices firstSlice ... lastSlice are labelled: the whole box if `parts` is 0, otherwise only
  // part number `part`. Bit m of votesFor(label) is set if the label counts as a vote for map m.
  int firstSlice = 1, lastSlice = 0;
  int parts = 0, part = 1;
  std::vector<std::string> maps = {"ProbSlice"};
  std::function<int(float label)> votesFor = [](float label) { return label != 0; };

  void useCtNames() {
    atlasImage = "_img#_aligned_uc_128.img";
    atlasLabels = "_img#_aligned_pro_uc_128.img";
  }
};

// The first arguments of the programs that label one part of the box. scaledPartArguments() adds
// the scale of the weights, slicesAside and `more`.
std::vector<Argument> partArguments(VoteSettings &vote);
std::vector<Argument> scaledPartArguments(VoteSettings &vote,
                                          const std::vector<Argument> &more = {});

// The first arguments of the programs that accept feature maps, and the last arguments of those
// that select patches by mean and variance.
std::vector<Argument> featureArguments(VoteSettings &vote);
std::vector<Argument> momentArguments(VoteSettings &vote);

// Reads the arguments. With --help, also explains them; set everything else in `vote` first.
void readVoteArguments(int argc, char **argv, const VoteSettings &vote,
                       const std::vector<Argument> &arguments);

// Runs the vote with these settings and returns the program's exit status.
int runVote(const VoteSettings &vote);
