/*
 * Turns the command line of the volume calculator into a Settings record. readSettings builds a
 * table of options whose handlers write straight into that record: some store values, others also
 * choose the operation. There is one field for the operation, so a later choice replaces an
 * earlier one. The small read functions handle values that need a check, a calculation or a
 * message. The table has two halves; both are always accepted, but the usual help shows only the
 * first. The file names are taken from argv after the options have been read.
 */
#include "volume-tools/calculator/options.h"

#include <cmath>
#include <cstdio>
#include <cstring>

#include "lib/program/option_lines.h"
#include "lib/program/program_start.h"
#include "lib/volume/voxel_value.h"

namespace {

// The caller decides which options are described by passing either the usual list or the full one.
std::string usageText(const char *program, const OptionLines &options) {
  std::string text =
      std::string("USAGE: ") + program +
      " <input> <second input> <output>\n\tApplies one operation, the last one given; without any, "
      "the output is all zeros. If you have only one input, name it twice." +
      expectedVoxels<VOXEL>() + "\n";
  for (const OptionLine &option : options) text += option.line;
  return text;
}

// Returns the number, which must not be 0. If it is negative, asks the user for a number instead.
float numberOrAnswer(char letter, const char *value, const char *question) {
  float number = numberOrZero<float>(letter, value);
  if (number < 0) {
    fputs(question, stdout);
    // The question does not end in a new line, so without the flush it could stay in the buffer
    // while the program waits for input.
    fflush(stdout);
    // scanf returns something other than 1 both at the end of the input and for text that is not a
    // number.
    if (scanf("%f", &number) != 1) fail("option -%c: must be above 0, not %s", letter, value);
  }
  // Written as a negated comparison so that it also rejects NaN, for which every ordered
  // comparison is false. The test covers the answer of the user as well as the original value.
  if (!(std::fabs(number) > 0)) fail("option -%c: must be above 0, not %g", letter, number);
  return number;
}

// The flag records that a number of slices was given, which the number itself cannot show.
void readSlices(const char *value, Settings &s) {
  s.slices = numberOrZero<int>('z', value);
  s.slicesGiven = true;
}

void readVoxelSize(const char *value, Settings &s) {
  readGivenNumbers('V', value, &s.voxelSize.x, &s.voxelSize.y, &s.voxelSize.z);
  printf("resolutino of x,y,z is (%f,%f,%f)\n", s.voxelSize.x, s.voxelSize.y, s.voxelSize.z);
}

void readLabels(const char *value, Settings &s) {
  // A second -l replaces the labels of the first instead of adding to them.
  s.labels.clear();
  // strtok writes NUL bytes into the text it splits, so it works on a copy and leaves the argument
  // whole.
  std::string list = value;
  // strtok treats neighbouring commas as one separator, so "3,,5" gives the labels 3 and 5.
  for (char *label = strtok(list.data(), ","); label; label = strtok(nullptr, ",")) {
    // Printed before each label except the first, with the number of labels stored so far. For
    // "3,5,9" the line reads JUNK 1,JUNK 2,JUNK.
    if (!s.labels.empty()) printf("JUNK %d,", int(s.labels.size()));
    s.labels.push_back(numberOrZero<int>('l', label));
  }
  puts("JUNK");
  // The flag is tested while this option is being read, so -v has an effect here only if it was
  // read earlier. The same holds for the other messages in these functions that depend on it.
  if (s.verbose)
    for (int label : s.labels) printf("labels you want to pick is %d\n", label);
}

// The value is a letter followed by a whole number, such as H,20.
void readShift(const char *value, Settings &s) {
  readGivenNumbers('S', value, &s.shiftDirection, &s.shiftAmount);
  printf("%c direction shifting amount is %d\n", s.shiftDirection, s.shiftAmount);
}

void readOrientation(const char *value, Settings &s) {
  // The text is stored as given; its letters are not checked here.
  s.orientation = value;
  if (s.verbose) printf("orientParaNum is %d\n", 1);
}

// The count goes into the same field that -e and -P set, so the last of these options determines
// it.
void readSliceCount(const char *value, Settings &s) {
  s.sliceCount = numberOrZero<int>('C', value);
  printf("change slice number to %d\n", s.sliceCount);
  if (s.sliceCount < 1) warn("option -C: must be at least 1, not %d", s.sliceCount);
}

void readPickRange(const char *value, Settings &s) {
  readGivenNumbers('P', value, &s.pickLow, &s.pickHigh, &s.pickStep);
  // A step below 1 has to be refused before the division below.
  if (s.pickLow < 0 || s.pickStep < 1) failForOption('P', value);
  // The subtraction is done in 64 bits, because adding 1 to the largest int would overflow.
  const float slices = float((long long)s.pickHigh - s.pickLow + 1);
  // Rounds up, since the first slice counts even if the last step is incomplete. For 0,9,4 the
  // result is 10 / 4 = 2.5, so 3 slices: 0, 4 and 8.
  s.sliceCount = limitToVoxel<int>(std::ceil(slices / float(s.pickStep)));
}

void readSubtrahend(const char *value, Settings &s) {
  s.subtrahend = numberOrZero<int>('w', value);
  // Marks the slices as given without setting their number, so the number already in the settings
  // is used unless -z changes it.
  s.slicesGiven = true;
}

void readAgeDifference(const char *value, Settings &s) {
  // The difference serves as a divisor, so 0 is refused and a negative number leads to a question.
  s.ageDifference = numberOrAnswer('d', value, "please input the delta age: ");
  if (s.verbose) printf("divideScale=%f\n", s.ageDifference);
}

void readSmoothingWidth(const char *value, Settings &s) {
  s.smoothingWidth = numberOrZero<float>('g', value);
  if (s.verbose) printf("gaussian kernel size if %f mm", s.smoothingWidth);
}

void readIntensityScale(const char *value, Settings &s) {
  // The stored value is the finished factor: -Z 150 gives 0.5. numberOrAnswer has already refused
  // 0, so the division is defined.
  s.intensityScale = 75.0f / numberOrAnswer('Z', value, "please input zoom factor: ");
}

void chooseBiasCorrection(Settings &s) {
  puts(
      "Thsi is bias correction using fsl generated bias field, the second input will be used as "
      "the bias field in float mode");
  s.operation = Operation::correctBias;
}

}  // namespace

// hasFullUsage only decides whether -1 prints the full help or is ignored; it does not change
// which other options are accepted. The handlers refer to the local settings, so they may run only
// while this function does.
Settings readSettings(int argc, char **argv, bool hasFullUsage) {
  Settings s;
  // Adapts one of the read functions to a handler that takes just the text of the value. The
  // settings are captured by reference, but the function pointer by value, because the parameter
  // no longer exists when the handler runs.
  const auto with = [&](void (*read)(const char *, Settings &)) {
    return [&s, read](const char *value) { read(value, s); };
  };
  // Makes a handler for options without a value. The operation is copied for the same reason as
  // the pointer above.
  const auto choose = [&](Operation operation) {
    return [&s, operation] { s.operation = operation; };
  };
  // Combines an option that stores values with the choice of its operation, so that giving the
  // values is enough to select it.
  const auto chooseWith = [&](Operation operation, const Option &option) {
    return followedBy(option, [&s, operation] { s.operation = operation; });
  };
  const ValueText integer = {"<int>", ""}, real = {"<float>", ""};
  // Declared before the tables because the handler of -1 refers to it. It is still empty at this
  // point and is filled once both tables exist, before any handler runs.
  std::string fullUsage;

  // The options shown in the usual help. -E works in reverse: 0 turns byte swapping on, and any
  // other number turns it off. -M stores its new value in maskedValue, the field that -R uses for
  // the value to look for.
  const OptionLines usual = {
      lenientLine('x', "number of rows in each slice", &s.rows),
      lenientLine('y', "number of columns in each slice", &s.columns),
      {Option('z', with(readSlices)),
       "number of slices; the default is all slices in the file. A header before them is skipped; "
       "if the file contains several volumes, the first one is read",
       integer},
      {Option('E', [&](const char *value) { s.swapBytes = numberOrZero<int>('E', value) == 0; }),
       "0 swaps the bytes of each input voxel, for files in big-endian byte order", integer},

      {'a', "the larger of the two inputs, voxel by voxel", choose(Operation::maximum)},
      {'A', "the mean of the two inputs; where one of them is 0, the value of the other",
       choose(Operation::merge)},
      {'r', "the second input where it is above 0, otherwise the first",
       choose(Operation::replace)},
      {'n', "the first input where the second is above 0, otherwise 0",
       choose(Operation::keepWherePositive)},
      {'h', "the second input where it is above 0 and the first is 0, otherwise the first",
       choose(Operation::fillZeros)},
      {chooseWith(Operation::mask, lenientOption('m', &s.maskMode)),
       "1 clears the first input except where both inputs are above 0; -1 clears it only there",
       integer},
      {chooseWith(Operation::maskValue, lenientOption('M', &s.valueToMask, &s.maskedValue)),
       "replace a value of the first input where the second is above 0: old value, new value",
       {"<int,int>", ""}},
      {chooseWith(Operation::scaledDifference, lenientOption('s', &s.differenceScale)),
       "first input minus second, times this number, written as floats; 0 where the first input is "
       "0",
       real},
      {chooseWith(Operation::relativeDifference, {'d', with(readAgeDifference)}),
       "change per year, as a percentage of the second input: first input minus second, divided by "
       "this number of years, above 0; written as floats; 0 where either input is 0",
       real},

      {chooseWith(Operation::threshold,
                  lenientOption('T', &s.lowThreshold, &s.highThreshold, &s.lowerValue,
                                &s.middleValue, &s.higherValue)),
       "two limits, then the new values of voxels up to the first limit, up to the second, and "
       "above it; a negative value leaves the voxels unchanged",
       textOf(&s.lowThreshold, &s.highThreshold, &s.lowerValue, &s.middleValue, &s.higherValue)},
      {'i',
       "invert: 255 (bytes), 32767 (shorts) or 4294967296 (floats) minus the voxel, which must not "
       "be negative; with floats, differences below 256 are lost",
       choose(Operation::reverseIntensity)},
      {chooseWith(Operation::keepLabels, {'l', with(readLabels)}),
       "keep only these labels",
       {"<int,int,...>", ""}},
      {chooseWith(Operation::deleteLabel, lenientOption('D', &s.deletedLabel)), "clear this label",
       integer},

      {chooseWith(Operation::shift, {'S', with(readShift)}),
       "shift cyclically by this many columns (H) or rows (V), towards higher indices; D moves the "
       "darkest column in the right half of the middle slice to the left edge",
       {"<char,int>", ""}},
      {chooseWith(Operation::reorient, {'O', with(readOrientation)}),
       "exchange axes: what the slices (z), rows (x) and columns (y) become, in this order. yzx "
       "turns slices into columns, rows into slices and columns into rows; a - before a letter "
       "reverses that axis",
       {"<string>", ""}},
      {chooseWith(Operation::flip, lenientOption('F', &s.flipCode)),
       "reverse rows (0), columns (1) or slices (2); 5 reverses the slices of a scan if the first "
       "ones have more bright voxels than the last",
       integer},

      {chooseWith(Operation::changeSliceCount, {'C', with(readSliceCount)}),
       "change the number of slices to this: cut off the last ones, or append zero-filled ones",
       integer},
      {chooseWith(Operation::empty, lenientOption('e', &s.sliceCount)),
       "a zero-filled volume with this number of slices", integer},
      {chooseWith(Operation::pickSlices, {'P', with(readPickRange)}),
       "keep every n-th slice: first slice and last slice, counted from 0, then n",
       textOf(&s.pickLow, &s.pickHigh, &s.pickStep)},
      {chooseWith(Operation::pad, lenientOption('p', &s.padRows, &s.padColumns)),
       "add this many rows and columns of zeros, half of them on each side",
       {"<int,int>", ""}},
      {chooseWith(Operation::cut, lenientOption('c', &s.cutRows, &s.cutColumns, &s.cutRowOffset,
                                                &s.cutColumnOffset)),
       "cut off this many rows and columns, half on each side; two more numbers move the remaining "
       "window towards the first row and column",
       {"<int,int,int,int>", ""}},
      hasFullUsage ? OptionLine('1', "show all options", [&] { showUsage(fullUsage.c_str()); })
                   : OptionLine(ignoredOption('1', false)),
  };
  // Options that are accepted but appear only in the full help. The handler of -f does nothing,
  // yet it has a parameter, so the option still takes its number.
  const OptionLines further = {
      {'v', "print details of the run", &s.verbose},
      {chooseWith(Operation::smooth, {'g', with(readSmoothingWidth)}),
       "Gaussian smoothing; this whole number of voxels is both the half width at half maximum and "
       "the cut-off; also give -V 1,1,1. Voxels outside the volume, and those for which the second "
       "input is negative, count as 0. Bytes and shorts become darker: use volume-calc-float",
       real},
      {Option('V', with(readVoxelSize)),
       "distance between rows, columns and slices for -g, in mm; with other values than 1,1,1, the "
       "total intensity can decrease",
       textOf(&s.voxelSize.x, &s.voxelSize.y, &s.voxelSize.z)},
      {'b',
       "multiply the first input by the second, a bias field of floats; fractions are cut off, and "
       "results above 255 (bytes) or 32767 (shorts) wrap around",
       [&] { chooseBiasCorrection(s); }},
      {chooseWith(Operation::meanUnderMask, lenientOption('R', &s.maskedValue)),
       "print the mean of the first input where the second has this value", integer},
      {chooseWith(Operation::subtractAbove, {'w', with(readSubtrahend)}),
       "subtract this from all voxels that are at least as large; give -z as well, or 124 slices "
       "are assumed",
       integer},
      {chooseWith(Operation::scaleIntensity, {'Z', with(readIntensityScale)}),
       "multiply by 75 and divide by this number, above 0; high results wrap around, as with -b",
       real},
      {'0',
       "clear the brightest voxels, from 100 below the maximum upwards; with shorts and floats, "
       "also print all voxels",
       choose(Operation::clearNearMaximum)},
      {'Q', "histogram equalisation of the values 1 to 255; the brightest bytes can become 0",
       choose(Operation::equalise)},
      {chooseWith(Operation::fillHoles, {'f', [](const char *) {}}),
       "copy the first input; the number is ignored", integer},
  };
  // The joined list goes to the parser, so leaving an option out of the usual help does not
  // disable it.
  const OptionLines options = joined({usual, further});
  // Must be set before the command line is read, because -1 prints this text as soon as it is met.
  fullUsage = usageText(argv[0], options);
  // Someone who asks for help sees all options; in other cases the shorter text is used.
  const std::string usage = isHelpWanted ? fullUsage : usageText(argv[0], usual);
  // Runs the handlers, which fill the settings. The 3 stands for the two inputs and the output.
  readCommandLine(argc, argv, 3, usage.c_str(), {options.begin(), options.end()},
                  [&] { showUsage(usage.c_str()); });
  // Read only now, because options may stand before the file names on the command line.
  s.original = argv[1];
  s.partner = argv[2];
  s.output = argv[3];
  return s;
}
