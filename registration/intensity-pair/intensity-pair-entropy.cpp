// Probes the internal structure of two grey-level volumes. As no voxel gets an edge, none drives
// the registration that the program could go on with: -i 0 ends after the features.
#include "registration/intensity-pair/grey_pair.h"
#include "registration/intensity-pair/internal_structure.h"

namespace {

// For every number n from 0 to 499, how many grey levels occur at least n times in a cube of 15
// voxels to each side in the middle of a head.
void writeProbeHistogram(const Volume<unsigned char> &grey) {
  ValueCounts counts = {};
  for (int k = 55; k <= 69; k++)
    for (int i = 156; i <= 170; i++)
      for (int j = 140; j <= 154; j++)
        if (grey.contains(k, i, j)) counts[grey[k][i][j]]++;
  OutputFile file("hist.txt");
  file.print("0\n");
  for (int n = 1; n < 500; n++)
    file.print("%d\n", int(std::count_if(counts.begin(), counts.begin() + 255,
                                         [n](long long count) { return count >= n; })));
  file.close();
}

}  // namespace

struct EntropyPair final : GreyPair {
  EntropyPair() {
    files = "<model.original.image> <obj.original.image> -i 0";
    expectedInput = " (as in every volume: only runs with -i 0 complete)";
  }

  Volume<IntensityAttribute> computeAttributes(const Volume<unsigned char> &grey, int radius, Role,
                                               IntensityThresholds &) override {
    auto attributes = attributesWith(&IntensityAttribute::grey, grey);
    puts("Compute geometric features for each edge voxel.");
    describingBall(radius, {1, 1, 1.5});
    writeProbeHistogram(grey);
    puts("downsample image ...");
    const Pyramid pyramid = DownSampleImg(grey, 3, Coarser::everyFewVoxels, 2);
    puts("computing features ...");
    InverseFeatures(pyramid, 3, 2);
    puts("do!");
    return attributes;
  }

  void smoothAfterStep(Run &run) const override {
    smoothWithEdgePreserving(run, GreyVoxels{{}, run.model});
  }
};

int main(int argc, char **argv) {
  PairRegistration<EntropyPair>().run(argc, argv);
}
