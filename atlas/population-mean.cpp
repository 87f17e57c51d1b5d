// Repeatedly registers a group of images to their mean, and computes a new mean from the results.
// Built twice, with and without a final B-spline registration.
#include "atlas/alignment.h"
#include "atlas/mean_registration.h"
#include "atlas/subject_folder.h"
#include "lib/image/float_image.h"
#include "lib/image/guard.h"
#include "lib/program/arguments.h"
#include "lib/program/files.h"

namespace {

// Besides the final registration, this decides how flirt is called: by its bare name in the build
// with splines, and from the current folder in the other.
constexpr bool splines = SPLINES;

// Passes count from 0 but the names from 1, so pass 0 gives AVG_Iter1. The ending is left off,
// because callers need the name both with and without one.
std::string meanOf(int pass) {
  return "AVG_Iter" + std::to_string(pass + 1);
}

// Writes the mean of the listed images to AVG_Iter<pass + 1> and CurrentMeanImage.
void renewMean(const std::string &list, int pass, ImageCommands &commands) {
  const std::string mean = meanOf(pass) + ".img";
  // Without a new mean, the next registrations would silently use the old one, so a failure ends
  // the program here.
  if (!commands.run({{"mean-volume-list", list, mean}, {mean}, readNames(list)})) exit(1);
  // The mean of each pass keeps its own name, while the registrations read the fixed name
  // CurrentMeanImage, which is overwritten.
  writeFloatImage("CurrentMeanImage.hdr", readFloatImage<3>(mean));
}

// Starts again from the affinely aligned images, not from the results of the Demons passes, and
// replaces those results under the same names.
void registerBySplines(int images, ImageCommands &commands) {
  for (int i = 1; i <= images; i++) {
    const std::string image = std::to_string(i);
    commands.run({{"elastix", "-f", "CurrentMeanImage.img", "-m", "Affine_Atlas" + image + "_M.img",
                   "-out", "./", "-p", "parameters_BSpline_3D.txt"},
                  {"result.0.img", "result.0.hdr", "TransformParameters.0.txt"}});
    // Each elastix run writes to the same two names, so both must be copied before the next image
    // overwrites them.
    commands.copyPair("result.0", "Aligned_Atlas" + image);
    commands.copy("TransformParameters.0.txt", "TransformParameters_Img" + image + ".txt");
  }
}

void makeMean(const AlignmentArguments &arguments, ImageCommands &commands) {
  if (splines) InputFile("parameters_BSpline_3D.txt");  // elastix reads it at the very end
  keepInputs({arguments.list}, {"UpdateList.txt"});
  std::vector<std::string> results = {"CurrentMeanImage", "result.0"};
  for (int i = 1; i <= arguments.images; i++)
    results.push_back("Aligned_Atlas" + std::to_string(i));
  for (int pass = 0; pass <= arguments.refinements; pass++) results.push_back(meanOf(pass));
  // Later steps need what this leaves behind: AffineList.txt for the first mean, and
  // Affine_Atlas1_M and so on as the moving images of every pass.
  alignImages(arguments, {splines ? "flirt" : "./flirt", splines, true, results}, commands);
  renewMean("AffineList.txt", 0, commands);
  puts("After Getting the Current GroupMean Image");

  // The listed images need not exist yet. The list is only read when a pass has written them and
  // their mean is renewed.
  writeNames("UpdateList.txt", arguments.images,
             [](int i) { return "Aligned_Atlas" + std::to_string(i) + ".img"; });
  const std::string iterations =
      arguments.iterations[0] + "x" + arguments.iterations[1] + "x" + arguments.iterations[2];
  MeanRegistration registration;
  registration.program = "DemonsRegistrationOld";
  registration.firstImage = 1;
  registration.lastImage = arguments.images;
  registration.lastPass = arguments.refinements;
  registration.smoothing = 2.5;
  // The smoothing reaches 1.6 in the last pass. With 3 refinements the step is 0.3, and passes 0
  // to 3 use 2.5, 2.2, 1.9 and 1.6.
  registration.smoothingStep = (2.5 - 1.6) / arguments.refinements;
  registration.results = "Aligned_Atlas";
  registration.fields = "MField";
  // Each pass resamples the affinely aligned image afresh, so interpolation blur does not build
  // up. Progress is carried over by the field of the previous pass.
  registration.options = [&](const std::string &image, const std::string &result,
                             const std::string &smoothing,
                             const std::string &field) -> std::vector<std::string> {
    const std::string moving = "Affine_Atlas" + image + "_M.hdr";
    return {"-m", moving, "-o", result, "-O", field, "-i", iterations, "-s", smoothing, "-e"};
  };
  registration.renewMean = [&](int pass) { renewMean("UpdateList.txt", pass, commands); };
  registerToMean(registration, commands);
  // This must follow the Demons passes, since it needs their last mean and overwrites their
  // images. The mean is not renewed afterwards.
  if (splines) registerBySplines(arguments.images, commands);
}

}  // namespace

int main(int argc, char **argv) {
  printForHelp(
      "The list names one Analyze image per line. The results are the mean, CurrentMeanImage.img, "
      "and the registered images, Aligned_Atlas1.img and so on. Without affine registration, the "
      "images must already be aligned");
  if (splines)
    printForHelp(
        "At the end, elastix registers the images to the mean, as set up in "
        "parameters_BSpline_3D.txt, which must contain (ResultImageFormat \"img\")");
  else
    printForHelp(flirtInFolder);
  const AlignmentArguments arguments(argc, argv);
  ImageCommands commands;
  guarded({}, [&] { makeMean(arguments, commands); });
}
