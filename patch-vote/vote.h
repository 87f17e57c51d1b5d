// Labels the slices of a volume by the votes of atlases that are aligned to it.
//
// Every pixel of a box is compared with the pixels around its place in the same and the
// neighbouring slices of every atlas. Those that are similar enough vote for the label they carry,
// weighted by their distance; the share of the labelled ones is the pixel's probability.
#pragma once

#include <functional>
#include <string>
#include <vector>

#include "lib/program/arguments.h"

struct VoteSettings {
  // Files. A '#' stands for the number of the atlas.
  std::string target, atlasPrefix, atlasImage = "#.img", atlasLabels = "#_Pro.img";
  std::string targetFeatures, atlasFeatures;
  int channels = 0;  // feature maps of every image
  bool masked = false;
  std::string mask;  // where this is 0 or 1, nobody is asked

  // Slices: cut out by another program first, or left by an earlier run.
  int cutsSlices = 0;  // 1: yes
  std::string extractor = "ImageReadExtractWrite";
  int axis = 2;           // along which slices are counted
  std::string direction;  // a last argument for the extractor, unless empty
  bool loadsAhead = true;

  // Who votes. Atlases 1 ... atlasCount are there.
  int atlasCount = 0, firstAtlas = 1, lastAtlas = 0;
  bool without5And7 = false;
  int slicesAside = 1, searchSide = 1;

  // How patches are compared, and what a vote weighs.
  int patchSide = 1;
  bool standardised = true;
  bool comparesChannels = false;  // the feature maps' values in place of patches
  enum { bySimilarity, byMoments } preselection = bySimilarity;  // of patches
  float threshold = 0, varianceThreshold = 0;
  bool fixedScale = false;  // twice the number of values compared, in place of weightScale
  float weightScale = 1;

  // What is voted on: slices first ... last, of the whole box (parts 0) or of one part of it. Bit m
  // of votesFor(label) says whether the label counts in the m-th map.
  int firstSlice = 1, lastSlice = 0;
  int parts = 0, part = 1;
  std::vector<std::string> maps = {"ProbSlice"};
  std::function<int(float label)> votesFor = [](float label) { return label != 0; };

  void useCtNames() {
    atlasImage = "_img#_aligned_uc_128.img";
    atlasLabels = "_img#_aligned_pro_uc_128.img";
  }
};

// The arguments that the votes by parts begin with; most of them take a scale and neighbours, too.
std::vector<Argument> partArguments(VoteSettings &vote);
std::vector<Argument> scaledPartArguments(VoteSettings &vote,
                                          const std::vector<Argument> &more = {});

// What the votes with feature maps begin with, and the votes by means and variances end with.
std::vector<Argument> featureArguments(VoteSettings &vote);
std::vector<Argument> momentArguments(VoteSettings &vote);

// Runs a program whose arguments have been read, and returns its exit status.
int runVote(const VoteSettings &vote);
