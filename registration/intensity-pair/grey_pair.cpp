/*
 * Prints settings, relaxes the model's thresholds and writes the warped subject for grey-level
 * pairs.
 */
#include "registration/intensity-pair/grey_pair.h"

void GreyPair::printSettings() const {
  printBasicSettings(settings);
  printEdgePairSettings();
}

void GreyPair::lowerThresholds(const Volume<IntensityAttribute> &model,
                               const IntensityThresholds &atStart, double share) {
  // Scales the value from the start of the run, not the current one, so that shares do not
  // compound over repeated calls.
  MdlThreshold.CannyMinimalRequiredEdgeValue = share * atStart.CannyMinimalRequiredEdgeValue;
  SearchThresholdForObtainingTopXPercentOfDrivingVoxels({&model}, MdlThreshold,
                                                        CurrentRequirePercent, backgroundInShares_);
}

void GreyPair::saveWarped(const Run &run, const Stage &stage) const {
  WriteImg(resultName("Res.img.sample", stage),
           warpVolume(byteOf(run.subject, &IntensityAttribute::grey), run.field, true));
}
