// Improves a series of atlases, one per age, with the scans of many subjects. Built twice, with
// different programs for registering the series and for making the final atlases.
#include <cmath>

#include "atlas/commands.h"
#include "atlas/growth_study.h"
#include "atlas/image_sum.h"
#include "lib/image/guard.h"
#include "lib/program/arguments.h"
#include "lib/program/files.h"

namespace {

std::string seriesField(int atlas) {
  return "Field.1.img.1to" + std::to_string(atlas);
}

class GrowthTemplate {
 public:
  GrowthTemplate(const GrowthSettings &settings, const std::vector<Subject> &subjects)
      : settings_(settings),
        subjects_(subjects),
        commands_(settings.side, settings.slices),
        atlases_(int(settings.ages.size())) {}

  void run();

 private:
  void estimateField(const Subject &subject);
  void moveAtlas(const Subject &subject, const std::string &atlas);
  void warpScans(const Subject &subject, int atlas);
  std::string scanField(const Subject &subject, const Scan &scan);
  void averageScans(int atlas);
  void registerSeries();
  void makeFinalAtlases();

  // Returns the file of the field from one atlas to another. If there is none yet, the field is
  // composed and written to `scratch`.
  std::string fieldBetween(int from, int to, const std::string &scratch);
  std::string subjectField(const Subject &subject) const {
    return subject.folder.name() + "Fi" + pass_;
  }
  std::string warpedScan(int atlas, size_t number) const {
    return settings_.ageTexts[atlas - 1] + "M" + pass_ + std::to_string(number);
  }
  // Headers of all scans warped to an atlas in this pass.
  std::vector<std::string> warpedScans(int atlas) const {
    std::vector<std::string> headers;
    for (size_t i = 0; i < weights_[atlas - 1].size(); i++)
      headers.push_back(warpedScan(atlas, i) + ".hdr");
    return headers;
  }

  const GrowthSettings &settings_;
  const std::vector<Subject> &subjects_;
  VolumeCommands commands_;
  const int atlases_;
  // The number of the current pass, and the prefix of the current atlases' file names.
  std::string pass_, series_ = "IniAtlas";
  std::vector<std::vector<double>> weights_;  // per atlas: weights of the scans warped in this pass
};

void GrowthTemplate::run() {
  for (int pass = 0; pass <= settings_.lastPass; pass++) {
    pass_ = std::to_string(pass);
    printf("---------------------- Iteration %d ------------------------\n", pass);
    weights_.assign(atlases_, {});

    puts("---------------- Estimating Fi for Each Subject -----------------");
    std::vector<std::string> means;
    for (const Subject &subject : subjects_) means.push_back(subject.folder.ownFile("MeanT1.img"));
    commands_.run({{"timepoint-mean-t1", settings_.subjects, settings_.side, settings_.slices,
                    settings_.bandwidth, settings_.cutOff},
                   means});
    for (const Subject &subject : subjects_)
      if (subject.takesPart) estimateField(subject);
    puts("-------------- Finish Estimating Fi for each Subject -----------------");

    puts("----------------- Begin to Update the Atlas ----------------------");
    for (const Subject &subject : subjects_)
      for (int u = 1; u <= atlases_ && subject.takesPart; u++) warpScans(subject, u);
    series_ = "4DAtlas" + pass_;
    for (int u = 1; u <= atlases_; u++) averageScans(u);
    puts("----------------------- Finish Updating the Atlas ----------------------------");

    puts(
        "-------------------------- Updating Chi for Each Subject -------------------------------");
    registerSeries();
  }
  makeFinalAtlases();
}

// Warps the nearest atlas to the subject's age and registers the subject's mean image to it.
void GrowthTemplate::estimateField(const Subject &subject) {
  const std::string name = subject.folder.name();
  std::string image = subject.folder.ownFile("MeanT1.img");
  if (subject.referenceScan > 1) {
    commands_.warp(subject.folder.file(seriesField(subject.referenceScan) + ".reverse"), image,
                   name + "MeanR");
    image = name + "MeanR.img";
  }
  const std::string atlas = registeredVolume(series_, subject.nearest);
  if (subject.direction() == 0) {
    commands_.copy(atlas, "TargetAtlas.img");
    commands_.writeHeader("TargetAtlas");
  } else {
    moveAtlas(subject, atlas);
  }
  const std::string field = subjectField(subject) + ".mhd";
  commands_.run({{"DemonsRegistration", "-f", "TargetAtlas.img", "-m", image, "-s", "3", "-o",
                  "DemonOut.hdr", "-e", "-O", field},
                 {field}});
}

// Warps the nearest atlas to the subject's age, by a fraction of the field between the atlases
// before and after this age.
void GrowthTemplate::moveAtlas(const Subject &subject, const std::string &atlas) {
  const std::string field =
      fieldBetween(subject.nearest - subject.direction(), subject.nearest, "TargetField");
  if (field != "TargetField") commands_.copy(field, "TargetField");
  const std::string share = numberText(std::abs(subject.distance) / settings_.timeStep);
  commands_.run({{"displacement-thinning", "TargetField", settings_.side, settings_.slices, share,
                  "SampledTargetField"},
                 {"SampledTargetField"}});
  commands_.warp("SampledTargetField", atlas, "TargetAtlas");
  const std::string kept = subject.folder.name() + "SampledField";
  commands_.copy("SampledTargetField", kept);
  commands_.run(
      {{"warp-inverter", kept, kept + ".reverse", "-X", settings_.side}, {kept + ".reverse"}});
}

std::string GrowthTemplate::fieldBetween(int from, int to, const std::string &scratch) {
  if (to == 1) return seriesField(from) + ".reverse";
  if (from == 1) return seriesField(to);
  commands_.compose(seriesField(to), seriesField(from) + ".reverse", scratch);
  return scratch;
}

// Warps the scans selected for an atlas to match it. Each field is composed in steps: from this
// atlas to the one nearest to the subject's age, to that atlas warped to the exact age, to the
// reference scan, and finally to the selected scan.
void GrowthTemplate::warpScans(const Subject &subject, int atlas) {
  const std::string name = subject.folder.name(), field = subjectField(subject) + "VORMEX",
                    toScan = name + "CMField";
  commands_.run({{"ConvertITKDemonToVORMEX", subjectField(subject) + ".mhd", field + ".mhd"},
                 {field + ".raw"}});
  const std::vector<Scan> &scans = subject.selected[atlas - 1];
  for (size_t i = 0; i < scans.size(); i++) {
    const std::string chain = settings_.ageTexts[atlas - 1] + name + "C" + std::to_string(i);
    commands_.compose(scanField(subject, scans[i]), field + ".raw", chain + "1.raw");
    if (subject.direction() > 0) puts("Sample Field Ind is 1");
    if (subject.direction() == 0)
      commands_.copy(chain + "1.raw", toScan);
    else
      commands_.compose(chain + "1.raw", name + "SampledField.reverse", toScan);

    if (atlas == subject.nearest)
      commands_.copy(toScan, chain + "2.raw");
    else
      commands_.compose(toScan, fieldBetween(atlas, subject.nearest, "TempSubField"),
                        chain + "2.raw");
    std::vector<double> &weights = weights_[atlas - 1];
    commands_.warp(chain + "2.raw", scans[i].image, warpedScan(atlas, weights.size()));
    weights.push_back(scans[i].weight);
  }
}

// Returns the file of the field from the subject's reference scan to another scan.
std::string GrowthTemplate::scanField(const Subject &subject, const Scan &scan) {
  const SubjectFolder &folder = subject.folder;
  if (subject.referenceScan == 1) {
    printf("%s With Time Point 1 Qualification\n", folder.name().c_str());
    return scan.field;
  }
  printf("%s NOT with Time Point 1 Qualification\n", folder.name().c_str());
  const std::string identity = folder.file("IdentityField"),
                    reference = folder.file(seriesField(subject.referenceScan));
  if (scan.field == identity) {
    puts("Pass Dangerous Check Point!!!");
    return reference + ".reverse";
  }
  if (scan.field == reference) return identity;
  commands_.compose(scan.field, reference + ".reverse", "ExtraComposeField");
  return "ExtraComposeField";
}

void GrowthTemplate::averageScans(int atlas) {
  const std::string name = series_ + "0" + std::to_string(atlas) + "_qmv";
  const std::vector<std::string> scans = warpedScans(atlas);
  if (commands_.missingOf(scans).empty()) {
    ImageSum mean;
    for (size_t i = 0; i < scans.size(); i++) mean.addWeighted(scans[i], weights_[atlas - 1][i]);
    writeFloatImage(name + "_float.hdr", mean.image());
  }
  commands_.exportBytes(name + "_float.img", name, scans);
}

void GrowthTemplate::registerSeries() {
  for (int u = 2; u <= atlases_; u++)
    for (const std::string &field : {seriesField(u), seriesField(u) + ".reverse"})
      commands_.copy(field, field + "." + pass_);
  commands_.registerSeries(SERIES, series_, atlases_, settings_.years, settings_.iterations,
                           "0.070");
}

void GrowthTemplate::makeFinalAtlases() {
  // Remove the surplus images of an earlier run that had more scans or passes: 70M110 is scan 10 of
  // pass 1, but also scan 0 of pass 11. Otherwise they would be averaged as well.
  for (int u = 1; u <= atlases_; u++) {
    size_t selected = 0;  // includes the scans of subjects who are left out
    for (const Subject &subject : subjects_) selected += subject.selected[u - 1].size();
    for (size_t i = weights_[u - 1].size(); i < selected || canOpen(warpedScan(u, i) + ".hdr"); i++)
      for (const std::string &file : pairOf(warpedScan(u, i))) remove(file.c_str());
  }
  std::vector<std::string> command = {POLISH, settings_.iterations, settings_.years};
  command.insert(command.end(), settings_.ageTexts.begin(), settings_.ageTexts.end());
  std::vector<std::string> scans;
  for (int u = 1; u <= atlases_; u++)
    for (const std::string &scan : warpedScans(u)) scans.push_back(scan);
  // Do not list the results: listed files are removed if the command fails. The called program
  // itself checks the atlas of each age, and good atlases must be kept even if another one fails.
  commands_.run({command, {}, scans});
}

}  // namespace

int main(int argc, char **argv) {
  if (std::string(POLISH) == "template-polish-quick") printForHelp(flirtInFolder);
  const GrowthSettings settings = readGrowthSettings(argc, argv);
  const std::vector<Subject> subjects = readSubjects(settings);
  for (const Subject &subject : subjects)
    printf("%g-----------%g      %d\n", subject.referenceAge, settings.ages[subject.nearest - 1],
           subject.direction());
  guarded({}, [&] { GrowthTemplate(settings, subjects).run(); });
}
