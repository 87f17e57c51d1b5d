// Shows a deformation field as a deformed grid.
#include "lib/field/field_files.h"
#include "viewers/framework/xgl.h"
#include "viewers/scene/lattice.h"

int main(int argc, char **argv) {
  SurfaceOptions options;
  int rows = 256, columns = 256;
  std::string greyPath;
  // The line for -h in the shared surface options is taken out and replaced by the one below, so
  // that the letter is defined once. Both the shared options and the new line write into the same
  // record.
  readOptionLines(
      argc, argv, 1, "field.file" + sceneKeys + " The lattice only appears when you press 'm'.",
      joined({without("h", surfaceOptions(options)),
              {{'D', "number of rows and columns in each slice of the field", &rows, &columns},
               {'G',
                "raw byte volume with as many rows and columns as the field; its intensities set "
                "the brightness of the lines. For the field of a registration, use the subject",
                &greyPath},
               Option('h', &options.max_nbr, 1)}}));
  // The check comes before the sizes are used to read either file.
  requirePositive('D', rows, columns);
  printSettings(options);

  Volume<unsigned char> greyImage;
  // The grey image is optional. If no path is given or the file cannot be opened, greyImage stays
  // an empty volume, and the lattice is still built from the field.
  if (!greyPath.empty() && canOpen(greyPath)) {
    greyImage = ReadImg<unsigned char>(greyPath, rows, columns);
    printf("\n\n^^^^ Image input! ^^^^");
  } else {
    // perror reports errno, so it has to run before the next printf, which may change it.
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
