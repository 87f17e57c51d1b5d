// Common steps of the fusion programs. One entry in a list of atlases is the target; the others are
// registered to it, and the best of them are selected. After the fusion, the new labels are
// compared with the target's own labels.
#pragma once

#include <chrono>
#include <string>
#include <vector>

#include "label-fusion/label_maps.h"

// The settings have the same names as in the parameter file.
struct FusionSettings {
  int Image_X_Size = 0, Image_Y_Size = 0, Image_Z_Size = 0;  // rows, columns, slices
  int AtlasNum = 0;                                          // including the target
  std::vector<std::string> AtlasFiles, LabelFiles;
  std::string AtlasPath, LabelPath;
  int DilationRadius = 0, ClosingRadius = 0;
  int PatchSize = 0, SearchSize = 0, MultipleEstimationRadius = 0;  // all are radii
  float Sigma = 0, NCC_Threshold = 0, SparsenessLambda = 0, SelectPercentage = 0;
  float QuadticTermStrethness = 0, QuadticTermStrethness_Second = 0;
  int Q2L1L2Iterations = 0, TotalIter = 0, BestAtlasNum = 0;
  int EmsampleTimes = 0, EnsampleAtlasNum = 0, EnsampleBaseNum = 0;
  float Demons_Sigma = 0;
  std::vector<int> Demons_Iterations;
  bool NeedNormalization = false, MatchHistogram = false, SaveRegResult = false;
  bool NeedLinearReg = false, NeedDeformableReg = false;
  std::string PBL_Method;
};

struct Atlas {
  std::string imageName, labelName;
  Bytes image, labels;
  Volume<float> floats = {};  // the image as floats, normalised if NeedNormalization is set
};

std::vector<const Bytes *> imagesOf(const std::vector<Atlas> &atlases);
std::vector<const Bytes *> labelsOf(const std::vector<Atlas> &atlases);

struct FusionRun {
  FusionSettings settings;
  std::string reportName, resultName;
  Atlas target;
  ClassTables classes;
  std::vector<Atlas> atlases;  // the selected atlases, best first
  Bytes mask;                  // non-zero for the voxels to label
};

// Runs all steps before the fusion. `programFolder` is the folder of the external programs
// affine-rebase-warp and warp-apply-byte. If `methods` are given, PBL_Method must be one of them.
FusionRun prepareFusion(int argc, char **argv, const std::string &programFolder,
                        const std::vector<std::string> &methods = {});

// Prints and writes the report, and writes the labels if the user has named a file for them.
void finishFusion(const FusionRun &run, const Bytes &result,
                  std::chrono::steady_clock::time_point start);
