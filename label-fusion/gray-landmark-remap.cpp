// Maps the intensities of a 16-bit volume to the standard scale of a trained model.
#include <cstdio>
#include <cstdlib>
#include <string>

#include "label-fusion/parameter_file.h"
#include "label-fusion/whole_volume.h"
#include "lib/program/arguments.h"
#include "lib/program/command_line.h"
#include "lib/program/program_start.h"
#include "lib/volume/float_volume.h"
#include "lib/volume/grey_landmarks.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"

// The two percentages choose landmarks in the volume's own histogram. The other three values say
// where these landmarks and the mean between them are moved to.
struct Model {
  float lowerPercentage = 0, upperPercentage = 0;
  float low = 0, middle = 0, high = 0;  // new values of the landmarks
};

// Ends with status 1 even if the user asked for help. Callers rely on it not returning and have no
// code for that case.
[[noreturn]] void PrintUsage(const std::string &program) {
  printForHelp(
      "TrainResult.txt is a text file with the five lines Model_pc1 = 1, Model_pc2 = 99, Model_s1 "
      "= 0, Model_s2 = 4095 and Model_Mean = 2000, for example. The intensities at the percentiles "
      "Model_pc1 and Model_pc2 become Model_s1 and Model_s2, and the intensities between them that "
      "are above their mean are averaged, which gives the intensity that becomes "
      "Model_Mean.\nAlways give -v: the number of rows, columns and slices");
  fprintf(stderr,
          "Usage: %s InputImage(unsigned short) OutputImage (float) TrainResult.txt [options]\n"
          "\n[Options]\n"
          "\t -v <int,int,int>       : image size\n",
          program.c_str());
  exit(1);
}

// The zeros mark a size that hasn't been given, so the range check in readOptions also catches a
// missing -v.
struct Size {
  int X = 0, Y = 0, Z = 0;
};

Size readOptions(int argc, char **argv) {
  if (argc < 4) {
    puts("missing arguments. ");
    PrintUsage(argv[0]);
  }
  // The count alone doesn't reveal a missing name: "in.img -v 9,9,9" also gives argc = 4, but has
  // -v in the place of the second name.
  for (int i : {1, 2, 3})
    if (argv[i] == std::string("-v")) fail("a name is missing before -v; options follow the names");
  // Without a slash, find_last_of returns npos, and npos + 1 wraps to 0, so the whole path is kept
  // as the name.
  const std::string path = argv[0], name = path.substr(path.find_last_of("/\\") + 1);
  Size size;
  // An option and its value take two places, hence the step of 2.
  for (int i = 4; i < argc; i += 2) {
    if (std::string(argv[i]) != "-v") {
      warn("\nError: unknown option [%s].", argv[i]);
      PrintUsage(name);
    }
    if (i + 1 == argc) {
      warn("\nError: missing argument for option[%s].", argv[i]);
      PrintUsage(name);
    }
    readGivenNumbers('v', argv[i + 1], &size.X, &size.Y, &size.Z);
  }
  if (size.X < 1 || size.Y < 1 || size.Z < 1)
    fail("option -v: %d,%d,%d is not a valid volume size", size.X, size.Y, size.Z);
  return size;
}

Model readModel(const std::string &path) {
  constexpr size_t longestLine = 4094;
  Model model;
  readSettings(path,
               {{"Model_pc1", &model.lowerPercentage},
                {"Model_pc2", &model.upperPercentage},
                {"Model_s1", &model.low},
                {"Model_s2", &model.high},
                {"Model_Mean", &model.middle}},
               longestLine);
  return model;
}

void printLandmarks(const char *when, const HistogramLandmark &landmarks) {
  // The title is padded to 8 characters, so that the lines for "Before:" and "After:" align.
  printf("%-8s[%d %f %f %d]\n", when, landmarks.min, landmarks.low, landmarks.high, landmarks.max);
}

// Maps the volume's landmarks to those of the model. The map is linear on each side of the middle
// landmark, and continues beyond the outer ones.
void TransformIntensity(Volume<unsigned short> &volume, const HistogramLandmark &landmarks,
                        float middle, const Model &model) {
  // The caller must ensure low < middle < high, or these divisions could be by 0. With landmarks
  // 100, 300, 1100 and model values 0, 2000, 4000, the slopes are 10 and 2.5: voxel 200 becomes
  // 1000 and voxel 700 becomes 3000.
  const float below = (model.low - model.middle) / (landmarks.low - middle);
  const float above = (model.high - model.middle) / (landmarks.high - middle);
  // Values beyond the outer landmarks can leave the 16-bit range. In the example above, voxel 50
  // gives -500, so the result is limited before it is stored.
  for (unsigned short &voxel : volume)
    voxel = limitToVoxel<unsigned short>((voxel - middle) * (voxel < middle ? below : above) +
                                         model.middle);
}

int main(int argc, char **argv) {
  if (isHelpWanted) PrintUsage(argv[0]);
  puts("parsing the command");
  const Size size = readOptions(argc, argv);
  const Model model = readModel(argv[3]);
  printf("Image size: %dx%dx%d\n", size.X, size.Y, size.Z);
  printf("Model_pc1 = %f Model_pc2=%f\n", model.lowerPercentage, model.upperPercentage);
  printf("Model_Mean = %f\n", model.middle);

  auto volume = readWholeVolume<unsigned short>(argv[1], size.X, size.Y, size.Z);
  const GreyCounts counts = countValues(volume);
  HistogramLandmark landmarks;
  GetMinMaxPercentile(counts, model.lowerPercentage, model.upperPercentage, landmarks);
  printLandmarks("Before:", landmarks);
  // Needs the landmarks from the call above, since the mean is limited to the intensities between
  // them.
  const float middle = GetMeanValue(counts, landmarks);
  // Written as a negation so that a NaN, for which every comparison is false, is rejected too.
  if (!(landmarks.low < middle && middle < landmarks.high))
    fail("%s: no middle landmark between %g and %g, the percentiles set in %s", argv[1],
         landmarks.low, landmarks.high, argv[3]);

  TransformIntensity(volume, landmarks, middle, model);
  // Measures the changed volume again for the printout alone; the output doesn't depend on it.
  GetMinMaxPercentile(countValues(volume), model.lowerPercentage, model.upperPercentage, landmarks);
  printLandmarks("After:", landmarks);
  // The file holds floats, but their values are whole numbers, since the transformed voxels were
  // stored as 16-bit integers.
  WriteImg(argv[2], toFloats(volume));
  puts("DONE.");
}
