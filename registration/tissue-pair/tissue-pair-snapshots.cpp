// Registers a segmented subject volume to a segmented model volume and writes the field after every
// iteration.
#include "registration/tissue-pair/tissue_pair.h"

struct Snapshots final : RasterSearch<TissuePair> {
  Snapshots() {
    files +=
        "\n\tWith -s 2, the fields after each iteration are DeformationField.float.img2.0, "
        "DeformationField.float.img2.1 and so on.";
    files += standardIsBetter;
  }
  void afterResults(const Run &run, int iteration) const override {
    WriteDeformationField(
        resultName("DeformationField.float.img", {int(settings.XYZres), iteration}), run.field);
  }
};

int main(int argc, char **argv) {
  PairRegistration<Snapshots>().run(argc, argv);
}
