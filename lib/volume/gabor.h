// Gabor features of images: how strongly an image oscillates around each pixel, at several scales
// and orientations, and the edges between regions that differ in them.
#pragma once

#include "lib/numeric/matrix_numeric.h"
#include "lib/volume/volume.h"

// Images are volumes of one slice.
using ByteImage = Volume<unsigned char>;

struct GaborBank {
  int scales = 4, orientations = 6;
  double lowest = 0.025, highest = 0.2;  // centre frequencies in cycles per pixel
  int halfWidth = 100;                   // of the filters' windows
  bool removesMean = true;

  int channels() const { return scales * orientations; }
};

// A complex image for each filter: [channel][row][column], the orientations of the lowest frequency
// first.
struct Features {
  Features(int rows, int columns, int channels)
      : real(rows, columns, channels), imaginary(rows, columns, channels) {}

  Volume<double> real, imaginary;
};

struct ComplexMatrix {
  ComplexMatrix(int rows, int cols) : real(rows, cols), imaginary(rows, cols) {}

  DenseMatrix real, imaginary;
};

// The image in the corner of a matrix of zeros whose sides are powers of 2, transformed.
ComplexMatrix transformImage(const ByteImage &image);

// One filter, in a matrix with an odd side. Scales and orientations count from 0.
ComplexMatrix Gabor(const GaborBank &bank, int scale, int orientation);

Features GetGaborFeatureOfOneImage(const GaborBank &bank, const ByteImage &image);

// Turns the orientations so that the first one points away from the centre.
void CalculateGaborRotationInvariants_ToProbeCenter(const GaborBank &bank, Fvector2d centre,
                                                    Features &features);

// The half of the image above the centre: a row for each radius, the centre last, and a column for
// each angle.
ByteImage polarImage(const ByteImage &image, Fvector2d centre);
// The features of the polar image, brought back to the image's pixels; 0 below the centre.
Features GetGaborFeatureOfOneImage_ThroughPolarCoordinate(const GaborBank &bank,
                                                          const ByteImage &image, Fvector2d centre);

// Edges of the first channels taken together.
ByteImage DetectEdgeFromGaborFeatureVectors(const Features &features, int channels, float sigma);
