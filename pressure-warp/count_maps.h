// Maps that preserve amounts: each input voxel adds its full amount at its new position, so that
// regions that shrink become denser.
#pragma once

#include "lib/volume/volume.h"
#include "pressure-warp/settings.h"

// Writes density maps of grey matter, white matter and ventricles, using the labels of the input.
void mapTissues(const Settings &settings, const Volume<unsigned char> &input,
                const Volume<Fvector3d> &displacement);

// Writes a single map of the input's values, which are counts.
void mapPetCounts(const Settings &settings, const Volume<unsigned char> &input,
                  const Volume<Fvector3d> &displacement);
