#include "registration/engine/run_options.h"

#include <algorithm>
#include <cstdio>

#include "lib/volume/plane_edges.h"

std::vector<Option> operator+(std::vector<Option> options, const std::vector<Option> &more) {
  options.insert(options.end(), more.begin(), more.end());
  return options;
}

std::vector<Option> without(char letter, std::vector<Option> options) {
  options.erase(std::remove_if(options.begin(), options.end(),
                               [=](const Option &option) { return option.letter == letter; }),
                options.end());
  return options;
}

std::vector<Option> searchOptions(RunSettings &s) {
  return {
      {'R', &s.Deform_RATE},
      followedBy({'r', &s.search_resolution},
                 [&] {
                   if (s.search_resolution > 10000)
                     fail("option -r: a search over %d voxels would not end", s.search_resolution);
                 }),
      {'i', &s.iterations},
      followedBy({'s', &s.XYZres}, [&] { requirePositive('s', s.XYZres); }),
      {'a', &s.Affine_Degree},
      {'m', &s.MatchingDegreeOfMdlOnImgEdge},
      {'c', &s.smoothFactor},
      {'D', &s.statistics.MdlDirtory},
      {'F', &s.readsPreviousField},
  };
}

std::vector<Option> volumeOptions(RunSettings &s) {
  return searchOptions(s) + std::vector<Option>{
                                ignoredOption('l', true),
                                {'b', &s.statistics.Statistical_factor},
                                {'t', &s.AddMthdOfAvoidingContraction},
                                {'d', &s.StatisticsEmployedOrNot},
                                {'O', &s.originalObject},
                                {'h', &s.statistics.max_nbr, 0},
                            };
}

std::vector<Option> basicOptions(RunSettings &s) {
  return volumeOptions(s) +
         std::vector<Option>{{'e', &s.EstimateTransformOrNot}, {'S', &s.surface}};
}

Option edgeSmoothingOption(SmoothingSettings &s) {
  return followedBy({'E', &s.SmoothingTimes}, [&s] {
    constexpr int OverSmoothTimes = SmoothingSettings::OverSmoothTimes;
    if (s.SmoothingTimes > OverSmoothTimes) s.GMVN_EDGE = 180;
    printf("SmoothingTimes=%d, OverSmoothTimes=%d, GMVN_EDGE=%d, WMVN_EDGE=%d\n", s.SmoothingTimes,
           OverSmoothTimes, s.GMVN_EDGE, 180);
  });
}

Option confidenceOption(RunSettings &s) {
  return followedBy({'C', &s.ConfidenceOnLastDeformation}, [&s] { s.InitialUpdate = true; });
}

std::vector<Option> edgeOptions(EdgeSettings &s) {
  return {
      followedBy({'P', &s.StartPercent},
                 [&s] { s.StartPercent = std::clamp(s.StartPercent, s.leastStartPercent, 0.5f); }),
      followedBy({'G', &s.CannyGuassianSigma},
                 [&s] { requireEdgeSigma('G', s.CannyGuassianSigma); }),
      {'M', &s.PercentOfLowCannyEdge},
      {'A', &s.MaxPercentOfAllowedDrivingVoxels},
  };
}

std::vector<Option> furtherOptions(RunSettings &s) {
  return {
      edgeSmoothingOption(s.smoothing),
      {'N', &s.UsingForcesFromObject, false},
      {'B', &s.BigVN},
      {'U', &s.InitialUpdate},
      {'X', &s.Img_XY, 1},
      {'Y', &s.YoungBrain},
      {'T', &s.OutputTemporayResults, false},
      {'p', &s.smoothing.DfmSmthCoeff, &s.smoothing.DfmSmthTimes},
      {'C', &s.ConfidenceOnLastDeformation},
  };
}

void printFileSettings(const RunSettings &s, bool folder) {
  printf(" smoothFactor=%f\n", s.smoothFactor);
  if (folder) printf(" Model directory: %s\n", s.statistics.MdlDirtory.c_str());
  printf(" Sampling rate: %f\n", s.XYZres);
}

void printBasicSettings(const RunSettings &s, bool folder) {
  printf(
      "\n\n search_resolution=%d\n iter=%d\n Deform_RATE=%f\n Affine_Degree=%f\n "
      "Statistical_factor=%f\n MatchingDegreeOfMdlOnImgEdge=%f\n AddMthdOfAvoidingContraction=%d\n",
      s.search_resolution, s.iterations, s.Deform_RATE, s.Affine_Degree,
      s.statistics.Statistical_factor, s.MatchingDegreeOfMdlOnImgEdge,
      s.AddMthdOfAvoidingContraction);
  printFileSettings(s, folder);
  printf(" InputOriginalObjImg=%d\n\n", !s.originalObject.empty());
  if (!s.originalObject.empty()) puts(" Warping result on orignal image will be saved!");
}

void printMatchingSettings(const RunSettings &s) {
  printf("\n\n SmoothingTimes=%d\n UsingForcesFromObject=%d\n", s.smoothing.SmoothingTimes,
         s.UsingForcesFromObject);
  if (s.BigVN) puts("\n\n *************\n  big ventricle\n *************");
  printf(" InitialUpdate=%d\n", s.InitialUpdate);
  printf(" Img_XY=%d\n", s.Img_XY);
  if (s.YoungBrain) puts("\n\n ... YoungBrain!\n");
}

void printFurtherSettings(const RunSettings &s) {
  printMatchingSettings(s);
  if (!s.OutputTemporayResults) puts(" Will not output temporary warping results.");
  printf(" DfmSmthCoeff=%f, DfmSmthTimes=%d\n\n", s.smoothing.DfmSmthCoeff,
         s.smoothing.DfmSmthTimes);
  printf(" ConfidenceOnLastDeformation=%f\n", s.ConfidenceOnLastDeformation);
}

void printEdgeSettings(const EdgeSettings &s, bool most) {
  printf(" StartPercent=%f\n CannyGuassianSigma=%f\n", s.StartPercent, s.CannyGuassianSigma);
  printf(" PercentOfLowCannyEdge=%f\n", s.PercentOfLowCannyEdge);
  if (most) printf(" MaxPercentOfAllowedDrivingVoxels=%f\n", s.MaxPercentOfAllowedDrivingVoxels);
}
