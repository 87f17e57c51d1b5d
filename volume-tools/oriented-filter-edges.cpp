// Finds edges in an image taken with a probe, from smoothed intensities or from texture.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string>

#include "lib/program/option_lines.h"
#include "lib/volume/gabor.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"

// The initial values are the defaults of the options. readSettings fills and checks the structure
// once, and the steps of the program then only read it.
struct Settings {
  int rows = 475, columns = 512;
  float edgeSigma = 1;
  GaborBank bank;
  int meanFlag = 1;
  bool usesTexture = false, usesPolarCoordinates = false;
  Fvector2d centre = {400, 258};
  // Half-widths before stretching. The names do not fix which one is larger: by default the window
  // reaches 2 pixels or more across the direction from the probe, and 6 along it.
  int longAxis = 2, shortAxis = 6;
};

Settings readSettings(int argc, char **argv) {
  Settings s;
  readOptionLines(
      argc, argv, 2,
      "<image> <edges>\n\tBoth have one byte per pixel. Also writes SmoothedByFourier.img, "
      "SmoothedImg.img, CarvedImg.img and, with -G, Features.0_0.img and so on.",
      {lenientLine('S', "number of rows and columns of the image", &s.rows, &s.columns),
       lenientLine('e', "sigma of the Gaussian for edge detection, in pixels", &s.edgeSigma),
       lenientLine('C', "row and column of the probe", &s.centre.x, &s.centre.y),
       lenientLine('M',
                   "half-widths of the median filter's window, in pixels: across the direction "
                   "from the probe, then along it; the first one grows with the distance from the "
                   "probe",
                   &s.longAxis, &s.shortAxis),
       {'G', "find edges in the texture (Gabor features) instead of the intensities",
        &s.usesTexture},
       lenientLine('w', "with -G: half-width of the filters, in pixels", &s.bank.halfWidth),
       lenientLine('f', "with -G: 1 makes the filters independent of the mean brightness",
                   &s.meanFlag),
       {'P',
        "with -G: use polar coordinates around the probe, and only the part of the image above it",
        &s.usesPolarCoordinates}});
  // The option is read as a number, and only 1 switches this on; 0 and 2 both switch it off. It
  // has to follow the reading of the options.
  s.bank.removesMean = s.meanFlag == 1;
  requirePositive('e', s.edgeSigma);
  if (s.bank.halfWidth < 0) fail("option -w: the half-width cannot be %d", s.bank.halfWidth);
  // Zero is allowed: with both at 0, the window is a single pixel and the median leaves its value
  // as it is, except at the probe.
  if (s.longAxis < 0 || s.shortAxis < 0)
    fail("option -M: the window cannot have half-widths of %d and %d", s.longAxis, s.shortAxis);
  return s;
}

void printSettings(const Settings &s) {
  printf("image size: (%d,%d)\nCannyGuassianSigma=%f\nside=%d\nflag=%d\n", s.rows, s.columns,
         s.edgeSigma, s.bank.halfWidth, s.meanFlag);
  puts(s.usesTexture ? "Use Gabor filter!"
                     : "Use Canny edge detection from intensity image directly!");
  printf("center=(%f,%f)\nSmoothLongAxis=%d   SmoothShortAxis=%d\n", s.centre.x, s.centre.y,
         s.longAxis, s.shortAxis);
}

// Multiplies the Fourier transform of the image by a Gaussian of its indices. Negative frequencies
// have the highest indices and are therefore damped most.
void SmoothingImgByRemovingHighFrequencyFourierParemters(ByteImage &image) {
  puts("Smoothing image using Fourier transformation ... \n");
  ComplexMatrix spectrum = transformImage(image);
  const int rows = spectrum.real.rows, cols = spectrum.real.cols;
  printf("(xs,ys)=(%d,%d)\n", rows, cols);
  // This is half of rows² + cols², so the damping scales with the size of the spectrum. The weight
  // is 1 at index (0,0), which keeps the mean brightness, and falls towards exp(-2), about 0.14,
  // at the highest indices.
  const double spread = 2 * (double(rows) * rows + double(cols) * cols) / 4;
  for (int u = 0; u < rows; u++)
    for (int v = 0; v < cols; v++) {
      const float weight = float(std::exp(-(double(u) * u + double(v) * v) / spread));
      // Both parts get the same weight, so the strength of a frequency changes but not its phase.
      spectrum.real[u][v] *= weight;
      spectrum.imaginary[u][v] *= weight;
    }
  Mat_IFFT2(spectrum.real, spectrum.imaginary, spectrum.real, spectrum.imaginary);
  // Only the real part goes back into the image. The loops follow the size of the image here, not
  // that of the spectrum.
  for (int r = 0; r < image.rows(); r++)
    for (int c = 0; c < image.columns(); c++)
      image[0][r][c] = limitToVoxel<unsigned char>(spectrum.real[r][c]);
}

// Returns the median of a window around pixel (r, c), or 0 at the probe itself. The window rotates
// with the direction from the probe: it reaches `shortAxis` pixels along this direction, and
// `longAxis` pixels or more across it.
int orientedMedian(const Settings &s, const ByteImage &image, int r, int c) {
  // x counts rows and y counts columns, as in the centre given with -C.
  const float x = r - s.centre.x, y = c - s.centre.y;
  const float distance = std::sqrt(x * x + y * y);
  // At the probe there is no direction, and the divisions below would be by zero.
  if (distance == 0) return 0;
  const float alongRow = x / distance, alongColumn = y / distance;
  // The window widens with distance: in an image of 475 rows, a pixel 237.5 away has a stretch of
  // 1.5, so a longAxis of 2 becomes a reach of 3.
  const float stretch = 1 + distance / image.rows();
  // No pixel is further away than this, so a larger reach would only take time.
  const int farthest = image.rows() + image.columns();
  const int reach = std::min(limitToVoxel<int>(s.longAxis * stretch), farthest);
  const int shortReach = std::min(s.shortAxis, farthest);

  int histogram[256] = {}, samples = 0;
  for (int i = -shortReach; i <= shortReach; i++)
    for (int t = -reach; t <= reach; t++) {
      // The step for t is the direction from the probe turned by a right angle, so i and t span a
      // rotated rectangle. Adding 0.5 makes the later cast to int round to the nearest pixel.
      const double row = r + i * alongRow + t * alongColumn + 0.5;
      const double column = c + i * alongColumn - t * alongRow + 0.5;
      // The test comes before the cast, because int(-0.3) is 0 and would count a point outside as
      // part of the first row. Near the border the window simply has fewer samples.
      if (row < 0 || row >= image.rows() || column < 0 || column >= image.columns()) continue;
      // A pixel can count more than once: along a diagonal, steps 1 and 2 are offsets of 0.71 and
      // 1.41, and both round to 1.
      histogram[image[0][int(row)][int(column)]]++;
      samples++;
    }
  int grey = 0;
  // Walks up the grey levels until half of the samples are covered: for 10, 20, 30 and 40 it stops
  // at 20. The minimum of 1 matters for a single sample, where half would be 0 and the loop would
  // stop at grey 0 at once. The centre pixel is inside the image, so there is at least one sample
  // and the loop ends by 255.
  for (int sum = histogram[0]; sum < std::max(samples / 2, 1); sum += histogram[grey]) grey++;
  return grey;
}

void SmoothingFilterOnTheOrientedEllipseDomain(const Settings &s, ByteImage &image) {
  puts("Smoothing image using oriented Median filter ... \n");
  // The medians go into a second image because neighbouring windows overlap; writing in place
  // would mix filtered pixels into later windows.
  ByteImage result(image.rows(), image.columns(), 1);
  for (int r = 0; r < image.rows(); r++)
    for (int c = 0; c < image.columns(); c++) result[0][r][c] = orientedMedian(s, image, r, c);
  puts("finshed!");
  image = std::move(result);
}

// Writes the imaginary response of each filter as an image.
void SaveFaturesAsImgs(const GaborBank &bank, const Features &features) {
  const int rows = features.imaginary.rows(), columns = features.imaginary.columns();
  ByteImage image(rows, columns, 1);
  for (int channel = 0; channel < bank.channels(); channel++) {
    // Points to the first value of the channel, whose rows and columns are then read as one run of
    // image.size() values.
    const double *response = features.imaginary[channel][0];
    std::transform(response, response + image.size(), image.begin(), [](double value) {
      // Shifts the signed response into the range of a byte: 0 becomes 128, -12.8 becomes 0 and
      // 12.7 becomes 255.
      return limitToVoxel<unsigned char>(10 * float(12.8 + value));
    });
    // The channels are ordered by frequency first, then orientation. With 4 orientations, channel
    // 5 is written to Features.1_1.img.
    WriteImg("Features." + std::to_string(channel / bank.orientations) + "_" +
                 std::to_string(channel % bank.orientations) + ".img",
             image);
  }
}

ByteImage edgesOfTexture(const Settings &s, const ByteImage &image) {
  puts("Get edge map from Gabor features!");
  puts(s.usesPolarCoordinates ? "Use polar coordinate .." : "Use XY coordinate ..");
  Features features = s.usesPolarCoordinates ? GetGaborFeatureOfOneImage_ThroughPolarCoordinate(
                                                   s.bank, image, s.centre)
                                             : GetGaborFeatureOfOneImage(s.bank, image);
  // The polar variant already receives the centre when it computes the features. The other one
  // needs this extra step to relate the orientations to the probe, and it must come before the
  // edges are detected.
  if (!s.usesPolarCoordinates)
    CalculateGaborRotationInvariants_ToProbeCenter(s.bank, s.centre, features);
  // Only the first channels are used: all orientations of the lowest frequency.
  ByteImage edges = DetectEdgeFromGaborFeatureVectors(features, s.bank.orientations, s.edgeSigma);
  SaveFaturesAsImgs(s.bank, features);
  return edges;
}

ByteImage edgesOfIntensity(const Settings &s, const ByteImage &image) {
  puts("Get edge map from intensity image!");
  // Wraps the grey values as the real part of a single channel, so that the same detector serves
  // both intensities and texture.
  Features features(image.rows(), image.columns(), 1);
  std::copy(image.begin(), image.end(), features.real.begin());
  return DetectEdgeFromGaborFeatureVectors(features, 1, s.edgeSigma);
}

int main(int argc, char **argv) {
  const Settings s = readSettings(argc, argv);
  const char *input = argv[1], *output = argv[2];
  // Has to come before the first WriteImg, since the intermediate files have fixed names and the
  // input could bear one of them.
  keepInputs({input}, {"SmoothedByFourier.img", "SmoothedImg.img", "CarvedImg.img"});
  printSettings(s);
  auto image = ReadImg<unsigned char>(input, s.rows, s.columns, 1);
  // Both smoothing steps change the image in place, and each builds on the one before. The edges
  // are therefore found in the smoothed image, not in the input.
  SmoothingImgByRemovingHighFrequencyFourierParemters(image);
  WriteImg("SmoothedByFourier.img", image);
  SmoothingFilterOnTheOrientedEllipseDomain(s, image);
  WriteImg("SmoothedImg.img", image);

  const ByteImage edges = s.usesTexture ? edgesOfTexture(s, image) : edgesOfIntensity(s, image);
  // Brightens the smoothed image along the edges: grey 100 with edge 255 becomes 227, and grey 200
  // is capped at 255. This overwrites the image, so it must follow the edge detection.
  std::transform(image.begin(), image.end(), edges.begin(), image.begin(),
                 [](int grey, int edge) { return std::min(255, grey + edge / 2); });
  WriteImg("CarvedImg.img", image);
  puts("Write edge file!");
  WriteImg(output, edges);
}
