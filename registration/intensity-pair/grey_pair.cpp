#include "registration/intensity-pair/grey_pair.h"

void GreyPair::printSettings() const {
  printBasicSettings(settings);
  printMatchingSettings(settings);
  printEdgeSettings();
  printf(" MaxPercentOfAllowedDrivingVoxels=%f\n", MaxPercentOfAllowedDrivingVoxels);
}

Volume<ImgAttribute> GreyPair::describe(const Volume<unsigned char> &grey,
                                        const std::string &prefix) {
  const bool isModel = prefix == "MdlImg";
  IntensityThresholds &thresholds = isModel ? modelThresholds_ : subjectThresholds_;
  auto attributes = attributesWith(&ImgAttribute::Tiss, grey);
  computeAttributes(attributes, attributeRadius(), thresholds);
  const char *const name = isModel ? "MdlThreshold" : "ObjThreshold";
  printf("%s.Variance_UP=%d, %s.CannyEdge_UP=%d, %s.CannyMinimalRequiredEdgeValue=%d\n", name,
         thresholds.Variance_UP, name, thresholds.CannyEdge_UP, name,
         thresholds.CannyMinimalRequiredEdgeValue);
  WriteImgAttribute(prefix, attributes);
  return attributes;
}

void GreyPair::beforeIterations(const Run &run) {
  printf("Percent of Canny edge points in Mdl image %f\n",
         CannyEdgePercentInImg({&run.model}, sharesOf_));
  weakestEdgeAtStart_ = modelThresholds_.CannyMinimalRequiredEdgeValue;
  CurrentRequirePercent = StartPercent;
}

void GreyPair::lowerThresholds(const Run &run, double edgeShare) {
  modelThresholds_.CannyMinimalRequiredEdgeValue = edgeShare * weakestEdgeAtStart_;
  SearchThresholdForObtainingTopXPercentOfDrivingVoxels({&run.model}, modelThresholds_,
                                                        CurrentRequirePercent, sharesOf_);
}

void GreyPair::printSelection() const {
  printf("CurrentRequirePercent=%f\n", CurrentRequirePercent);
  printf("MdlThreshold.Variance_UP=%d, MdlThreshold.CannyEdge_UP=%d\n",
         modelThresholds_.Variance_UP, modelThresholds_.CannyEdge_UP);
}

void GreyPair::saveWarped(const Run &run, const Stage &stage) const {
  SaveCurrentWarpingResultOnSegmentedObj(byteOf(run.subject, &ImgAttribute::Tiss), run.field, stage,
                                         true, [](unsigned char grey) { return grey; });
}
