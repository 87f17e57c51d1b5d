// Clears the dark background of a head scan, and small objects in it.
#include <algorithm>

#include "lib/program/freed_memory.h"
#include "lib/program/option_lines.h"
#include "lib/program/waiting_threads.h"
#include "lib/volume/byte_values.h"
#include "lib/volume/volume_files.h"
#include "seg-tools/mask.h"

int main(int argc, char **argv) {
  letWaitingThreadsSleep(argv);
  int threshold = 10, RegionPointNum = 3000, image_size = 256, extension = 0;
  TemporaryResults temporary;
  MaskTools tools;
  tools.sliceScale = 1.5;
  tools.lastSingleSlice = 110;
  readOptionLines(
      argc, argv, 2,
      "<input_file> <output_file>\n\tClears objects of fewer than 9000 voxels, and keeps dark "
      "areas of fewer than 10000 voxels in a slice, even around the head. Background between the "
      "head and an edge of the slices is also kept if its width times the number of slices is "
      "below 1000: pad such volumes first.",
      {{'t', "initial threshold: voxels above this intensity are foreground", &threshold},
       {'n', "voxels up to this distance apart along an axis belong to the same region",
        &tools.nbrSize, 1},
       {'R',
        "remove regions with fewer than this many voxels, slice by slice; use a smaller number if "
        "the top of the head is cut off",
        &RegionPointNum},
       {'O', "write only the result, not the intermediate steps", &temporary.areWritten, false},
       {'X', "width and height of the slices, in voxels", &image_size},
       {'B',
        "at the end, enlarge the mask: give n + 1 for n voxels along each axis; across slices, it "
        "can be fewer",
        &extension, 0}});
  printf("\n\nRegionPointNum_FG_Z=%d\n\n", RegionPointNum);
  printf("image_size=%d\nOpeningSizeInFinalExtraction=%d\n", image_size, extension);

  keepFreedMemory();
  auto volume = ReadImg<unsigned char>(argv[1], image_size, image_size);
  const std::string output = argv[2];
  temporary.input = argv[1];
  Mask mask = ThresholdingInput3DImage(volume, threshold);
  const auto write = [&](const char *name) { temporary.write(output + name, mask); };
  write(".bin");

  // Noise removal extends this box by one voxel in each direction, and clears everything outside:
  // the faces of the volume.
  tools.content = {{2, 2, 2}, {image_size - 3, image_size - 3, volume.slices() - 3}};
  // In slices of 256 voxels the box runs from 2 to 253 and is extended to 1 to 254, so rows and
  // columns 0 and 255 become dark.
  tools.RemovingNoisesInBinary3DImage(mask, 1, 0.3);
  write(".bin.smooth");
  // Back to the whole volume, or the following steps would still be limited to the smaller box.
  tools.content = wholeVolume(mask);
  // Dilating before eroding by the same radius closes narrow gaps in the outline of the head,
  // through which the dark inside would be connected to the background.
  tools.dilate(mask, 2);
  write(".bin.smooth.open");
  tools.erode(mask, 2);
  write(".bin.smooth.open.close");

  tools.GrowingOnPlan = Z_PLN;
  // Makes smaller dark areas foreground, slice by slice, so that just large background areas
  // remain 0.
  tools.region_growing(mask, 0, 10000);
  if (std::find(mask.begin(), mask.end(), 0) == mask.end())
    warn(
        "%s: no slice has 10000 connected dark voxels, so no background is cleared; pad small "
        "slices, or raise -t",
        argv[1]);
  write(".bin.smooth.grow");
  // Still works within slices, as the plane set above remains in force.
  tools.region_growing(mask, 255, RegionPointNum);
  write(".bin.smooth.grow.ext");

  // The reverse order, eroding first, removes thin parts and bridges that are too narrow to
  // survive it.
  tools.erode(mask, 3);
  write(".bin.smooth.Finalclose");
  tools.dilate(mask, 3);
  write(".bin.smooth.Finalopen");

  // Looks at the remaining dark areas from two other directions. A gap of 8 voxels over 120 slices
  // has 960 voxels in such a plane and is filled.
  for (int plane : {X_PLN, Y_PLN}) {
    tools.GrowingOnPlan = plane;
    tools.region_growing(mask, 0, 1000);
  }
  // Without this, the limit of 9000 voxels would be applied within the planes of the last pass.
  tools.GrowingOnPlan = 0;
  tools.region_growing(mask, 255, 9000);
  // Comes after the removal of small objects, since enlarging them first could lift them over the
  // limit.
  if (extension) {
    printf("radius=%d: opening for making the extracted region bigger\n", extension);
    tools.dilate(mask, extension);
  }

  // The steps above changed just the mask, so the voxels inside it keep their original
  // intensities.
  writeInside(output, volume, mask);
}
