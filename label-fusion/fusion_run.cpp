/*
 * Prepares the input of a label fusion and reports its outcome. prepareFusion fills one FusionRun
 * with the settings, the target and the atlases, and the later steps change it in place: closing,
 * registration, selection, histogram matching, mask and conversion to floats. Their order matters,
 * since each step works on the volumes that the earlier ones left behind. Settings, file names and
 * histograms are checked before the slow registration begins. The caller then computes new labels
 * and passes them with the same FusionRun to finishFusion, which compares them with the target's
 * labels.
 */
#include "label-fusion/fusion_run.h"

#include <algorithm>
#include <climits>
#include <cstdio>
#include <cstdlib>

#include "label-fusion/atlas_registration.h"
#include "label-fusion/intensities.h"
#include "label-fusion/parameter_file.h"
#include "label-fusion/whole_volume.h"
#include "lib/program/arguments.h"
#include "lib/program/fail.h"
#include "lib/volume/float_volume.h"
#include "lib/volume/histogram_match.h"
#include "lib/volume/volume_files.h"

namespace {

// Ties each key of the parameter file to a field of s, and lets readSettings fill the fields
// through these pointers. The table points into the local s, so it must not outlive this function.
FusionSettings readFusionSettings(const std::string &path, bool withMethod) {
  FusionSettings s;
  std::vector<Setting> settings = {
      {"Image_X_Size", &s.Image_X_Size},
      {"Image_Y_Size", &s.Image_Y_Size},
      {"Image_Z_Size", &s.Image_Z_Size},
      {"AtlasNum", &s.AtlasNum},
      {"AtlasFiles", &s.AtlasFiles},
      {"AtlasPath", &s.AtlasPath},
      {"LabelFiles", &s.LabelFiles},
      {"LabelPath", &s.LabelPath},
      {"DilationRadius", &s.DilationRadius},
      {"PatchSize", &s.PatchSize},
      {"Sigma", &s.Sigma},
      {"SearchSize", &s.SearchSize},
      {"NeedNormalization", &s.NeedNormalization},
      {"NCC_Threshold", &s.NCC_Threshold},
      {"SparsenessLambda", &s.SparsenessLambda},
      {"NeedLinearReg", &s.NeedLinearReg},
      {"MultipleEstimationRadius", &s.MultipleEstimationRadius},
      {"TotalIter", &s.TotalIter},
      {"QuadticTermStrethness", &s.QuadticTermStrethness},
      {"SelectPercentage", &s.SelectPercentage},
      {"Q2L1L2Iterations", &s.Q2L1L2Iterations},
      {"NeedDeformableReg", &s.NeedDeformableReg},
      {"SaveRegResult", &s.SaveRegResult},
      {"MatchHistogram", &s.MatchHistogram},
      {"BestAtlasNum", &s.BestAtlasNum},
      {"QuadticTermStrethness_Second", &s.QuadticTermStrethness_Second},
      {"Demons_Sigma", &s.Demons_Sigma},
      {"Demons_Iterations", &s.Demons_Iterations},
      {"EmsampleTimes", &s.EmsampleTimes},
      {"EnsampleAtlasNum", &s.EnsampleAtlasNum},
      {"EnsampleBaseNum", &s.EnsampleBaseNum},
      {"ClosingRadius", &s.ClosingRadius},
  };
  // Without this entry PBL_Method stays empty, so the later comparisons with "JPBL" and "MV" are
  // false for a program that offers no choice of methods.
  if (withMethod) settings.push_back({"PBL_Method", &s.PBL_Method});
  readSettings(path, settings);
  return s;
}

// Ends the program at the first setting that the later steps can't work with, and merely warns
// about those that give a poor result. It isn't read-only: it also brings Demons_Iterations to its
// fixed length, so it must run before printSettings.
void checkSettings(const char *path, FusionSettings &s, const std::vector<std::string> &methods) {
  // Joint fusion needs at least one subset with at least one atlas.
  const int atLeastOne = methods.empty() || s.PBL_Method == "JPBL";
  // The settings are radii, so a neighbourhood has (2 * radius + 1)^3 voxels. A radius of 600
  // gives 1201^3 = 1732323601, which is below the largest 32-bit int, 2147483647.
  constexpr int widest = 600;  // the number of voxels in a neighbourhood must fit into an int
  const struct {
    // Rows without a fourth value have no upper limit. AtlasNum starts at 2 because it includes
    // the target, and at least one atlas must remain besides it.
    const char *key;
    int value, least, most = INT_MAX;
  } ranges[] = {
      {"Image_X_Size", s.Image_X_Size, 1},
      {"Image_Y_Size", s.Image_Y_Size, 1},
      {"Image_Z_Size", s.Image_Z_Size, 1},
      {"AtlasNum", s.AtlasNum, 2},
      {"BestAtlasNum", s.BestAtlasNum, 1},
      {"PatchSize", s.PatchSize, 0, widest},
      {"SearchSize", s.SearchSize, 0, widest},
      {"MultipleEstimationRadius", s.MultipleEstimationRadius, 0, widest},
      {"EmsampleTimes", s.EmsampleTimes, atLeastOne},
      {"TotalIter", s.TotalIter, s.PBL_Method == "JPBL" ? 1 : INT_MIN},
      {"EnsampleAtlasNum", s.EnsampleAtlasNum, atLeastOne},
      {"EnsampleBaseNum", s.EnsampleBaseNum, 0},
  };
  for (const auto &range : ranges)
    if (range.value < range.least || range.value > range.most)
      fail("%s: %s = %d is out of range", path, range.key, range.value);
  if (s.Sigma < 0) fail("%s: Sigma = %g is below 0", path, s.Sigma);

  // Counts the names up to the first empty one, so names after a gap don't count: "a.img", "",
  // "c.img" counts as 1 and fails if AtlasNum is 2. This ensures that readAtlas finds a name at
  // each index below AtlasNum.
  for (const auto &[key, files] :
       {std::pair("AtlasFiles", &s.AtlasFiles), {"LabelFiles", &s.LabelFiles}}) {
    const int count = std::find(files->begin(), files->end(), "") - files->begin();
    if (count < s.AtlasNum)
      fail("%s: AtlasNum = %d, but %s lists %d files", path, s.AtlasNum, key, count);
  }
  // Missing iteration counts become 0 and surplus ones are dropped: 10, 5 becomes 10, 5, 0.
  // printSettings reads the entries 0 to 2 without a check of its own.
  s.Demons_Iterations.resize(3);
  if (s.NeedDeformableReg && !s.NeedLinearReg)
    fail("%s: NeedDeformableReg also requires NeedLinearReg = yes", path);

  if (atLeastOne && s.SelectPercentage > 1)
    warn("%s: SelectPercentage = %g keeps all patches. It is a fraction: for 10%%, write 0.1", path,
         s.SelectPercentage);
  if (methods.empty() && s.TotalIter < 1)
    warn("%s: TotalIter = %d, so the result has no labels. Set it to 1 or more", path, s.TotalIter);
  // An empty list of methods means that the calling program has just one, so there is no name to
  // check.
  if (methods.empty() || std::count(methods.begin(), methods.end(), s.PBL_Method)) return;
  std::string list;
  for (const std::string &method : methods) list += (list.empty() ? "" : ", ") + method;
  fail("%s: PBL_Method is \"%s\", not one of %s", path, s.PBL_Method.c_str(), list.c_str());
}

// Prints the settings before checkEnsemble can end the program, so the user sees the values that
// it rejects.
void printSettings(const FusionSettings &s) {
  printf("Image size = [%d %d %d]\n", s.Image_X_Size, s.Image_Y_Size, s.Image_Z_Size);
  printf("Atlas Num = %d  DilationRadius = %d Sigma = %f NCC_T = %f\n", s.AtlasNum,
         s.DilationRadius, s.Sigma, s.NCC_Threshold);
  printf("Preselection Criteria = %f  SparsenessLambda = %f\n  Q2L1L2Iterations=%d\n",
         s.NCC_Threshold, s.SparsenessLambda, s.Q2L1L2Iterations);
  printf("Patch size = %d  search size = %d SelectionPercentage = %f\n", s.PatchSize, s.SearchSize,
         s.SelectPercentage);
  if (s.NeedNormalization) puts("Need patch normalization.");
  printf("Sparseness lambda = %f  QuadtricTermStrengness = %f QuadtricTermStrength_Second = %f\n",
         s.SparsenessLambda, s.QuadticTermStrethness, s.QuadticTermStrethness_Second);
  printf("Total iteration number is %d\n", s.TotalIter);
  if (s.SaveRegResult) puts("will save the temporary registration result.");
  if (s.MatchHistogram) puts("will perform histogram matching.");
  printf("Best atlas number is %d\n", s.BestAtlasNum);
  printf("Demons parameters: -s %f -i %dx%dx%d\n", s.Demons_Sigma, s.Demons_Iterations[0],
         s.Demons_Iterations[1], s.Demons_Iterations[2]);
  printf("ensample times = %d with number %d  and basenum %d\n", s.EmsampleTimes,
         s.EnsampleAtlasNum, s.EnsampleBaseNum);
}

// Enforces EnsampleBaseNum <= EnsampleAtlasNum <= BestAtlasNum, where equal values are allowed.
void checkEnsemble(const char *path, const FusionSettings &s) {
  if (s.BestAtlasNum < s.EnsampleAtlasNum) {
    puts("ensmaple atlas num > best atlas num.");
    fail("%s: BestAtlasNum = %d is below EnsampleAtlasNum = %d", path, s.BestAtlasNum,
         s.EnsampleAtlasNum);
  }
  if (s.EnsampleAtlasNum < s.EnsampleBaseNum) {
    puts("ensample atlas num < basenum");
    fail("%s: EnsampleAtlasNum = %d is below EnsampleBaseNum = %d", path, s.EnsampleAtlasNum,
         s.EnsampleBaseNum);
  }
  // The target is one of the AtlasNum entries. With AtlasNum = 10 there are 9 atlases, so
  // BestAtlasNum = 9 passes silently and 10 gives the warning. The run can go on, because
  // selectAtlases copes with an atlas that is chosen repeatedly.
  if (s.BestAtlasNum >= s.AtlasNum)
    warn(
        "%s: BestAtlasNum = %d, but there are only %d atlases besides the image to label; the "
        "worst one votes several times",
        path, s.BestAtlasNum, s.AtlasNum - 1);
}

// Shared by requireHistograms and matchHistograms, so that the early check builds its histograms
// with the same options as the later matching.
GreyShares histogramOf(const Atlas &atlas) {
  return makeHistogram(atlas.image, atlas.imageName, EqualValues::dropped);
}

// False if the atlas image is all zeros. Such an image has no histogram to match, so it is left
// unchanged.
bool hasGreys(const Atlas &atlas) {
  return std::any_of(atlas.image.begin(), atlas.image.end(), [](int voxel) { return voxel != 0; });
}

// Checks the histograms early: otherwise a missing one would end the run after hours of
// registration.
void requireHistograms(const FusionRun &run) {
  // The results are dropped, as the calls matter just for their failures. The target gets no
  // hasGreys test because matchHistograms needs its histogram in any case, while all-zero atlases
  // are skipped in both places.
  histogramOf(run.target);
  for (const Atlas &atlas : run.atlases)
    if (hasGreys(atlas)) histogramOf(atlas);
}

// Reads an atlas and prints its two file names, each after its title.
Atlas readAtlas(const FusionSettings &s, int number, const std::string &imageTitle,
                const std::string &labelTitle) {
  // The name is printed before the file is read, so a failure can be traced to the last name
  // shown.
  auto read = [&](const std::string &title, const std::string &name) {
    printf("%s%s\n", title.c_str(), name.c_str());
    return readWholeVolume<unsigned char>(name, s.Image_X_Size, s.Image_Y_Size, s.Image_Z_Size);
  };
  // Path and name are joined without a separator, so a folder must end with its own slash:
  // "atlases" and "a.img" would give "atlasesa.img". `number` counts from 0.
  Atlas atlas = {s.AtlasPath + s.AtlasFiles[number], s.LabelPath + s.LabelFiles[number], {}, {}};
  atlas.image = read(imageTitle, atlas.imageName);
  atlas.labels = read(labelTitle, atlas.labelName);
  return atlas;
}

// Warns if an atlas has a label that the target's file lacks. Only majority voting keeps it.
void warnAboutLostLabels(const FusionRun &run) {
  // Label 0 is the background and needs no class. For other labels, an entry of 0 in classOf means
  // that the target's file doesn't contain them.
  for (const Atlas &atlas : run.atlases)
    for (unsigned char label : atlas.labels)
      if (label && !run.classes.classOf[label]) {
        warn(
            "%s: does not contain label %d. The program only looks for labels that occur in this "
            "file: for a new image, use the label file of an atlas instead",
            run.target.labelName.c_str(), label);
        // One warning is enough: the advice is the same for further labels, and the volumes hold a
        // great many voxels.
        return;
      }
}

// Splits the list into the target and the atlases. atlas_id counts from 1 and the file lists from
// 0, hence the subtraction.
void readInput(int atlas_id, FusionRun &run) {
  for (int i = 0; i < run.settings.AtlasNum; i++) {
    if (i == atlas_id - 1) continue;
    // Numbers the atlases by their position in run.atlases, not in the parameter file. If atlas_id
    // is 2 and AtlasNum is 4, the entries 1, 3 and 4 are shown as #1, #2 and #3.
    const std::string title = "#" + std::to_string(run.atlases.size() + 1) + ": ";
    run.atlases.push_back(readAtlas(run.settings, i, title, title));
  }
  run.target = readAtlas(run.settings, atlas_id - 1, "Ref:  ", "Lab:  ");
  if (run.settings.MatchHistogram) requireHistograms(run);
  // The classes come from the target's labels alone, and warnAboutLostLabels needs them, so this
  // must come first.
  run.classes = ClassTables(run.target.labels);
  if (run.settings.PBL_Method != "MV") warnAboutLostLabels(run);
}

// Ends the program if it would overwrite its input: users may name results of an earlier run as
// atlases.
void keepAtlases(const FusionRun &run, bool iterates) {
  // Compares names, not contents, so it needs the names that readInput has stored and must run
  // before anything is written. A new output file with a fixed name has to be added to the list of
  // results here.
  const FusionSettings &s = run.settings;
  std::vector<std::string> inputs = {run.target.imageName, run.target.labelName}, results;
  for (const Atlas &atlas : run.atlases)
    inputs.insert(inputs.end(), {atlas.imageName, atlas.labelName});
  // Adds the numbered names of one kind of result, counting from 1: a count of 3 for "BestAtals-"
  // gives BestAtals-1.img to BestAtals-3.img. A count below 1 adds nothing.
  const auto add = [&](bool isWritten, const char *name, int count) {
    for (int i = 1; isWritten && i <= count; i++)
      results.push_back(name + std::to_string(i) + ".img");
  };
  // AtlasNum is one more than the number of atlases in the run. The extra name can do no more than
  // make the check stricter.
  for (const char *name : {"__deform-", "_DeformRegResult_", "_DeformRegResult_Label_"})
    add(s.NeedDeformableReg, name, s.AtlasNum);
  add(s.SaveRegResult, "BestAtals-", s.BestAtlasNum);
  add(iterates, "IntermediateResult-", s.TotalIter);
  if (s.SaveRegResult) results.push_back("NormalizedSubject.img");
  keepInputs(inputs, results);
}

// Changes the target's known labels as well as those of the atlases. The selection and the final
// report therefore measure the overlap with the closed labels, not with those in the file.
void closeLabels(FusionRun &run) {
  puts("Doing the closing...");
  const int radius = run.settings.ClosingRadius;
  LabelClosing(run.target.labels, radius, run.classes);
#pragma omp parallel for schedule(dynamic)
  for (size_t i = 0; i < run.atlases.size(); i++)
    LabelClosing(run.atlases[i].labels, radius, run.classes);
}

// Keeps the atlases whose labels overlap most with those of the target.
void selectAtlases(FusionRun &run) {
  // Takes the list out of the run, so that the selected atlases can be put into run.atlases while
  // the candidates are still available.
  const std::vector<Atlas> atlases = std::move(run.atlases);
  // Has its full size before the parallel loop, so that each thread writes to its own element and
  // nothing is reallocated.
  std::vector<std::vector<float>> ratios(atlases.size());
#pragma omp parallel for schedule(dynamic)
  for (size_t i = 0; i < atlases.size(); i++)
    ratios[i] = ComputeDiceRatio(run.target.labels, atlases[i].labels, run.classes);
  puts("Initial Dice Ratio: ");
  std::vector<float> scores;
  for (size_t i = 0; i < atlases.size(); i++) {
    printf("Subject %d  Overall Ratio is %f\n", int(i + 1), meanOf(ratios[i]));
    // The score is the sum over the labels, while the printed value is the mean: ratios of 0.8 and
    // 0.6 score 1.4 and are shown as 0.7.
    scores.push_back(sumOf(ratios[i]));
  }
  puts("Best atlases: ");
  // A moved-from vector has an unspecified state, so it is emptied explicitly before it is filled
  // again.
  run.atlases.clear();
  for (int i : SelectBestAtlases(scores, run.settings.BestAtlasNum)) {
    printf("%d --> %f\n", i, meanOf(ratios[i]));
    // The volumes are copied, not moved, because the same index can occur again if BestAtlasNum
    // exceeds the number of atlases. A move would leave nothing for the second use. The floats
    // stay empty until makeFloats.
    run.atlases.push_back({atlases[i].imageName, atlases[i].labelName, atlases[i].image.copy(),
                           atlases[i].labels.copy()});
  }
}

// Changes the atlases' intensities so that their histograms match that of the target.
void matchHistograms(FusionRun &run) {
  constexpr float maximalScale = 2.5;
  // The target is the fixed reference and isn't changed itself. Atlas images are changed in place,
  // so makeFloats must run afterwards to pick up the new intensities.
  const GreyShares target = histogramOf(run.target);
  for (Atlas &atlas : run.atlases)
    if (hasGreys(atlas)) applyMap(atlas.image, findMap(histogramOf(atlas), target, maximalScale));
}

// Fills the floats of the target and the atlases with one and the same conversion, since patches
// of normalised and plain intensities couldn't be compared.
void makeFloats(FusionRun &run) {
  const bool normalised = run.settings.NeedNormalization;
  if (normalised) puts("Normalize intensity value...");
  const auto convert = normalised ? NormalizedIntensityImage : toFloats<unsigned char>;
#pragma omp parallel for schedule(dynamic)
  for (size_t i = 0; i < run.atlases.size(); i++)
    run.atlases[i].floats = convert(run.atlases[i].image);
  run.target.floats = convert(run.target.image);
  puts("Normalization DONE.");
}

}  // namespace

// The pointers refer to elements of `atlases` and become invalid when that vector is destroyed or
// reallocated. They keep its order.
std::vector<const Bytes *> imagesOf(const std::vector<Atlas> &atlases) {
  std::vector<const Bytes *> images;
  for (const Atlas &atlas : atlases) images.push_back(&atlas.image);
  return images;
}
// The same lifetime rule as for imagesOf applies.
std::vector<const Bytes *> labelsOf(const std::vector<Atlas> &atlases) {
  std::vector<const Bytes *> maps;
  for (const Atlas &atlas : atlases) maps.push_back(&atlas.labels);
  return maps;
}

FusionRun prepareFusion(int argc, char **argv, const std::string &programFolder,
                        const std::vector<std::string> &methods) {
  puts("parsing the command");
  printForHelp(
      "The volume to label is number atlas_id (from 1) of the AtlasFiles in parm_file; the others "
      "are the atlases. Writes the labels to labeled_image, one byte per voxel, and their overlap "
      "with the volume's known labels, from LabelFiles, to report_file. guide/fusion.md contains a "
      "complete parm_file");
  // argc includes the program's name, so 5 means that all four arguments are there. Just in that
  // case is labeled_image used; otherwise resultName stays empty and finishFusion writes no
  // volume.
  const int count = argc == 5 ? 4 : 3;
  requireArguments(withoutSurplus(argc, argv, count), argv, count,
                   "Usage: %s parm_file report_file atlas_id [labeled_image]\n");
  FusionRun run;
  run.reportName = argv[2];
  if (argc == 5) run.resultName = argv[4];
  // A reference into the run, so the assignment below stores the settings there for all later
  // steps.
  FusionSettings &s = run.settings;
  s = readFusionSettings(argv[1], !methods.empty());
  checkSettings(argv[1], s, methods);
  // atoi returns 0 for text that doesn't start with a number, which the lower limit then rejects.
  // The upper limit keeps atlas_id - 1 within the file lists, whose length checkSettings has
  // tested.
  const int atlas_id = atoi(argv[3]);
  if (atlas_id < 1 || atlas_id > s.AtlasNum)
    fail("atlas_id %s is not a number from 1 to %d", argv[3], s.AtlasNum);
  printSettings(s);
  checkEnsemble(argv[1], s);

  printf("the radius for closing is %d\n", s.ClosingRadius);
  readInput(atlas_id, run);
  // An empty list of methods marks the program that works in passes and writes an intermediate
  // result after each of them.
  keepAtlases(run, methods.empty());
  // Tests the output files now, so that a wrong path doesn't surface after the registration.
  requireWritable(run.reportName);
  if (!run.resultName.empty()) requireWritable(run.resultName);
  printf("totally %d ROIs\n", run.classes.count());
  for (int m = 1; m < run.classes.count(); m++) printf("#%d--->%d\n", m + 1, run.classes.labels[m]);

  if (s.ClosingRadius > 0) closeLabels(run);
  // Must precede the selection, which compares labels voxel by voxel and so needs the atlases in
  // the target's position.
  registerAtlases(s, run.target, programFolder, run.atlases);
  selectAtlases(run);
  // Comes after the selection, so no time is spent on atlases that have been discarded.
  if (s.MatchHistogram) matchHistograms(run);
  puts("Histogram matching done.");
  // Built from the labels of the selected atlases, not from the target's, whose labels serve to
  // judge the result.
  run.mask = GetEnlargedMask(labelsOf(run.atlases), s.DilationRadius);
  makeFloats(run);
  // Saves the floats, so the files show the intensities that the fusion works with, after any
  // matching and normalisation. The names must agree with those in keepAtlases.
  if (s.SaveRegResult) {
    for (size_t i = 0; i < run.atlases.size(); i++)
      WriteImg("BestAtals-" + std::to_string(i + 1) + ".img", run.atlases[i].floats);
    WriteImg("NormalizedSubject.img", run.target.floats);
  }
  return run;
}

void finishFusion(const FusionRun &run, const Bytes &result,
                  std::chrono::steady_clock::time_point start) {
  using std::to_string;
  // The ratios have no entry for class 0, the background, so class m is at index m - 1.
  const std::vector<float> ratios = ComputeDiceRatio(run.target.labels, result, run.classes);
  std::string report;
  for (int m = 1; m < run.classes.count(); m++)
    report += "#" + to_string(m) + " (" + to_string(run.classes.labels[m]) +
              ") = " + to_string(ratios[m - 1]) + "\n";
  report += "Overall Ratio is " + to_string(meanOf(ratios)) + "\n";
  fputs(report.c_str(), stdout);
  OutputFile(run.reportName).write(report.data(), report.size());
  if (!run.resultName.empty()) WriteImg(run.resultName, result);

  // `start` is chosen by the caller, so the time covers what ran since then. The duration is in
  // seconds: 90 are printed as 1.5 minutes.
  const std::chrono::duration<double> seconds = std::chrono::steady_clock::now() - start;
  printf("Work took %f min. time.\n", seconds.count() / 60);
  puts("DONE.");
}
