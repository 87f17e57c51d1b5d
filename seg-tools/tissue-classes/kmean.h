// The tissue segmentation's first stage: classes whose means are the same everywhere.
#pragma once

#include <vector>

#include "lib/volume/slice_images.h"

// One of the one or two co-registered volumes that are classified together.
struct Echo {
  Volume<float> volume;
  int First = 1;     // the number of the first slice that is classified
  float weight = 0;  // of the squared difference from a class mean

  const float *const *operator[](int slice) const { return volume[First - 1 + slice]; }
};
using Echoes = std::vector<Echo>;

// The class of every voxel in the slices that are classified, from 1; 0 is background.
using Labels = Volume<unsigned char>;

// How badly a voxel fits a class. meanOf(echo) is the class mean there.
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
  float GibbsPotential = 0;   // what a neighbour of another class costs
  bool throughPlane = false;  // neighbours in other slices count, too
};

// Classifies what is labelled, one class after the other split off the first. Returns the class
// means of the first echo.
std::vector<float> Kmean3D(const Echoes &echoes, Labels &labels, const KmeanSettings &settings);
