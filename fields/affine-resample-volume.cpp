// Resamples a volume by the map in an affine file.
#include "lib/field/affine_file.h"
#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"

int main(int argc, char **argv) {
  int side = 256;
  bool inverse = false, LinearInterpolation = false, NNmapping4SegmentedImg = false;
  readOptionLines(
      argc, argv, 2,
      "<image> <result>\n\tGlobalTransformation.Affine, in the current folder, maps each voxel of "
      "the result to the position in the image from which it gets its value.\n\tThe result has "
      "as many slices as the image. If the reference has more, first append empty ones with "
      "volume-calc-byte -C.",
      {{'v', "width and height of the slices, in voxels", &side},
       {'I',
        "use the inverse map: this moves the image in the same way as the alignment that wrote the "
        "file",
        &inverse},
       {'L', "interpolate linearly; by default, the value of the nearest voxel is used",
        &LinearInterpolation},
       ignoredOption('s', true),
       Option('N', &NNmapping4SegmentedImg)});
  printMatricesInFull();
  printf("LinearInterpolation=%d   NNmapping4SegmentedImg=%d\n", LinearInterpolation,
         NNmapping4SegmentedImg);

  const auto image = ReadImg<unsigned char>(argv[1], side, side);
  printf("image size: image_size=%d  z_size=%d\n", side, image.slices());
  puts("image reading finished!");
  const AffineFile affine = RequireTransformation(globalTransformation);
  printTransformation(affine);
  const AffineMap map = inverse ? inverseFileMap(affine) : fileMap(affine);
  if (!inverse) Mat_Print(map.matrix);

  Volume<unsigned char> result(side, side, image.slices());
  resample(image, map, LinearInterpolation, result);
  puts("save image!");
  WriteImg(argv[2], result);
  return 0;
}
