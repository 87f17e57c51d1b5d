// Shows a deformation field as the grid that it deforms.
#include "lib/field/field_files.h"
#include "viewers/framework/xgl.h"
#include "viewers/scene/lattice.h"

namespace {

const char usage[] = SURFACE_VIEWER_USAGE("field.file", "")
  "\t -D <int>,<int>       : image size on x,y plane (i.e. 256,256)\n"
  "\t -G <file>            : image file, whose greylevel will be used to paint surface.\n";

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
    if (!greyPath.empty()) perror(greyPath.c_str());
    printf("\n\nThere is no validate image file provided!\n");
  }
  printf("\n\n\n%s\n", argv[1]);
  const Volume<Fvector3d> field = ReadOblongField(argv[1], rows, columns);
  printf("x_size=%d\ny_size=%d\nz_size=%d\n", field.rows(), field.columns(), field.slices());
  puts("file input finished!");
  const SurfaceScene scene = latticeScene(field, greyImage, options);
  showScene(scene, argc, argv);
}
