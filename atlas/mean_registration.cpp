/*
 * Registers a range of images to the current mean image, pass after pass, and lets the caller's
 * renewMean() follow each pass. From the second pass on, each registration also gets the image's
 * field from the pass before.
 */
#include "atlas/mean_registration.h"

#include "atlas/subject_folder.h"
#include "lib/program/fail.h"

void registerToMean(const MeanRegistration &registration, ImageCommands &commands) {
  double smoothing = registration.smoothing;
  for (int pass = 0; pass <= registration.lastPass; pass++) {
    printf("--------------- Iteration %d -----------------\n", pass);
    bool allWorked = true;
    for (int i = registration.firstImage; i <= registration.lastImage; i++) {
      const std::string image = std::to_string(i), result = registration.results + image;
      const auto field = [&](int pass) {
        return registration.fields + image + std::to_string(pass) + ".mhd";
      };
      std::vector<std::string> command = {registration.program, "-f", "CurrentMeanImage.hdr"};
      const auto add = [&](const std::vector<std::string> &words) {
        command.insert(command.end(), words.begin(), words.end());
      };
      add(registration.options(image, result + ".hdr", numberText(smoothing), field(pass)));
      if (pass > 0) add({"-b", field(pass - 1)});
      // The loop goes on after a failure, but the check behind it keeps an incomplete set of
      // results from reaching renewMean().
      if (!commands.run({command, {result + ".img", result + ".hdr", field(pass)}}))
        allWorked = false;
    }
    if (!allWorked) fail("no new mean image: not all images could be registered");
    registration.renewMean(pass);
    // With a smoothing of 2 and a step of 0.5, the passes use 2, 1.5, 1 and so on.
    smoothing -= registration.smoothingStep;
  }
}
