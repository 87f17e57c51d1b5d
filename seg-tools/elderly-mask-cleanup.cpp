// Removes what skull stripping left around the brain. For older subjects, whose CSF spaces are
// wider.
#include "lib/volume/byte_values.h"
#include "lib/volume/volume_files.h"
#include "seg-tools/brain_cleanup.h"

namespace {

// Returns a mask of the voxels for which rule(a, b) is true.
template <class Rule>
Mask combine(const Mask &a, const Mask &b, Rule rule) {
  // Both masks must have the same size, as they are read with one index.
  Mask result = Mask::like(a);
  for (size_t i = 0; i < result.size(); i++)
    result.data()[i] = rule(a.data()[i], b.data()[i]) ? 255 : 0;
  return result;
}

// Removes small pieces that an erosion separates from the brain.
void cutOffPieces(BrainCleanup &run, Mask &mask, int pass, int radius) {
  const auto write = [&](const char *name, const Mask &step) {
    run.temporary.write(run.output + ".bin." + name + "." + std::to_string(pass), step);
  };
  // The pieces are taken from this copy, so the erosion doesn't shrink the brain itself.
  const Mask before = mask.copy();
  run.tools.erode(mask, radius);
  write("close", mask);
  Mask large = mask.copy();
  run.removeSmallRegions(large);
  // What the region filter has just removed: voxels that survived the erosion but belong to a
  // small region.
  Mask pieces = combine(large, mask, [](int kept, int eroded) { return !kept && eroded; });
  // Pieces of fewer than 10 voxels are dropped here, and so stay in the mask.
  run.tools.region_growing(pieces, 255, 10);
  // Gives the pieces back roughly the margin that the erosion took.
  run.tools.dilate(pieces, radius);
  write("closeTemp", pieces);
  mask = combine(before, pieces, [](int voxel, int piece) { return voxel && !piece; });
  run.tools.RemovingNoisesInBinary3DImage(mask, 2, 0.33);
  write("closeLater", mask);
}

}  // namespace

int main(int argc, char **argv) {
  int csf = 10;
  BrainCleanup run;
  run.readCommandLine(argc, argv,
                      {{'t', "highest intensity of CSF; raise it if nothing is removed", &csf},
                       ignoredOption('Y', false),
                       ignoredOption('C', true)},
                      slicesOf256);

  // `volume` stays unchanged for the result; `grey` loses its brightest voxels and serves to find
  // the mask.
  GreyVolume volume = run.readInput(256), grey = volume.copy();
  run.RemoveFatVoxel_ByCheckingHistogram(grey);
  run.temporary.write(run.input + ".FAT",
                      combine(volume, grey, [](int before, int after) { return before != after; }));
  // A reference, so it follows the changes that fillHoles makes to the settings.
  const MaskTools &tools = run.tools;
  run.tools.content = FindBoundingBox(grey);
  Mask mask = ThresholdingInput3DImage(grey, csf + 1);

  // The radius falls from 3 to 1, so thick connections are cut first.
  for (int pass = 0; pass < 3; pass++) cutOffPieces(run, mask, pass, 3 - pass);
  tools.RemovingNoisesInBinary3DImage(mask, 2, 0.33);
  tools.RemovingNoisesInZPlanOfBinary3DImage(mask, 2, 0.33);
  run.temporary.write(run.input + ".bin.close.Clear", mask);
  run.removeSmallRegions(mask);
  run.temporary.write(run.output + ".bin.close.Clear.grow", mask);
  run.fillHoles(mask, 5000);
  tools.RemovingNoisesInBinary3DImage(mask, 1, 0.5);
  tools.FillConcaveRegionsInBinary3DImage(mask, 1, 0.6);

  // Grow the mask by two voxels, but only into CSF and background.
  const Mask inner = mask.copy();
  tools.dilate(mask, 3);
  // Tests the original scan, because the bright voxels cleared in `grey` are 0 there and would
  // pass as background. With the default of 10, an added voxel of 10 stays and one of 11 is
  // removed.
  for (size_t i = 0; i < mask.size(); i++)
    if (!inner.data()[i] && volume.data()[i] > csf) mask.data()[i] = 0;
  // The test above can leave new holes around brighter voxels.
  run.fillHoles(mask, 5000);
  tools.FillConcaveRegionsInBinary3DImage(mask, 1, 0.6);

  writeInside(run.output, volume, mask);
}
