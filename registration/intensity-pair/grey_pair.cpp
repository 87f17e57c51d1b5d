#include "registration/intensity-pair/grey_pair.h"

void GreyPair::printSettings() const {
  printBasicSettings(settings);
  printMatchingSettings(settings);
  printEdgeSettings();
  printf(" MaxPercentOfAllowedDrivingVoxels=%f\n", MaxPercentOfAllowedDrivingVoxels);
}

void GreyPair::printThresholds(bool ofModel) const {
  const char *const name = ofModel ? "MdlThreshold" : "ObjThreshold";
  const IntensityThresholds &t = ofModel ? MdlThreshold : ObjThreshold;
  printf("%s.Variance_UP=%d, %s.CannyEdge_UP=%d, %s.CannyMinimalRequiredEdgeValue=%d\n", name,
         t.Variance_UP, name, t.CannyEdge_UP, name, t.CannyMinimalRequiredEdgeValue);
}

void GreyPair::lowerThresholds(const Volume<ImgAttribute> &model,
                               const IntensityThresholds &atStart, double share) {
  MdlThreshold.CannyMinimalRequiredEdgeValue = share * atStart.CannyMinimalRequiredEdgeValue;
  SearchThresholdForObtainingTopXPercentOfDrivingVoxels({&model}, MdlThreshold,
                                                        CurrentRequirePercent, sharesOf_);
}

void GreyPair::printSelection() const {
  printf("CurrentRequirePercent=%f\n", CurrentRequirePercent);
  printf("MdlThreshold.Variance_UP=%d, MdlThreshold.CannyEdge_UP=%d\n", MdlThreshold.Variance_UP,
         MdlThreshold.CannyEdge_UP);
}

void GreyPair::saveWarped(const Run &run, const Stage &stage) const {
  SaveCurrentWarpingResultOnSegmentedObj(byteOf(run.subject, &ImgAttribute::Tiss), run.field, stage,
                                         true, [](unsigned char grey) { return grey; });
}
