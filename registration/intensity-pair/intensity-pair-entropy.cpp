// Measures how symmetric a grey-level subject volume is around each voxel. The registration that
// follows always fails, because no voxel is marked as an edge and there is nothing to match. Users
// skip it with -i 0.
#include <cstring>

#include "registration/intensity-pair/grey_pair.h"
#include "registration/intensity-pair/internal_structure.h"

namespace {

// Looks at a fixed cube of 15 x 15 x 15 voxels, which is in the middle of a full-size head. Writes
// one line for each n from 1 to 499: how many intensities below 255 occur at least n times. The
// first line, for n = 0, is always 0.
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
    files =
        "<model.original.image> <obj.original.image> -i 0\nCompares the cube of 7 x 7 x 7 voxels "
        "around each voxel of the subject (obj) with its point reflection. Writes Img_fea0, one "
        "byte per voxel: 254 = symmetric, 127 = no correlation, 0 = opposite or empty. Img_fea1 is "
        "the same, but compares every second voxel of a cube of 13 x 13 x 13.\nAlways use -i 0: "
        "this program cannot register images. Of the other options, only -s, -X and -D affect the "
        "maps.\nUse a separate folder: an earlier DeformationField.float.img would be replaced by "
        "zeros.";
    settings.finerRun = "";
    expectedInput = "; this program never finds any, so it must be run with -i 0";
  }

  // Without iterations, the options of the search have no effect.
  OptionLines options() override {
    OptionLines options = GreyPair::options();
    for (OptionLine &option : options)
      if (strchr("RrmcPGMANEBY", option.letter)) option.line.clear();
    return options;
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
