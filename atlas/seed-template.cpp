// Makes the initial atlas for an age, by repeatedly registering the scans selected for this age to
// their weighted mean. Built twice, with and without a first step that aligns the scans and matches
// their intensities.
#include "atlas/image_sum.h"
#include "atlas/mean_registration.h"
#include "atlas/subject_folder.h"
#include "lib/image/guard.h"
#include "lib/program/arguments.h"
#include "lib/program/fail.h"

namespace {

constexpr bool matches = MATCHES;

// Since passes are numbered from 0, an answer of 10 iterations means passes 0 to 10. The age stays
// text because it becomes part of file names exactly as typed.
struct Settings {
  int subjects, lastPass;
  std::string age;
  double smoothing;
};

struct Scan {
  std::string name;
  double weight;
};

// Joins the selections of all subjects into one list. A scan's position in it is its number in
// Img0, Out0 and Field0, so the order must not change afterwards. The list is never empty, because
// readSelection ends the program if no scan is selected.
std::vector<Scan> findScans(const Settings &settings) {
  const std::vector<SubjectFolder> subjects = findSubjects(settings.subjects, "../");
  const std::vector<SelectedScans> selection = readSelection(subjects, settings.age, "../");
  std::vector<Scan> scans;
  for (size_t n = 0; n < subjects.size(); n++)
    for (size_t i = 0; i < selection[n].images.size(); i++)
      scans.push_back({subjects[n].file(selection[n].images[i]), selection[n].weights[i]});
  return scans;
}

// Returns the weighted mean of the images <name>0, <name>1 and so on, one per scan.
FloatImage<3> weightedMean(const std::vector<Scan> &scans, const std::string &name) {
  ImageSum sum;
  for (size_t i = 0; i < scans.size(); i++)
    sum.addWeighted(name + std::to_string(i) + ".hdr", scans[i].weight);
  // The sum is not needed any more, so its voxels are handed over instead of being copied.
  return std::move(sum.image());
}

// Saves the scans as Img0, Img1 and so on and returns their weighted mean. The scans must have the
// same size, unless they are matched first: matching resamples them.
FloatImage<3> readScans(const std::vector<Scan> &scans, ImageCommands &commands) {
  const auto copyName = [](int i) { return "Img" + std::to_string(i) + ".hdr"; };
  const int count = int(scans.size());
  ImageSum sum;
  // Without matching, one read serves both purposes: addWeighted returns the image it has read,
  // which is then saved. With matching, the sum stays unused, because the scans are not comparable
  // yet.
  for (int i = 0; i < count; i++)
    writeFloatImage(copyName(i), matches ? readFloatImage<3>(scans[i].name)
                                         : sum.addWeighted(scans[i].name, scans[i].weight));
  if (!matches) return std::move(sum.image());

  // writeNames counts from 1 and the images from 0, hence i - 1: the first line is Img0.hdr.
  writeNames("ImgL.txt", count, [&](int i) { return copyName(i - 1); });
  std::vector<std::string> matched;
  // Matching replaces the saved copies under their own names, so both files of each pair are
  // listed as results of the command.
  for (int i = 0; i < count; i++)
    for (const std::string &file : pairOf("Img" + std::to_string(i))) matched.push_back(file);
  if (!commands.run(
          {{"equalize-twelve-dof", std::to_string(count), "ImgL.txt", "1", "1", "1", "1", "1"},
           matched}))
    exit(1);
  // The mean has to be read from the files again, since matching has changed the images.
  return weightedMean(scans, "Img");
}

void makeTemplate(const Settings &settings, ImageCommands &commands) {
  const std::vector<Scan> scans = findScans(settings);
  puts("Reading in all the images");
  FloatImage<3> mean = readScans(scans, commands);
  // FirstMeanImage keeps the starting point for comparison, while CurrentMeanImage is replaced
  // after each pass.
  writeFloatImage("FirstMeanImage.hdr", mean);
  writeFloatImage("CurrentMeanImage.hdr", mean);
  puts("After Obtaining the First Mean Image");

  MeanRegistration registration;
  registration.program = "DemonsRegistration";
  registration.firstImage = 0;
  // The number of the last image, not the count: 5 scans are numbered 0 to 4.
  registration.lastImage = int(scans.size()) - 1;
  registration.lastPass = settings.lastPass;
  registration.smoothing = settings.smoothing;
  // An initial factor of 3 with 10 iterations ends at 3 - 10 x 0.2 = 1 in pass 10. A factor of 2
  // would reach 0 there.
  registration.smoothingStep = 0.2;
  registration.results = "Out";
  registration.fields = "Field";
  registration.options = [](const std::string &image, const std::string &result,
                            const std::string &smoothing,
                            const std::string &field) -> std::vector<std::string> {
    return {"-m", "Img" + image + ".hdr", "-s", smoothing, "-o", result, "-O", field, "-e"};
  };
  // Assigns to the variable of makeTemplate, so that the mean of the latest pass is still at hand
  // when the atlas is written.
  registration.renewMean = [&](int pass) {
    mean = weightedMean(scans, "Out");
    writeFloatImage("CurrentMeanImage.hdr", mean);
    writeFloatImage("MeanImg" + std::to_string(pass) + ".hdr", mean);
  };
  registerToMean(registration, commands);
  // Written only after all passes. A failed registration ends the program earlier and leaves the
  // atlas of a previous run in place.
  writeFloatImage("../" + settings.age + "InitialAtlas.hdr", mean);
}

}  // namespace

int main(int argc, char **argv) {
  printForHelp(
      "Run kernel-coeff-scaler first. Run this program in a new folder next to the subjects' "
      "folders. For age 70, the result is ../70InitialAtlas.img. The smoothing factor is the sigma "
      "by which fields are smoothed, in voxels; it falls by 0.2 with each iteration: for 10 "
      "iterations, choose more than 2. The choice of 2 or 3 has no effect");
  if (MATCHES) {
    printForHelp("The atlas has the position and the intensities of the first selected scan");
    printForHelp(flirtInParent);
  }
  Settings settings;
  readLabelledArguments(argc, argv, "Parameter Error!",
                        {{"Number of Subjects: ", &settings.subjects, 1},
                         {"Number of Iterations: ", &settings.lastPass},
                         {"Run 2D or 3D (2 or 3): "},
                         {"Age of Interest: ", &settings.age},
                         {"Initial Smoothning Factor: ", &settings.smoothing}});
  ImageCommands commands;
  guarded({}, [&] { makeTemplate(settings, commands); });
}
