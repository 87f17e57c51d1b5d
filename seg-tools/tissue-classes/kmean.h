// First stage of the tissue segmentation: k-means with the same class means everywhere.
#pragma once

#include <vector>

#include "lib/volume/slice_images.h"

// One volume to classify. Two co-registered ones, the echoes of a dual-echo scan, can be classified
// together.
struct Echo {
  Volume<float> volume;
  int First = 1;     // first slice to classify, counted from 1
  float weight = 0;  // factor for squared differences from a class mean

  const float *const *operator[](int slice) const { return volume[First - 1 + slice]; }
};
using Echoes = std::vector<Echo>;

// The class of each voxel, counted from 1, in the slices to classify. 0 is background.
using Labels = Volume<unsigned char>;

// Returns the weighted squared difference between a voxel and a class, summed over the echoes.
// meanOf(echo) returns the mean of the class.
template <class Mean>
float dataEnergy(const Echoes &echoes, int slice, int row, int column, Mean meanOf) {
  double energy = 0;
  for (size_t e = 0; e < echoes.size(); e++) {
    const double difference = echoes[e][slice][row][column] - meanOf(e);
    energy += echoes[e].weight * difference * difference;
  }
  return energy;
}

struct KmeanSettings {
  int NoRegion = 5;
  float Perturb = 0.01, Epsilon = 0.02;
  float GibbsPotential = 0;   // energy added for each neighbour of another class
  bool throughPlane = false;  // whether neighbours in other slices are included
};

// Classifies all labelled voxels. Starts with one class, and splits off the others from it one by
// one. Returns the class means of the first echo.
std::vector<float> Kmean3D(const Echoes &echoes, Labels &labels, const KmeanSettings &settings);
