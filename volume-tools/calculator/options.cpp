#include "volume-tools/calculator/options.h"

#include <cmath>
#include <cstdio>
#include <cstring>

#include "lib/program/option_lines.h"
#include "lib/program/program_start.h"
#include "lib/volume/voxel_value.h"

namespace {

std::string usageText(const char *program, const OptionLines &options) {
  std::string text = std::string("USAGE: ") + program +
                     " <input> <second input> <output>\n\tName an only input twice. The last "
                     "operation counts; without one the output is 0.\n";
  for (const OptionLine &option : options) text += option.line;
  return text;
}

// A negative number on the command line asks for the number on standard input.
float numberOrAnswer(char letter, const char *value, const char *question) {
  float number = numberOrZero<float>(letter, value);
  if (number < 0) {
    fputs(question, stdout);
    fflush(stdout);
    if (scanf("%f", &number) != 1) fail("option -%c: no number was given", letter);
  }
  return number;
}

void readSlices(const char *value, Settings &s) {
  s.slices = numberOrZero<int>('z', value);
  s.slicesGiven = true;
}

void readVoxelSize(const char *value, Settings &s) {
  readGivenNumbers('V', value, &s.voxelSize.x, &s.voxelSize.y, &s.voxelSize.z);
  printf("resolutino of x,y,z is (%f,%f,%f)\n", s.voxelSize.x, s.voxelSize.y, s.voxelSize.z);
}

void readLabels(const char *value, Settings &s) {
  s.labels.clear();
  std::string list = value;
  for (char *label = strtok(list.data(), ","); label; label = strtok(nullptr, ",")) {
    if (!s.labels.empty()) printf("JUNK %d,", int(s.labels.size()));
    s.labels.push_back(numberOrZero<int>('l', label));
  }
  puts("JUNK");
  if (s.verbose)
    for (int label : s.labels) printf("labels you want to pick is %d\n", label);
}

void readShift(const char *value, Settings &s) {
  readGivenNumbers('S', value, &s.shiftDirection, &s.shiftAmount);
  printf("%c direction shifting amount is %d\n", s.shiftDirection, s.shiftAmount);
}

void readOrientation(const char *value, Settings &s) {
  s.orientation = value;
  if (s.verbose) printf("orientParaNum is %d\n", 1);
}

void readSliceCount(const char *value, Settings &s) {
  s.sliceCount = numberOrZero<int>('C', value);
  printf("change slice number to %d\n", s.sliceCount);
}

void readPickRange(const char *value, Settings &s) {
  readGivenNumbers('P', value, &s.pickLow, &s.pickHigh, &s.pickStep);
  if (s.pickLow < 0 || s.pickStep < 1) failForOption('P', value);
  const float slices = float((long long)s.pickHigh - s.pickLow + 1);
  s.sliceCount = limitToVoxel<int>(std::ceil(slices / float(s.pickStep)));
}

void readSubtrahend(const char *value, Settings &s) {
  s.subtrahend = numberOrZero<int>('w', value);
  s.slicesGiven = true;
}

void readAgeDifference(const char *value, Settings &s) {
  s.ageDifference = numberOrAnswer('d', value, "please input the delta age: ");
  if (s.verbose) printf("divideScale=%f\n", s.ageDifference);
}

void readSmoothingWidth(const char *value, Settings &s) {
  s.smoothingWidth = numberOrZero<float>('g', value);
  if (s.verbose) printf("gaussian kernel size if %f mm", s.smoothingWidth);
}

void readIntensityScale(const char *value, Settings &s) {
  const float zoom = numberOrAnswer('Z', value, "please input zoom factor: ");
  if (!(std::fabs(zoom) > 0)) fail("option -Z: a factor of %f is not possible", zoom);
  s.intensityScale = 75.0f / zoom;
}

void chooseBiasCorrection(Settings &s) {
  puts(
      "Thsi is bias correction using fsl generated bias field, the second input will be used as "
      "the bias field in float mode");
  s.operation = Operation::correctBias;
}

}  // namespace

Settings readSettings(int argc, char **argv, bool hasFullUsage) {
  Settings s;
  const auto with = [&](void (*read)(const char *, Settings &)) {
    return [&s, read](const char *value) { read(value, s); };
  };
  const auto choose = [&](Operation operation) {
    return [&s, operation] { s.operation = operation; };
  };
  const auto chooseWith = [&](Operation operation, const Option &option) {
    return followedBy(option, [&s, operation] { s.operation = operation; });
  };
  const ValueText integer = {"<int>", ""}, real = {"<float>", ""};
  std::string fullUsage;

  const OptionLines usual = {
      lenientLine('x', "rows of a slice", &s.rows),
      lenientLine('y', "columns of a slice", &s.columns),
      {Option('z', with(readSlices)), "slices; what the file holds before them is a header",
       integer},
      {Option('E', [&](const char *value) { s.swapBytes = numberOrZero<int>('E', value) == 0; }),
       "0 for inputs of the other byte order", integer},

      {'a', "the larger value of both inputs", choose(Operation::maximum)},
      {'A', "their sum where one of them is 0, else their mean", choose(Operation::merge)},
      {'r', "the second input where it is above 0, else the first", choose(Operation::replace)},
      {'n', "the first input where the second is above 0, else 0",
       choose(Operation::keepWherePositive)},
      {'h', "the first input, with the second where the first is 0", choose(Operation::fillZeros)},
      {chooseWith(Operation::mask, lenientOption('m', &s.maskMode)),
       "the first input where both are above 0, or with -1 everywhere else", integer},
      {chooseWith(Operation::maskValue, lenientOption('M', &s.valueToMask, &s.maskedValue)),
       "replace the first number by the second where the second input is above 0",
       {"<int,int>", ""}},
      {chooseWith(Operation::scaledDifference, lenientOption('s', &s.differenceScale)),
       "the difference of the inputs times this, as floats; 0 where the first is 0", real},
      {chooseWith(Operation::relativeDifference, {'d', with(readAgeDifference)}),
       "the difference in per cent of the second input, divided by this, as floats; below 0 the "
       "number comes from standard input, in a `while read` loop from the loop's list",
       real},

      {chooseWith(Operation::threshold,
                  lenientOption('T', &s.lowThreshold, &s.highThreshold, &s.lowerValue,
                                &s.middleValue, &s.higherValue)),
       "two limits, then the values for voxels up to the first, up to the second and above it; "
       "a negative value keeps them",
       textOf(&s.lowThreshold, &s.highThreshold, &s.lowerValue, &s.middleValue, &s.higherValue)},
      {'i', "the largest possible value minus the voxel's", choose(Operation::reverseIntensity)},
      {chooseWith(Operation::keepLabels, {'l', with(readLabels)}),
       "keep these labels only",
       {"<int,int,...>", ""}},
      {chooseWith(Operation::deleteLabel, lenientOption('D', &s.deletedLabel)), "clear this label",
       integer},

      {chooseWith(Operation::shift, {'S', with(readShift)}),
       "shift in a circle by so many columns (H) or rows (V); with D the program finds the columns",
       {"<char,int>", ""}},
      {chooseWith(Operation::reorient, {'O', with(readOrientation)}),
       "the axes that slices, rows and columns become: zxy changes nothing; a - before a letter "
       "reverses",
       {"<string>", ""}},
      {chooseWith(Operation::flip, lenientOption('F', &s.flipCode)),
       "reverse rows (0), columns (1) or slices (2); 5 puts the end with fewer bright voxels first",
       integer},

      {chooseWith(Operation::changeSliceCount, {'C', with(readSliceCount)}),
       "keep so many slices from the first on, or add empty ones", integer},
      {chooseWith(Operation::empty, lenientOption('e', &s.sliceCount)),
       "an empty volume of so many slices", integer},
      {chooseWith(Operation::pickSlices, {'P', with(readPickRange)}),
       "keep slices: the first, the last, the step between them",
       textOf(&s.pickLow, &s.pickHigh, &s.pickStep)},
      {chooseWith(Operation::pad, lenientOption('p', &s.padRows, &s.padColumns)),
       "add so many rows and columns, half of them on each side",
       {"<int,int>", ""}},
      {chooseWith(Operation::cut, lenientOption('c', &s.cutRows, &s.cutColumns, &s.cutRowOffset,
                                                &s.cutColumnOffset)),
       "cut off so many rows and columns, half on each side; two more numbers shift the window "
       "back",
       {"<int,int,int,int>", ""}},
      hasFullUsage
          ? OptionLine('1', "show the further options", [&] { showUsage(fullUsage.c_str()); })
          : OptionLine(ignoredOption('1', false)),
  };
  const OptionLines further = {
      {'v', "tell more about the run", &s.verbose},
      {chooseWith(Operation::smooth, {'g', with(readSmoothingWidth)}),
       "smooth by a Gaussian that falls to half in so many voxels and ends after so many mm; bytes "
       "and shorts lose fractions at every step: smooth small values, as of density maps, as "
       "floats",
       real},
      {Option('V', with(readVoxelSize)),
       "distances between rows, columns and slices for -g, in mm; only 1,1,1 and a whole -g are "
       "sure to keep amounts",
       textOf(&s.voxelSize.x, &s.voxelSize.y, &s.voxelSize.z)},
      {'b',
       "the first input times the second, a bias field of floats; cuts off fractions, and bytes "
       "wrap above 255, shorts above 32767",
       [&] { chooseBiasCorrection(s); }},
      {chooseWith(Operation::meanUnderMask, lenientOption('R', &s.maskedValue)),
       "print the mean of the first input where the second has this value", integer},
      {chooseWith(Operation::subtractAbove, {'w', with(readSubtrahend)}),
       "subtract this from voxels that are not below it; needs -z", integer},
      {chooseWith(Operation::scaleIntensity, {'Z', with(readIntensityScale)}),
       "multiply by 75 and divide by this; below 0 as with -d", real},
      {'0', "clear voxels that are at most 100 below the largest",
       choose(Operation::clearNearMaximum)},
      {'Q', "spread the values from 1 to 255 evenly; the brightest bytes can become 0",
       choose(Operation::equalise)},
      {chooseWith(Operation::fillHoles, {'f', [](const char *) {}}),
       "copy the first input, whatever the number", integer},
  };
  const OptionLines options = joined({usual, further});
  fullUsage = usageText(argv[0], options);
  const std::string usage = isHelpWanted ? fullUsage : usageText(argv[0], usual);
  readCommandLine(argc, argv, 3, usage.c_str(), {options.begin(), options.end()},
                  [&] { showUsage(usage.c_str()); });
  s.original = argv[1];
  s.partner = argv[2];
  s.output = argv[3];
  return s;
}
