// The programs that apply a field to a raw volume; they differ in the voxels' type.
#pragma once

#include "lib/field/field_files.h"
#include "lib/program/option_lines.h"
#include "lib/volume/trilinear.h"

// Warps a raw image of voxel type T by a field that may be stored on a different grid. The image
// is read first, since its side and slice count define the grid to which fieldOnGrid brings the
// field. Only then can warpVolume look up a vector for each voxel of the result.
template <class T>
int applyWarp(int argc, char **argv) {
  int fieldSide = 256, side = 256;
  // Giving -I sets this to false, so labels are not mixed into values that no voxel has.
  bool interpolate = true;
  readOptionLines(argc, argv, 3,
                  "<VectorField> <input img> <output img>\n\tA voxel of the result shows what the "
                  "image has where its vector leads.",
                  {{'v', "side of the field's slices, in voxels", &fieldSide},
                   {'s', "side of the image's slices", &side},
                   {'I', "take the value of the nearest voxel, for labels; else mix those around",
                    &interpolate, false}});
  puts("No head in vector field file!");

  const Volume<T> image = ReadImg<T>(argv[2], side, side);
  puts("\n\n^^^^  Original object image input!");
  printf("image size: image_size=%d  z_size=%d\n", side, image.slices());

  Volume<Fvector3d> stored = ReadField(argv[1], fieldSide);
  printf("given: Last_image_size=%d Last_z_size=%d\n", fieldSide, stored.slices());
  printf("vector field size: image_size=%d  z_size=%d\n", fieldSide, stored.slices());
  // `stored` is moved from here, so its slice count has to be printed before this line.
  const Volume<Fvector3d> field = fieldOnGrid(std::move(stored), side, image.slices());

  printf("INTERPOLATE=%d\n", interpolate);
  WriteImg(argv[3], warpVolume(image, field, interpolate));
  return 0;
}
