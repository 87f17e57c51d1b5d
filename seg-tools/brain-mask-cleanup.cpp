// Removes what skull stripping left around the brain, and fills holes and inlets.
#include "lib/volume/byte_values.h"
#include "lib/volume/volume_files.h"
#include "seg-tools/brain_cleanup.h"

int main(int argc, char **argv) {
  int threshold = 50, OneVoxelContraction = 0, image_size = 256;
  bool thresholdGiven = false, young = false;
  BrainCleanup run;
  run.readCommandLine(
      argc, argv,
      {{followedBy({'t', &threshold}, [&] { thresholdGiven = true; }),
        "voxels above this intensity are brain; by default, the program chooses a value up to " +
            std::to_string(threshold),
        {"<int>", ""}},
       {'Y', "young subject, with little CSF around the brain", &young},
       {'C', "make the mask tighter by this number of voxels; -1 and -2 make it looser",
        &OneVoxelContraction, -2},
       {'X', "width and height of the slices, in voxels", &image_size}});

  printf("image_size=%d\n", image_size);
  GreyVolume volume = run.readInput(image_size), grey = volume.copy();
  const float mean = run.RemoveFatVoxel_ByCheckingHistogram(grey);
  const MaskTools &tools = run.tools;
  run.tools.content = FindBoundingBox(grey);
  if (!thresholdGiven) {
    puts(young ? "Young subjects!" : "Old subjects!");
    const float brightness = mean / (young ? 120 : 60);
    if (brightness <= 1) threshold = int(threshold * brightness);
  }

  Mask mask = ThresholdingInput3DImage(grey, threshold);
  run.temporary.write(run.input + ".bin", mask);
  std::string step = run.output + ".bin";
  const auto write = [&](const char *name) { run.temporary.write(step += name, mask); };

  // Remove small pieces, also those that are connected to the brain by a thin bridge.
  tools.erode(mask, 3);
  write(".close");
  run.removeSmallRegions(mask);
  write(".grow");
  tools.dilate(mask, 3);
  write(".open");

  // Do the same with darker tissue included, but without the bright voxels just removed.
  for (size_t i = 0; i < grey.size(); i++)
    if (grey.data()[i] > threshold && !mask.data()[i]) grey.data()[i] = 0;
  mask = ThresholdingInput3DImage(grey, threshold / 3);
  tools.RemovingNoisesInBinary3DImage(mask, 1, 0.3);
  tools.erode(mask, 3);
  run.removeSmallRegions(mask);
  write(".close");
  tools.dilate(mask, 3);
  write(".open");
  if (!young) {
    puts("We processing old subjects!");
    tools.dilate(mask, 1);
  }

  run.fillHoles(mask, 3000);
  tools.RemovingNoisesInBinary3DImage(mask, 1, 0.5);
  tools.FillConcaveRegionsInBinary3DImage(mask, 3, 0.6);

  // Fill narrow inlets of background, and enlarge the mask by 2 - OneVoxelContraction voxels.
  const auto complement = [&] {
    for (unsigned char &voxel : mask) voxel = ~voxel;
  };
  complement();
  tools.erode(mask, 5);
  printf("OneVoxelContraction=%d\n", OneVoxelContraction);
  tools.dilate(mask, std::min(OneVoxelContraction, INT_MAX - 3) + 3);
  complement();
  tools.FillConcaveRegionsInBinary3DImageBy2dViews(mask, 3, 0.6);

  clearOutside(volume, mask);
  WriteImg(run.output, volume);
}
