// What the fitting programs can be told.
#pragma once

#include "lib/program/option_lines.h"

struct FitSettings {
  float Deform_RATE = 0.05f;  // the share of a movement that one step makes
  int last_order = 0;         // the number of the first result
  int search_resolution = 36, iterations = 25, max_nbr = 9;
  float Affine_Degree = 0.2f;  // how much a movement may change the shape of its surroundings
  float Statistical_factor = 0;
  float MatchingDegreeOfMdlOnImgEdge = 0.1f;  // a movement must promise more than this
  int MaxNeighborSize = 8;
  bool AddMthdOfAvoidingContraction = false, EstimateTransformOrNot = false;
  float Edge_threshold = 80, smoothFactor = 0.05f;
};

// Options of all fits, and of those that search an image.
OptionLines fitOptions(FitSettings &settings);
OptionLines searchOptions(FitSettings &settings);
// Of the pull towards trained shapes, in fits that do it on demand and in others.
OptionLines shapeOptions(FitSettings &settings, bool &StatisticsEmployedOrNot);
OptionLine pullOption(FitSettings &settings);
OptionLine smoothingOption(FitSettings &settings);
// What getopt writes as "x:d": options that are accepted without effect, with a value and without.
OptionLines ignoredOptions(const std::string &letters);

// The settings up to the contraction switch. `more` stands behind the search range.
void printSettings(const FitSettings &settings, const std::string &more = "",
                   const char *sizeName = "MaxNeighborSize");
