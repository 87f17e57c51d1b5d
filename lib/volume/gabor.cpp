/*
 * Computes Gabor features of an image by way of the Fourier transform and finds edges in them.
 * GetGaborFeatureOfOneImage() transforms the image once, multiplies this spectrum by that of one
 * filter after another and stores each weighted inverse transform as a channel. The polar variant
 * sends an unrolled image down the same path and looks the results up again by radius and angle.
 * The rotation step changes finished features in place, so edges reflect it only if it runs before
 * the edge detection. In every centre, x counts rows and y counts columns.
 */
#include "lib/volume/gabor.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

#include "lib/volume/canny.h"
#include "lib/volume/voxel_value.h"

namespace {

// Truncates a coordinate to an index, or returns -1 if it lies outside the image. As everywhere,
// coordinates between -1 and 0 give index 0.
int pixelIndex(double coordinate, int n) {
  // The cast rounds towards zero, which is why -0.5 still gives 0, while n itself is already
  // outside. A NaN fails both comparisons and gives -1.
  return coordinate > -1 && coordinate < n ? int(coordinate) : -1;
}

// Returns the smallest power of 2 that is at least n.
int transformSize(int n) {
  // 100 becomes 128, while 128 stays as it is.
  int size = 1;
  while (size < n) size *= 2;
  return size;
}

// Filters with higher frequencies have more weight.
double weightOnFrequency(const GaborBank &bank, int scale) {
  const int last = bank.scales - 1;
  // The last scale has weight 1. With 4 scales, scale 0 gets exp(-(3 / 9) / 8), about 0.96. At
  // least 2 scales are needed, as `last` is a divisor.
  return std::exp(-(float(last - scale) / (last * last)) / 8.0);
}

}  // namespace

ComplexMatrix transformImage(const ByteImage &image) {
  ComplexMatrix spectrum(transformSize(image.rows()), transformSize(image.columns()));
  // Only the top left part is written, so the padding relies on the matrices starting out as
  // zeros.
  for (int r = 0; r < image.rows(); r++)
    std::copy_n(image[0][r], image.columns(), spectrum.real[r]);
  Mat_FFT2(spectrum.real, spectrum.imaginary, spectrum.real, spectrum.imaginary);
  return spectrum;
}

ComplexMatrix Gabor(const GaborBank &bank, int scale, int orientation) {
  // The ratio between the frequencies of neighbouring scales. With the defaults it is 8 to the
  // power of 1/3, which is 2, so scales 0 to 3 have the frequencies 0.025, 0.05, 0.1 and 0.2.
  const double base = std::pow(bank.highest / bank.lowest, 1.0 / (bank.scales - 1));
  const double magnification = std::pow(base, bank.scales - 1 - scale);
  const double frequency = bank.highest / magnification;

  // The spreads are chosen so that neighbouring filters meet where their response has fallen to one
  // half.
  const double ln4 = 2 * std::log(2.0);
  // With the defaults, the response falls to one half at a third of the frequency to either side:
  // 0.2 - 0.067 and 0.1 + 0.033 both give 0.133, where the two filters meet.
  const double spreadU = (base - 1) * frequency / ((base + 1) * std::sqrt(ln4));
  const double shift = -ln4 * spreadU * spreadU / frequency;
  const double spreadV = std::tan(M_PI / (2 * bank.orientations)) * (frequency + shift) /
                         std::sqrt(ln4 - shift * shift / (spreadU * spreadU));
  // A Gaussian with spread s in frequency has spread 1 / (2 pi s) in space. For the highest
  // default frequency, sigmaX is about 2.8 pixels; each lower scale doubles it.
  const double sigmaX = 1 / (2 * M_PI * spreadU), sigmaY = 1 / (2 * M_PI * spreadV);

  // The orientations cover only half a turn, in steps of 30 degrees for 6 of them. Orientation 0
  // oscillates along the rows' index, that is, vertically.
  const double theta = orientation * M_PI / bank.orientations;
  const double cosine = std::cos(theta), sine = std::sin(theta);
  const int side = 2 * bank.halfWidth + 1;
  ComplexMatrix filter(side, side);
  double sum = 0;
  for (int i = 0; i < side; i++)
    for (int j = 0; j < side; j++) {
      const double x = i - bank.halfWidth, y = j - bank.halfWidth;
      const double along = x * cosine + y * sine, across = y * cosine - x * sine;
      // Both sigmas grow in proportion to the magnification. This factor makes up for it, so that
      // the sum of the squared filter values stays about the same at all scales.
      const double amplitude = magnification *
                               std::exp(-0.5 * (along * along / (sigmaX * sigmaX) +
                                                across * across / (sigmaY * sigmaY))) /
                               (2 * M_PI * sigmaX * sigmaY);
      const double phase = 2 * M_PI * frequency * along;
      filter.real[i][j] = amplitude * std::cos(phase);
      filter.imaginary[i][j] = amplitude * std::sin(phase);
      sum += filter.real[i][j];
    }
  // Without its mean, the real part no longer responds to uniform brightness. The imaginary part
  // is odd about the centre and sums to 0 anyway.
  if (bank.removesMean)
    for (int i = 0; i < side; i++)
      for (int j = 0; j < side; j++) filter.real[i][j] -= sum / (double(side) * side);
  return filter;
}

namespace {

// Replaces the filter with its response to the image. The response at a pixel refers to the
// filter's corner, not its centre.
void applyFilter(ComplexMatrix &filter, const ComplexMatrix &imageSpectrum) {
  // Multiplying spectra amounts to a cyclic convolution, so both must have the same size, and the
  // result wraps round at the edges of the padded image.
  Mat_FFT2(filter.real, filter.imaginary, filter.real, filter.imaginary);
  for (int r = 0; r < filter.real.rows; r++)
    for (int c = 0; c < filter.real.cols; c++) {
      double &real = filter.real[r][c], &imaginary = filter.imaginary[r][c];
      const double imageReal = imageSpectrum.real[r][c];
      const double imageImaginary = imageSpectrum.imaginary[r][c];
      // Kept apart because the next line still needs the old real part.
      const double product = real * imageReal - imaginary * imageImaginary;
      imaginary = real * imageImaginary + imaginary * imageReal;
      real = product;
    }
  Mat_IFFT2(filter.real, filter.imaginary, filter.real, filter.imaginary);
}

}  // namespace

Features GetGaborFeatureOfOneImage(const GaborBank &bank, const ByteImage &image) {
  Features features(image.rows(), image.columns(), bank.channels());
  const ComplexMatrix spectrum = transformImage(image);
  const int rows = spectrum.real.rows, cols = spectrum.real.cols;
  // The filter has 2 * halfWidth + 1 rows and columns and must fit into the padded image. The
  // default of 100 thus needs a padded size of at least 256.
  const bool windowFits = 2LL * bank.halfWidth < std::min(rows, cols);
  if (!windowFits)
    warn("option -w: must be below %d for this image, or no edge is found",
         std::min(rows, cols) / 2);
  ComplexMatrix response(rows, cols);
  for (int s = 0; s < bank.scales; s++) {
    printf("s=%d\n", s);
    const double weight = weightOnFrequency(bank, s);
    for (int n = 0; n < bank.orientations; n++) {
      printf("n=%d\n", n);
      if (!windowFits) continue;  // the features stay 0
      const ComplexMatrix filter = Gabor(bank, s, n);
      const int last = 2 * bank.halfWidth;
      // applyFilter() has left the previous response here. Whatever the filter does not cover must
      // be 0 again before the next transform.
      Mat_Zeros(response.real);
      Mat_Zeros(response.imaginary);
      Mat_Copy(response.real, filter.real, 0, 0, 0, 0, last, last);
      Mat_Copy(response.imaginary, filter.imaginary, 0, 0, 0, 0, last, last);
      applyFilter(response, spectrum);

      const int channel = s * bank.orientations + n;
      for (int r = 0; r < image.rows(); r++)
        for (int c = 0; c < image.columns(); c++) {
          // Shifts the response from the filter's corner to its centre.
          const int row = (r + bank.halfWidth) % rows, col = (c + bank.halfWidth) % cols;
          // With a half width of 100 and a padded size of 256, row 0 reads row 100 of the
          // response, and row 200 wraps round to row 44.
          features.real[channel][r][c] = weight * response.real[row][col];
          features.imaginary[channel][r][c] = weight * response.imaginary[row][col];
        }
    }
  }
  return features;
}

namespace {

// Returns the direction from the centre to a pixel, in radians from 0 to 2 pi. 0 points straight
// down, towards higher rows.
float directionFrom(Fvector2d centre, int row, int column) {
  // The angle grows towards higher columns, so a quarter turn points right. At the centre itself
  // it is 0.
  const float angle = float(std::atan2(column - centre.y, row - centre.x));
  return angle < 0 ? float(angle + 2 * M_PI) : angle;
}

}  // namespace

void CalculateGaborRotationInvariants_ToProbeCenter(const GaborBank &bank, Fvector2d centre,
                                                    Features &features) {
  puts("Invariant features");
  const int N = bank.orientations;
  std::vector<double> real(2 * N), imaginary(2 * N);
  for (int r = 0; r < features.real.rows(); r++)
    for (int c = 0; c < features.real.columns(); c++) {
      // The direction in steps between orientations. With 6 orientations, a pixel to the right of
      // the centre has position 3: channel 0 of each scale takes over orientation 3, and channel 4
      // takes entry 7, which is orientation 1 with the imaginary part negated.
      const double position = directionFrom(centre, r, c) / (M_PI / N);
      const int nearest = int(position);
      const double fraction = position - nearest;
      for (int s = 0; s < bank.scales; s++) {
        // A filter rotated by half a turn has the same real response and the opposite imaginary
        // one.
        for (int n = 0; n < N; n++) {
          // All orientations are copied before any is written, since the results replace them in
          // the same channels.
          real[n] = real[N + n] = features.real[s * N + n][r][c];
          imaginary[n] = features.imaginary[s * N + n][r][c];
          imaginary[N + n] = -imaginary[n];
        }
        for (int n = 0; n < N; n++) {
          // The remainder closes the circle: entry 2 * N is entry 0 again.
          const int below = (nearest + n) % (2 * N), above = (nearest + n + 1) % (2 * N);
          features.real[s * N + n][r][c] = (1 - fraction) * real[below] + fraction * real[above];
          features.imaginary[s * N + n][r][c] =
              (1 - fraction) * imaginary[below] + fraction * imaginary[above];
        }
      }
    }
}

ByteImage polarImage(const ByteImage &image, Fvector2d centre) {
  printf("Polariing image ... ");
  const int radii = image.rows(), angles = image.columns();
  ByteImage polar(radii, angles, 1);
  for (int i = 0; i < radii; i++)
    for (int j = 0; j < angles; j++) {
      // Runs from 90 degrees (right of the centre) through 180 (above it) to just below 270 (left
      // of it).
      const double theta = float((j * 180.0 / angles + 90) / 180 * M_PI);
      const int row = pixelIndex(i * std::cos(theta) + centre.x, image.rows());
      const int column = pixelIndex(i * std::sin(theta) + centre.y, image.columns());
      // Reversing the columns keeps left and right as in the image. Positions outside the image
      // are not written.
      if (row >= 0 && column >= 0) polar[0][radii - 1 - i][angles - 1 - j] = image[0][row][column];
    }
  puts("finished");
  return polar;
}

Features GetGaborFeatureOfOneImage_ThroughPolarCoordinate(const GaborBank &bank,
                                                          const ByteImage &image,
                                                          Fvector2d centre) {
  const int radii = image.rows(), angles = image.columns();
  const Features polar = GetGaborFeatureOfOneImage(bank, polarImage(image, centre));
  Features features(image.rows(), image.columns(), bank.channels());
  for (int r = 0; r < image.rows(); r++)
    for (int c = 0; c < image.columns(); c++) {
      const float x = r - centre.x, y = c - centre.y;
      const int radius = pixelIndex(std::sqrt(x * x + y * y), radii);
      // Inverts the angle of polarImage(). With 180 columns, a pixel straight above the centre
      // gets angle 90 and reads column 89. Directions below the centre fall outside the range and
      // give -1.
      const int angle =
          pixelIndex((directionFrom(centre, r, c) * 180 / M_PI - 90) * angles / 180, angles);
      if (radius < 0 || angle < 0) continue;
      for (int channel = 0; channel < bank.channels(); channel++) {
        features.real[channel][r][c] = polar.real[channel][radii - 1 - radius][angles - 1 - angle];
        features.imaginary[channel][r][c] =
            polar.imaginary[channel][radii - 1 - radius][angles - 1 - angle];
      }
    }
  return features;
}

ByteImage DetectEdgeFromGaborFeatureVectors(const Features &features, int channels, float sigma) {
  const int rows = features.real.rows(), columns = features.real.columns();
  const EdgeKernel kernel(sigma);
  // The responses are smoothed before they are squared, so opposite signs close together cancel
  // out. p counts pixels row by row within a channel.
  const auto gradient = edgeGradient<float>(kernel, columns, rows, [&](int p, int step) {
    double energy = 0;
    for (int channel = 0; channel < channels; channel++) {
      const double real = kernel.smooth(features.real[channel][0], p, step);
      const double imaginary = kernel.smooth(features.imaginary[channel][0], p, step);
      energy += real * real + imaginary * imaginary;
    }
    return energy;
  });
  ByteImage edges(rows, columns, 1);
  findEdges(kernel, columns, rows, gradient.x.data(), gradient.y.data(),
            [&](int p, double magnitude, bool isEdge) {
              // A magnitude of 5000 is passed on as 50. Pixels without an edge are not written.
              if (isEdge) edges.data()[p] = limitToVoxel<unsigned char>(0.01 * magnitude);
            });
  return edges;
}
