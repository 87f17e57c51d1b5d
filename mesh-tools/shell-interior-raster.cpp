// Converts a closed surface to a solid volume.
#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "mesh-tools/solid_surface.h"

namespace {

// Contains the centre of the first surface. Related surfaces are placed relative to it (option -R).
constexpr char centerFile[] = "CenterOfFirstSurface.txt";

// A later run with -R reads this file back through readCenter, in the same order of row, column
// and slice.
void SaveCenterOfThisSurface(const Fvector3d &center) {
  OutputFile file(centerFile);
  file.print("%f %f %f\n", center.x, center.y, center.z);
  file.close();
}

// A file that cannot be opened only causes a warning and leaves the origin as the centre, while a
// file without three numbers ends the program.
Fvector3d readCenter() {
  Fvector3d center = {0, 0, 0};
  if (!canOpen(centerFile)) {
    warn("%s: cannot be read; the point (0,0,0) moves to the middle of the volume instead",
         centerFile);
    return center;
  }
  InputFile file(centerFile);
  if (fscanf(file.stream(), "%f %f %f", &center.x, &center.y, &center.z) != 3)
    fail("%s: does not contain three numbers", centerFile);
  puts("\n\ncenter read!");
  return center;
}

}  // namespace

int main(int argc, char **argv) {
  SolidSettings settings;
  bool ReadCenterFromLastSurface = false;
  int z_size = 124;
  readOptionLines(
      argc, argv, 3,
      "Tulv.ver.norm.nbr??? Tulv.faces.hi??? <output_imag, slices of 256 x 256>\n\tThe result "
      "includes every voxel that the surface touches: a ball of radius 20 becomes 11% too large.",
      joined({settings.options(),
              {{'R',
                "move the point in CenterOfFirstSurface.txt to the middle of the volume; by "
                "default, the surface's centre moves there and is saved in that file. To keep the "
                "surface in place, write the middle of the volume to this file, such as 128 128 62 "
                "for 124 or 125 slices, and give -R",
                &ReadCenterFromLastSurface},
               {'Z', "number of slices in the result", &z_size, 1}}}));
  settings.check();
  printf("ReadCenterFromLastSurface=%d\nz_size=%d\n", ReadCenterFromLastSurface, z_size);
  const ClosedSurface surface = readClosedSurface(argv[1], argv[2], settings);
  // Surfaces that share a centre keep their positions relative to each other: with a saved row of
  // 100 and no enlargement, row 110 of a second surface goes to 128 + 10 = 138.
  const Fvector3d center = ReadCenterFromLastSurface ? readCenter() : centerOf(surface);
  // With -R the file stays as it is, so several surfaces can follow the first one.
  if (!ReadCenterFromLastSurface) {
    SaveCenterOfThisSurface(center);
    puts("\n\ncenter calculated!");
  }
  printf("center.x=%f center.y=%f center.z=%f\n", center.x, center.y, center.z);

  // Marks only the shell; the inside stays 0 until fillInterior runs, so both calls must come
  // before the volume is written.
  Solid solid = carveSurface(surface, center, settings, z_size, 10);
  printf("image_size=%d   z_size=%d\n", solidSide, z_size);
  fillInterior(argv[1], solid.volume);
  WriteImg(argv[3], solid.volume);
  return 0;
}
