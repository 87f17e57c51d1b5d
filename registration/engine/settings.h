// The settings of a run. All programs in registration/ except the demons share this structure,
// and change the defaults in their constructors.
#pragma once

#include <string>

#include "lib/field/frame_filters.h"
#include "lib/volume/tissue_edges.h"

// The settings of the search for displacements.
struct MatchingSettings {
  // How much of a displacement is applied once it is found, 0 to 1. It rises by 0.005 during a run.
  float Deform_RATE = 0.025f;
  float smoothFactor = 0.01f;  // pull towards the mean displacement of the neighbours
  // Agreement that two neighbourhoods must exceed before a voxel moves.
  float MatchingDegreeOfMdlOnImgEdge = 0.1f;
  bool UsingForcesFromObject = true;  // let the subject's driving voxels search as well
};

// For smoothing that preserves the model's ventricle edges.
struct SmoothingSettings {
  float DfmSmthCoeff = 0.5f;
  int DfmSmthTimes = 1;
  // Number of extra passes. With 2 or more, they hardly change displacements on ventricle edges.
  int SmoothingTimes = 0;
  static constexpr int OverSmoothTimes = 3;
  unsigned char GMVN_EDGE = tissue::greyNextToVentricle;
};

// For smoothing a series within its frames and over time.
struct SeriesSmoothing {
  float Laplacian_SmoothCoeff_Spatial = 0.58f, Laplacian_SmoothCoeff_Temporal = 0.58f;
  bool AdaptiveSmoothing = false;  // after a tenth of the run, smooth edges less than other voxels
  // Number of extra passes. AdaptiveSmoothing has no effect below 2; the more passes there are, the
  // less it smooths edges.
  int SmoothingTimes = 1;
  bool UsePredictMdlAsSmoothFilter = false;  // leaves the weights out of the log; no other effect

  // Differences between programs.
  bool fadesLate = false;     // smooth less and less within frames in the last fifth of the run
  Ends ends = Ends::open;     // with `open`, smoothing over time leaves out the first frame
  bool holdsFaces = true;     // keep displacements on the volume's faces at 0
  bool withinSlices = false;  // keep displacements across slices at 0
};

// For the correction with a statistical shape model.
struct ShapeSettings {
  std::string MdlDirtory = "./";    // folder of the model's mesh and shape model, ending in /
  int max_nbr = 13;                 // maximum number of neighbours per vertex in the mesh file
  float Statistical_factor = 0.1f;  // strength of the correction
};

// For registrations driven by intensity or tensor edges.
struct EdgeSettings {
  double CannyGuassianSigma = 1.5;
  // Fraction of the edge voxels, the weakest ones, that are not selected as edges at the start.
  float PercentOfLowCannyEdge = 0.25f;
  // Fraction of the voxels to select as driving voxels: at the start of a run, and the upper limit
  // for later on.
  float StartPercent = 0.1f, MaxPercentOfAllowedDrivingVoxels = 0.65f;
  float leastStartPercent = 0.1f;  // lower limit for -P
};

struct RunSettings : MatchingSettings {
  SmoothingSettings smoothing;
  SeriesSmoothing series;
  ShapeSettings statistics;
  EdgeSettings edges;
  bool StatisticsEmployedOrNot = false;

  float XYZres = 1;  // subsampling factor: use every XYZres-th voxel
  int Img_XY = 256;  // number of rows and of columns in the input's slices
  int t_size = 1;    // number of frames
  int iterations = 25;
  int search_resolution = 6;  // width of the initial search range, half on each side

  bool t_sizeGiven = false;  // whether an option has set t_size
  bool EstimateTransformOrNot = false;
  bool readsPreviousField = false;
  // How much of each displacement in the previous field is rescaled to the new grid, 0 to 1.
  float ConfidenceOnLastDeformation = 0;
  bool ConfidenceUpdates = false;  // whether -C also sets InitialUpdate
  bool InitialUpdate = false;      // start with the driving voxels moved by the previous field
  std::string originalObject;      // grey-level volume of the subject to warp as well
  std::string surface;             // the model's mesh vertex file
  bool OutputTemporayResults = true;

  // For the usage text: the options with which the next, finer run starts from this one, or nothing
  // if there are no such runs.
  std::string finerRun = "-F -C 1 -U";

  bool BigVN = false;
  bool YoungBrain = false;

  // Printed, but otherwise unused.
  float Affine_Degree = 0.2f, SigmaT_Initial = 1;
  bool AddMthdOfAvoidingContraction = false;
};
