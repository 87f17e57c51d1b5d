// Reads and writes image files through ITK. The ending of the name selects the file format:
// MetaImage, NIfTI and others; .hdr and .img are Analyze 7.5 pairs or, for vectors, NIfTI pairs.
// Errors throw exceptions; see guard.h.
#pragma once

#include <itkImage.h>
#include <itkImageIOBase.h>
#include <itkVector.h>
#include <itkVectorImage.h>

#include <string>
#include <type_traits>

// Reads a whole image and converts its values to the pixel type. If this is a vector of fixed
// length, the file must have the same number of components per voxel. If it is a number, colours
// are converted to grey levels, and vectors are refused. The possible image types are listed at the
// end of image_files.cpp.
template <class Image>
typename Image::Pointer readImage(const std::string &name);

// Reads only the header: sizes, component type, number of components. Returns null if the file has
// no known format.
itk::ImageIOBase::Pointer readImageHeader(const std::string &name);

enum class Voxels { plain, compressed };

template <class Image>
void writeImageFile(const std::string &name, const Image &image, Voxels voxels);

// Writes an image, given by a pointer of any kind. By default, voxels are only compressed if the
// name ends in .gz: compression is slow and saves little, and some programs read the voxels of
// MetaImage files directly. An existing image is only replaced once the new one is complete.
template <class Pointer>
void writeImage(const std::string &name, const Pointer &image, Voxels voxels = Voxels::plain) {
  writeImageFile<std::remove_const_t<std::remove_reference_t<decltype(*image)>>>(name, *image,
                                                                                 voxels);
}
