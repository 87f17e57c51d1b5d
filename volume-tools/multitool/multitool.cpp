#include "volume-tools/multitool/multitool.h"

#include <cmath>
#include <cstdio>
#include <tuple>
#include <vector>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "volume-tools/multitool/operations.h"

ByteVolume readInput(const Tool &tool) {
  return ReadImg<unsigned char>(tool.input, tool.rows, tool.columns);
}

namespace {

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
  const bool named = argc > 2;
  Tool tool = {build, named ? argv[1] : "", named ? argv[2] : ""};
  // A value that is no number counts as 0; lists must be complete unless the tool has defaults.
  const auto plain = [&](void (*operation)(Tool &)) { return [&, operation] { operation(tool); }; };
  const auto text = [&](char letter, void (*operation)(Tool &, const char *)) {
    return Option(letter, [&, operation](const char *value) { operation(tool, value); });
  };
  const auto integer = [&](char letter, const char *meaning, void (*operation)(Tool &, int)) {
    const auto run = [=, &tool](const char *value) {
      operation(tool, numberOrZero<int>(letter, value));
    };
    return OptionLine(Option(letter, run), meaning, {"<int>", ""});
  };
  const auto real = [&](char letter, const char *meaning, void (*operation)(Tool &, float),
                        bool mayBeNegative = false) {
    const auto run = [=, &tool](const char *value) {
      const float number = numberOrZero<float>(letter, value);
      requirePositive(letter, mayBeNegative ? std::fabs(number) : number);
      operation(tool, number);
    };
    return OptionLine(Option(letter, run), meaning, {"<float>", ""});
  };
  const auto list = [&](char letter, const char *form, const std::string &meaning, auto operation) {
    return OptionLine(operationWith(letter, tool, operation), meaning, {form, ""});
  };

  OptionLines options = {
      build.hasSeparateSides
          ? OptionLine(text('x', readSides),
                       "rows and columns of the slices, for the options behind it",
                       textOf(&tool.rows, &tool.columns))
          : OptionLine(text('x', readSides), "side of the slices, for the options behind it",
                       textOf(&tool.rows)),
      ignoredOption('y', true),
      ignoredOption('z', true),

      {text('b', smoothGaussian),
       "smooth with a Gaussian of this width, in voxels",
       {"<float>", ""}},
      build.hasFocus
          ? OptionLine(text('p', smoothShape),
                       "smooth only among voxels above a value: width, how often, value",
                       textOf(&tool.sigma, &tool.smoothTimes, &tool.focus))
          : OptionLine(text('p', smoothShape), "smooth only among voxels above 0: width, how often",
                       textOf(&tool.sigma, &tool.smoothTimes)),
      integer('U', "take the mean over the slices, so many to each side", UrethraSmooth),
      integer('E', "take so many layers off voxels below 100 that touch the background",
              EroseImageFrom0Background),

      real('f', "strength of the edges, found with a Gaussian of this width, in voxels",
           CannyLikedEdgeDetectionWithGuassianSmoothing),
      real('c', "thin edges in the slices, found in the same way", findEdgesInSlices),
      real('k', "thin edges in the planes along all three axes", findEdgesAlongAllAxes),
      integer('g', "255 where neighbours differ by more than this, else 0",
              GetEdgeFrom3DimageWithoutSmoothing),
      integer('w', "clear edges that are not thicker than this, in voxels, and values up to 100",
              Denoising3DedgeImage),

      integer('t', "255 above this value, else 0", binarize),
      {text('s', pickValue), "255 where the value is this one, else 0", {"<int>", ""}},
      {text('l', pickRange),
       "255 where the value differs from the first number by at most the second, else 0",
       textOf(&tool.pickedValue, &tool.variation)},
      list('P', "<int,int>", "255 from the first to the second value, else 0",
           SelectCertainRangeIntensities),
      list('Q', "<int,int>", "keep voxels from the first to the second value, clear the others",
           SelectCertainRangeIntensities_KeepOriginalIntensities),
      {'h', "values up to 9 become 255", plain(BlackReversedToWhiteInImg)},
      {'a', "halve the values", plain(HalfGreyLevelOfImg)},
      {'i', "double the values, up to 255", plain(DoubleGreyLevelOfImg)},
      {'m', "values from 1 to 90 become 35, from 91 to 150 82, and 112 above",
       plain(MappingIntensitiesOfImage)},
      {'N', "up to 4 becomes 0, 6 to 14 become 10, the others the nearest of 50, 150 and 250",
       plain(MappingIntensitiesBasedOnNearestDistance)},
      list('L', "<int,float>",
           "add the first number to voxels that are not 0, then multiply them by " +
               textOf(&build.levelFactor).initial + "; the second number has no effect",
           IncreaseIntensityAtEachVoxel),
      {Option('n',
              [&](const char *value) { AddNoiseTo3Dimage(tool, numberOrZero<float>('n', value)); }),
       "add noise of this standard deviation",
       {"<float>", ""}},
      list('A', "<int>", "vote of so many label volumes, <input_file>1 and so on: 0, 204 or 255",
           AverageOfSamples),

      integer('r', "mean of the volume and its mirror image at this column", Reflect3DImageByHalfY),
      // A negative ratio mirrors the object at its centre.
      real('e',
           "enlarge labels, twice as much across slices; the content moves into the "
           "middle",
           Scale3DsegmentedImage, /*mayBeNegative*/ true),
      real('d', "the same for grey values, after all other options; asks for the centre",
           scaleAtEnd, /*mayBeNegative*/ true),
      list('C', "<int,int,int>",
           "clear what lies this far from the centre of the content, or farther: in rows, columns, "
           "slices; 3 slices less behind it",
           CropPartOfImgAroundCenterOfImg),
      list('Z', "<char,int,float>",
           "one plane as an image: x for a row, y for a column or z for a slice, its number, how "
           "much to enlarge it",
           zoomPlane),
      build.hasSeparateSides
          ? list('S', "<float,float>", "enlarge by one factor within slices and one across them",
                 SampleDownImg)
          : list('S', "<float,float,int>",
                 "enlarge by one factor within slices and one across them; the third number is the "
                 "slices' side",
                 sampleSquareSlices),
      integer('I', "add empty slices up to this number", AddBlankSlice),
      list('R', "<int>", "clear this slice, from 0", RemoveCertainSliceOfImg),

      {'M', "print the largest value and the smallest above 0", plain(FindMaxMinFromImg)},
      {'V', "print sum, mean and number of the voxels above 0", plain(TaotalValuesInImage)},
      integer('W', "print how many voxels have this value", GetVolumeOfVoxelsWithCertainLabel),
      {'H', "print how many voxels are white matter (250) and grey matter (150)",
       plain(FindTheSizeOfHead)},
      {'D',
       "print the histogram; its shares go to the output file, its counts to LabelVol_Results.txt",
       plain(Histogram_Distribution)},
      {'B', "rows, columns and slices of all voxels of 50, 150 and 250, as integers",
       plain(PicKBrainRegionSaveIt)},
  };
  if (build.hasOffsetAndProbe) {
    options.push_back(
        {text('F', mapIntensities), "add this to voxels that are not 0", {"<int>", ""}});
    options.push_back(
        list('T', "<int,int,int>",
             "print the vector at this row, column and slice of a field of 128 x 128 x 61",
             TestInReadingFloat));
  }
  readOptionLines(argc, argv, 2,
                  "<input_file> <output_file>\n\tEvery option works on the input file, and the "
                  "last one's result stays.",
                  options);
  if (tool.scalesAtEnd) Dig3DpartANDscaleIt(tool);
  return 0;
}
