// Enlarges a subject's volume about its centre, to detect the edges to which the ventricles'
// surface is fitted.
#pragma once

#include <vector>

#include "lib/volume/volume.h"

// The enlarged volume. Its middle corresponds to `center` in the input.
struct Zoom {
  int side, slices;
  Fvector3d center;
  float rate, Z_THICKINK;  // enlargement within slices, and additional factor across them

  Fvector3d toInput(const Fvector3d &p) const;
};

void BackProject3Dver(const std::vector<Fvector3d> &from, std::vector<Fvector3d> &to,
                      const Zoom &zoom);

// Returns the centre of the voxels above 10. Ends the program if there are none.
Fvector3d brightCentre(const char *path, const Volume<unsigned char> &volume);

Volume<unsigned char> Scale3DImageByLinearInterpolation(const Volume<unsigned char> &volume,
                                                        const Zoom &zoom);
// Makes a mask that is 255 in the ventricles and 0 elsewhere, and enlarges it.
Volume<unsigned char> Scale3DSegmentedImageAndGetEdgeMapOfVentricle(
    const Volume<unsigned char> &labels, const Zoom &zoom);

// Sets voxels above the threshold to 255 and all others to 0.
void ThresholdingInput3DImage(Volume<unsigned char> &volume, int threshold);
