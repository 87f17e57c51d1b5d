// Registers a segmented subject volume to a segmented model volume and keeps the field of every
// iteration.
#include "registration/tissue-pair/tissue_pair.h"

struct Snapshots final : RasterSearch<TissuePair> {
  static constexpr char usage[] = TISSUE_PAIR_USAGE FURTHER_PAIR_USAGE;

  void afterResults(const Run &run, int iteration) const override {
    WriteDeformationField(
        resultName("DeformationField.float.img", {int(settings.XYZres), iteration}), run.field);
  }
};

int main(int argc, char **argv) {
  return PairRegistration<Snapshots>().run(argc, argv);
}
