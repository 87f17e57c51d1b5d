// Warps the input onto the target's grid.
#pragma once

#include "lib/volume/volume.h"
#include "pressure-warp/settings.h"

// Volumes drawn over the warped image. One that is not needed has no voxels.
struct Overlays {
  Volume<unsigned char> target, tumour;
};
Overlays readOverlays(const Settings &settings);

// Writes the displacement of each voxel and the warped image.
void mapImage(const Settings &settings, const Volume<unsigned char> &input,
              const Volume<Fvector3d> &displacement, const Overlays &overlays);
