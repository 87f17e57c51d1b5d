// What a run is told, one record for pairs, sequences and series. Programs change the defaults in
// their constructors.
#pragma once

#include <string>

#include "lib/field/frame_filters.h"

// Of a deformation step.
struct MatchingSettings {
  float Deform_RATE = 0.025f;
  float smoothFactor = 0.01f;
  float MatchingDegreeOfMdlOnImgEdge = 0.1f;
  bool UsingForcesFromObject = true;
};

// Of the smoothing that regards the model's tissue boundaries.
struct SmoothingSettings {
  float DfmSmthCoeff = 0.5f;
  int DfmSmthTimes = 1;
  int SmoothingTimes = 0;  // passes that preserve edges; from 2 on, ventricle edges are held
  static constexpr int OverSmoothTimes = 3;
  unsigned char GMVN_EDGE = 100;  // the edge code of grey matter next to ventricle
};

// Of the smoothing of a series, within its frames and over time.
struct SeriesSmoothing {
  float Laplacian_SmoothCoeff_Spatial = 0.58f, Laplacian_SmoothCoeff_Temporal = 0.58f;
  bool AdaptiveSmoothing = false;            // weaker on edges once a tenth of the run is done,
  int SmoothingTimes = 1;                    // the more so, the more often the field is smoothed
  bool UsePredictMdlAsSmoothFilter = false;  // only keeps the weights out of the log

  // In which the programs differ.
  bool fadesLate = false;  // smooths less within the frames in the last fifth of the run
  Ends ends = Ends::open;  // an open series leaves the first frame out
  bool holdsFaces = true;  // vectors on the volume's faces stay 0
  bool withinSlices = false;
};

// Of the correction by a statistical model of the shape.
struct ShapeSettings {
  std::string MdlDirtory = "./";  // where the model's mesh and its shape model are
  int max_nbr = 13;               // of the mesh vertex file
  float Statistical_factor = 0.1f;
};

// Of registrations that are driven by edges of grey values or tensors.
struct EdgeSettings {
  double CannyGuassianSigma = 1.5;
  float PercentOfLowCannyEdge = 0.25f;  // of the edge voxels: too weak to drive
  // The share of voxels that drive, at first and at most.
  float StartPercent = 0.1f, MaxPercentOfAllowedDrivingVoxels = 0.65f;
  float leastStartPercent = 0.1f;  // that -P can ask for
};

struct RunSettings : MatchingSettings {
  SmoothingSettings smoothing;
  SeriesSmoothing series;
  ShapeSettings statistics;
  EdgeSettings edges;
  bool StatisticsEmployedOrNot = false;

  float XYZres = 1;  // the sampling rate: every how many voxels the run looks at one
  int Img_XY = 256;  // the slice side of the input volumes
  int t_size = 1;    // frames
  int iterations = 25;
  int search_resolution = 6;  // the search radius of the first iteration

  bool EstimateTransformOrNot = false;
  bool readsPreviousField = false;
  float ConfidenceOnLastDeformation = 0;
  // Who trusts the previous field means its positions, too.
  bool ConfidenceUpdates = false;
  bool InitialUpdate = false;  // move the driving voxels by the previous field
  std::string originalObject;  // a grey-level volume to be warped as well
  std::string surface;         // the model's mesh vertex file
  bool OutputTemporayResults = true;

  bool BigVN = false;
  bool YoungBrain = false;

  // Accepted and printed; they change nothing.
  float Affine_Degree = 0.2f, SigmaT_Initial = 1;
  bool AddMthdOfAvoidingContraction = false;
};
