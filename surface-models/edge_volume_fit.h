// What mesh-fit-gated and kolt3D share: they fit the model to an edge volume that the user
// supplies.
#pragma once

#include "lib/volume/volume.h"
#include "surface-models/fit_settings.h"
#include "surface-models/surface.h"

struct EdgeVolumeFit {
  FitSettings fit;
  bool StatisticsEmployedOrNot = false;
  Volume<unsigned char> edges;
  Surface surface;

  // Reads the command line and the files, and prints the settings. `size` tells what -v means.
  EdgeVolumeFit(int argc, char **argv, const char *size, const char *sizeName, int neighbourhood,
                bool takesThreshold);
  ShapeCorrection correction() const { return {fit.max_nbr, fit.Statistical_factor}; }
  // Also writes the curvature vertex file.
  void save(int number);
};
