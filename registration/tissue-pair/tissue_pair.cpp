/*
 * Turns a volume of tissue labels into voxel attributes: it first marks the boundaries between
 * tissues, then adds features measured with a radius that ballRadius() derives from
 * tissueBallRadius.
 */
#include "registration/tissue-pair/tissue_pair.h"

Volume<ImgAttribute> TissuePair::computeAttributes(const Volume<unsigned char> &labels,
                                                   const VoxelProportions &proportions) const {
  auto attributes = attributesWith(&ImgAttribute::Tiss, labels);
  Get_WMedge_GmVnEdge_FromSegmentedImg(attributes, settings.smoothing.GMVN_EDGE);
  const int radius = ballRadius(tissueBallRadius);
  printf("scale=%d\n", radius);
  Compute_GeometricFeatures(attributes, radius, proportions);
  return attributes;
}
