// Labels one atlas in a list, using the others, and compares the result with that atlas's own
// labels.
#include "label-fusion/fusion_methods.h"
#include "label-fusion/joint_fusion.h"

int main(int argc, char **argv) {
  // PBL_Method is compared with `name`; `title` is only printed. The lambda fits the function
  // pointer because it captures nothing, so whatever a method needs must come from the run.
  const struct {
    const char *name, *title;
    Bytes (*label)(const FusionRun &run);
  } methods[] = {
      {"MV", "Majority Voting",
       [](const FusionRun &run) { return MajorityVoting(labelsOf(run.atlases), run.mask); }},
      {"LWV", "Local Weighted Voting", LocalWeightedVoting},
      {"NonLocal", "Nonlocal Patch-based Labeling", NonLocalLabeling},
      {"SPBL", "Sparse Patch-based Labeling", SparseLabeling},
      {"JPBL", "Joint Patch-based Labeling", EnsampleJointPBL},
  };
  // Taken from the table, so that a new method needs only a new row there.
  std::vector<std::string> names;
  for (const auto &method : methods) names.push_back(method.name);
  const FusionRun run = prepareFusion(argc, argv, PROGRAM_FOLDER, names);
  // Started after prepareFusion(), so the time spent there is not counted.
  const auto start = std::chrono::steady_clock::now();
  puts("Start to compute.");
  for (const auto &method : methods)
    if (run.settings.PBL_Method == method.name) {
      printf("\nUsing %s\n", method.title);
      finishFusion(run, method.label(run), start);
    }
}
