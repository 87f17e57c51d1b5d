// What the fitting programs can be told, and how their usage texts and logs put it.
#pragma once

#include <string>
#include <vector>

#include "lib/program/command_line.h"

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

// The program's own options, those of R l r i h a b m v t e that it does not define itself, and
// those that it accepts without effect, as getopt writes them: "x:d" takes a value and none.
std::vector<Option> fitOptions(FitSettings &settings, const std::string &ignored,
                               std::vector<Option> own);

// A usage text: the heading and a line for each of these letters. Programs describe other options,
// and those that mean something else to them, in `own`; such a letter is left out of the others.
struct OptionLine {
  const char *option, *description;
};
std::string fitUsage(const std::string &heading, const std::string &letters,
                     const std::vector<OptionLine> &own = {});

// The settings up to the contraction switch. `more` stands behind the search range.
void printSettings(const FitSettings &settings, const std::string &more = "",
                   const char *sizeName = "MaxNeighborSize");
