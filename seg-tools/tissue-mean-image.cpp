// Replaces each tissue voxel with the mean intensity of its tissue and clears all others. Then
// centres and enlarges the head.
#include "lib/program/option_lines.h"
#include "lib/volume/extent.h"
#include "lib/volume/tissue_edges.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/zoom.h"

int main(int argc, char **argv) {
  float XY_Enlarge = 1.8, Z_THICKINK = 2;
  readOptionLines(
      argc, argv, 3,
      "<Orig.img> <Seg.img> <AverageIntesity.img>\n\tThe tissues are white matter (250), grey "
      "matter (150) and ventricles (50). All other voxels become 0." +
          slicesOf256,
      {partialLine('z',
                   "enlarge the head by these factors, within slices and across them. The volume "
                   "keeps its size, so the default crops an adult brain; 1,1 only moves the "
                   "head to the middle",
                   &XY_Enlarge, &Z_THICKINK)});
  requirePositive('z', XY_Enlarge, Z_THICKINK);
  const auto grey = ReadImg<unsigned char>(argv[1], 256, 256);
  const auto tissues = ReadImg<unsigned char>(argv[2], 256, 256, grey.slices());

  warnWithoutTissue(argv[2], tissues);

  auto means = Volume<unsigned char>::like(grey);
  for (int tissue : {150, 250, 50}) {
    // The sum can exceed an int: 256 x 256 x 150 voxels of value 255 add up to 2506752000.
    long long sum = 0, count = 0;
    for (size_t i = 0; i < grey.size(); i++)
      if (tissues.data()[i] == tissue) {
        sum += grey.data()[i];
        count++;
      }
    // A tissue without voxels leaves count at 0, but then no voxel matches here either, so the
    // division is not reached. The mean is truncated: 301 / 2 gives 150.
    for (size_t i = 0; i < grey.size(); i++)
      if (tissues.data()[i] == tissue) means.data()[i] = sum / count;
  }

  // The centre comes from the grey image, not from the tissues. If nothing is found, the middle of
  // the volume is used, such as (128, 128, 62) for 124 slices.
  const Centroid head = contentCentroid(grey, 10);
  const Fvector3d center =
      head.empty() ? Fvector3d{128, 128, float(grey.slices() / 2)} : head.mean();
  WriteImg(argv[3], Scale3DImageByResampling(means, center, XY_Enlarge, Z_THICKINK));
}
