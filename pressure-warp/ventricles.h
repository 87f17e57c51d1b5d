// The ventricles of both volumes, and the pressure that makes those of the source grow or shrink.
#pragma once

#include "pressure-warp/relaxation.h"
#include "pressure-warp/start_map.h"

// Returns the strain that scales the ventricles' volume by about this ratio. Below 0.3 and above 4,
// the strain no longer depends on the ratio.
float strainOfRatio(float ratio);
// Prints a warning if strainOfRatio limits the ratio. `source` is the file or option it comes from.
void warnAboutLimits(const char *source, float ratio);

struct Ventricles {
  Volume<float> fraction;        // of source voxels in each grid cell that are in the ventricles
  Volume<Lanes> slope;           // differences of the fraction to the next row, column and slice
  Volume<unsigned char> target;  // 1 in the target's ventricles, closed or (with -G) dilated
  Volume<unsigned char> marks;   // 255 on the boundary of the target's ventricles
  float sourceVolume, targetVolume;  // sums of the mask values, before closing
};

// Reads both masks. With -c but not -E, also draws the source's mask into the input.
Ventricles readVentricles(const Settings &settings, Volume<unsigned char> &input);

// Returns the strain given on the command line or, by default, the strain that gives the source's
// ventricles the volume of the target's. Takes into account that the start map has already scaled
// the source.
float ventricularStrain(const Settings &settings, const Ventricles &ventricles,
                        const StartMap &start);

// Dilate and erode a mask within slices. The window is a square with row and column offsets from
// -reach to reach - 1. Voxels of value 1 belong to the mask.
void dilate(Volume<unsigned char> &mask, int reach);
void erode(Volume<unsigned char> &mask, int reach);

// Differences from a voxel to the next row, column and slice.
template <class T>
Fvector3d forwardDifferences(const Volume<T> &volume, int slice, int row, int column) {
  const float here = volume[slice][row][column];
  return {volume[slice][row + 1][column] - here, volume[slice][row][column + 1] - here,
          volume[slice + 1][row][column] - here};
}

// Relaxes the body while the pressure rises in steps. `counter` is the number of the next sweep.
// Returns its new value.
int expand_vents(int counter, const Ventricles &ventricles, float strain, Body &body);
