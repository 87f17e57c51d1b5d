#include "volume-tools/calculator/options.h"

#include <cmath>
#include <cstdio>
#include <cstring>

#include "lib/program/command_line.h"
#include "lib/program/fail.h"
#include "lib/program/program_start.h"
#include "lib/volume/voxel_value.h"

namespace {

// Coloured lines, the program's name in the first.
std::string usageText(const char *program, bool full) {
  std::string text = "USAGE: \033[40;31m ";
  text += program;
  text +=
      " orgImg subImg outpImg (if only one input, duplicate it as second input) [options] \n"
      "\t  \033[31;32m -x <int>               : height size:256\n"
      "\t  \033[31;34m -y <int>               : width size:256 \n"
      "\t  \033[31;35m -z <int>               : slice number, if given, generally there are "
      "headers in the volume \n"
      "\t  \033[31;36m -a                     : take the larger value of both images\n"
      "\t  \033[31;37m -A                     : merge the first two images(if overlap, divided by "
      "2)\n"
      "\t  \033[31;32m -s <scale>             : subtract the frist two images and scale the "
      "result\n"
      "\t  \033[31;34m -S H[VD],<int>         : shift the input image H(orizontally),V(ertically) "
      "Left(negtive),Right(positive),Up(Negtive),Down(Positive) using circle shifting, or D(ecide) "
      "by the program)\n"
      "\t  \033[31;35m -m <int>               : mask the first input, if -1, keep the non-mask "
      "part, else the org part  \n"
      "\t  \033[31;36m -M <valTomask>,<maskedval> : mask the value(s) to assigned value \n"
      "\t  \033[31;37m -h                     : mask the image hole to mask value \n"
      "\t  \033[31;32m -T <int lowThresh>,<int highThresh>,<int lowerVal>,<int midVal>,<int "
      "highVal>\n"
      "\t                         : threshold the image to by <lowThresh:0> <highThresh:0>\n"
      "\t                           and assign val( -1 to keep original value),default is "
      "0,0,0,-1,0,\n"
      "\t                           x<=lowThresh x<=highThresh, x>highThresh \n"
      "\t  \033[31;34m -r                     : replace the first image using the 2nd one \n";
  text += full ? "\t  \033[31;35m -O <[-]z[-]x[-]y>      " : "\t  \033[31;35m -O <zxy>      ";
  text +=
      ": change the orientation of the input image as zxy,xyz,xzy,...[-]means image reading "
      "direction\n";
  text +=
      full ? "\t  \033[31;36m -l <int>,<int>...      " : "\t  \033[31;36m -l <int>               ";
  text +=
      ": pick one or more labels in the input image,seperate inputs using comma \n"
      "\t  \033[31;37m -n                     : pixel AND-like operation \n"
      "\t  \033[31;32m -e <int>               : create an empty image volume with slice number of "
      "<int>\n"
      "\t  \033[31;33m -E <int>               : 0 to read volumes of the other endian type\n"
      "\t  \033[31;35m -F <int>               : flip the input volume in direction "
      "row(0),column(1),depth(2)\n"
      "\t  \033[31;36m -C <int>               : change the slice number to # from the end\n"
      "\t  \033[31;37m -P <int>,<int>,<int>   : pick the slices from pick_low(0) to "
      "pick_high(include border slices)using jump\n"
      "\t  \033[31;32m -i                     : reverse the intensity(largest possible-i) \n"
      "\t  \033[31;34m -p <int>,<int>\t       : padding the input image in height,width of <int>, "
      "<int> more \n"
      "\t  \033[31;35m -c <int>,<int>\t       : cutting the input image in height,width of <int>, "
      "<int> less \n"
      "\t  \033[31;36m -d <float>\t       : diff the two images in percent of the second, divided "
      "by <float> \n"
      "\t  \033[31;37m -D <int>               : delete label <int>\n";
  if (full)
    text +=
        "\t  \033[31;32m -Q                     : Volume equalization\n"
        "\t  \033[31;33m -b                     : Bias field correction\n"
        "\t  \033[31;34m -R <int>               : Average the intensity where the mask is <int>\n"
        "\t  \033[31;35m -g <float>             : smoothing by gaussian kernel of <float> "
        "mm,second input is the mask \n"
        "\t  \033[31;36m -V <float>,<float>,<float> : voxel size for -g:0.9375,0.9375,1.5 \n"
        "\t  \033[31;37m -Z <float>             : multiply the intensity by 75/<float> \n"
        "\t  \033[31;32m -w <int>               : subtract <int> where the intensity is not below "
        "it, needs -z \n"
        "\t  \033[31;34m -0                     : clear intensities within 100 of the largest one "
        "\n"
        "\t  \033[31;35m -v                     : tell more about the run \n";
  return text + "\033[0m\n";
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
  const auto showFullUsage = [&] {
    if (hasFullUsage) showUsage(usageText(argv[0], true).c_str());
  };

  const std::vector<Option> options = {
      lenientOption('x', &s.rows),
      lenientOption('y', &s.columns),
      {'z', with(readSlices)},
      {'V', with(readVoxelSize)},
      {'v', &s.verbose},
      {'E', [&](const char *value) { s.swapBytes = numberOrZero<int>('E', value) == 0; }},
      {'1', showFullUsage},

      {'a', choose(Operation::maximum)},
      {'A', choose(Operation::merge)},
      {'r', choose(Operation::replace)},
      {'n', choose(Operation::keepWherePositive)},
      {'h', choose(Operation::fillZeros)},
      chooseWith(Operation::mask, lenientOption('m', &s.maskMode)),
      chooseWith(Operation::maskValue, lenientOption('M', &s.valueToMask, &s.maskedValue)),
      {'b', [&] { chooseBiasCorrection(s); }},
      chooseWith(Operation::scaledDifference, lenientOption('s', &s.differenceScale)),
      chooseWith(Operation::relativeDifference, {'d', with(readAgeDifference)}),

      chooseWith(Operation::threshold,
                 lenientOption('T', &s.lowThreshold, &s.highThreshold, &s.lowerValue,
                               &s.middleValue, &s.higherValue)),
      chooseWith(Operation::subtractAbove, {'w', with(readSubtrahend)}),
      {'i', choose(Operation::reverseIntensity)},
      chooseWith(Operation::keepLabels, {'l', with(readLabels)}),
      chooseWith(Operation::deleteLabel, lenientOption('D', &s.deletedLabel)),
      chooseWith(Operation::meanUnderMask, lenientOption('R', &s.maskedValue)),
      {'0', choose(Operation::clearNearMaximum)},
      {'Q', choose(Operation::equalise)},
      chooseWith(Operation::fillHoles, {'f', [](const char *) {}}),

      chooseWith(Operation::shift, {'S', with(readShift)}),
      chooseWith(Operation::reorient, {'O', with(readOrientation)}),
      chooseWith(Operation::flip, lenientOption('F', &s.flipCode)),

      chooseWith(Operation::changeSliceCount, {'C', with(readSliceCount)}),
      chooseWith(Operation::empty, lenientOption('e', &s.sliceCount)),
      chooseWith(Operation::pickSlices, {'P', with(readPickRange)}),
      chooseWith(Operation::pad, lenientOption('p', &s.padRows, &s.padColumns)),
      chooseWith(Operation::cut, lenientOption('c', &s.cutRows, &s.cutColumns, &s.cutRowOffset,
                                               &s.cutColumnOffset)),

      chooseWith(Operation::smooth, {'g', with(readSmoothingWidth)}),
      chooseWith(Operation::scaleIntensity, {'Z', with(readIntensityScale)}),
  };
  readCommandLine(argc, argv, 3, usageText(argv[0], isHelpWanted).c_str(), options,
                  UnknownOption::showsUsage);
  s.original = argv[1];
  s.partner = argv[2];
  s.output = argv[3];
  return s;
}
