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

SelectionThresholds TissuePair::modelThresholds(float ratio) const {
  if (ratio <= focusRatio) return {229, 102, 21, 255, 63};
  return {static_cast<unsigned char>(255 * ((1 - ratio) * 0.9)),
          static_cast<unsigned char>(255 * (2 * ratio * 0.4)), 63, 255, 63};
}
