/*
 * Reads an image as float voxels, rearranges its axes in the order given by three numbers with
 * ITK's permute filter, and writes the result.
 */
#include <itkPermuteAxesImageFilter.h>

#include "lib/image/guard.h"
#include "lib/image/image_files.h"
#include "lib/program/arguments.h"

int main(int argc, char **argv) {
  printForHelp(
      "Only changes the order of the voxels in the file, not their positions in space: viewers "
      "that use the orientation show the image as before. The result has float voxels");
  requireArguments(argc, argv, 5,
                   "Usage: \n%s input3DImageFile  OutputFileName \n X_Order Y_Order Z_Order\n the "
                   "input axes that become x, y and z: 0 for x, 1 for y, 2 for z\n");
  guarded({}, [&] {
    using Permute = itk::PermuteAxesImageFilter<itk::Image<float, 3>>;
    const auto permute = Permute::New();
    Permute::PermuteOrderArrayType order;
    // order[d] is the input axis that becomes output axis d. With 2 0 1, an image of 10 x 20 x 30
    // voxels becomes 30 x 10 x 20.
    for (int d = 0; d < 3; d++) order[d] = toInteger(argv[3 + d]);
    permute->SetInput(readImage<itk::Image<float, 3>>(argv[1]));
    // ITK throws an exception here if an axis is repeated or out of range.
    permute->SetOrder(order);
    permute->Update();
    writeImage(argv[2], permute->GetOutput());
  });
  return 0;
}
