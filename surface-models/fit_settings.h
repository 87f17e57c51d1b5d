// Settings and options that the fitting programs share.
#pragma once

#include "lib/program/option_lines.h"

struct FitSettings {
  float Deform_RATE = 0.05f;  // fraction of each displacement that is applied
  int last_order = 0;         // number of the first result file
  int search_resolution = 36, iterations = 25, max_nbr = 9;
  float Affine_Degree = 0.2f;  // largest change in the local shape that a movement may cause
  float Statistical_factor = 0;
  float MatchingDegreeOfMdlOnImgEdge = 0.1f;  // a position must match better than this
  int MaxNeighborSize = 8;
  bool AddMthdOfAvoidingContraction = false, EstimateTransformOrNot = false;
  float Edge_threshold = 80, smoothFactor = 0.05f;
};

// The first line after the names in the usage text.
inline const std::string fitFiles =
    "\n\tThe model surface is MDL.ver.norm.nbr and MDL.faces.hi in the current folder. After 25 "
    "iterations, the result is Tulv.ver.norm.nbr24 and Tulv.faces.hi24.";

// fitOptions returns the options that all fits have. searchOptions adds those of fits that search
// an image; `target` names the places near which -t keeps vertices.
OptionLines fitOptions(FitSettings &settings);
OptionLines searchOptions(FitSettings &settings, const std::string &target = "an edge");
// Options for the correction towards the learnt shapes. Some programs switch the correction on with
// -d (shapeOptions), others with a value for -b (pullOption).
OptionLines shapeOptions(FitSettings &settings, bool &StatisticsEmployedOrNot);
OptionLine pullOption(FitSettings &settings);
OptionLine smoothingOption(FitSettings &settings);
// Options that are accepted but ignored. `letters` is written as for getopt: "x:d" means -x with a
// value and -d without one.
OptionLines ignoredOptions(const std::string &letters);

// Prints the settings that all fits have in common. `more` is inserted after the search range, and
// `sizeName` is the name printed for MaxNeighborSize.
void printSettings(const FitSettings &settings, const std::string &more = "",
                   const char *sizeName = "MaxNeighborSize");
