// Removes from a skull-stripped brain what the stripping left behind, and closes its holes and
// bays.
#include "lib/volume/byte_values.h"
#include "lib/volume/volume_files.h"
#include "seg-tools/brain_cleanup.h"

int main(int argc, char **argv) {
  int threshold = 50, OneVoxelContraction = 0, image_size = 256;
  bool thresholdGiven = false, young = false;
  BrainCleanup run;
  run.readCommandLine(argc, argv,
                      {{followedBy({'t', &threshold}, [&] { thresholdGiven = true; }),
                        "brighter voxels are brain; without it the program finds a value up to " +
                            std::to_string(threshold),
                        {"<int>", ""}},
                       {'Y', "young subject: little fluid around the brain", &young},
                       {'C', "make the mask tighter by so many voxels; -1 and -2 make it looser",
                        &OneVoxelContraction, -2},
                       {'X', "side of the slices, in voxels", &image_size}});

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

  // What hangs on the brain by a thin bridge is cut off, and small detached pieces go.
  tools.erode(mask, 3);
  write(".close");
  run.removeSmallRegions(mask);
  write(".grow");
  tools.dilate(mask, 3);
  write(".open");

  // The same again with darker tissue, now without the bright voxels cut off.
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

  // Background that reaches into the brain in narrow places is given up.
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
