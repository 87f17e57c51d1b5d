// Common base of the programs that register the frames of a heart cycle to each other.
#pragma once

#include "registration/tissue-series/cycle_smoothing.h"
#include "registration/tissue-series/sequence_registration.h"

struct HeartCycle : SequenceProgram {
  // `mapping`: from where to where the fields lead, for the usage text.
  explicit HeartCycle(const char *mapping) {
    const std::string labels =
        "the frames must have one byte per voxel, with the labels 50 (blood), 150 or 250 (muscle) "
        "and 0 (background)";
    expectedInput = expectedVolumes(labels);
    names = 1;
    files = "<CardiacImagesOfSameIndividual>" + usageNotes(labels, frameFields, mapping);
    settings.ConfidenceUpdates = true;
    settings.finerRun = "-F -C 1";
    subjectHasOwnSlices = false;
    settings.statistics.MdlDirtory = "";  // -d reads the shape model from the current folder
  }
  OptionLines options() override {
    return joined({without("D", sequenceOptions(settings)),
                   smoothingOptions(settings.series),
                   {Option('P', &settings.series.UsePredictMdlAsSmoothFilter)}});
  }
  void printSettings() const override {
    printSequenceSettings(settings, settings.series.SmoothingTimes, false);
    printf(" Laplacian_SmoothCoeff_Spatial=%f\n", settings.series.Laplacian_SmoothCoeff_Spatial);
    printf(" Laplacian_SmoothCoeff_Temporal=%f\n", settings.series.Laplacian_SmoothCoeff_Temporal);
    printf("Img_XY=%d\n", settings.Img_XY);
    if (!settings.OutputTemporayResults) puts(" Will not output temporary warping results.");
    printf(" ConfidenceOnLastDeformation=%f\n", settings.ConfidenceOnLastDeformation);
  }

  // Input frames are numbered from 1, both in their file names and in the log lines that name them.
  static FrameFile frameFile(const std::string &prefix, int number) {
    return {prefix + std::to_string(number), number};
  }

  void smoothAfterStep(Sequence &sequence) const override {
    SequenceProgram::smoothAfterStep(sequence);
    if (settings.series.SmoothingTimes > 0) printFurtherSmoothing();
    for (int i = 0; i < settings.series.SmoothingTimes; i++) smoothFields(sequence);
  }
  virtual void printFurtherSmoothing() const {}
};
