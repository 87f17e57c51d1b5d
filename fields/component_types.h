// Writes images whose component type is only known at run time.
#pragma once

#include "lib/image/image_files.h"
#include "lib/volume/voxel_value.h"

template <class T>
using GreyImage = itk::Image<T, 3>;
template <class T>
using VectorsImage = itk::VectorImage<T, 3>;

// Converts the components to those of the image type `To`. For integer types, fractions are cut off
// and values are limited to the range of the type.
template <class To, class From>
typename To::Pointer convertComponents(const From &from) {
  const auto to = To::New();
  to->CopyInformation(&from);
  to->SetRegions(from.GetLargestPossibleRegion());
  to->Allocate();
  const auto *begin = from.GetBufferPointer();
  std::transform(begin, begin + from.GetPixelContainer()->Size(), to->GetBufferPointer(),
                 limitToVoxel<typename To::InternalPixelType>);
  return to;
}

// Writes the image with components of this type: unsigned bytes, signed 16-bit or 32-bit integers,
// or floats. For all other types, doubles are written.
template <template <class> class ImageOf>
void writeAs(itk::IOComponentEnum type, const std::string &name, const ImageOf<double> &image) {
  switch (type) {
    case itk::IOComponentEnum::UCHAR:
      return writeImage(name, convertComponents<ImageOf<unsigned char>>(image));
    case itk::IOComponentEnum::SHORT:
      return writeImage(name, convertComponents<ImageOf<short>>(image));
    case itk::IOComponentEnum::INT:
      return writeImage(name, convertComponents<ImageOf<int>>(image));
    case itk::IOComponentEnum::FLOAT:
      return writeImage(name, convertComponents<ImageOf<float>>(image));
    default:
      return writeImage(name, &image);
  }
}
