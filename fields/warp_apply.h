// The programs that apply a field to a raw volume; they differ in the voxels' type.
#pragma once

#include "lib/field/field_files.h"
#include "lib/program/command_line.h"
#include "lib/volume/trilinear.h"

template <class T>
int applyWarp(int argc, char **argv) {
  const char usage[] = "USAGE: " PROGRAM R"( <VectorField> <input img> <output img>
	 -v <int>             : xy_size in vector field, default : 256  
	 -s <int>             : xy_size for input image image size, default : 256 
	 -I                   : no interpolation on intensities
)";
  int fieldSide = 256, side = 256;
  bool interpolate = true;
  readCommandLine(argc, argv, 3, usage,
                  {{'v', &fieldSide}, {'s', &side}, {'I', &interpolate, false}});
  puts("No head in vector field file!");

  const Volume<T> image = ReadImg<T>(argv[2], side, side);
  puts("\n\n^^^^  Original object image input!");
  printf("image size: image_size=%d  z_size=%d\n", side, image.slices());

  Volume<Fvector3d> stored = ReadField(argv[1], fieldSide);
  printf("given: Last_image_size=%d Last_z_size=%d\n", fieldSide, stored.slices());
  printf("vector field size: image_size=%d  z_size=%d\n", fieldSide, stored.slices());
  const Volume<Fvector3d> field = fieldOnGrid(std::move(stored), side, image.slices());

  printf("INTERPOLATE=%d\n", interpolate);
  WriteImg(argv[3], warpVolume(image, field, interpolate));
  return 0;
}
