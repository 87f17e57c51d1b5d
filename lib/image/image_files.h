// Image files through ITK. The name's ending chooses the form: MetaImage, NIfTI and others; .hdr
// and .img are Analyze 7.5 pairs. What goes wrong throws itk::ExceptionObject.
#pragma once

#include <itkImage.h>
#include <itkImageIOBase.h>
#include <itkVector.h>
#include <itkVectorImage.h>

#include <string>
#include <type_traits>

// Reads a whole image; stored values are converted to the pixel type. A file with another number of
// components than the pixel's is refused, except that colours become grey values. The image types
// are listed at the end of image_files.cpp.
template <class Image>
typename Image::Pointer readImage(const std::string &name);

// What a header tells: dimensions, component type, components. Null when no form takes the file.
itk::ImageIOBase::Pointer readImageHeader(const std::string &name);

template <class Image>
void writeImageFile(const std::string &name, const Image &image);

// Writes an image, given by any pointer to it, compressed where the form has compression. Nothing
// half-written stays.
template <class Pointer>
void writeImage(const std::string &name, const Pointer &image) {
  writeImageFile<std::remove_const_t<std::remove_reference_t<decltype(*image)>>>(name, *image);
}
