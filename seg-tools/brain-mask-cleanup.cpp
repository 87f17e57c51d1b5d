// Removes from a skull-stripped brain what the stripping left behind, and closes its holes and
// bays.
#include "lib/volume/byte_values.h"
#include "lib/volume/volume_files.h"
#include "seg-tools/brain_cleanup.h"

int main(int argc, char **argv) {
  const std::string usage =
      std::string(
          "USAGE: brain-mask-cleanup <input_file> <output_file>\n"
          "\t -t <int>               : threshold the input image (50) (if not input, it "
          "will be automated. )\n") +
      BrainCleanup::sharedUsage +
      "\t -Y                     : Young subjects, no need to extend\n"
      "\t -C <positive int>      : several voxels contraction for skull-stripping result\n"
      "\t -X <int>               : image size at XY plane; default: 256\n";
  int threshold = 50, OneVoxelContraction = 0, image_size = 256;
  bool thresholdGiven = false, young = false;
  BrainCleanup run;
  run.readCommandLine(argc, argv, usage,
                      {{'t',
                        [&](const char *value) {
                          thresholdGiven = true;
                          Option('t', &threshold).apply(value);
                        }},
                       {'Y', &young},
                       {'C', &OneVoxelContraction, 0},
                       {'X', &image_size, 1}});
  if (OneVoxelContraction > INT_MAX - 3)
    fail("option -C: %d voxels are too many", OneVoxelContraction);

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
  tools.dilate(mask, OneVoxelContraction + 3);
  complement();
  tools.FillConcaveRegionsInBinary3DImageBy2dViews(mask, 3, 0.6);

  clearOutside(volume, mask);
  WriteImg(run.output, volume);
}
