// Compares the volume inside a surface with a manual segmentation of the same structure.
#include <algorithm>
#include <cmath>

#include "lib/program/option_lines.h"
#include "lib/volume/tissue_edges.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/zoom.h"
#include "mesh-tools/solid_surface.h"

namespace {

// Volumes, in voxels of the input.
struct Agreement {
  float Paint, PaintingMinusHoleVolume, Surf, SurfMinusHoleVolume, Difference, Overlap;
};

// Counts all six volumes in one pass. The same k, i and j index the three volumes without a check,
// so painting and segmented must be at least as large as the solid and lie on the same enlarged
// grid.
Agreement compare(const Solid &solid, const char *paintingPath,
                  const Volume<unsigned char> &painting, const Volume<unsigned char> &segmented,
                  float voxelScale) {
  constexpr int margin = 10, threshold = 100;
  long Paint = 0, PaintingMinusHole = 0, Surf = 0, SurfMinusHole = 0, Difference = 0, Overlap = 0;
  const Volume<unsigned char> &body = solid.volume;
  const auto &[min, max] = solid.box;
  for (int k = std::max(0, min.z - margin); k <= std::min(body.slices() - 1, max.z + margin); k++)
    for (int i = std::max(0, min.x - margin); i <= std::min(body.rows() - 1, max.x + margin); i++)
      for (int j = std::max(0, min.y - margin); j <= std::min(body.columns() - 1, max.y + margin);
           j++) {
        const bool inSurface = body[k][i][j] > threshold, painted = painting[k][i][j] > threshold;
        const unsigned char label = segmented[k][i][j];
        const bool noHole = label == tissue::greyMatter || label == tissue::ventricle;
        // An unpainted ventricle voxel inside the surface counts as agreement, although it does
        // not add to Paint. Overlap can therefore exceed Paint.
        const bool overlap = inSurface && (painted || label == tissue::ventricle);
        Paint += painted;
        PaintingMinusHole += painted && noHole;
        Surf += inSurface;
        SurfMinusHole += inSurface && noHole;
        Overlap += overlap;
        // A voxel inside the surface counts here if it is neither painted nor ventricle; a painted
        // voxel outside the surface counts whatever its label.
        Difference += !overlap && (inSurface || painted);
      }
  // The whole volume is counted as well, because the loop above misses paint beyond the margin,
  // and Paint would be too small without any sign of it.
  const long allPainted = std::count_if(painting.begin(), painting.end(),
                                        [](unsigned char voxel) { return voxel > threshold; });
  if (allPainted == 0)
    warn("%s: no voxel is above %d, so nothing is painted", paintingPath, threshold);
  if (allPainted > Paint)
    warn(
        "%s: %ld of %ld painted voxels are not counted, since they are more than %d voxels outside "
        "the surface's bounding box",
        paintingPath, allPainted - Paint, allPainted, margin);
  // Enlarging turns one input voxel into voxelScale voxels, so dividing restores the input's unit:
  // with factors of 2 within slices and 3 across them, 1200 counted voxels are 100 input voxels.
  return {Paint / voxelScale,         PaintingMinusHole / voxelScale, Surf / voxelScale,
          SurfMinusHole / voxelScale, Difference / voxelScale,        Overlap / voxelScale};
}

}  // namespace

int main(int argc, char **argv) {
  SolidSettings settings;
  bool SaveZoomedImgs = false;
  readOptionLines(
      argc, argv, 4,
      "Tulv.ver.norm.nbr??? Tulv.faces.hi??? img.manual.Painting segmented.img" + slicesOf256 +
          " Voxels above 100 are painted.\n\tPaint ventricles inside the structure (label 50 in "
          "the segmentation) as well, or the errors are wrong, even negative.\n\tThe size error is "
          "the difference of the two volumes, in percent of their mean, and the overlapping error "
          "is 100 (1 - Dice).\n\tEvery voxel that the surface touches is counted as inside, so the "
          "errors are not 0 even for a perfect painting: for a ball of radius 30, the size error "
          "is about 7% and the overlapping error about 4%.",
      joined(
          {settings.options(),
           {{'W',
             "also write the two volumes that are compared, manual.scaled.raw and Surf.Volume.raw",
             &SaveZoomedImgs}}}));
  settings.check();
  printf("SaveZoomedImgs=%d\n", SaveZoomedImgs);
  const ClosedSurface surface = readClosedSurface(argv[1], argv[2], settings);
  puts(argv[3]);
  auto painting = ReadImg<unsigned char>(argv[3], solidSide, solidSide);
  puts(argv[4]);
  auto segmented = ReadImg<unsigned char>(argv[4], solidSide, solidSide, painting.slices());

  const Fvector3d center = centerOf(surface);
  // Both volumes are enlarged about the same centre and by the same factors as the mesh in
  // carveSurface; otherwise equal indices would not mean the same place.
  for (auto *volume : {&painting, &segmented})
    *volume = Scale3DImageByResampling(*volume, center, settings.XY_Enlarge, settings.Z_THICKINK);
  // The number of slices is read after the enlargement, so that the solid has as many as the
  // painting. The result is only a shell, which must be filled before compare counts it.
  Solid solid = carveSurface(surface, center, settings, painting.slices(), 20);
  fillInterior(argv[1], solid.volume);
  if (SaveZoomedImgs) {
    WriteImg("manual.scaled.raw", painting);
    WriteImg("Surf.Volume.raw", solid.volume);
  }

  const Agreement a = compare(solid, argv[3], painting, segmented,
                              settings.XY_Enlarge * settings.XY_Enlarge * settings.Z_THICKINK);
  printf("Paint: %f\nPaintingMinusHoleVolume: %f\nSurf: %f\nSurfMinusHoleVolume: %f\n\n", a.Paint,
         a.PaintingMinusHoleVolume, a.Surf, a.SurfMinusHoleVolume);
  printf("Difference: %f\nOverlap: %f\n\n", a.Difference, a.Overlap);
  const double both = double(a.Paint) + a.Surf;
  // For Paint 90, Surf 110 and Overlap 80, the size error is 2 * 20 / 200 = 0.2 and the
  // overlapping error is 1 - 160 / 200 = 0.2.
  const float sizeError = float(2 * std::fabs(double(a.Paint) - a.Surf) / both),
              overlapError = float(1 - 2 * a.Overlap / both);
  printf("\nvolume size error: %f\n\n", 100 * sizeError);
  printf("\nvolume overlapping error: %f\n\n", 100 * overlapError);
  return 0;
}
