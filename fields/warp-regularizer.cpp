#include "fields/regularization.h"
#include "lib/field/field_files.h"
#include "lib/program/option_lines.h"
#include "lib/program/waiting_threads.h"

int main(int argc, char **argv) {
  letWaitingThreadsSleep(argv);
  int side = 256;
  RegularizationSettings settings;
  readOptionLines(
      argc, argv, 3,
      "<VectorField.Subj2Mdl> <Segmented.Subj.img> <output VectorField.Subj2Mdl.smoothed>\n\tThe "
      "tissue with the layer around it goes to cap.img.",
      {{'s', "side of the slices, in voxels", &side},
       {'t', "smoothing passes", &settings.passes},
       {'C', "how much tissue boundaries, and all else, hold to the field as it was, 0 to 1",
        &settings.BoundaryConfd, &settings.NonBndConfd},
       {'a', "how far a pass moves a vector towards the mean around it, 0 to 1",
        &settings.DeformationStep},
       ignoredOption('B', false)});
  keepInputs({argv[1], argv[2]}, {"cap.img"});
  printf("Smoothing Times = %d\n", settings.passes);
  printf("Boundary confidence level = %f\nNon-boundary confidence level = %f\n",
         settings.BoundaryConfd, settings.NonBndConfd);
  printf("DeformationStep=%f\n", settings.DeformationStep);

  auto labels = ReadImg<unsigned char>(argv[2], side, side);
  puts("\n\n^^^^  Model's segmented image input!");
  printf("image size: image_size=%d  z_size=%d\n", side, labels.slices());
  Volume<Fvector3d> field = ReadField(argv[1], side, labels.slices());
  SmoothDeformationFieldByRegularization(labels, field, settings);

  printf("outputing smoothed deformation field ...");
  WriteImg(argv[3], field);
  puts("done!");
  return 0;
}
