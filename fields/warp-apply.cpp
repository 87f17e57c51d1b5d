// Warps a raw volume by a deformation field. Compiled for four voxel types.
#include "lib/field/field_files.h"
#include "lib/program/option_lines.h"
#include "lib/volume/trilinear.h"
#include "lib/volume/voxel_value.h"

int main(int argc, char **argv) {
  int fieldSide = 256, side = 256;
  // On by default; -I is the switch that turns it off.
  bool interpolate = true;
  readOptionLines(
      argc, argv, 3,
      "<VectorField> <input img> <output img>" + expectedVoxels<VOXEL>() +
          "\n\tThe field must map the output to the input. The field of a registration moves the "
          "subject onto the model.\n\tIf the field has another size than the image, resample it "
          "with warp-regrid first.\n\tUnless you give -I, results can be wrong within a voxel of "
          "the volume's edges.",
      {{'v', "width and height of the slices in the field, in voxels", &fieldSide},
       {'s', "width and height of the slices in the image, in voxels", &side},
       {'I', "for labels and single slices: take the nearest voxel instead of interpolating",
        &interpolate, false}});
  puts("No head in vector field file!");

  // VOXEL is set when the program is compiled. The file has to hold that type, because the image
  // is read as raw voxels, and its number of slices is needed for the field's grid below.
  const Volume<VOXEL> image = ReadImg<VOXEL>(argv[2], side, side);
  puts("\n\n^^^^  Original object image input!");
  printf("image size: image_size=%d  z_size=%d\n", side, image.slices());

  Volume<Fvector3d> stored = ReadField(argv[1], fieldSide);
  // The slices must be printed here, before the field is moved into the next call.
  printf("given: Last_image_size=%d Last_z_size=%d\n", fieldSide, stored.slices());
  printf("vector field size: image_size=%d  z_size=%d\n", fieldSide, stored.slices());
  // Brings the field to the image's width and number of slices, so that warpVolume() gets a vector
  // for each voxel of the output.
  const Volume<Fvector3d> field = fieldOnGrid(argv[1], std::move(stored), side, image.slices());

  printf("INTERPOLATE=%d\n", interpolate);
  WriteImg(argv[3], warpVolume(image, field, interpolate));
  return 0;
}
