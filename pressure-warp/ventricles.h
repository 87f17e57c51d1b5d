// The ventricles of both volumes, and the pressure that enlarges or shrinks the source's.
#pragma once

#include "pressure-warp/relaxation.h"
#include "pressure-warp/start_map.h"

// The strain that changes the ventricles' volume by this ratio.
float strainOfRatio(float ratio);

struct Ventricles {
  Volume<float> fraction;            // of the source's ventricles around every grid point
  Volume<Lanes> slope;               // of the fraction, to the next row, column and slice
  Volume<unsigned char> target;      // 1 in the target's ventricles
  Volume<unsigned char> marks;       // 255 on their boundary
  float sourceVolume, targetVolume;  // of the masks as they were read
};

// Reads both masks. In tumour mode the source's is drawn into the input.
Ventricles readVentricles(const Settings &settings, Volume<unsigned char> &input);

// The strain given on the command line or measured from the volumes, of which the start map changes
// the source's.
float ventricularStrain(const Settings &settings, const Ventricles &ventricles,
                        const StartMap &start);

// Closing within slices, over the window -reach ... reach - 1. Both leave only 0 and 1.
void dilate(Volume<unsigned char> &mask, int reach);
void erode(Volume<unsigned char> &mask, int reach);

// From a voxel to the next row, column and slice.
template <class T>
Fvector3d forwardDifferences(const Volume<T> &volume, int slice, int row, int column) {
  const float here = volume[slice][row][column];
  return {volume[slice][row + 1][column] - here, volume[slice][row][column + 1] - here,
          volume[slice + 1][row][column] - here};
}

// Lets the pressure grow while it relaxes the body. Takes and returns the number of the next sweep.
int expand_vents(int counter, const Ventricles &ventricles, float strain, Body &body);
