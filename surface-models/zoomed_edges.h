// The edge volume to which the ventricles' surface is fitted: the subject zoomed about its centre,
// edges found slice by slice.
#pragma once

#include <vector>

#include "lib/volume/volume.h"

// The zoomed space. Its middle is the centre in the input.
struct Zoom {
  int side, slices;
  Fvector3d center;
  float rate, Z_THICKINK;  // along the slices both count

  Fvector3d toInput(const Fvector3d &p) const;
};

void BackProject3Dver(const std::vector<Fvector3d> &from, std::vector<Fvector3d> &to,
                      const Zoom &zoom);

// The centre of the voxels above 10. Ends the program when there is none.
Fvector3d brightCentre(const char *path, const Volume<unsigned char> &volume);

Volume<unsigned char> Scale3DImageByLinearInterpolation(const Volume<unsigned char> &volume,
                                                        const Zoom &zoom);
// The ventricles as 255, zoomed.
Volume<unsigned char> Scale3DSegmentedImageAndGetEdgeMapOfVentricle(
    const Volume<unsigned char> &labels, const Zoom &zoom);

// 255 above the threshold, else 0.
void ThresholdingInput3DImage(Volume<unsigned char> &volume, int threshold);
