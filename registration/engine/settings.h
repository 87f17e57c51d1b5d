// The settings of a run, one record for pairs, sequences and series. Programs change the defaults
// in their constructors.
#pragma once

#include <string>

#include "lib/field/frame_filters.h"

// For a deformation step.
struct MatchingSettings {
  float Deform_RATE = 0.025f;
  float smoothFactor = 0.01f;
  float MatchingDegreeOfMdlOnImgEdge = 0.1f;
  bool UsingForcesFromObject = true;
};

// For smoothing that respects the model's tissue boundaries.
struct SmoothingSettings {
  float DfmSmthCoeff = 0.5f;
  int DfmSmthTimes = 1;
  int SmoothingTimes = 0;  // edge-preserving passes; from 2 on, ventricle edges are held
  static constexpr int OverSmoothTimes = 3;
  unsigned char GMVN_EDGE = 100;  // edge code of grey matter next to ventricles
};

// For smoothing a series within its frames and over time.
struct SeriesSmoothing {
  float Laplacian_SmoothCoeff_Spatial = 0.58f, Laplacian_SmoothCoeff_Temporal = 0.58f;
  bool AdaptiveSmoothing = false;            // smooth edges less after a tenth of the run
  int SmoothingTimes = 1;                    // extra passes; the more, the less they smooth edges
  bool UsePredictMdlAsSmoothFilter = false;  // only hides the weights in the log

  // Differences between programs.
  bool fadesLate = false;  // smooth less within frames in the last fifth of the run
  Ends ends = Ends::open;  // `open` leaves out the first frame
  bool holdsFaces = true;  // keep the field 0 on the volume's faces
  bool withinSlices = false;
};

// For the correction by a statistical shape model.
struct ShapeSettings {
  std::string MdlDirtory = "./";  // folder of the model's mesh and shape model, with a / at its end
  int max_nbr = 13;               // neighbour slots per vertex in the mesh file
  float Statistical_factor = 0.1f;
};

// For registrations driven by edges of grey values or tensors.
struct EdgeSettings {
  double CannyGuassianSigma = 1.5;
  float PercentOfLowCannyEdge = 0.25f;  // of the edge voxels: too weak to count as edges at first
  // The share of voxels that drive the registration, at first and at most.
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
  int Img_XY = 256;  // rows and columns of the input's slices
  int t_size = 1;    // number of frames
  int iterations = 25;
  int search_resolution = 6;  // search width of the first iteration, half of it to each side

  bool EstimateTransformOrNot = false;
  bool readsPreviousField = false;
  float ConfidenceOnLastDeformation = 0;
  // Whether -C also sets InitialUpdate.
  bool ConfidenceUpdates = false;
  bool InitialUpdate = false;  // start with the driving voxels moved by the previous field
  std::string originalObject;  // grey-level volume to be warped as well
  std::string surface;         // the model's mesh vertex file
  bool OutputTemporayResults = true;

  bool BigVN = false;
  bool YoungBrain = false;

  // Accepted and printed, but without effect.
  float Affine_Degree = 0.2f, SigmaT_Initial = 1;
  bool AddMthdOfAvoidingContraction = false;
};
