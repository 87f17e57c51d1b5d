/*
 * Reads a volume, finds the centroid of its content and resamples the volume around it. The
 * mapping runs backwards, from each output voxel to the input position that supplies its value.
 */
#include "toolkit/volume/zoom_about_content.h"

#include "lib/volume/extent.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/zoom.h"

void Scale3DImageByLinearInterpolation(const std::string &input, const std::string &output,
                                       int rows, int columns, float ratio) {
  constexpr float sliceThickness = 2;
  const auto volume = ReadImg<unsigned char>(input, rows, columns);
  printf("enlarge rate=%f\n", ratio);
  const Fvector3d centre = contentCentroid(volume, 10).mean();
  printf("center.x=%f center.y=%f center.z=%f\n", centre.x, centre.y, centre.z);
  printf("Z_THICKINK=%f", sliceThickness);
  // With ratio 2, an output voxel 20 rows from the middle reads 10 rows from the centroid; 20
  // slices become only 5, because input slices are twice as thick.
  const auto result = interpolatedFrom(volume, [&](const Ivector3d &p) {
    return Fvector3d{centre.x + (p.x - rows / 2) / ratio, centre.y + (p.y - columns / 2) / ratio,
                     centre.z + (p.z - volume.slices() / 2) / ratio / sliceThickness};
  });
  puts("Write sampled file!");
  WriteImg(output, result);
}
