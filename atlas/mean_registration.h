// Registers images to their mean, which gets sharper from pass to pass.
#pragma once

#include <functional>

#include "atlas/commands.h"

struct MeanRegistration {
  std::string program;
  int firstImage, lastImage, lastPass;  // passes count from 0
  double smoothing, smoothingStep;      // of the fields: each pass has less of it
  // Names that go on with the image's number, and those of the fields with the pass's as well.
  std::string results, fields;

  // The options that follow those for the mean, which is CurrentMeanImage.
  std::function<std::vector<std::string>(const std::string &image, const std::string &result,
                                         const std::string &smoothing, const std::string &field)>
      options;
  // Makes the mean anew from the registered images.
  std::function<void(int pass)> renewMean;
};

// Ends the program when a registration does not work.
void registerToMean(const MeanRegistration &registration, ImageCommands &commands);
