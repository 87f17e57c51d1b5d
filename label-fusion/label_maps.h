// Label maps: classes, overlap, majority voting, and dilation and closing by balls.
#pragma once

#include <array>
#include <vector>

#include "lib/volume/volume.h"

using Bytes = Volume<unsigned char>;

std::vector<const Bytes *> pointersTo(const std::vector<Bytes> &maps);

// Numbers the labels of the target in ascending order, from 1. Class 0 is the background, which
// includes all labels that the target does not contain.
struct ClassTables {
  ClassTables() = default;
  explicit ClassTables(const Bytes &targetLabels);
  int count() const { return labels.size(); }

  std::vector<unsigned char> labels = {0};
  std::array<unsigned char, 256> classOf = {};
};

// The Dice ratio of every class except the background.
std::vector<float> ComputeDiceRatio(const Bytes &truth, const Bytes &map,
                                    const ClassTables &classes);
float sumOf(const std::vector<float> &ratios);
// Returns NaN if `ratios` is empty.
float meanOf(const std::vector<float> &ratios);

// Indices of the `count` highest scores, best first; ties go to the lower index. If there are fewer
// scores, the index of the lowest one is repeated.
std::vector<int> SelectBestAtlases(const std::vector<float> &scores, int count);

// The most frequent label for every voxel of the mask; ties go to the lower label.
Bytes MajorityVoting(const std::vector<const Bytes *> &maps, const Bytes &mask);

// A mask that is 255 within `radius` voxels of any non-zero voxel, and 0 elsewhere.
Bytes EnlargeMask(const Bytes &map, int radius);
// The same for voxels that are non-zero in any of the maps.
Bytes GetEnlargedMask(const std::vector<const Bytes *> &maps, int radius);

// Applies a morphological closing to each label in turn. Later labels overwrite earlier ones.
void LabelClosing(Bytes &map, int radius, const ClassTables &classes);
