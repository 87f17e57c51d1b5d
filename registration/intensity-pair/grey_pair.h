// What the programs for pairs of grey-level volumes have in common.
#pragma once

#include "registration/engine/intensity_attributes.h"
#include "registration/intensity-pair/edge_driven_pair.h"

#define GREY_PAIR_USAGE                                                             \
  "USAGE: " PROGRAM                                                                 \
  " <model.original.image> <obj.original.image> \n" BASIC_PAIR_USAGE MATCHING_USAGE \
      CONFIDENCE_USAGE START_USAGE EDGE_USAGE MOST_DRIVING_USAGE

// How well grey-level attributes agree, from 0 to 1.
inline float greySimilarity(const ImgAttribute &a, const ImgAttribute &b) {
  return likeness(a.Edge, b.Edge) * likeness(a.Tiss, b.Tiss) * likeness(a.Geom, b.Geom) *
         likeness(a.VNvlm, b.VNvlm) * likeness(a.CSFBG, b.CSFBG);
}
// The same for driving voxels, given the least similarity asked for: 0 when their edges differ too
// much in strength.
inline float drivingSimilarity(const ImgAttribute &a, const ImgAttribute &b, float threshold) {
  return std::abs(a.CSFBG - b.CSFBG) < edgeDifference(threshold) ? greySimilarity(a, b) : 0;
}

// Smoothing of the field outside the background.
struct GreyVoxels : PlainSmoothing {
  const Volume<ImgAttribute> &model;

  bool changes(size_t voxel) const { return model.data()[voxel].Tiss != 0; }
};

struct GreyPair : EdgeDrivenPair<ImgAttribute, IntensityThresholds> {
  GreyPair() : EdgeDrivenPair(0.26f, 0.25f) {}

  std::vector<Option> options() override {
    return basicOptions(settings) + edgeOptions() +
           std::vector<Option>{{'B', &settings.BigVN},
                               {'Y', &settings.YoungBrain},
                               {'A', &MaxPercentOfAllowedDrivingVoxels}};
  }
  void printSettings() const override;

  void writeAttributes(const std::string &prefix,
                       const Volume<ImgAttribute> &attributes) const override {
    WriteImgAttribute(prefix, attributes);
  }
  void printThresholds(bool ofModel) const override;
  float shareOfEdges(const Volume<ImgAttribute> &model) const override {
    return CannyEdgePercentInImg({&model}, sharesOf_);
  }
  void lowerThresholds(const Volume<ImgAttribute> &model, const IntensityThresholds &atStart,
                       double share) override;
  void printSelection() const override;

  bool attracts(const ImgAttribute &model, const ImgAttribute &subject,
                float threshold) const override {
    return sameEdgeClass(model, subject) &&
           drivingSimilarity(model, subject, threshold) > threshold;
  }
  // With large ventricles, voxels near them match whatever else they look like.
  bool matches(const ImgAttribute &model, const ImgAttribute &subject, float threshold,
               float &remark) const override {
    if (!sameEdgeClass(model, subject)) return false;
    const bool match = drivingSimilarity(model, subject, threshold) > threshold ||
                       (settings.BigVN && model.VNvlm != 0 && subject.VNvlm != 0);
    remark = match;
    return match;
  }
  float agreement(const ImgAttribute &model, const ImgAttribute &subject) const override {
    const float agreement = greySimilarity(model, subject);
    return settings.YoungBrain && model.Edge == 0 && agreement < 0.6 ? 0 : agreement;
  }

  void saveWarped(const Run &run, const Stage &stage) const override;

 protected:
  Voxels sharesOf_ = Voxels::grey;  // what shares of driving voxels refer to

  // The subject, too, is measured by the model, which comes first.
  const ImgAttribute &greatestOfModel(const Volume<ImgAttribute> &attributes,
                                      const Margins &margins) {
    if (MaxAttribute_.Tiss == 0) MaxAttribute_ = greatestAttributes({&attributes}, margins);
    return MaxAttribute_;
  }

 private:
  ImgAttribute MaxAttribute_ = {};
};
