// Separates the head from the dark background and its noise.
#include "lib/program/command_line.h"
#include "lib/program/freed_memory.h"
#include "lib/program/waiting_threads.h"
#include "lib/volume/byte_values.h"
#include "lib/volume/volume_files.h"
#include "seg-tools/mask.h"

constexpr char usage[] =
    "USAGE: foreground-region-mask <input_file> <output_file>\n"
    "\t -t <int>               : threshold the input image (default: 10)\n"
    "\t -n <int>               : the zise defined for connection (1)\n"
    "\t -R <int>               : keep the region with the point number large than (3000) in Z "
    "plane\n"
    "\t -O                     : Don't output temporary results\n"
    "\t -X <int>               : image size on XY plane (default: 256)\n"
    "\t -B <int>               : size to be extended after extraction (default: 0)\n";

int main(int argc, char **argv) {
  letWaitingThreadsSleep(argv);
  int threshold = 10, RegionPointNum = 3000, image_size = 256, extension = 0;
  TemporaryResults temporary;
  MaskTools tools;
  tools.sliceScale = 1.5;
  tools.lastSingleSlice = 110;
  readCommandLine(argc, argv, 2, usage,
                  {{'t', &threshold},
                   {'n', &tools.nbrSize, 1},
                   {'R', &RegionPointNum},
                   {'O', &temporary.areWritten, false},
                   {'X', &image_size, 1},
                   {'B', &extension, 0}});
  printf("\n\nRegionPointNum_FG_Z=%d\n\n", RegionPointNum);
  printf("image_size=%d\nOpeningSizeInFinalExtraction=%d\n", image_size, extension);

  keepFreedMemory();
  auto volume = ReadImg<unsigned char>(argv[1], image_size, image_size);
  const std::string output = argv[2];
  Mask mask = ThresholdingInput3DImage(volume, threshold);
  const auto write = [&](const char *name) { temporary.write(output + name, mask); };
  write(".bin");

  // On the faces of the volume nothing counts as foreground.
  tools.content = {{2, 2, 2}, {image_size - 3, image_size - 3, volume.slices() - 3}};
  tools.RemovingNoisesInBinary3DImage(mask, 1, 0.3);
  write(".bin.smooth");
  tools.content = wholeVolume(mask);
  tools.dilate(mask, 2);
  write(".bin.smooth.open");
  tools.erode(mask, 2);
  write(".bin.smooth.open.close");

  tools.GrowingOnPlan = Z_PLN;
  tools.region_growing(mask, 0, 10000);
  write(".bin.smooth.grow");
  tools.region_growing(mask, 255, RegionPointNum);
  write(".bin.smooth.grow.ext");

  tools.erode(mask, 3);
  write(".bin.smooth.Finalclose");
  tools.dilate(mask, 3);
  write(".bin.smooth.Finalopen");

  for (int plane : {X_PLN, Y_PLN}) {
    tools.GrowingOnPlan = plane;
    tools.region_growing(mask, 0, 1000);
  }
  tools.GrowingOnPlan = 0;
  tools.region_growing(mask, 255, 9000);
  if (extension) {
    printf("radius=%d: opening for making the extracted region bigger\n", extension);
    tools.dilate(mask, extension);
  }

  clearOutside(volume, mask);
  WriteImg(output, volume);
}
