// What the programs have in common that register the sequence of one brain to that of another.
#pragma once

#include "registration/tissue-series/sequence_registration.h"
#include "registration/tissue-series/sequence_smoothing.h"

#define BRAIN_SEQUENCE_USAGE                                                           \
  "USAGE: " PROGRAM " <model.segmented.image> <obj.segmented.image> \n" SEQUENCE_USAGE \
  "\t -M                     : file names of model mask regions \n"                    \
  "\t -S <float>             : smooth factor for Lapalacian function; default: 0.5 \n" \
  "\t -H <float>             : focus-weighting (0.8~1.2) on the mask regions, i.e. "   \
  "hippocampus; ; default: 1.2 \n" SEQUENCE_SMOOTHING_USAGE

struct BrainSequence : SequenceProgram {
  SequenceSmoothing smoothing;
  std::string MdlMaskRegionsFile;

  std::vector<Option> options() override {
    return sequenceOptions(settings) + std::vector<Option>{
                                           {'M', &MdlMaskRegionsFile},
                                           {'S', &smoothing.Laplacian_SmoothCoeff},
                                           {'H', &smoothing.Hippo_Weight},
                                           {'W', &smoothing.T_weig},
                                           {'P', &smoothing.UsePredictMdlAsSmoothFilter},
                                       };
  }
  void printSettings() const override {
    printSequenceSettings(settings, settings.smoothing.SmoothingTimes);
    printf(" MdlMaskRegionsFile: %s\n", MdlMaskRegionsFile.c_str());
    printf(" Laplacian_SmoothCoeff=%f <- Hippo_Weight=%f  <-T_weig=%f\n",
           smoothing.Laplacian_SmoothCoeff, smoothing.Hippo_Weight, smoothing.T_weig);
    if (!settings.OutputTemporayResults) puts(" Will not output temporary warping results.");
    printFurtherSettings();
    printf("original image size on XY: %d\n", settings.Img_XY);
  }
  virtual void printFurtherSettings() const = 0;

  FrameFile modelFile(const std::string &prefix, int t) const override {
    return {settings.statistics.MdlDirtory + prefix + std::to_string(t + 1), t};
  }
  FrameFile subjectFile(const std::string &prefix, int t) const override {
    return {prefix + std::to_string(t + 1), t};
  }
  std::vector<Volume<unsigned char>> readMasks(const WorkingGrid &grid) const override {
    std::vector<Volume<unsigned char>> masks;
    if (MdlMaskRegionsFile.empty()) return masks;
    FrameFiles files = {"model masked file", "Mdl mask image", {}};
    for (int t = 0; t < settings.t_size; t++)
      files.frames.push_back(subjectFile(MdlMaskRegionsFile, t));
    const std::string &first = files.frames[0].path;
    if (!canOpen(first)) {
      fprintf(stderr, "%s cannot be opened: no mask regions\n", first.c_str());
      return masks;
    }
    const int slices = countSlices(first, settings);
    for (const FrameFile &file : files.frames)
      masks.push_back(readFrame(file.path, settings, grid, slices));
    files.print();
    return masks;
  }
  // Every smoothing at full resolution follows the subject's own motion.
  void readMore(const WorkingGrid &grid) override {
    if (settings.XYZres == 1 && !smoothing.NoCorrespondence)
      correspondences_ = std::make_unique<Correspondences>(settings.t_size, grid.side, grid.slices);
  }

  SmoothedSequence smoothed(Sequence &sequence) const {
    return {sequence.fields(), sequence.models(), sequence.masks, sequence.ratio_iteration,
            correspondences_.get()};
  }
  void smoothFields(Sequence &sequence) const override {
    SmoothDeformationField(smoothed(sequence), smoothing);
  }

 private:
  std::unique_ptr<Correspondences> correspondences_;
};
