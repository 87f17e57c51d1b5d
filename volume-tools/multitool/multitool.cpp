#include "volume-tools/multitool/multitool.h"

#include <cmath>
#include <cstdio>
#include <tuple>
#include <vector>

#include "lib/program/command_line.h"
#include "lib/volume/volume_files.h"
#include "volume-tools/multitool/operations.h"

ByteVolume readInput(const Tool &tool) {
  return ReadImg<unsigned char>(tool.input, tool.rows, tool.columns);
}

namespace {

std::string usageText(const MultitoolBuild &build) {
  return std::string("USAGE: ") + build.name + " <input_file> <output_file>\n" + build.usageSides +
         "\t -a                     : half the grey-level valus of image\n"
         "\t -i                     : double the grey-level valus of image\n"
         "\t -h                     : reverse the balck point in image to be white\n"
         "\t -b <float>             : blur 3D image by Guassian filter (1.0)\n" +
         build.usageShapeSmoothing +
         "\t -s <int>               : extract 3D image points with the grey-level value equal to "
         "(50)\n"
         "\t -l <int>,<int>         : extract 3D image points with the grey-level value around "
         "(50) with variation of 10\n"
         "\t -t <int>               : threshold the input image (100)\n"
         "\t -r <int>               : reflect 3D image by y=image_size/2 (128)\n"
         "\t -n <float>             : Guassian noise with variance (1.0) added to the input file\n"
         "\t -w <int>               : Remove nosie in the 3D edge map (edge: 1x1x1)\n"
         "\t -e <float>             : extract and scale 3D part at whole image center, by "
         "pixel-wise sampling (1.8)\n"
         "\t -d <float>             : extract and scale 3D part at (x,y,z) or image center, by "
         "linear interpolation (1.8)\n"
         "\t -g <float>             : Lapalacian edge detection, without smoothing (10)\n"
         "\t -f <float>             : Canny-liked edge detection, with Guassina smoothing (sigma: "
         "1.5)\n"
         "\t -c <float>             : 3D detection by 2D Canny method (2.0)\n"
         "\t -k <float>             : 3D detection by 2D Canny method (2.0) at three directions\n"
         "\t -m                     : mapping intensities\n"
         "\t -C <int>,<int>,<int>   : crop one part of image around the image center (lengthX, "
         "lengthY, lengthZ)\n"
         "\t -U <int>               : smooth size \n"
         "\t -E <int>               : erode voxels below 100 from the background, this many "
         "times\n" +
         build.usageSampling +
         "\t -A <int>               : number of image samples, used to calculate average image\n"
         "\t -R <int>               : remove content in slice ? \n"
         "\t -N                     : mapping intensities to 50, 150 or 250 based on nearest "
         "distance\n"
         "\t -Z <char>,<int><float> : crop and zoom certain slice, such as x,128,3.0\n"
         "\t -L <int, float>        : level to increase on each pixel (i.e. 10), and gamma value "
         "(1.0)\n"
         "\t -P <int>,<int>         : to pick up intensity range <min, max> and set them to 255, "
         "others 0\n"
         "\t -Q <int>,<int>         : to pick up intensity range <min, max> \n"
         "\t -B                     : save coordinates only in WM,GM,CSF\n"
         "\t -I <int>               : increase slice number to <int>\n"
         "\t -M                     : find max and min intensity from 3D image\n"
         "\t -H                     : total number of WM and GM in brain image\n"
         "\t -D                     : histogram\n"
         "\t -V                     : total intensities in the image, used to compute total "
         "changes in certain part\n"
         "\t -W <int>               : Get Volume Of Voxels With A Certain Label" +
         build.usageOffset;
}

// Reads the numbers that the operation takes, and runs it.
template <class... Number>
Option operationWith(char letter, Tool &tool, void (*operation)(Tool &, Number...)) {
  return {letter, [=, &tool](const char *value) {
            std::tuple<Number...> numbers;
            std::apply(
                [&](Number &...number) {
                  if (readNumbers(value, &number...) != int(sizeof...(number)))
                    failForOption(letter, value);
                  operation(tool, number...);
                },
                numbers);
          }};
}

void readSides(Tool &tool, const char *value) {
  if (tool.build.hasSeparateSides) {
    readGivenNumbers('x', value, &tool.rows, &tool.columns);
    printf("Input image size is [X:%d Y:%d]\n", tool.rows, tool.columns);
  } else {
    tool.rows = tool.columns = numberOrZero<int>('x', value);
  }
}

void smoothGaussian(Tool &tool, const char *value) {
  tool.sigma = numberOrZero<float>('b', value);
  requirePositive('b', tool.sigma);
  Smoothing3DimageWithGuassian(tool);
}

void smoothShape(Tool &tool, const char *value) {
  if (tool.build.hasFocus) {
    readGivenNumbers('p', value, &tool.sigma, &tool.smoothTimes, &tool.focus);
    printf("SmoothTimes=%d  Smooth_Sigma=%f FocusIntensity=%d\n", tool.smoothTimes, tool.sigma,
           tool.focus);
  } else {
    readGivenNumbers('p', value, &tool.sigma, &tool.smoothTimes);
    printf("SmoothTimes=%d  Smooth_Sigma=%f\n", tool.smoothTimes, tool.sigma);
  }
  requirePositive('p', tool.sigma);
  Smoothing3DimageWithShapeBasedGuassian(tool);
}

void pickValue(Tool &tool, const char *value) {
  tool.pickedValue = numberOrZero<int>('s', value);
  ExtractInterestingPart(tool);
}

void pickRange(Tool &tool, const char *value) {
  readGivenNumbers('l', value, &tool.pickedValue, &tool.variation);
  ExtractInterestingPartWithVariation(tool);
}

void mapIntensities(Tool &tool, const char *value) {
  int offset = 0;
  float gamma = 1;
  readGivenNumbers('F', value, &offset, &gamma);
  MappingIntensityAtEachVoxel(tool, offset, gamma);
}

void zoomPlane(Tool &tool, char axis, int index, float zoom) {
  tool.scaleRatio = zoom;
  CropCertainSliceAndZoomItOutputIt(tool, axis, index, zoom);
}

void scaleAtEnd(Tool &tool, float ratio) {
  tool.scaleRatio = ratio;
  tool.scalesAtEnd = true;
}

// The slices of the input have a side of their own here.
void sampleSquareSlices(Tool &tool, float rate, float sliceRate, int side) {
  Tool sized = tool;
  sized.rows = sized.columns = side;
  SampleDownImg(sized, rate, sliceRate);
}

}  // namespace

int runMultitool(int argc, char **argv, const MultitoolBuild &build) {
  const std::string usage = usageText(build);
  if (argc < 3) showUsage(usage.c_str());
  Tool tool = {build, argv[1], argv[2]};
  // A value that is no number counts as 0; lists must be complete unless the tool has defaults.
  const auto plain = [&](void (*operation)(Tool &)) { return [&, operation] { operation(tool); }; };
  const auto text = [&](void (*operation)(Tool &, const char *)) {
    return [&, operation](const char *value) { operation(tool, value); };
  };
  const auto integer = [&](char letter, void (*operation)(Tool &, int)) {
    return Option(letter, [=, &tool](const char *value) {
      operation(tool, numberOrZero<int>(letter, value));
    });
  };
  const auto real = [&](char letter, void (*operation)(Tool &, float), bool mayBeNegative = false) {
    return Option(letter, [=, &tool](const char *value) {
      const float number = numberOrZero<float>(letter, value);
      requirePositive(letter, mayBeNegative ? std::fabs(number) : number);
      operation(tool, number);
    });
  };
  const auto list = [&](char letter, auto operation) {
    return operationWith(letter, tool, operation);
  };

  std::vector<Option> options = {
      {'x', text(readSides)},
      ignoredOption('y', true),
      ignoredOption('z', true),

      {'b', text(smoothGaussian)},
      {'p', text(smoothShape)},
      integer('U', UrethraSmooth),
      integer('E', EroseImageFrom0Background),

      real('f', CannyLikedEdgeDetectionWithGuassianSmoothing),
      real('c', findEdgesInSlices),
      real('k', findEdgesAlongAllAxes),
      integer('g', GetEdgeFrom3DimageWithoutSmoothing),
      integer('w', Denoising3DedgeImage),

      integer('t', binarize),
      {'s', text(pickValue)},
      {'l', text(pickRange)},
      list('P', SelectCertainRangeIntensities),
      list('Q', SelectCertainRangeIntensities_KeepOriginalIntensities),
      {'h', plain(BlackReversedToWhiteInImg)},
      {'a', plain(HalfGreyLevelOfImg)},
      {'i', plain(DoubleGreyLevelOfImg)},
      {'m', plain(MappingIntensitiesOfImage)},
      {'N', plain(MappingIntensitiesBasedOnNearestDistance)},
      list('L', IncreaseIntensityAtEachVoxel),
      {'n', [&](const char *value) { AddNoiseTo3Dimage(tool, numberOrZero<float>('n', value)); }},
      list('A', AverageOfSamples),

      integer('r', Reflect3DImageByHalfY),
      // A negative ratio mirrors the object at its centre.
      real('e', Scale3DsegmentedImage, /*mayBeNegative*/ true),
      real('d', scaleAtEnd, /*mayBeNegative*/ true),
      list('C', CropPartOfImgAroundCenterOfImg),
      list('Z', zoomPlane),
      build.hasSeparateSides ? list('S', SampleDownImg) : list('S', sampleSquareSlices),
      integer('I', AddBlankSlice),
      list('R', RemoveCertainSliceOfImg),

      {'M', plain(FindMaxMinFromImg)},
      {'V', plain(TaotalValuesInImage)},
      integer('W', GetVolumeOfVoxelsWithCertainLabel),
      {'H', plain(FindTheSizeOfHead)},
      {'D', plain(Histogram_Distribution)},
      {'B', plain(PicKBrainRegionSaveIt)},
  };
  if (build.hasOffsetAndProbe) {
    options.push_back({'F', text(mapIntensities)});
    options.push_back(list('T', TestInReadingFloat));
  }
  readCommandLine(argc, argv, 2, usage.c_str(), options);
  if (tool.scalesAtEnd) Dig3DpartANDscaleIt(tool);
  return 0;
}
