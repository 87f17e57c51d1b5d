// Warps an image file by a field image. Both are read through ITK.
#pragma once

#include <itkBSplineInterpolateImageFunction.h>

#include "lib/image/guard.h"
#include "lib/image/image_files.h"
#include "lib/image/warp_image.h"
#include "lib/program/arguments.h"

template <class Image>
typename itk::InterpolateImageFunction<Image>::Pointer splineInterpolator(int order) {
  const auto spline = itk::BSplineInterpolateImageFunction<Image, double, double>::New();
  spline->SetSplineOrder(order);
  return spline.GetPointer();
}

// The main function of the programs with a fixed interpolator. Order 0 is nearest neighbour.
inline int resampleOntoField(int argc, char **argv, int splineOrder) {
  using Image = itk::Image<float, 3>;
  using Field = itk::Image<itk::Vector<float, 3>, 3>;
  printForHelp(
      "The field must be an image file, with displacements in mm (LPS). Each voxel gets the value "
      "at its displaced position in the image, or 0 outside. The result contains floats");
  requireArguments(argc, argv, 3,
                   "Usage: \n%s  inputImageFile  inputDeformationField  outputImageFile\n");
  guarded({"Exception thrown ", stderr, /*status*/ 1, /*withPlace*/ true}, [&] {
    const Field::Pointer field = readImage<Field>(argv[2]);
    const Image::Pointer image = readImage<Image>(argv[1]);
    const Image::Pointer warped =
        warpImage(*image, *field, splineInterpolator<Image>(splineOrder).GetPointer());
    writeImage(argv[3], warped);
    warnIfEmpty(argv[3], *warped, argv[1], argv[2]);
  });
  return 0;
}
