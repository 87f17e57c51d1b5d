#include "lib/field/affine_file.h"
#include "lib/program/command_line.h"
#include "lib/volume/volume_files.h"

namespace {

const char usage[] =
    R"(USAGE: affine-resample-volume <Img> <Img transformed>
	 
	 The rigid transformed image will be transformed back to its original domain, using transformation parameters saved under GlobalTransformation.Affine in the currect directory 
	 
	 -v <int>             : xy_size (i.e. 256 ) in XY plane 
	 -I                   : inversely transform 3D image 
	 -L                   : linear interpolation! 
)";

}  // namespace

int main(int argc, char **argv) {
  int side = 256;
  bool inverse = false, LinearInterpolation = false, NNmapping4SegmentedImg = false;
  readCommandLine(argc, argv, 2, usage,
                  {{'v', &side},
                   ignoredOption('s', true),
                   {'I', &inverse},
                   {'L', &LinearInterpolation},
                   {'N', &NNmapping4SegmentedImg}});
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
