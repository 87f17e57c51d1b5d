// Shows a deformation field as the grid that it deforms.
#include "libvolume/files.h"
#include "viewers/framework/xgl.h"
#include "viewers/scene/lattice.h"

namespace {

const char usage[] =
    R"(USAGE: warp-lattice-viewer field.file 
	 -h <int>             : number of maximum neighborhood
	 -f <int>             : number of feature points displayed to view correspondence (0,..)
	 -p <int>             : display ?-th point (0,..)
	 -r <float>           : roatation angle (0.~360.)
	 -c <float>           : paint surface using color(0~1.0)
	 -t                   : display the surface as transparent one
	 -l                   : inverse the lighting direction
	 -s <int>,<int>,<int> : shift surface
	 -b                   : use boundary value as surface grey value
	 -B                   : use boundary value as surface color
	 -w                   : white background
	 -z <float>           : zoom scale ((0~1.0)1.0: normal size)
	 -V <float>,<float>,<float>:  voxel dimensions (0.9375,0.9375,1.5)
	 -S <int>             : show ?-th subsurface only (>0)
	 -C <float>,<float>,<float>:  cut surface for viewing indside stuff (Maxx,Maxy,Maxz)
	 -T <float>           : Color Threshold for surface boundary(0~1.0), i.e. 0.7
	 -D <int>,<int>       : image size on x,y plane (i.e. 256,256)
	 -G <file>            : image file, whose greylevel will be used to paint surface.
)";

}  // namespace

int main(int argc, char **argv) {
  SurfaceOptions options;
  int rows = 256, columns = 256;
  std::string greyPath;
  readCommandLine(argc, argv, 1, usage,
                  surfaceOptions(options, {{'D', &rows, &columns}, {'G', &greyPath}}));
  requirePositive('D', rows, columns);
  printSettings(options);

  Volume<unsigned char> greyImage;
  if (!greyPath.empty() && canOpen(greyPath)) {
    greyImage = ReadImg<unsigned char>(greyPath, rows, columns);
    printf("\n\n^^^^ Image input! ^^^^");
  } else {
    printf("\n\nThere is no validate image file provided!\n");
  }
  printf("\n\n\n%s\n", argv[1]);
  const auto field = ReadImg<Fvector3d>(argv[1], rows, columns);
  printf("x_size=%d\ny_size=%d\nz_size=%d\n", field.rows(), field.columns(), field.slices());
  puts("file input finished!");
  const SurfaceScene scene = latticeScene(field, greyImage, options);
  showScene(scene, argc, argv);
}
