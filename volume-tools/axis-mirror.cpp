/*
 * Reads an image as float voxels, reverses the axes marked by three numbers on the command line
 * with ITK's flip filter, and writes the result.
 */
#include <itkFlipImageFilter.h>

#include "lib/image/guard.h"
#include "lib/image/image_files.h"
#include "lib/program/arguments.h"

int main(int argc, char **argv) {
  printForHelp(
      "Mirrors the image about the origin of its coordinate system. If its axes are oblique, or "
      "not left-right, front-back, up-down in this order, the result is also moved or rotated. The "
      "result has float voxels");
  requireArguments(argc, argv, 5,
                   "Usage: \n%s  inputImageFile   outputImageFile   flipAxisX   flipAxisY  "
                   "flipAxisZ\n 0 keeps an axis, any other number flips it\n");
  guarded({}, [&] {
    using Flip = itk::FlipImageFilter<itk::Image<float, 3>>;
    const auto flip = Flip::New();
    Flip::FlipAxesArrayType axes;
    // Arguments 3 to 5 belong to x, y and z. The test is for nonzero, so -1 flips an axis just as
    // 1 does.
    for (int d = 0; d < 3; d++) axes[d] = toInteger(argv[3 + d]) != 0;
    flip->SetInput(readImage<itk::Image<float, 3>>(argv[1]));
    flip->SetFlipAxes(axes);
    // An ITK filter computes nothing until it is updated, so this comes after the input and axes
    // are set.
    flip->Update();
    writeImage(argv[2], flip->GetOutput());
  });
  return 0;
}
