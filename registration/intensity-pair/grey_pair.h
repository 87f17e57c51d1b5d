// Common base of the programs that register pairs of grey-level volumes.
#pragma once

#include "registration/engine/intensity_attributes.h"
#include "registration/intensity-pair/edge_driven_pair.h"

// How well grey-level attributes agree, from 0 to 1.
inline float greySimilarity(const IntensityAttribute &a, const IntensityAttribute &b) {
  return likeness(a.deviation, b.deviation) * likeness(a.grey, b.grey) * likeness(a.mean, b.mean) *
         likeness(a.contrast, b.contrast) * likeness(a.edge, b.edge);
}
// Like greySimilarity, but for two driving voxels: 0 if their edge strengths differ too much.
// `threshold` is the minimum similarity for them to match.
inline float drivingSimilarity(const IntensityAttribute &a, const IntensityAttribute &b,
                               float threshold) {
  return similarEdges(a, b, threshold) ? greySimilarity(a, b) : 0;
}

// Smooths the field everywhere except in the background.
struct GreyVoxels : PlainSmoothing {
  const Volume<IntensityAttribute> &model;

  bool changes(size_t voxel) const { return model.data()[voxel].grey != 0; }
};

struct GreyPair : EdgeDrivenPair<IntensityAttribute, IntensityThresholds> {
  GreyPair() {
    files = "<model.original.image> <obj.original.image>";
    describeInput("the volumes must have one byte per voxel");
    settings.edges.StartPercent = 0.26f;
  }

  OptionLines options() override {
    return joined({basicOptions(settings), edgePairOptions(), brainOptions(settings)});
  }
  void printSettings() const override;

  void writeAttributes(const std::string &prefix,
                       const Volume<IntensityAttribute> &attributes) const override {
    WriteImgAttribute(prefix, attributes);
  }
  void printThresholds(Role role) const override {
    const bool isModel = role == Role::model;
    ::printThresholds(isModel ? "MdlThreshold" : "ObjThreshold",
                      isModel ? MdlThreshold : ObjThreshold);
  }
  float shareOfEdges(const Volume<IntensityAttribute> &model) const override {
    return CannyEdgePercentInImg({&model}, backgroundInShares_);
  }
  void lowerThresholds(const Volume<IntensityAttribute> &model, const IntensityThresholds &atStart,
                       double share) override;
  void printSelection() const override { ::printSelection(CurrentRequirePercent, MdlThreshold); }

  bool attracts(const IntensityAttribute &model, const IntensityAttribute &subject,
                float threshold) const override {
    return sameEdgeClass(model, subject) &&
           drivingSimilarity(model, subject, threshold) > threshold;
  }
  // Both voxels or neither must be on an edge. With BigVN, voxels with any contrast in their
  // neighbourhoods then match even if they are not similar.
  bool matches(const IntensityAttribute &model, const IntensityAttribute &subject, float threshold,
               float &similarity) const override {
    if (!sameEdgeClass(model, subject)) return false;
    const bool match = drivingSimilarity(model, subject, threshold) > threshold ||
                       (settings.BigVN && model.contrast != 0 && subject.contrast != 0);
    similarity = match;
    return match;
  }
  float agreement(const IntensityAttribute &model,
                  const IntensityAttribute &subject) const override {
    const float agreement = greySimilarity(model, subject);
    return settings.YoungBrain && model.deviation == 0 && agreement < 0.6 ? 0 : agreement;
  }

  void saveWarped(const Run &run, const Stage &stage) const override;

 protected:
  // Whether fractions of driving voxels refer to all voxels or to those outside the background.
  Background backgroundInShares_ = Background::leftOut;

  // Returns the maxima by which the attributes of both volumes are normalised. They are computed
  // from the model, for which this function is called first.
  const IntensityAttribute &greatestOfModel(const Volume<IntensityAttribute> &attributes,
                                            const Margins &margins, Role role) {
    if (role == Role::model) MaxAttribute_ = greatestAttributes({&attributes}, margins);
    return MaxAttribute_;
  }

 private:
  IntensityAttribute MaxAttribute_ = {};
};
