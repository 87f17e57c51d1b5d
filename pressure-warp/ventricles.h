// The ventricles of both volumes, and the pressure that makes the source's grow or shrink.
#pragma once

#include "pressure-warp/relaxation.h"
#include "pressure-warp/start_map.h"

// The strain that scales the ventricles' volume by this ratio.
float strainOfRatio(float ratio);

struct Ventricles {
  Volume<float> fraction;  // of ventricle voxels in the source, in the block at each grid point
  Volume<Lanes> slope;     // differences of the fraction to the next row, column and slice
  Volume<unsigned char> target;      // 1 in the target's ventricles
  Volume<unsigned char> marks;       // 255 on their boundary
  float sourceVolume, targetVolume;  // sums of the masks as read
};

// Reads both masks. With -c but not -E, also draws the source's mask into the input.
Ventricles readVentricles(const Settings &settings, Volume<unsigned char> &input);

// The strain given on the command line or, by default, the one that leads to the target's ventricle
// volume. The start map has already scaled the source's.
float ventricularStrain(const Settings &settings, const Ventricles &ventricles,
                        const StartMap &start);

// Within slices, over the offsets -reach ... reach - 1. Only voxels of value 1 count as set; all
// others become 0.
void dilate(Volume<unsigned char> &mask, int reach);
void erode(Volume<unsigned char> &mask, int reach);

// Differences from a voxel to the next row, column and slice.
template <class T>
Fvector3d forwardDifferences(const Volume<T> &volume, int slice, int row, int column) {
  const float here = volume[slice][row][column];
  return {volume[slice][row + 1][column] - here, volume[slice][row][column + 1] - here,
          volume[slice + 1][row][column] - here};
}

// Relaxes the body while the pressure rises in steps. `counter` is the number of the next sweep;
// the new one is returned.
int expand_vents(int counter, const Ventricles &ventricles, float strain, Body &body);
