// Plans biopsy needles. Compiled as two programs: biopsy-plan-greedy places needles one by one, and
// biopsy-plan-packed can also improve the plan by a local search.
#include <algorithm>
#include <cmath>
#include <cstdint>

#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"
#include "seg-tools/biopsy.h"

using Needles = std::vector<Fvector3d>;

// The options are stored directly in the planner and the reader. The planner's other fields are
// set in main, and `reader.slices` is only known once the first sample has been read.
struct Settings {
  std::string atlasName, ResultedFile;
  GreedyPlanner planner;
  SampleReader reader;
  int Num_Prostates = 20;
  float NeedleRadius = 2;
  bool SmoothProbabilityFunction = false, OutputNeedlePositionsIntoProbImg = true,
       LocalSearch = false;

  // Fraction of the samples that are hit.
  float rate(int missed) const { return 1 - float(missed) / Num_Prostates; }
};

// In the program without the local search, the option -s is taken out of the list, so
// `LocalSearch` keeps its default, false.
void readCommandLine(int argc, char **argv, Settings &s) {
  readOptionLines(
      argc, argv, 1,
      "<atlas image>\n\tPlaces the needles one by one, each where the most samples missed so far "
      "have cancer. Writes row, column and slice of each, counted from 0, to PositionsOf_*.txt, "
      "and draws them into a copy of the atlas image, such as atlas.img.6needle.",
      without(SEARCHES ? "" : "s",
              {{'K', "number of needles; fewer are placed if these already hit all samples",
                &s.planner.needles, 0},
               {'M', "number of samples", &s.Num_Prostates, 1},
               s.reader.option(),
               {'R',
                "radius of a needle, in voxels; needles are small boxes: a radius of 2 gives 5 x 5 "
                "x 3 voxels",
                &s.NeedleRadius},
               ProbabilityMap::option(&s.SmoothProbabilityFunction),
               {'O', "don't write a copy of the atlas image with the needles",
                &s.OutputNeedlePositionsIntoProbImg, false},
               {Option('B',
                       [&](const char *value) { s.ResultedFile = SampleReader::firstWord(value); }),
                "prefix of the report's file name",
                {"<string>", ""}},
               {'s',
                "improve the plan: move needles as long as this hits more samples, and remove "
                "needles that are not needed; the report's name and first line still count these",
                &s.LocalSearch}}));
  s.atlasName = argv[1];
  printf(" NumNeddle=%d\n Num_Prostates=%d\n NeedleRadius=%f\n SmoothProbabilityFunction=%d\n",
         s.planner.needles, s.Num_Prostates, s.NeedleRadius, s.SmoothProbabilityFunction);
  printf(" OutputNeedlePositionsIntoProbImg=%d\n ResultedFile=%s\n",
         s.OutputNeedlePositionsIntoProbImg, s.ResultedFile.c_str());
  if (SEARCHES) printf(" LocalSearch=%d\n", s.LocalSearch);
  printf("\n");
}

// Reading the first sample also sets `s.reader.slices`. That is why the settings aren't const
// here, and why this must run before the probability map is made.
std::vector<Sample> readSamples(Settings &s) {
  std::vector<Sample> samples;
  for (int n = 0; n < s.Num_Prostates; n++) {
    if (SEARCHES) printf("%dth image!\n", n);
    samples.push_back(s.reader.read(n + 1));
  }
  if (SEARCHES) puts("all images have been input!");
  return samples;
}

// Replaces the position of a needle that the local search has removed.
constexpr Fvector3d removed = {-1000, -1000, -1000};
// Planned positions are voxel indices or (0,0,0), so a negative coordinate can only mean a removed
// needle. Removed needles stay in the list, so that the others keep their index and their row in
// the hit table. At ordinary radii, a box around -1000 reaches no voxel of a sample.
bool isPlaced(const Fvector3d &needle) {
  return needle.x >= 0 && needle.y >= 0 && needle.z >= 0;
}

// Stores which samples each needle hits.
class HitTable {
 public:
  // The box has the default slice thickness, as in the planner, so both agree on what a needle
  // hits. The samples are not copied and must outlive the table.
  HitTable(const std::vector<Sample> &samples, double radius) : samples_(samples), box_(radius) {}

  // Call this again whenever needle n changes, or missed() works with its old hits. Fill the rows
  // in order from 0: resizing leaves skipped rows empty, but missed() reads one flag per sample
  // from each row.
  void CheckWhichImgsDetectedByThisNeedle(size_t n, const Needles &needles) {
    if (rows_.size() <= n) rows_.resize(n + 1);
    rows_[n].clear();
    for (const Sample &sample : samples_) rows_[n].push_back(box_.hits(sample, needles[n]));
  }
  // Marks the samples that no needle hits, not counting the needle `leftOut`.
  std::vector<bool> missed(size_t leftOut = SIZE_MAX) const {
    // Each sample counts as missed until a row shows a hit. The default for `leftOut` is no valid
    // index, so all needles count then.
    std::vector<bool> result(samples_.size(), true);
    for (size_t n = 0; n < rows_.size(); n++)
      for (size_t s = 0; s < samples_.size(); s++)
        if (n != leftOut && rows_[n][s]) result[s] = false;
    return result;
  }

 private:
  const std::vector<Sample> &samples_;
  NeedleBox box_;
  std::vector<std::vector<bool>> rows_;
};

int countTrue(const std::vector<bool> &flags) {
  return std::count(flags.begin(), flags.end(), true);
}

// Returns how many samples are missed by the first `count` needles.
int VerifyTheDetectionRateOfTheCurrentNeedleStrategy(const std::vector<Sample> &samples,
                                                     double radius, const Needles &needles,
                                                     size_t count) {
  puts("\n\nVerifying ... !");
  // A new table holds only the first `count` needles, so later ones can't affect the result.
  // Removed needles among them add no hits.
  HitTable hits(samples, radius);
  for (size_t n = 0; n < count; n++) hits.CheckWhichImgsDetectedByThisNeedle(n, needles);
  return countTrue(hits.missed());
}

// Moves each needle to the voxel where the largest number of the samples missed by the other
// needles have cancer, if this improves the plan. Removes a needle if the others hit all samples
// without it. Stops when nothing changes any more, or after 11 passes.
void LocalSearchingForOptimalNeedles(const std::vector<Sample> &samples, double radius,
                                     ProbabilityMap &map, int Left_Prostates, Needles &needles) {
  puts("\n\nDoing local search!");
  HitTable hits(samples, radius);
  // All rows must be there before the first move, because the choice for needle 0 already depends
  // on what the others hit.
  for (size_t n = 0; n < needles.size(); n++) hits.CheckWhichImgsDetectedByThisNeedle(n, needles);
  Fvector3d candidate = {0, 0, 0};
  bool changed = true;
  // A pass without a move or a removal leaves `changed` false and ends the search.
  for (int pass = 1; changed && pass <= 11; pass++) {
    printf("\n\niteration=%d:\n", pass);
    changed = false;
    for (size_t n = 0; n < needles.size(); n++) {
      const std::vector<bool> missedByOthers = hits.missed(n);
      const int missed = countTrue(missedByOthers);
      int maximum = 0;
      if (missed > 0) {
        // The map now counts only samples that would be missed without needle n, so its maximum
        // tells how many of them a needle at the best voxel can win back.
        map.include(missedByOthers);
        maximum = map.findMaximum(candidate);
        // Suppose the plan misses 5 samples, and 8 without needle n. If the best voxel has cancer
        // in 4 of these, 8 - 4 = 4 are missed, and the needle moves. With 3 it would be 5 again,
        // and the needle stays: moves that gain nothing could go on without end.
        if (missed - maximum < Left_Prostates) {
          Left_Prostates = missed - maximum;
          needles[n] = candidate;
          changed = true;
        }
      } else if (isPlaced(needles[n])) {
        needles[n] = removed;
        printf("Deleting %zuth needle\n", n);
        changed = true;
      }
      // The next needle's turn uses this row, so it must be up to date before `n` advances.
      hits.CheckWhichImgsDetectedByThisNeedle(n, needles);
      printf("nk=%zu Left_Prostates=%d (Missed%d-Max%d) --> Decreasing=%d\n", n, Left_Prostates,
             missed, maximum, changed);
    }
  }
}

// Leaves out voxels in the needle's own row, column or slice. The mark thus consists of eight
// blocks of 3 x 3 x 3 voxels, 216 in all, with the image still visible between them. Removed
// needles lie far outside the atlas, so contains() skips them.
void markNeedles(Volume<unsigned char> &atlas, const Needles &needles) {
  for (const Fvector3d &needle : needles)
    for (int k = -3; k <= 3; k++)
      for (int i = -3; i <= 3; i++)
        for (int j = -3; j <= 3; j++) {
          const int slice = int(needle.z) + k, row = int(needle.x) + i, column = int(needle.y) + j;
          if (i && j && k && atlas.contains(slice, row, column)) atlas[slice][row][column] = 255;
        }
}

void saveAtlas(const Settings &s, const Needles &needles, Volume<unsigned char> &atlas) {
  puts(s.atlasName.c_str());
  markNeedles(atlas, needles);
  printf("We are saving needle positions into the probability image!!\n");
  WriteImg(s.atlasName + "." + std::to_string(needles.size()) + "needle", atlas);
}

void writeReport(const Settings &s, const std::vector<Sample> &samples, const Needles &needles,
                 int missed) {
  // A radius of 2 gives 0.000296, and the file name then says "At0Size"; a radius of 30 gives 1
  // and "At100Size".
  const float size = std::pow(s.NeedleRadius / 30.0, 3);
  OutputFile report(s.ResultedFile + "PositionsOf_" + std::to_string(needles.size()) + "needle_At" +
                    std::to_string(limitToVoxel<int>(size * 100)) + "Size_From" +
                    std::to_string(s.Num_Prostates) + "Subjects.txt");
  report.print("Total %zu needles, %d subjects\n", needles.size(), s.Num_Prostates);
  report.print("true needle size: %f\n", size);
  report.print("correct cancer detection rate: %f\n", s.rate(missed));
  // Counts only needles that are still placed. If one of four has been removed, the lines are
  // numbered 1 to 3, while the file name and the first line say 4.
  int number = 0;
  for (size_t n = 0; n < needles.size(); n++) {
    if (!isPlaced(needles[n])) continue;
    report.print("%dth needle: (%d,%d,%d)", ++number, int(needles[n].x), int(needles[n].y),
                 int(needles[n].z));
    if (SEARCHES) {
      // The rate in each line is that of the plan up to and including this needle. It is tested
      // anew each time, so the work grows with the square of the number of needles.
      const int missedSoFar =
          VerifyTheDetectionRateOfTheCurrentNeedleStrategy(samples, s.NeedleRadius, needles, n + 1);
      printf(": (missed %d) %f", missedSoFar, s.rate(missedSoFar));
      report.print("   %f (missed %d)", s.rate(missedSoFar), missedSoFar);
    }
    report.print("\n");
  }
  report.close();
}

int main(int argc, char **argv) {
  Settings s;
  readCommandLine(argc, argv, s);
  Volume<unsigned char> atlas;
  if (s.OutputNeedlePositionsIntoProbImg)
    atlas = ReadImg<unsigned char>(s.atlasName, biopsySide, biopsySide);
  const std::vector<Sample> samples = readSamples(s);
  // This has to wait until the samples are read, since `reader.slices` is 0 before.
  if (s.OutputNeedlePositionsIntoProbImg)
    warnIfSlicesDiffer(s.atlasName, atlas.slices(), s.reader.slices);

  s.planner.radius = s.NeedleRadius;
  // The additional step tests the last needle. With 6 needles, step 6 (from 0) clears the marks of
  // samples hit by needle 5; without it, `missed` below would be too high. The seventh position
  // found in this step is dropped by the planner.
  s.planner.steps = s.planner.needles + 1;
  s.planner.subjects = s.Num_Prostates;
  if (!SEARCHES) s.planner.announce = [&](int sample) { puts(s.reader.name(sample + 1).c_str()); };
  ProbabilityMap map(samples, s.reader.slices, s.SmoothProbabilityFunction);
  std::vector<bool> left(samples.size(), true);
  Needles needles = s.planner.plan(samples, left, map);
  // The planner has cleared the marks of the samples it hits, so those left are the missed ones.
  int missed = countTrue(left);
  if (s.LocalSearch) {
    LocalSearchingForOptimalNeedles(samples, s.NeedleRadius, map, missed, needles);
    // The search changes only its own copy of the number of missed samples, and estimates it from
    // single voxels. Testing the final needles with their whole boxes gives the number for the
    // report.
    missed = VerifyTheDetectionRateOfTheCurrentNeedleStrategy(samples, s.NeedleRadius, needles,
                                                              needles.size());
    printf("There are %d subjects that will be missed.\nSuccess rate is %f.\n", missed,
           s.rate(missed));
  }
  if (s.OutputNeedlePositionsIntoProbImg) saveAtlas(s, needles, atlas);
  writeReport(s, samples, needles, missed);
}
