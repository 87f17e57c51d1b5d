// Smooths a deformation field within the tissue of a segmented volume.
#include "fields/regularization.h"
#include "lib/field/field_files.h"
#include "lib/program/option_lines.h"
#include "lib/program/waiting_threads.h"

// Smooths a field under the control of a label volume and two confidence values. The options fill
// `settings`, whose fractions are checked before a file is read. The labels are loaded before the
// field because they fix its number of slices. The smoothing then changes `field` in place, and
// the result is written last.
int main(int argc, char **argv) {
  letWaitingThreadsSleep(argv);
  int side = 256;
  RegularizationSettings settings;
  readOptionLines(
      argc, argv, 3,
      "<VectorField.Subj2Mdl> <Segmented.Subj.img> <output VectorField.Subj2Mdl.smoothed>\n"
      "\tThe segmented image must be in the field's space: for the field of a registration, use "
      "the model.\n"
      "\tThe vectors also move within the grid, by half a voxel towards higher rows, columns "
      "and slices.\n"
      "\tTissue voxels without an inverse get a vector from their neighbours.\n"
      "\tAlso writes cap.img: the segmented image with a layer of one voxel, label 1, around the "
      "tissue.",
      {{'s', "width and height of the slices, in voxels", &side},
       {'t', "number of smoothing passes", &settings.passes},
       {'C',
        "how strongly the original field is kept, 0 to 1: one number for tissue boundaries, one "
        "for all other voxels",
        &settings.BoundaryConfd, &settings.NonBndConfd},
       {'a', "how far each pass moves a vector towards the mean of its neighbours, 0 to 1",
        &settings.DeformationStep},
       ignoredOption('B', false)});
  requireFraction('C', settings.BoundaryConfd, settings.NonBndConfd);
  requireFraction('a', settings.DeformationStep);
  // The command line does not name cap.img, so it is listed here in case an input has that name.
  // This must come before the smoothing, when the inputs are still intact.
  keepInputs({argv[1], argv[2]}, {"cap.img"});
  printf("Smoothing Times = %d\n", settings.passes);
  printf("Boundary confidence level = %f\nNon-boundary confidence level = %f\n",
         settings.BoundaryConfd, settings.NonBndConfd);
  printf("DeformationStep=%f\n", settings.DeformationStep);

  auto labels = ReadImg<unsigned char>(argv[2], side, side);
  puts("\n\n^^^^  Model's segmented image input!");
  printf("image size: image_size=%d  z_size=%d\n", side, labels.slices());
  // The field is read with the slice count of the labels, so that a vector and its label have the
  // same indices.
  Volume<Fvector3d> field = ReadField(argv[1], side, labels.slices());
  SmoothDeformationFieldByRegularization(labels, field, settings);

  printf("outputing smoothed deformation field ...");
  WriteImg(argv[3], field);
  puts("done!");
  return 0;
}
