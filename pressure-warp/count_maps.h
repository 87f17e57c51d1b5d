// Maps that keep amounts: every voxel of the input is added whole to the place to which it is
// carried, so that a region that shrinks becomes denser.
#pragma once

#include "lib/volume/volume.h"
#include "pressure-warp/settings.h"

// Density maps of grey matter, white matter and ventricles, from the labels of the input.
void mapTissues(const Settings &settings, const Volume<unsigned char> &input,
                const Volume<Fvector3d> &displacement);

// One map of the input's values, which are counts.
void mapPetCounts(const Settings &settings, const Volume<unsigned char> &input,
                  const Volume<Fvector3d> &displacement);
