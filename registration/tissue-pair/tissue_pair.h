// Common base of the tissue-pair programs, except for tissue-pair-ventricle.
#pragma once

#include "registration/engine/pair_registration.h"
#include "registration/engine/similarity.h"
#include "registration/engine/tissue_attributes.h"
#include "registration/engine/tissue_smoothing.h"

// For the usage texts of the programs with an older search.
constexpr char standardIsBetter[] = "\n\tIn most tests, tissue-pair-standard was more accurate.";

// Each volume passes through describe(), which marks boundaries and computes features, and the
// select methods then pick driving voxels from the result. attracts(), matches() and agreement()
// all judge a pair of voxels by similarity(), with the subject as its first argument.
struct TissuePair : PairProgram<ImgAttribute> {
  TissuePair() { describeInput(tissue::expectedLabels); }
  OptionLines options() override {
    SmoothingSettings &smoothing = settings.smoothing;
    return joined({basicOptions(settings),
                   brainOptions(settings),
                   {forcesOption(settings), edgeSmoothingOption(smoothing),
                    fractionLine('p',
                                 "smoothing of the field after each iteration: strength, 0 (none) "
                                 "to 1, and number of passes",
                                 &smoothing.DfmSmthCoeff, &smoothing.DfmSmthTimes),
                    temporaryOption('T', settings)}});
  }
  Input read(const std::string &path) const override {
    Input labels = PairProgram::read(path);
    warnWithoutTissue(path, labels);
    return labels;
  }
  void printSettings() const override {
    printBasicSettings(settings);
    printFurtherSettings(settings);
  }

  // The default proportions equal those in SequenceRun::describe().
  Volume<ImgAttribute> computeAttributes(const Volume<unsigned char> &labels,
                                         const VoxelProportions &proportions = {1, 1, 1.5}) const;
  Volume<ImgAttribute> describe(const Volume<unsigned char> &labels, Role role) override {
    auto attributes = computeAttributes(labels);
    WriteImgAttribute(filePrefix(role), attributes);
    return attributes;
  }

  // A ratio equal to focusRatio still gets the first thresholds; only above it are they computed
  // from the ratio.
  SelectionThresholds modelThresholds(float ratio) const {
    return ratio > focusRatio ? relaxedThresholds(ratio) : firstThresholds;
  }
  void selectModel(Run &run) const override {
    Select3DEdgePointsInModelTO1D(run, modelThresholds(run.ratio_iteration));
  }
  void selectSubject(Run &run) const override {
    Select3DEdgePointsInObjectTO1D(run, subjectThresholds);
  }

  // With more than OverSmoothTimes edge-preserving passes, half of each displacement in the
  // previous field is rescaled to the new grid, whatever the value of -C.
  float confidence() const override {
    // With exactly OverSmoothTimes passes, the inherited value still applies.
    const bool smooth = settings.smoothing.SmoothingTimes > SmoothingSettings::OverSmoothTimes;
    return smooth ? 0.5f : PairProgram::confidence();
  }

  // BigVN has no effect here, unlike in matches(): the similarity has to exceed the threshold.
  bool attracts(const ImgAttribute &model, const ImgAttribute &subject,
                float threshold) const override {
    return similarity(subject, model) > threshold;
  }
  // With BigVN, two voxels that are both near ventricles match even if they are not similar.
  bool matches(const ImgAttribute &model, const ImgAttribute &subject, float threshold,
               float &) const override {
    // The last argument is left as the caller set it.
    return similarity(subject, model) > threshold ||
           (settings.BigVN && model.VNvlm != 0 && subject.VNvlm != 0);
  }
  float agreement(const ImgAttribute &model, const ImgAttribute &subject) const override {
    const float agreement = similarity(subject, model);
    // With YoungBrain, a weak agreement away from the model's boundaries counts as none: 0.5
    // becomes 0 where Edge is 0 but stays 0.5 on a boundary, and 0.7 is kept in both places.
    return settings.YoungBrain && model.Edge == 0 && agreement < 0.6 ? 0 : agreement;
  }

  void smoothField(Run &run) const override {
    SmoothDeformationField(run.field, run.model, settings.smoothing);
  }
  void smoothAfterStep(Run &run) const override {
    // The edge-preserving smoothing works on the field that smoothField() has just smoothed, so
    // the order of the two steps matters. With SmoothingTimes = 0, only the first one takes place.
    smoothField(run);
    if (settings.smoothing.SmoothingTimes > 0)
      SmoothDeformationFieldWithEdgePreserving(run.field, run.model, run.ratio_iteration,
                                               settings.smoothing);
  }

  void saveWarped(const Run &run, const Stage &stage) const override {
    // The labels to be warped are taken from Tiss, so it must still hold the input labels here.
    SaveCurrentWarpingResultOnSegmentedObj(byteOf(run.subject, &ImgAttribute::Tiss), run.field,
                                           stage);
  }
};
