/*
 * Prepares the images for several programs: the constructor takes the command line, and
 * alignImages() turns the listed images into matched and then aligned files. The first image is
 * the reference for both steps. The steps are linked by file names, so each needs the files of the
 * one before, and the output names are checked against the inputs before anything is written.
 */
#include "atlas/alignment.h"

#include "atlas/subject_folder.h"
#include "lib/image/float_image.h"
#include "lib/program/arguments.h"
#include "lib/program/fail.h"
#include "lib/program/files.h"

AlignmentArguments::AlignmentArguments(int argc, char **argv) {
  readLabelledArguments(argc, argv, "Parameter Error!",
                        {{"Number of Images: ", &images, 1},
                         {"Image List: ", &list},
                         {"Number of Iterations in Low Res: ", &iterations[0]},
                         {"Number of Iterations in Mid Res: ", &iterations[1]},
                         {"Number of Iterations in High Res: ", &iterations[2]},
                         {"Number of Iterations for Refinement: ", &refinements},
                         {"With Affine Registration First? (0,1) ", &affine}});
  if (affine != 0 && affine != 1)
    warn("With Affine Registration First? %d counts as 0: the images are not registered", affine);
}

void alignImages(const AlignmentArguments &arguments, const AlignmentRules &rules,
                 ImageCommands &commands) {
  const std::vector<std::string> names =
      readNames(arguments.list, rules.wholeList ? toTheEnd : arguments.images);
  const int count = int(names.size());
  if (count == 0) fail("%s: lists no images", arguments.list.c_str());
  const auto matched = [](int i) { return "Atlas" + std::to_string(i) + "_M"; };
  const auto aligned = [&](int i) { return "Affine_" + matched(i); };

  std::vector<std::string> inputs = names, results = {"AffineList.txt"};
  inputs.push_back(arguments.list);
  std::vector<std::string> images = rules.results;
  for (int i = 1; i <= count; i++) images.insert(images.end(), {matched(i), aligned(i)});
  for (const std::string &image : images)
    for (const std::string &file : pairOf(image)) results.push_back(file);
  // Has to come before the first write below: the results have fixed names in the current folder,
  // and the list may name files left there by an earlier run.
  keepInputs(inputs, results);

  const std::string reference = matched(1) + ".img";
  // The first image skips tone-curve-align because the others are matched to it. It is only
  // rewritten as floats, under the name that flirt later gets as -ref.
  writeFloatImage(reference, readFloatImage<3>(names[0]));
  for (int i = 2; i <= count; i++)
    commands.run(
        {{"tone-curve-align", names[0], names[i - 1], matched(i) + ".img"}, pairOf(matched(i))});
  writeNames("AffineList.txt", count, [&](int i) { return aligned(i) + ".img"; });
  if (count != arguments.images)
    fail("%s: lists %d images, not %d", arguments.list.c_str(), count, arguments.images);

  for (int i = 1; i <= count; i++) {
    if (rules.announces) puts("Transforming...");
    if (arguments.affine != 1) {
      commands.copyPair(matched(i), aligned(i));
      continue;
    }
    puts("Performing Affine Registration...");
    const std::string matrix = "AffineMatrix" + std::to_string(i) + "to1.mat",
                      image = matched(i) + ".img", output = aligned(i) + ".img";
    // Searches up to 20 degrees either way about each axis and fits 12 parameters, a full affine
    // transform. The least squares cost compares intensities directly, so it relies on the
    // matching done above.
    commands.run(
        {{rules.flirt, "-ref",  reference, "-in",       image,     "-omat",     matrix, "-out",
          output,      "-bins", "256",     "-cost",     "leastsq", "-searchrx", "-20",  "20",
          "-searchry", "-20",   "20",      "-searchrz", "-20",     "20",        "-dof", "12"},
         pairOf(aligned(i))});
  }
}
