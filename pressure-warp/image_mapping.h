// The input carried through the solved deformation onto the target's grid, and the deformation of
// every voxel.
#pragma once

#include "lib/volume/volume.h"
#include "pressure-warp/settings.h"

// What is laid over the warped image: the target, the tumour, or neither.
struct Overlays {
  Volume<unsigned char> target, tumour;
};
Overlays readOverlays(const Settings &settings);

// Writes the deformation of every voxel and the warped image.
void mapImage(const Settings &settings, const Volume<unsigned char> &input,
              const Volume<Fvector3d> &displacement, const Overlays &overlays);
