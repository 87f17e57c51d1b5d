// Warps an image file by a field image. Both are read through ITK.
#pragma once

#include <itkBSplineInterpolateImageFunction.h>

#include <iostream>

#include "lib/image/guard.h"
#include "lib/image/image_files.h"
#include "lib/image/warp_image.h"
#include "lib/program/command_line.h"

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
  if (argc < 4) {
    std::cerr << "Usage: \n"
              << argv[0] << "  inputImageFile  inputDeformationField  outputImageFile\n";
    return 1;
  }
  tellSurplus(argc, argv, 4);
  guarded({"Exception thrown ", stderr, /*status*/ 1, /*withPlace*/ true}, [&] {
    const Field::Pointer field = readImage<Field>(argv[2]);
    const Image::Pointer image = readImage<Image>(argv[1]);
    writeImage(argv[3],
               warpImage(*image, *field, splineInterpolator<Image>(splineOrder).GetPointer()));
  });
  return 0;
}
