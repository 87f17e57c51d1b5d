// Registers a segmented subject volume to a segmented model volume and writes the field after every
// iteration.
#include "registration/tissue-pair/tissue_pair.h"

struct Snapshots final : RasterSearch<TissuePair> {
  void afterResults(const Run &run, int iteration) const override {
    WriteDeformationField(
        resultName("DeformationField.float.img", {int(settings.XYZres), iteration}), run.field);
  }
};

int main(int argc, char **argv) {
  PairRegistration<Snapshots>().run(argc, argv);
}
