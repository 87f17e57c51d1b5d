// Registers images to their mean, which gets sharper from pass to pass.
#pragma once

#include <functional>

#include "lib/program/start_program.h"

struct MeanRegistration {
  std::string program;
  int firstImage, lastImage, lastPass;  // passes count from 0
  double smoothing, smoothingStep;      // of the fields: each pass has less of it
  std::string fields;                   // their names go on with the image's and the pass's number

  // The options that follow those for the mean, which is CurrentMeanImage.
  std::function<std::vector<std::string>(const std::string &image, const std::string &smoothing,
                                         const std::string &field)>
      options;
  // Makes the mean anew from the registered images, which may be those of an earlier run when a
  // registration of the first pass did not work.
  std::function<void(int pass, bool allWorked)> renewMean;
};

void registerToMean(const MeanRegistration &registration, CommandSequence &commands);
