// Image files through ITK. The name's ending chooses the form: MetaImage, NIfTI and others; .hdr
// and .img are Analyze 7.5 pairs. What goes wrong throws; see guard.h.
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

enum class Voxels { plain, compressed };

template <class Image>
void writeImageFile(const std::string &name, const Image &image, Voxels voxels);

// Writes an image, given by any pointer to it. Compression takes most of the time and saves little,
// and other programs take plain voxels out of MetaImage files. Names that end in .gz ask for it
// themselves. Until all is written, and after a failure, an old image stays.
template <class Pointer>
void writeImage(const std::string &name, const Pointer &image, Voxels voxels = Voxels::plain) {
  writeImageFile<std::remove_const_t<std::remove_reference_t<decltype(*image)>>>(name, *image,
                                                                                 voxels);
}
