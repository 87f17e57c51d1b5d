// Repeatedly registers images to their mean, which becomes sharper with every pass.
#pragma once

#include <functional>

#include "atlas/commands.h"

struct MeanRegistration {
  std::string program;
  int firstImage, lastImage, lastPass;  // passes are numbered from 0
  double smoothing, smoothingStep;      // of the fields; the step is subtracted after every pass
  // Prefixes of the registered images and of the fields. The image's number is appended, and for
  // fields also the number of the pass.
  std::string results, fields;

  // Returns the program's options for one image, except the fixed image (-f) and the field of the
  // previous pass (-b).
  std::function<std::vector<std::string>(const std::string &image, const std::string &result,
                                         const std::string &smoothing, const std::string &field)>
      options;
  // Must write the mean of the registered images to CurrentMeanImage.
  std::function<void(int pass)> renewMean;
};

// Ends the program if a registration fails.
void registerToMean(const MeanRegistration &registration, ImageCommands &commands);
