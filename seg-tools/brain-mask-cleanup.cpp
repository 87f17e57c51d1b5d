// Removes what skull stripping left around the brain, and fills holes and indentations.
#include "lib/volume/byte_values.h"
#include "lib/volume/volume_files.h"
#include "seg-tools/brain_cleanup.h"

namespace {

struct Settings {
  int threshold = 50, OneVoxelContraction = 0, image_size = 256;
  bool thresholdGiven = false, young = false;
};

void readCommandLine(int argc, char **argv, Settings &s, BrainCleanup &run) {
  run.readCommandLine(
      argc, argv,
      {{followedBy({'t', &s.threshold}, [&] { s.thresholdGiven = true; }),
        "keep regions above a third of this intensity, if they are large enough (-R); by default, "
        "the program chooses a value up to " +
            std::to_string(s.threshold),
        {"<int>", ""}},
       {'Y',
        "young subject, with little CSF around the brain; also use it for dark scans (printed mean "
        "below 100), which can otherwise lose cortex",
        &s.young},
       {'C', "make the mask tighter by this number of voxels; -1 and -2 make it looser",
        &s.OneVoxelContraction, -2},
       {'X', "width and height of the slices, in voxels", &s.image_size}});
  printf("image_size=%d\n", s.image_size);
}

// Lowers the default threshold for dark images. `mean` is the mean intensity without fat.
int findThreshold(const Settings &s, float mean) {
  if (s.thresholdGiven) return s.threshold;
  puts(s.young ? "Young subjects!" : "Old subjects!");
  const float brightness = mean / (s.young ? 120 : 60);
  return brightness <= 1 ? int(s.threshold * brightness) : s.threshold;
}

// Separates the brain from other tissue that the stripping left behind, and returns the brain mask.
// Clears voxels of `grey` that are above the threshold but outside the brain.
Mask separateBrain(BrainCleanup &run, GreyVolume &grey, int threshold) {
  const MaskTools &tools = run.tools;
  Mask mask = ThresholdingInput3DImage(grey, threshold);
  run.temporary.write(run.input + ".bin", mask);
  std::string step = run.output + ".bin";  // each step appends its name to the file name
  const auto write = [&](const char *name) { run.temporary.write(step += name, mask); };

  // Remove small pieces, including those that are connected to the brain by a thin bridge.
  tools.erode(mask, 3);
  write(".close");
  run.removeSmallRegions(mask);
  write(".grow");
  tools.dilate(mask, 3);
  write(".open");

  // Repeat this with darker tissue included, but without the bright voxels just removed.
  for (size_t i = 0; i < grey.size(); i++)
    if (grey.data()[i] > threshold && !mask.data()[i]) grey.data()[i] = 0;
  mask = ThresholdingInput3DImage(grey, threshold / 3);
  tools.RemovingNoisesInBinary3DImage(mask, 1, 0.3);
  tools.erode(mask, 3);
  run.removeSmallRegions(mask);
  write(".close");
  tools.dilate(mask, 3);
  write(".open");
  return mask;
}

// Fills narrow inlets of background, and enlarges the mask by 2 - `contraction` voxels.
void closeInlets(const MaskTools &tools, Mask &mask, int contraction) {
  const auto complement = [&] {
    for (unsigned char &voxel : mask) voxel = ~voxel;
  };
  complement();
  tools.erode(mask, 5);
  printf("OneVoxelContraction=%d\n", contraction);
  tools.dilate(mask, std::min(contraction, INT_MAX - 3) + 3);
  complement();
  tools.FillConcaveRegionsInBinary3DImageBy2dViews(mask, 3, 0.6);
}

}  // namespace

int main(int argc, char **argv) {
  Settings settings;
  BrainCleanup run;
  readCommandLine(argc, argv, settings, run);
  GreyVolume volume = run.readInput(settings.image_size), grey = volume.copy();
  const float mean = run.RemoveFatVoxel_ByCheckingHistogram(grey);
  run.tools.content = FindBoundingBox(grey);

  Mask mask = separateBrain(run, grey, findThreshold(settings, mean));
  if (!settings.young) {
    puts("We processing old subjects!");
    run.tools.dilate(mask, 1);
  }
  run.fillHoles(mask, 3000);
  run.tools.RemovingNoisesInBinary3DImage(mask, 1, 0.5);
  run.tools.FillConcaveRegionsInBinary3DImage(mask, 3, 0.6);
  closeInlets(run.tools, mask, settings.OneVoxelContraction);

  writeInside(run.output, volume, mask);
}
