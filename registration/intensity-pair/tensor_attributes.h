// The attributes of diffusion tensor volumes: the eigenvalues of each tensor and of its
// neighbourhood, the anisotropy, and the strengths of tensor and anisotropy edges.
#pragma once

#include <string>

#include "registration/engine/intensity_attributes.h"

// Subsamples a tensor volume. Each new voxel is the mean of a block of voxels, or the block's first
// voxel. `sliceRatio` is the slice spacing divided by the voxel width.
enum class TensorSampling { blockMeans, single };
Volume<DTItensor> DownSampleDTI(const Volume<DTItensor> &tensors, int side, int slices, float rate,
                                TensorSampling how = TensorSampling::blockMeans,
                                float sliceRatio = 1);

struct TensorThresholds {
  unsigned char FA_CurrentThreshold = 0, CannyTensorEdge_CurrentThreshold = 0,
                CannyTensorEdge_MinimalRequiredStrongness = 0, CannyFAedge_CurrentThreshold = 0,
                CannyFAedge_MinimalRequiredStrongness = 0;

  // Whether the voxel is a driving voxel.
  bool operator()(const DTIattribute &a) const {
    return a.FA > FA_CurrentThreshold || a.Edge > CannyTensorEdge_CurrentThreshold ||
           a.FAedge > CannyFAedge_CurrentThreshold;
  }
};

// The settings for computing tensor attributes.
struct TensorDescription {
  int radius;          // of the ball around a voxel
  double sigma;        // of the Gaussian for edge detection, in voxels
  float weakEdges;     // fraction of the edge voxels that are too weak to be selected as edges
  float drivingShare;  // fraction of the voxels to select as driving voxels
};

// The eigenvalues of all tensors, and a scale for them: half of the 99.9th percentile of the
// largest eigenvalue over all voxels. The scale is 0 if there are hardly any tensors.
struct Eigenvalues {
  Volume<Fvector3d> values;
  float scale;
};
Eigenvalues ComputeEigenVectorsEigenValues_FromDTIimage(const Volume<DTItensor> &tensors);

// Converts an eigenvalue to a byte: 127 for a value equal to `scale`, 254 for twice as much.
unsigned char eigenvalueByte(float value, float scale);

Volume<DTIattribute> Compute_RotationInvariantStatisticalFeatures(
    const Volume<DTItensor> &tensors, const TensorDescription &description,
    TensorThresholds &thresholds);

// The fractional anisotropy as a byte, from three eigenvalues that are bytes as well.
unsigned char anisotropyByte(const unsigned char (&self)[3]);
Volume<unsigned char> GetFAfromAttribute(const Volume<DTIattribute> &attributes);

Volume<unsigned char> Smoothing3dUCimageWithGuassian(const Volume<unsigned char> &volume,
                                                     float sigma);

Volume<unsigned char> Cubic_FAedgeDetectionBythree2DcannyMethod(const Volume<unsigned char> &FA,
                                                                double sigma);
Volume<unsigned char> Cubic_TensorEdgeDetectionBythree2DcannyMethod(
    const Volume<DTItensor> &tensors, double sigma, float offset, float scale);

// Lowers the thresholds until more than the fraction `share` of the voxels with tensors is
// selected. Up to 30% of the driving voxels are selected by tensor edges, up to 90% by tensor or
// anisotropy edges, and the remainder by the anisotropy itself.
void SearchThresholdForObtainingTopXPercentOfDrivingVoxels(const Volume<DTIattribute> &attributes,
                                                           TensorThresholds &thresholds,
                                                           float share);
float CannyEdgePercentInImg(const Volume<DTIattribute> &attributes);

void WriteDTIattribute(const std::string &prefix, const Volume<DTIattribute> &attributes);
