/*
 * Turns the command line into operations on one volume file. A table pairs each option letter with
 * a function that reads its numbers and calls an operation, and the shared Tool carries file
 * names, slice size and stored parameters between them. Options run while the command line is
 * read, in their order there, so -x has to come before the operation that needs it. Operations
 * that call readInput start again from the input file, not from an earlier result. Only the
 * scaling of -d is postponed until reading has finished, and the letters collected on the way
 * decide which warning appears at the end.
 */
#include "volume-tools/multitool/multitool.h"

#include <cmath>
#include <cstdio>
#include <tuple>
#include <vector>

#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "volume-tools/multitool/operations.h"

// Uses the slice size that the tool holds at the moment of the call. Because the file is read
// again each time, a changed size takes effect in the next operation without any reset.
ByteVolume readInput(const Tool &tool) {
  return ReadImg<unsigned char>(tool.input, tool.rows, tool.columns);
}

namespace {

// An option that reads the operation's numbers and then runs the operation.
template <class... Number>
Option operationWith(char letter, Tool &tool, void (*operation)(Tool &, Number...)) {
  // The option runs long after this function has returned, so the letter and the operation are
  // copied into it. The tool is held by reference, because operations must see what earlier
  // options stored; it must therefore outlive the option.
  return {letter, [=, &tool](const char *value) {
            // One slot per parameter of the operation, all starting at 0. The types come from the
            // operation's signature, so changing a parameter there also changes how the text is
            // read.
            std::tuple<Number...> numbers;
            std::apply(
                [&](Number &...number) {
                  // Every number must be present: for an operation with int and float, "10,1.5"
                  // gives a count of 2 and passes, while "10" gives 1 and is refused. The cast
                  // keeps the comparison between signed numbers.
                  if (readNumbers(value, &number...) != int(sizeof...(number)))
                    failForOption(letter, value);
                  operation(tool, number...);
                },
                numbers);
          }};
}

void readSides(Tool &tool, const char *value) {
  // The two builds differ in what -x means: either rows and columns come separately, or one number
  // sets both, so that "128" gives slices of 128 x 128.
  if (tool.build.hasSeparateSides) {
    readGivenNumbers('x', value, &tool.rows, &tool.columns);
    printf("Input image size is [X:%d Y:%d]\n", tool.rows, tool.columns);
  } else {
    tool.rows = tool.columns = numberOrZero<int>('x', value);
  }
}

void smoothGaussian(Tool &tool, const char *value) {
  // The sigma goes into the tool because the smoothing function has no parameter for it. It stays
  // there afterwards, in the same field that -p fills.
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
  // Checked after both branches, so that either form of -p is covered before the filter is built
  // from this sigma.
  requirePositive('p', tool.sigma);
  Smoothing3DimageWithShapeBasedGuassian(tool);
}

void pickValue(Tool &tool, const char *value) {
  // The same field is the first number of -l, so the value remains in the tool after this
  // operation.
  tool.pickedValue = numberOrZero<int>('s', value);
  ExtractInterestingPart(tool);
}

void pickRange(Tool &tool, const char *value) {
  readGivenNumbers('l', value, &tool.pickedValue, &tool.variation);
  ExtractInterestingPartWithVariation(tool);
}

void mapIntensities(Tool &tool, const char *value) {
  // These are local, unlike the numbers of -l or -p, so nothing carries over from one -F to the
  // next. The factor starts at 1 because the help text asks only for the offset.
  int offset = 0;
  float gamma = 1;
  readGivenNumbers('F', value, &offset, &gamma);
  MappingIntensityAtEachVoxel(tool, offset, gamma);
}

void zoomPlane(Tool &tool, char axis, int index, float zoom) {
  // -d stores its ratio in the same field. The later of the two options on the command line
  // therefore sets the value that is there when the postponed scaling starts.
  tool.scaleRatio = zoom;
  CropCertainSliceAndZoomItOutputIt(tool, axis, index, zoom);
}

// Only records the request. As runMultitool does the scaling after reading the options, an -x that
// follows -d still counts.
void scaleAtEnd(Tool &tool, float ratio) {
  tool.scaleRatio = ratio;
  tool.scalesAtEnd = true;
}

// In volume-multitool, -S has a third number, `side`. It replaces the slice size given with -x.
void sampleSquareSlices(Tool &tool, float rate, float sliceRate, int side) {
  // Works on a copy so that the size given here does not leak into later options. With "-S
  // 0.5,1,128", this operation reads slices of 128 x 128, while the next one still uses the size
  // from -x, or 256 x 256 by default.
  Tool sized = tool;
  sized.rows = sized.columns = side;
  SampleDownImg(sized, rate, sliceRate);
}

}  // namespace

int runMultitool(int argc, char **argv, const MultitoolBuild &build) {
  // The option table needs a Tool to refer to before the arguments have been checked. With fewer
  // than two arguments the names stay empty, so argv is not read past its end and the help can
  // still be printed.
  const bool named = argc > 2;
  Tool tool = {build, named ? argv[1] : "", named ? argv[2] : ""};
  // `integer` and `real` options read a value that is not a number as 0. `list` options must have
  // all their numbers.
  const auto plain = [&](void (*operation)(Tool &)) { return [&, operation] { operation(tool); }; };
  // The operation is captured by value because it is a parameter of this helper and is gone when
  // the option runs. The tool may be captured by reference, as it lives until runMultitool
  // returns.
  const auto text = [&](char letter, void (*operation)(Tool &, const char *)) {
    return Option(letter, [&, operation](const char *value) { operation(tool, value); });
  };
  const auto integer = [&](char letter, const char *meaning, void (*operation)(Tool &, int)) {
    const auto run = [=, &tool](const char *value) {
      operation(tool, numberOrZero<int>(letter, value));
    };
    return OptionLine(Option(letter, run), meaning, {"<int>", ""});
  };
  // Checks the number before the operation starts, so a refused value does not reach the file.
  const auto real = [&](char letter, const char *meaning, void (*operation)(Tool &, float),
                        bool mayBeNegative = false) {
    const auto run = [=, &tool](const char *value) {
      const float number = numberOrZero<float>(letter, value);
      // Only the check uses the absolute value: with mayBeNegative, -2 is tested as 2, but the
      // operation still receives -2 and can tell the mirrored case by its sign.
      requirePositive(letter, mayBeNegative ? std::fabs(number) : number);
      operation(tool, number);
    };
    return OptionLine(Option(letter, run), meaning, {"<float>", ""});
  };
  // The operation is a template parameter here because the signatures differ, for example (int,
  // int) for -P and (char, int, float) for -Z. operationWith derives from it which numbers to
  // read, so the form shown in the help must be kept in step by hand.
  const auto list = [&](char letter, const char *form, const std::string &meaning, auto operation) {
    return OptionLine(operationWith(letter, tool, operation), meaning, {form, ""});
  };

  // The table is built before any option is read, so the texts made from the tool's fields show
  // the defaults. Where the builds differ, the entry is chosen here, which keeps the help and the
  // behaviour of an option together.
  OptionLines options = {
      build.hasSeparateSides
          ? OptionLine(text('x', readSides),
                       "number of rows and columns in each slice, for all options after this one",
                       textOf(&tool.rows, &tool.columns))
          : OptionLine(text('x', readSides),
                       "width and height of the slices, in voxels, for all options after this one",
                       textOf(&tool.rows)),
      ignoredOption('y', true),
      ignoredOption('z', true),

      {text('b', smoothGaussian),
       "Gaussian smoothing with this sigma, in voxels; voxels outside the volume count as 0",
       {"<float>", ""}},
      build.hasFocus
          ? OptionLine(
                text('p', smoothShape),
                "smooth only among voxels above a value: sigma in voxels, number of passes, value",
                textOf(&tool.sigma, &tool.smoothTimes, &tool.focus))
          : OptionLine(text('p', smoothShape),
                       "smooth only among voxels above 0: sigma in voxels, number of passes",
                       textOf(&tool.sigma, &tool.smoothTimes)),
      integer('U', "running mean across slices, with this many slices on each side", UrethraSmooth),
      integer('E',
              "clear voxels below 100 that touch the background, this many times; towards the last "
              "rows and slices, one pass can clear many layers. To erode a mask, use "
              "binary-morph-suite -t 1 instead",
              EroseImageFrom0Background),

      real('f',
           "edge strength, after Gaussian smoothing with this sigma, in voxels; leave a margin of "
           "10 sigma around the content",
           CannyLikedEdgeDetectionWithGuassianSmoothing),
      real('c',
           "mark edges by thin lines, slice by slice, after Gaussian smoothing with this sigma, in "
           "voxels; their value is 3 times the step in intensity. Leave a margin of 4 sigma + 1 "
           "around the content",
           findEdgesInSlices),
      real('k', "the same, but also in planes across the slices", findEdgesAlongAllAxes),
      integer('g',
              "255 where neighbouring voxels differ by more than about this value, otherwise 0",
              GetEdgeFrom3DimageWithoutSmoothing),
      integer('w',
              "clear bright layers up to this thickness, in voxels, a border of the same width, "
              "and all values up to 100",
              Denoising3DedgeImage),

      integer('t', "255 for voxels above this value, otherwise 0", binarize),
      {text('s', pickValue), "255 for voxels with this value, otherwise 0", {"<int>", ""}},
      {text('l', pickRange),
       "255 for voxels that differ from the first number by at most the second, otherwise 0",
       textOf(&tool.pickedValue, &tool.variation)},
      list('P', "<int,int>", "255 for voxels from the first to the second value, otherwise 0",
           SelectCertainRangeIntensities),
      list('Q', "<int,int>", "keep voxels from the first to the second value, clear the others",
           SelectCertainRangeIntensities_KeepOriginalIntensities),
      {'h', "replace values up to 9 with 255", plain(BlackReversedToWhiteInImg)},
      {'a', "halve the values", plain(HalfGreyLevelOfImg)},
      {'i', "double the values, capped at 255", plain(DoubleGreyLevelOfImg)},
      {'m', "replace 1 ... 90 by 35, 91 ... 150 by 82, and higher values by 112",
       plain(MappingIntensitiesOfImage)},
      {'N',
       "replace 0 ... 4 by 0, 6 ... 14 by 10, and all other values by the nearest of 50, 150 and "
       "250; 100 and 200 are kept",
       plain(MappingIntensitiesBasedOnNearestDistance)},
      list('L', "<int,float>",
           "add the first number to voxels that are not 0, then multiply them by " +
               textOf(&build.levelFactor).initial + "; the second number is ignored",
           IncreaseIntensityAtEachVoxel),
      {Option('n',
              [&](const char *value) { AddNoiseTo3Dimage(tool, numberOrZero<float>('n', value)); }),
       "add noise of about this standard deviation, the same in every run",
       {"<float>", ""}},
      list('A', "<int>",
           "vote of this many volumes with the labels 0, 204 and 255: <input_file>1, <input_file>2 "
           "and so on; 255 wins unless 0 has at least two votes more, or 204 at least three",
           AverageOfSamples),

      integer('r', "mean of the volume and its mirror image about this column",
              Reflect3DImageByHalfY),
      // A negative ratio mirrors the object about its centre.
      real('e',
           "enlarge labels by this factor, and twice as much across slices; centres the content",
           Scale3DsegmentedImage, /*mayBeNegative*/ true),
      real('d',
           "the same for intensities, with interpolation; asks for the centre, unless you add "
           "</dev/null",
           scaleAtEnd, /*mayBeNegative*/ true),
      list('C', "<int,int,int>",
           "clear all voxels that are at least this many rows, columns or slices from the centre "
           "of the content (voxels above 10); after the centre, three slices fewer remain",
           CropPartOfImgAroundCenterOfImg),
      list('Z', "<char,int,float>",
           "write one plane as an image: x for a row, y for a column or z for a slice; then its "
           "number, counted from 0; then the zoom factor. With x and y, each image line comes from "
           "one slice",
           zoomPlane),
      build.hasSeparateSides
          ? list('S', "<float,float>",
                 "resample, without interpolation, by one factor within slices and one across "
                 "them; 0.5 halves the size",
                 SampleDownImg)
          : list(
                'S', "<float,float,int>",
                "resample, without interpolation, by one factor within slices and one across them; "
                "0.5 halves the size; the third number is the width and height of the input slices",
                sampleSquareSlices),
      integer('I', "append zero-filled slices up to this total number", AddBlankSlice),
      list('R', "<int>", "clear this slice, counted from 0", RemoveCertainSliceOfImg),

      {'M', "print the largest and the smallest value above 0", plain(FindMaxMinFromImg)},
      {'V', "print the sum, mean and number of voxels above 0", plain(TaotalValuesInImage)},
      integer('W', "print the number of voxels with this value", GetVolumeOfVoxelsWithCertainLabel),
      {'H', "print the number of voxels of white matter (250) and grey matter (150)",
       plain(FindTheSizeOfHead)},
      {'D',
       "print the histogram of voxels above 0; write the fractions to the output file and the "
       "counts to LabelVol_Results.txt",
       plain(Histogram_Distribution)},
      {'B',
       "write row, column and slice of all voxels with value 50, 150 or 250, as 32-bit integers",
       plain(PicKBrainRegionSaveIt)},
  };
  // These two are added before the loop below, which wraps the options; if they were added after
  // it, their letters would be missing from `given` and a run with only -F would be reported as
  // having no operation.
  if (build.hasOffsetAndProbe) {
    options.push_back(
        {text('F', mapIntensities), "add this number to all voxels that are not 0", {"<int>", ""}});
    options.push_back(list('T', "<int,int,int>",
                           "print the vector at this row, column and slice; the input file must be "
                           "a field of 128 x 128 x 61 voxels",
                           TestInReadingFloat));
  }
  std::string given;  // the letters of all options
  // Each option now appends its letter after doing its own work, so `given` lists the options in
  // the order in which they ran. The letter is copied since the loop variable changes, and the
  // string is shared by reference.
  for (OptionLine &option : options)
    option.apply = followedBy(option, [&given, letter = option.letter] { given += letter; }).apply;
  readOptionLines(argc, argv, 2,
                  "<input_file> <output_file>\n\tApplies one operation to a volume of bytes. If "
                  "you give several, each one reads the input file, and only the last result is "
                  "kept. Always name an <output_file>.",
                  options);
  // The letters x, y and z do not write anything, so "x" or an empty string leads to the first
  // warning. In the second test the string cannot be empty, which back() needs. For example, "tx"
  // warns because -t had already run with the old size, while "dx" does not, since the scaling is
  // still to come.
  if (given.find_first_not_of("xyz") == given.npos)
    warn("no operation was given, so nothing was written; --help lists them");
  else if (given.back() == 'x' && !tool.scalesAtEnd)
    warn("option -x: must come before the operation, or it has no effect");
  // Comes last so that it sees the final slice size and ratio.
  if (tool.scalesAtEnd) Dig3DpartANDscaleIt(tool);
  return 0;
}
