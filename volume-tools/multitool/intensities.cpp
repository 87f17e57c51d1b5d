/*
 * Changes the intensities of byte volumes voxel by voxel, without regard to neighbours. Most
 * operations only supply a function from old to new value; writeMapped reads the input, applies
 * the function and writes the output, and writeMask builds on it for yes-or-no conditions. The
 * majority vote differs: it reads several numbered files and counts labels per position before it
 * decides. New values must fit in a byte, so operations that can leave that range limit their
 * results.
 */
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "lib/numeric/matrix_numeric.h"
#include "lib/program/fail.h"
#include "lib/volume/byte_values.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"
#include "volume-tools/multitool/operations.h"

namespace {

// Applies `map` to every voxel, writes the result and returns it.
template <class Map>
ByteVolume writeMapped(const Tool &tool, Map map) {
  // What `map` returns is stored in a byte, so a value outside 0 to 255 would wrap around. The map
  // itself has to prevent that.
  ByteVolume volume = readInput(tool);
  for (unsigned char &voxel : volume) voxel = map(voxel);
  WriteImg(tool.output, volume);
  return volume;
}

// Writes 255 for voxels that meet the condition, and 0 for all others.
template <class Condition>
ByteVolume writeMask(const Tool &tool, Condition condition) {
  // The voxel is widened to int, so a condition can compare it with numbers beyond 255; these
  // simply never match.
  return writeMapped(tool, [=](int voxel) { return condition(voxel) ? 255 : 0; });
}

long limited(long value) {
  return std::clamp(value, 0L, 255L);
}

}  // namespace

void binarize(Tool &tool, int threshold) {
  const ByteVolume mask = ThresholdingInput3DImage(readInput(tool), threshold);
  puts("Write file!");
  WriteImg(tool.output, mask);
}

void ExtractInterestingPart(Tool &tool) {
  // A value outside 0 to 255 equals no voxel and gives a mask of zeros.
  const int value = tool.pickedValue;
  printf("threshold=%d\n\n\n%s\n", value, tool.input.c_str());
  const ByteVolume mask = writeMask(tool, [=](int voxel) { return voxel == value; });
  if (tool.build.showsSizes)
    printf("Image size x=%d, y=%d, z=%d\n", mask.rows(), mask.columns(), mask.slices());
}

void ExtractInterestingPartWithVariation(Tool &tool) {
  // A value of 100 with a variation of 5 selects 95 to 105. A negative variation selects nothing.
  // The wider type is meant for the subtraction below, where the value can be any int.
  const long value = tool.pickedValue, variation = tool.variation;
  printf("threshold=%ld\nvariation=%ld\n\n\n", value, variation);
  writeMask(tool, [=](int voxel) { return std::labs(voxel - value) <= variation; });
}

// Both ends belong to the range. If min is above max, the mask is empty.
void SelectCertainRangeIntensities(Tool &tool, int min, int max) {
  printf("min=%d max=%d\n%s\nwrite  binary image ...\n", min, max, tool.input.c_str());
  writeMask(tool, [=](int voxel) { return voxel >= min && voxel <= max; });
}

// Selects the same voxels as SelectCertainRangeIntensities, but keeps their values instead of
// writing 255.
void SelectCertainRangeIntensities_KeepOriginalIntensities(Tool &tool, int min, int max) {
  printf("min=%d max=%d\n%s\nwrite  binary image ...\n", min, max, tool.input.c_str());
  writeMapped(tool, [=](int voxel) { return voxel >= min && voxel <= max ? voxel : 0; });
}

void BlackReversedToWhiteInImg(Tool &tool) {
  // Values 0 to 9 count as black, so slight noise in the background turns white as well.
  const ByteVolume result = writeMapped(tool, [](int voxel) { return voxel <= 9 ? 255 : voxel; });
  if (tool.build.showsSizes)
    printf("Output image size [%d, %d, %d]\n", result.rows(), result.columns(), result.slices());
}

void HalfGreyLevelOfImg(Tool &tool) {
  writeMapped(tool, [](int voxel) { return voxel / 2; });
}

void DoubleGreyLevelOfImg(Tool &tool) {
  // Everything from 128 up ends at 255, so differences among the bright voxels are lost: 127 gives
  // 254, and 128 and 200 both give 255.
  writeMapped(tool, [](long voxel) { return limited(2 * voxel); });
}

void MappingIntensitiesOfImage(Tool &tool) {
  printf("%s\nWrite file!\n", tool.input.c_str());
  writeMapped(tool, [](int voxel) {
    return voxel == 0 ? 0 : voxel <= 90 ? 35 : voxel <= 150 ? 82 : 112;
  });
}

// Maps 0 ... 4 to 0, 6 ... 14 to 10, and all other values to the nearest of 50, 150 and 250. The
// values 100 and 200 are halfway between two of these and are kept.
void MappingIntensitiesBasedOnNearestDistance(Tool &tool) {
  printf("%s\nwrite image ...\n", tool.input.c_str());
  writeMapped(tool, [](int voxel) {
    if (voxel <= 4) return 0;
    if (voxel >= 6 && voxel <= 14) return 10;
    return voxel < 100 ? 50 : voxel == 100 ? 100 : voxel < 200 ? 150 : voxel == 200 ? 200 : 250;
  });
}

void IncreaseIntensityAtEachVoxel(Tool &tool, int level, float gamma) {
  printf("SliceNo=%d  gamma=%f\n%s\ngamma=%f\nwrite image ...\n", level, gamma, tool.input.c_str(),
         gamma);
  const float factor = tool.build.levelFactor;
  // Zero is kept, so the background does not light up. The sum is limited before it is multiplied
  // and the product again after: with a factor of 1.5 and a level of 10, 50 becomes 90, and 250 is
  // first limited to 255 and then ends at 255 again.
  writeMapped(tool, [=](long voxel) {
    return voxel == 0 ? 0 : limited(long(factor * limited(voxel + level)));
  });
}

void MappingIntensityAtEachVoxel(Tool &tool, int offset, float gamma) {
  printf("SliceNo=%d  gamma=%f\n%s\njoint=%d\nwrite image ...\n", offset, gamma, tool.input.c_str(),
         offset);
  // A negative offset darkens: with -50, a voxel of 30 ends at 0 instead of wrapping around to
  // 236.
  writeMapped(tool, [=](long voxel) { return voxel == 0 ? 0 : limited(voxel + offset); });
}

void AddNoiseTo3Dimage(Tool &tool, float factor) {
  // Each call of gasdev advances the seed in the tool, so the noise depends on the order of the
  // voxels. The noise is cut towards zero, so a draw that scales to less than 1 in size leaves the
  // voxel as it was.
  writeMapped(tool, [&](int voxel) {
    return limitToVoxel<unsigned char>(voxel + std::trunc(factor * gasdev(&tool.noiseSeed)));
  });
}

// Majority vote of several segmentations with the labels 0 (background), 204 and 255. A structure
// can win with one vote less than the background. 204 also needs at least three votes more than
// 255.
void AverageOfSamples(Tool &tool, int samples) {
  if (samples < 1) fail("option -A: the number of samples cannot be %d", samples);
  printf("NumOfSamples=%d\n%s\n", samples, tool.input.c_str());
  struct Votes {
    int background = 0, label204 = 0, label255 = 0;
  };
  std::vector<Votes> votes;
  int slices = 0;
  for (int i = 1; i <= samples; i++) {
    // The input name is a prefix: `brain` with three samples reads brain1, brain2 and brain3.
    const std::string name = tool.input + std::to_string(i);
    puts(name.c_str());
    const ByteVolume sample = ReadImg<unsigned char>(name, tool.rows, tool.columns);
    slices = std::max(slices, sample.slices());
    // Samples may differ in length. The vector only grows, which keeps the votes so far and starts
    // new positions at zero. A sample that is too short casts no vote in the slices it lacks.
    votes.resize(std::max(votes.size(), sample.size()));
    for (size_t p = 0; p < sample.size(); p++) {
      const unsigned char voxel = sample.data()[p];
      // A voxel with a value other than 0, 204 and 255 adds to none of the three counts.
      votes[p].background += voxel == 0;
      votes[p].label204 += voxel == 204;
      votes[p].label255 += voxel == 255;
    }
  }

  // All samples share rows and columns, so the largest slice count gives room for one result per
  // entry in votes.
  ByteVolume result(tool.rows, tool.columns, slices);
  std::transform(votes.begin(), votes.end(), result.begin(), [](const Votes &v) {
    // With 3 votes for 204 and 2 for background, 204 wins. With 2 for 204, 1 for 255 and 2 for
    // background, 204 lacks the lead over 255, and the next test picks 255, because 1 is only one
    // below the background and one below 204.
    if (v.label204 >= v.background - 1 && v.label204 > v.label255 + 2) return 204;
    if (v.label255 >= v.background - 1 && v.label255 >= v.label204 - 2) return 255;
    return 0;
  });
  puts("write average image ...");
  WriteImg(tool.output, result);
}
