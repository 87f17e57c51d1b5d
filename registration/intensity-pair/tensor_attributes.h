// The attributes of diffusion tensor volumes: eigenvalues of each tensor and of its surroundings,
// the anisotropy, and the edges of both.
#pragma once

#include <string>

#include "registration/engine/intensity_attributes.h"

// Whether tensors are averaged in blocks or the nearest below taken.
enum class TensorSampling { blockMeans, single };
Volume<DTItensor> DownSampleDTI(const Volume<DTItensor> &tensors, int side, int slices, float rate,
                                TensorSampling how = TensorSampling::blockMeans,
                                float sliceRatio = 1);

struct TensorThresholds {
  unsigned char FA_CurrentThreshold = 0, CannyTensorEdge_CurrentThreshold = 0,
                CannyTensorEdge_MinimalRequiredStrongness = 0, CannyFAedge_CurrentThreshold = 0,
                CannyFAedge_MinimalRequiredStrongness = 0;

  // Whether a voxel drives the registration.
  bool operator()(const DTIattribute &a) const {
    return a.FA > FA_CurrentThreshold || a.Edge > CannyTensorEdge_CurrentThreshold ||
           a.FAedge > CannyFAedge_CurrentThreshold;
  }
};

struct TensorDescription {
  int radius;  // of the ball around a voxel
  double sigma;
  float weakEdges;  // the share of edge voxels that is too weak to drive
  float drivingShare;
};

// The eigenvalues of all tensors, and a scale for them: half of what only a thousandth exceeds, or
// 0 when there is hardly any tensor.
struct Eigenvalues {
  Volume<Fvector3d> values;
  float scale;
};
Eigenvalues ComputeEigenVectorsEigenValues_FromDTIimage(const Volume<DTItensor> &tensors);

// An eigenvalue as a byte: 127 at the scale, 254 at twice that.
unsigned char eigenvalueByte(float value, float scale);

Volume<DTIattribute> Compute_RotationInvariantStatisticalFeatures(
    const Volume<DTItensor> &tensors, const TensorDescription &description,
    TensorThresholds &thresholds);

// The fractional anisotropy of three eigenvalues given as bytes.
unsigned char anisotropyByte(const unsigned char (&self)[3]);
Volume<unsigned char> GetFAfromAttribute(const Volume<DTIattribute> &attributes);

Volume<unsigned char> Smoothing3dUCimageWithGuassian(const Volume<unsigned char> &volume,
                                                     float sigma);

Volume<unsigned char> Cubic_FAedgeDetectionBythree2DcannyMethod(const Volume<unsigned char> &FA,
                                                                double sigma);
Volume<unsigned char> Cubic_TensorEdgeDetectionBythree2DcannyMethod(
    const Volume<DTItensor> &tensors, double sigma, float offset, float scale);

// Lowers the thresholds until more than a share of the voxels with tensors passes them: at most
// three tenths of it by edges of tensors, up to nine tenths with edges of anisotropy, and the rest
// by the anisotropy itself.
void SearchThresholdForObtainingTopXPercentOfDrivingVoxels(const Volume<DTIattribute> &attributes,
                                                           TensorThresholds &thresholds,
                                                           float share);
float CannyEdgePercentInImg(const Volume<DTIattribute> &attributes);

void WriteDTIattribute(const std::string &prefix, const Volume<DTIattribute> &attributes);
