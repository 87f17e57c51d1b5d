// Plans biopsy needles. Compiled as two programs: biopsy-plan-greedy places needles one by one, and
// biopsy-plan-packed can also improve the plan by a local search.
#include <algorithm>
#include <cmath>
#include <cstdint>

#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"
#include "seg-tools/biopsy.h"

using Needles = std::vector<Fvector3d>;

// The position of a needle that the local search has removed.
constexpr Fvector3d removed = {-1000, -1000, -1000};
bool isPlaced(const Fvector3d &needle) {
  return needle.x >= 0 && needle.y >= 0 && needle.z >= 0;
}

// Stores which samples each needle hits.
class HitTable {
 public:
  HitTable(const std::vector<Sample> &samples, double radius) : samples_(samples), box_(radius) {}

  void CheckWhichImgsDetectedByThisNeedle(size_t n, const Needles &needles) {
    if (rows_.size() <= n) rows_.resize(n + 1);
    rows_[n].clear();
    for (const Sample &sample : samples_) rows_[n].push_back(box_.hits(sample, needles[n]));
  }
  // Marks the samples that no needle hits, not counting the needle `leftOut`.
  std::vector<bool> missed(size_t leftOut = SIZE_MAX) const {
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
  HitTable hits(samples, radius);
  for (size_t n = 0; n < count; n++) hits.CheckWhichImgsDetectedByThisNeedle(n, needles);
  return countTrue(hits.missed());
}

// Moves each needle to where it hits most of the samples missed by the others. Repeats this until
// nothing changes, but at most 11 times.
void LocalSearchingForOptimalNeedles(const std::vector<Sample> &samples, double radius,
                                     ProbabilityMap &map, int Left_Prostates, Needles &needles) {
  puts("\n\nDoing local search!");
  HitTable hits(samples, radius);
  for (size_t n = 0; n < needles.size(); n++) hits.CheckWhichImgsDetectedByThisNeedle(n, needles);
  Fvector3d candidate = {0, 0, 0};
  bool changed = true;
  for (int pass = 1; changed && pass <= 11; pass++) {
    printf("\n\niteration=%d:\n", pass);
    changed = false;
    for (size_t n = 0; n < needles.size(); n++) {
      const std::vector<bool> missedByOthers = hits.missed(n);
      const int missed = countTrue(missedByOthers);
      int maximum = 0;
      if (missed > 0) {
        map.include(missedByOthers);
        maximum = map.findMaximum(candidate);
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
      hits.CheckWhichImgsDetectedByThisNeedle(n, needles);
      printf("nk=%zu Left_Prostates=%d (Missed%d-Max%d) --> Decreasing=%d\n", n, Left_Prostates,
             missed, maximum, changed);
    }
  }
}

void markNeedles(Volume<unsigned char> &atlas, const Needles &needles) {
  for (const Fvector3d &needle : needles)
    for (int k = -3; k <= 3; k++)
      for (int i = -3; i <= 3; i++)
        for (int j = -3; j <= 3; j++) {
          const int slice = int(needle.z) + k, row = int(needle.x) + i, column = int(needle.y) + j;
          if (i && j && k && atlas.contains(slice, row, column)) atlas[slice][row][column] = 255;
        }
}

int main(int argc, char **argv) {
  GreedyPlanner planner;
  SampleReader reader;
  int Num_Prostates = 20;
  float NeedleRadius = 2;
  bool SmoothProbabilityFunction = false, OutputNeedlePositionsIntoProbImg = true,
       LocalSearch = false;
  std::string ResultedFile;
  readOptionLines(
      argc, argv, 1,
      "<atlas image>\n\tThe needles are drawn into a copy of the atlas image. The plan does not "
      "depend on it.",
      without(
          SEARCHES ? "" : "s",
          {{'K', "number of needles", &planner.needles, 0},
           {'M', "number of samples", &Num_Prostates, 1},
           reader.option(),
           {'R',
            "radius of a needle, in voxels; a needle is a box without a direction: 2 means "
            "5 x 5 x 3 voxels",
            &NeedleRadius},
           {'S', "smooth the samples first, so that the plan suits new samples better",
            &SmoothProbabilityFunction},
           {'O', "don't write a copy of the atlas image with the needles",
            &OutputNeedlePositionsIntoProbImg, false},
           {Option('B', [&](const char *value) { ResultedFile = SampleReader::firstWord(value); }),
            "prefix of the report's file name",
            {"<string>", ""}},
           {'s', "improve the plan: move needles as long as this hits more samples",
            &LocalSearch}}));
  printf(" NumNeddle=%d\n Num_Prostates=%d\n NeedleRadius=%f\n SmoothProbabilityFunction=%d\n",
         planner.needles, Num_Prostates, NeedleRadius, SmoothProbabilityFunction);
  printf(" OutputNeedlePositionsIntoProbImg=%d\n ResultedFile=%s\n",
         OutputNeedlePositionsIntoProbImg, ResultedFile.c_str());
  if (SEARCHES) printf(" LocalSearch=%d\n", LocalSearch);
  printf("\n");

  const std::string atlasName = argv[1];
  Volume<unsigned char> atlas;
  if (OutputNeedlePositionsIntoProbImg)
    atlas = ReadImg<unsigned char>(atlasName, biopsySide, biopsySide);
  std::vector<Sample> samples;
  for (int s = 0; s < Num_Prostates; s++) {
    if (SEARCHES) printf("%dth image!\n", s);
    samples.push_back(reader.read(s + 1));
  }
  if (SEARCHES)
    puts("all images have been input!");
  else
    planner.announce = [&](int sample) { puts(reader.name(sample + 1).c_str()); };

  planner.radius = NeedleRadius;
  planner.steps = planner.needles + 1;
  planner.subjects = Num_Prostates;
  ProbabilityMap map(samples, reader.slices, SmoothProbabilityFunction);
  std::vector<bool> left(samples.size(), true);
  Needles needles = planner.plan(samples, left, map);
  int missed = countTrue(left);
  const auto verify = [&](size_t count) {
    return VerifyTheDetectionRateOfTheCurrentNeedleStrategy(samples, NeedleRadius, needles, count);
  };
  const auto rate = [&](int missed) { return 1 - float(missed) / Num_Prostates; };
  if (LocalSearch) {
    LocalSearchingForOptimalNeedles(samples, NeedleRadius, map, missed, needles);
    missed = verify(needles.size());
    printf("There are %d subjects that will be missed.\nSuccess rate is %f.\n", missed,
           rate(missed));
  }

  if (OutputNeedlePositionsIntoProbImg) {
    puts(atlasName.c_str());
    markNeedles(atlas, needles);
    printf("We are saving needle positions into the probability image!!\n");
    WriteImg(atlasName + "." + std::to_string(needles.size()) + "needle", atlas);
  }

  const float size = std::pow(NeedleRadius / 30.0, 3);
  OutputFile report(ResultedFile + "PositionsOf_" + std::to_string(needles.size()) + "needle_At" +
                    std::to_string(limitToVoxel<int>(size * 100)) + "Size_From" +
                    std::to_string(Num_Prostates) + "Subjects.txt");
  report.print("Total %zu needles, %d subjects\n", needles.size(), Num_Prostates);
  report.print("true needle size: %f\n", size);
  report.print("correct cancer detection rate: %f\n", rate(missed));
  int number = 0;
  for (size_t n = 0; n < needles.size(); n++) {
    if (!isPlaced(needles[n])) continue;
    report.print("%dth needle: (%d,%d,%d)", ++number, int(needles[n].x), int(needles[n].y),
                 int(needles[n].z));
    if (SEARCHES) {
      const int missedSoFar = verify(n + 1);
      printf(": (missed %d) %f", missedSoFar, rate(missedSoFar));
      report.print("   %f (missed %d)", rate(missedSoFar), missedSoFar);
    }
    report.print("\n");
  }
  report.close();
}
