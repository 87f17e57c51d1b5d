// Gabor features of images, and edges between regions with different features. The features
// describe the texture around each pixel at several scales and orientations.
#pragma once

#include "lib/numeric/matrix_numeric.h"
#include "lib/volume/volume.h"

// Images are volumes of one slice.
using ByteImage = Volume<unsigned char>;

struct GaborBank {
  int scales = 4, orientations = 6;
  double lowest = 0.025, highest = 0.2;  // centre frequencies in cycles per pixel
  int halfWidth = 100;                   // of the filters, in pixels
  bool removesMean = true;

  int channels() const { return scales * orientations; }
};

// One complex image per filter: [channel][row][column]. The first channels are the orientations of
// the lowest frequency.
struct Features {
  Features(int rows, int columns, int channels)
      : real(rows, columns, channels), imaginary(rows, columns, channels) {}

  Volume<double> real, imaginary;
};

struct ComplexMatrix {
  ComplexMatrix(int rows, int cols) : real(rows, cols), imaginary(rows, cols) {}

  DenseMatrix real, imaginary;
};

// Returns the Fourier transform of the image, padded with zeros to powers of 2.
ComplexMatrix transformImage(const ByteImage &image);

// Returns one filter, in a matrix with 2 * halfWidth + 1 rows and columns. `scale` and
// `orientation` are counted from 0.
ComplexMatrix Gabor(const GaborBank &bank, int scale, int orientation);

Features GetGaborFeatureOfOneImage(const GaborBank &bank, const ByteImage &image);

// Rotates the orientations at each pixel so that the first one points away from the centre.
void CalculateGaborRotationInvariants_ToProbeCenter(const GaborBank &bank, Fvector2d centre,
                                                    Features &features);

// Converts the half of the image above the centre to polar coordinates: one row per radius, with
// the centre in the last row, and one column per angle.
ByteImage polarImage(const ByteImage &image, Fvector2d centre);
// Computes the features of the polar image and maps them back to the pixels of the image. Below the
// centre, all features are 0.
Features GetGaborFeatureOfOneImage_ThroughPolarCoordinate(const GaborBank &bank,
                                                          const ByteImage &image, Fvector2d centre);

// Finds edges in the combined energy of the first `channels` channels.
ByteImage DetectEdgeFromGaborFeatureVectors(const Features &features, int channels, float sigma);
