// Tests how well planned needles find cancer in new subjects. For each sample in turn, makes a plan
// from the other samples and tests this plan on the sample left out.
#include <algorithm>

#include "lib/program/files.h"
#include "seg-tools/biopsy.h"

int main(int argc, char **argv) {
  GreedyPlanner planner;
  SampleReader reader;
  int Num_Prostates = 20, NeedleRadius = 2;
  bool SmoothProbabilityFunction = false;
  readOptionLines(
      argc, argv, 0,
      "\n\tThe \"percent\" at the end of the report, LeaveOneOutMethod_*.txt, is a fraction, 0 to "
      "1. The report's name and first line give the number of needles in the last test.",
      {{'K', "number of needles; fewer are placed if these already hit all samples",
        &planner.needles, 0},
       {'M', "number of samples", &Num_Prostates, 1},
       reader.option(),
       {'R',
        "radius of a needle, in voxels; needles are small boxes: a radius of 2 gives 5 x 5 x 3 "
        "voxels in plans, and 5 x 5 x 5 in tests",
        &NeedleRadius, 0},
       ProbabilityMap::option(&SmoothProbabilityFunction)});
  printf(" NumNeddle=%d\n Num_Prostates=%d\n NeedleRadius=%d\n SmoothProbabilityFunction=%d\n",
         planner.needles, Num_Prostates, NeedleRadius, SmoothProbabilityFunction);

  std::vector<Sample> samples;
  // Samples are counted from 0 and files from 1, so samples[0] comes from PREFIX1.img.
  for (int s = 0; s < Num_Prostates; s++) samples.push_back(reader.read(s + 1));
  planner.radius = NeedleRadius;
  // This is one step fewer than biopsy-plan uses. The marks in `left` then don't reflect the last
  // needle, which doesn't matter here, as they are discarded after each plan.
  planner.steps = planner.needles;
  // One sample is left out, so with 20 samples the printed rates refer to 19.
  planner.subjects = Num_Prostates - 1;
  planner.announce = [&](int sample) { puts(reader.name(sample + 1).c_str()); };
  // All rounds share this map. Each plan only adds or subtracts the samples whose selection
  // changes, so nothing has to be counted from scratch. The map refers to `samples`, which must
  // stay unchanged.
  ProbabilityMap map(samples, reader.slices, SmoothProbabilityFunction);
  const NeedleBox cube(NeedleRadius, 1);

  size_t needles = 0;
  std::vector<bool> succeeded;
  for (int i = 0; i < Num_Prostates; i++) {
    printf("\n+++++++++++++++++++++++++++++++++++++ %d +++++++++++++++++++++++++++++++\n\n", i);
    // The marks are set anew in each round, because the planner clears them as its needles hit
    // samples. Clearing the mark of sample i keeps it out of both the counts and the hit tests, so
    // it can't influence the plan that it tests.
    std::vector<bool> left(Num_Prostates, true);
    left[i] = false;
    const std::vector<Fvector3d> plan = planner.plan(samples, left, map);
    needles = plan.size();
    succeeded.push_back(cube.anyHits(samples[i], plan));
    printf("%s in detecting cancer in the %d-th subject\n\n\n\n",
           succeeded[i] ? "Succeed" : "Failed", i);
  }

  OutputFile report("LeaveOneOutMethod_" + std::to_string(needles) + "_needle_From" +
                    std::to_string(Num_Prostates) + "Subjects.txt");
  report.print("Total %zu needles, %d subjects\n", needles, Num_Prostates);
  // Numbers in the report start at 1, like those of the files, while the messages above start at
  // 0: "subject 4" on the screen is the "5th subject" here.
  for (int i = 0; i < Num_Prostates; i++)
    report.print("%dth subject: %d\n", i + 1, int(succeeded[i]));
  const int successes = std::count(succeeded.begin(), succeeded.end(), true);
  report.print("succeed in %d subjects, at %f percent\n", successes,
               double(successes) / Num_Prostates);
  report.close();
}
