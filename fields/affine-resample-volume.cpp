// Resamples a volume by the map in an affine file.
#include "lib/field/affine_file.h"
#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"

int main(int argc, char **argv) {
  int side = 256;
  bool inverse = false, LinearInterpolation = false, NNmapping4SegmentedImg = false;
  readOptionLines(
      argc, argv, 2,
      "<image> <result>\n\tGlobalTransformation.Affine, in the current folder, must map the result "
      "to the image. If it maps the image to the result, add -I.\n\tThe result has the size of the "
      "image. If the volume to which the image is aligned is larger, first enlarge the image with "
      "box-cut-byte -D.",
      {{'v', "width and height of the slices, in voxels", &side},
       {'I',
        "use the inverse map; always needed for files of moment-pose-* and external-affine-convert",
        &inverse},
       {'L', "interpolate linearly; by default, the value of the nearest voxel is used",
        &LinearInterpolation},
       ignoredOption('s', true),
       Option('N', &NNmapping4SegmentedImg)});
  printMatricesInFull();
  printf("LinearInterpolation=%d   NNmapping4SegmentedImg=%d\n", LinearInterpolation,
         NNmapping4SegmentedImg);

  // The slice count is taken from the image as read, while width and height must be given
  // correctly by -v.
  const auto image = ReadImg<unsigned char>(argv[1], side, side);
  printf("image size: image_size=%d  z_size=%d\n", side, image.slices());
  puts("image reading finished!");
  const AffineFile affine = RequireTransformation(globalTransformation);
  printTransformation(affine);
  // The map must lead from the result to the image, since a value is looked up for each voxel of
  // the result; mapping the other way could leave holes.
  const AffineMap map = inverse ? inverseFileMap(affine) : fileMap(affine);
  if (!inverse) Mat_Print(map.matrix);

  // The grid equals the image's, so whatever the map moves beyond it is cut off.
  Volume<unsigned char> result(side, side, image.slices());
  // Linear interpolation blends values: halfway between labels 2 and 4 it gives 3, a label that
  // neither voxel has. The nearest voxel keeps labels intact.
  resample(image, map, LinearInterpolation, result);
  puts("save image!");
  WriteImg(argv[2], result);
  return 0;
}
