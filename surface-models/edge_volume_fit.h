// The common part of mesh-fit-gated and kolt3D, which fit the model to an edge volume supplied by
// the user.
#pragma once

#include "lib/volume/volume.h"
#include "surface-models/fit_settings.h"
#include "surface-models/surface.h"

struct EdgeVolumeFit {
  FitSettings fit;
  bool StatisticsEmployedOrNot = false;
  Volume<unsigned char> edges;
  Surface surface;

  // Reads the command line and the files, and prints the settings. `size`, `sizeName` and
  // `neighbourhood` are the help text, the printed name and the default value of option -v.
  // `takesThreshold`: whether there is an option -w.
  EdgeVolumeFit(int argc, char **argv, const char *size, const char *sizeName, int neighbourhood,
                bool takesThreshold);
  ShapeCorrection correction() const { return {fit.max_nbr, fit.Statistical_factor}; }
  // Writes the surface and a curvature vertex file.
  void save(int number);
};
