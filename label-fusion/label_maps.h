// Label maps: their classes, their agreement, and labels grown and closed by balls.
#pragma once

#include <array>
#include <vector>

#include "lib/volume/volume.h"

using Bytes = Volume<unsigned char>;

std::vector<const Bytes *> pointersTo(const std::vector<Bytes> &maps);

// The labels of the target, in ascending order behind class 0, the background. Labels that the
// target lacks count as background.
struct ClassTables {
  ClassTables() = default;
  explicit ClassTables(const Bytes &targetLabels);
  int count() const { return labels.size(); }

  std::vector<unsigned char> labels = {0};
  std::array<unsigned char, 256> classOf = {};
};

// The Dice ratio of every class from 1 on; 0 for a label without a common voxel.
std::vector<float> ComputeDiceRatio(const Bytes &truth, const Bytes &map,
                                    const ClassTables &classes);
float sumOf(const std::vector<float> &ratios);
// Not a number without classes.
float meanOf(const std::vector<float> &ratios);

// The places of the highest scores, the lower of equals first. When there are no more, the last one
// repeats.
std::vector<int> SelectBestAtlases(const std::vector<float> &scores, int count);

// The most frequent label of every voxel of the mask, the smallest of equals.
Bytes MajorityVoting(const std::vector<const Bytes *> &maps, const Bytes &mask);

// 255 within the radius of a voxel that is not 0.
Bytes EnlargeMask(const Bytes &map, int radius);
Bytes GetEnlargedMask(const std::vector<const Bytes *> &maps, int radius);

// Closes one label after the other; where they meet, the later one wins.
void LabelClosing(Bytes &map, int radius, const ClassTables &classes);
