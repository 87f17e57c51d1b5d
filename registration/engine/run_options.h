// Options, their usage lines and the settings in the log, in the groups that the programs put
// together.
#pragma once

#include <vector>

#include "lib/program/command_line.h"
#include "registration/engine/settings.h"

std::vector<Option> operator+(std::vector<Option> options, const std::vector<Option> &more);
std::vector<Option> without(char letter, std::vector<Option> options);

// Options of all registrations, of those in space, of pairs, and of those for tissue but for the
// oldest. The settings must outlive them.
std::vector<Option> searchOptions(RunSettings &settings);
std::vector<Option> volumeOptions(RunSettings &settings);
std::vector<Option> basicOptions(RunSettings &settings);
std::vector<Option> furtherOptions(RunSettings &settings);
// -E: from some number of passes on, grey matter next to ventricle counts like white matter there.
Option edgeSmoothingOption(SmoothingSettings &settings);
// -C: who trusts the previous field means its positions, too.
Option confidenceOption(RunSettings &settings);
// Of registrations that are driven by edges. Not all let the user choose how many voxels drive at
// most.
std::vector<Option> edgeOptions(EdgeSettings &settings);

// Not all programs have a model folder.
void printFileSettings(const RunSettings &settings, bool folder = true);
void printBasicSettings(const RunSettings &settings, bool folder = true);
void printMatchingSettings(const RunSettings &settings);
void printFurtherSettings(const RunSettings &settings);
void printEdgeSettings(const EdgeSettings &settings, bool most = true);

#define SEARCH_USAGE                                                                       \
  "\t -R <int>               : deformation rate, i.e. 0.05\n"                              \
  "\t -l <int>               : last interation order\n"                                    \
  "\t -r <int>               : search resolution\n"                                        \
  "\t -i <int>               : # of initial iterations (18)\n"                             \
  "\t -s <float>             : sampling rate (default 1 )\n"                               \
  "\t -a <float>             : degree for expressing local affine transformation (0.2)\n"  \
  "\t -b <float>             : statistical factor (0.1)\n"                                 \
  "\t -m <float>             : Matching degree between model and image edge (0.1)\n"       \
  "\t -v <int>               : max neighbor size to describe the local connection of the " \
  "current point (8)\n"                                                                    \
  "\t -t                     : add the method of stopping surface constraction\n"

#define FIELD_USAGE                                                      \
  "\t -c <float>             : smooth factor (i.e. 0.01)\n"              \
  "\t -D <string>            : director where model is saved\n"          \
  "\t -F                     : read deformation field from file in the " \
  "local directory\n"

#define STATISTICS_USAGE                                                             \
  "\t -d                     : add statistics information to constrain deformation " \
  "procedure\n"

#define ORIGINAL_USAGE "\t -O <string>            : file name for orignal object image\n"

#define NEIGHBOURS_USAGE "\t -h <int>               : number of maximum neighborhood (13)\n"

#define ESTIMATE_USAGE                                                                           \
  "\t -e                     : add estimation procedure for estimating scaling and shift of 3D " \
  "model from image data\n"

#define SURFACE_USAGE \
  "\t -S <string>            : model surface file name (dir/MDL.ver.norm.nbr).\n"

#define BASIC_PAIR_USAGE                                                                \
  SEARCH_USAGE ESTIMATE_USAGE STATISTICS_USAGE FIELD_USAGE ORIGINAL_USAGE SURFACE_USAGE \
      NEIGHBOURS_USAGE

#define UPDATE_USAGE                                                                           \
  "\t -U                     : update initial VerMdl by the result from the last resolution\n" \
  "\t -X <int>               : size of XY slice image; default:256\n"

#define MATCHING_USAGE                                                       \
  "\t -E <int>               : Edge preserving smoothing times, i.e. 1,2 \n" \
  "\t -N                     : new force from object \n"                     \
  "\t -B                     : big ventricle case\n" UPDATE_USAGE            \
  "\t -Y                     : Young Brain (less CSF)\n"

#define CONFIDENCE_USAGE                                                       \
  "\t -C <float>             : Confidence on deformation field calculated in " \
  "the last resolution (0~1.0); default: 0.0\n"

#define FURTHER_PAIR_USAGE                                                             \
  MATCHING_USAGE                                                                       \
  "\t -T                     : Don't output temporary warping results\n"               \
  "\t -p <float,int>         : smoothing factor for deformation fields, range [0,1], " \
  "1->smoothest, "                                                                     \
  "(default: 0.50)), \n"                                                               \
  "\t                          times of smoothing deformation fields (default: 1), "   \
  "\n" CONFIDENCE_USAGE

// Of registrations that are driven by edges of grey values.
#define EDGE_USAGE                                                                             \
  "\t -M <float>             : percentage of weak Canny edges, to be discard for driving "     \
  "defromation; default: 0.25\n"                                                               \
  "\t -G <float>             : Gaussian standard deviation for Canny edge detector; default: " \
  "1.5\n"

#define MOST_DRIVING_USAGE                                                                  \
  "\t -A <float>             : maximal percentage of voxels allowed to be driving voxels; " \
  "default: "                                                                               \
  "0.65\n"
