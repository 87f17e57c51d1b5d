// What the programs for volumes of five tissue labels have in common.
#pragma once

#include "registration/engine/pair_registration.h"
#include "registration/engine/tissue_attributes.h"

#define TISSUE_PAIR_USAGE \
  "USAGE: " PROGRAM " <model.segmented.image> <obj.segmented.image> \n" BASIC_PAIR_USAGE

// Bounds for the attributes of driving voxels.
struct SelectionThresholds {
  unsigned char geometric, band, ventricle, ventricleMost, fluid;

  bool operator()(const ImgAttribute &a) const {
    const int bandFloor = band / 1.1;
    return a.Edge != 0 && a.VNvlm <= ventricleMost &&
           (a.Geom > geometric || (a.Geom < band && a.Geom > bandFloor) || a.VNvlm > ventricle ||
            a.CSFBG > fluid);
  }
};

struct TissuePair : PairProgram {
  using Attribute = ImgAttribute;

  std::vector<Option> options() {
    std::vector<Option> options = basicOptions(settings), further = furtherOptions(settings);
    options.insert(options.end(), further.begin(), further.end());
    return options;
  }
  void printSettings() const {
    printBasicSettings(settings);
    printFurtherSettings(settings);
  }

  void computeAttributes(Volume<ImgAttribute> &attributes,
                         const VoxelProportions &proportions = {1, 1, 1.5}) const;
  void describe(Volume<ImgAttribute> &attributes, const std::string &prefix) const {
    computeAttributes(attributes);
    WriteImgAttribute(prefix, attributes);
  }

  SelectionThresholds modelThresholds(float ratio) const;
  static constexpr SelectionThresholds subjectThresholds = {229, 102, 63, 255, 63};
  void selectModel(Registration<ImgAttribute> &run) const {
    Select3DEdgePointsInModelTO1D(run, modelThresholds(run.ratio_iteration));
  }
  void selectSubject(Registration<ImgAttribute> &run) const {
    Select3DEdgePointsInObjectTO1D(run, subjectThresholds);
  }

  bool attracts(const ImgAttribute &model, const ImgAttribute &subject, float threshold) const {
    return similarity(subject, model) > threshold;
  }
  // With large ventricles, voxels near them match whatever else they look like.
  bool matches(const ImgAttribute &model, const ImgAttribute &subject, float threshold) const {
    return similarity(subject, model) > threshold ||
           (settings.BigVN && model.VNvlm != 0 && subject.VNvlm != 0);
  }
  float agreement(const ImgAttribute &model, const ImgAttribute &subject) const {
    const float agreement = similarity(subject, model);
    return settings.YoungBrain && model.Edge == 0 && agreement < 0.6 ? 0 : agreement;
  }

  void smoothField(Registration<ImgAttribute> &run) const {
    SmoothDeformationField(run.field, run.model, settings.smoothing);
  }
  void smoothAfterStep(Registration<ImgAttribute> &run) const {
    smoothField(run);
    if (settings.smoothing.SmoothingTimes > 0)
      SmoothDeformationFieldWithEdgePreserving(run.field, run.model, run.ratio_iteration,
                                               settings.smoothing);
  }

  void saveWarpedLabels(const Volume<unsigned char> &labels, const Volume<Fvector3d> &field,
                        const Stage &stage) const {
    SaveCurrentWarpingResultOnSegmentedObj(labels, field, stage);
  }
};
