// Common base of the programs that register a sequence of scans of one brain to a sequence of
// another.
#pragma once

#include "registration/tissue-series/sequence_registration.h"
#include "registration/tissue-series/sequence_smoothing.h"

// SequenceRun calls readMasks() and then readMore() while it reads the input. The masks end up in
// the sequence, the correspondences stay in this object, and smoothed() brings both together with
// the fields for each smoothing. A derived program has to supply at least printFurtherSettings().
struct BrainSequence : SequenceProgram {
  // smoothFields() uses these values, not settings.smoothing, from which printSettings() takes
  // SmoothingTimes.
  SequenceSmoothing smoothing;
  std::string MdlMaskRegionsFile;

  BrainSequence() {
    files +=
        usageNotes(tissue::expectedLabels, frameFields, "the model's frame to the subject's frame");
  }
  OptionLines options() override {
    return joined(
        {sequenceOptions(settings),
         {{'M',
           "prefix of the mask files for the model's frames: PREFIX1, PREFIX2 and so on; in the "
           "last quarter of the run, voxels on tissue boundaries inside the masks are matched six "
           "times as often as others",
           &MdlMaskRegionsFile},
          fractionLine('S',
                       "strength of the smoothing, within each frame and over time, 0 (none) to 1",
                       &smoothing.Laplacian_SmoothCoeff),
          {'H', "factor for -S inside the masks of -M, in the second half of the run",
           &smoothing.Hippo_Weight},
          Option('W', &smoothing.T_weig),
          Option('P', &smoothing.UsePredictMdlAsSmoothFilter)}});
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
    // File names count from 1 but the logged numbers from 0: t = 0 reads PREFIX1 and is logged as
    // t=0. HeartCycle counts from 1 in both.
    return {modelPath(settings.statistics.MdlDirtory, prefix) + std::to_string(t + 1), t};
  }
  FrameFile subjectFile(const std::string &prefix, int t) const override {
    return {prefix + std::to_string(t + 1), t};
  }
  std::vector<Volume<unsigned char>> readMasks(const WorkingGrid &grid) const override {
    std::vector<Volume<unsigned char>> masks;
    if (MdlMaskRegionsFile.empty()) return masks;
    FrameFiles files = {"model masked file", "Mdl mask image", {}};
    // The mask names follow the pattern of subjectFile(), as modelFile() would pass the prefix
    // through modelPath().
    for (int t = 0; t < settings.t_size; t++)
      files.frames.push_back(subjectFile(MdlMaskRegionsFile, t));
    const std::string &first = files.frames[0].path;
    // Only the first file decides whether masks are used. The result has either no masks or one
    // for each frame, and SequenceRun::selectModel() relies on this when it tests for an empty
    // list and then indexes it by t.
    if (!canOpen(first)) {
      warn("%s cannot be opened: no masks are used", first.c_str());
      return masks;
    }
    // The slice count of the first mask applies to all of them.
    const int slices = countSlices(first, settings);
    for (const FrameFile &file : files.frames)
      masks.push_back(readFrame(file.path, settings, grid, slices));
    files.print();
    return masks;
  }
  // Reads the subject's motion from frame to frame. Smoothing over time follows it at full
  // resolution, unless NoCorrespondence is set.
  void readMore(const WorkingGrid &grid) override {
    // In all other cases the pointer stays null, and smoothed() passes that null on.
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
