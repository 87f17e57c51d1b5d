#include "fields/regularization.h"
#include "lib/field/field_files.h"
#include "lib/program/command_line.h"
#include "lib/program/waiting_threads.h"

namespace {

const char usage[] =
    R"(USAGE: warp-regularizer <VectorField.Subj2Mdl> <Segmented.Subj.img> <output VectorField.Subj2Mdl.smoothed>
	 -s <int>             : xy_size for input image image size 
	 -t <int>             : smoothing times; default: 50 
	 -C <float>,<float>   : boundary confidence and non-boundary confidence; default: 0.0,0.0 
	 -a <float>           : deformation step; default: 0.5 

Example: warp-regularizer Field.1.img.Subj2Mdl subject_segmented.img Field.1.img.Subj2Mdl.smoothed -t80 -C0.0,0.00 -a0.5
)";

}  // namespace

int main(int argc, char **argv) {
  letWaitingThreadsSleep(argv);
  int side = 256;
  RegularizationSettings settings;
  readCommandLine(argc, argv, 3, usage,
                  {{'s', &side},
                   {'t', &settings.passes, 0},
                   ignoredOption('B', false),
                   {'C', &settings.BoundaryConfd, &settings.NonBndConfd},
                   {'a', &settings.DeformationStep}});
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
