// Tests guide/fusion.md: labels a new brain by means of atlases.
#include <algorithm>

#include "tests/guide/pages.h"

namespace {

// Fraction of the new brain that has the correct label.
double shareRight(const std::string &path) {
  const auto truth = readFile<unsigned char>("labels0.img"), result = readFile<unsigned char>(path);
  EXPECT_EQ(result.size(), truth.size());
  double brain = 0, right = 0;
  for (size_t i = 0; i < std::min(truth.size(), result.size()); i++) {
    brain += truth[i] != 0;
    right += truth[i] != 0 && result[i] == truth[i];
  }
  return right / brain;
}

}  // namespace

TEST(Guide, LabelsANewBrainByFusion) {
  const Page page("guide/fusion.md");
  expectFigures("methods.txt", {0.91, 0.92, 0.93, 0.93, 0.94}, 0.005);
  EXPECT_EQ(readText("fusion.png").substr(1, 3), "PNG");

  // The final result was computed without the brain's own labels.
  EXPECT_GT(shareRight("new-labels.img"), 0.9);  // a single atlas reaches 0.85

  // An atlas imported from NIfTI files keeps the size of each label.
  const auto atlas = readFile<unsigned char>("labels1.img"),
             taken = readFile<unsigned char>("labels6.img");
  for (const int label : {250, 150, 50})
    EXPECT_EQ(std::count(taken.begin(), taken.end(), label),
              std::count(atlas.begin(), atlas.end(), label));

  // The fusion can register an atlas itself, with the scripts in guide/outside.
  const Outcome registering = runCommands(
      "here=$PWD; cd ../../../project; . guide/paths; cd \"$here\"\n"
      "sed 's/= 6$/= 2/; s/= 5$/= 1/; s/= JPBL/= MV/' registering >one-atlas\n"
      "'" BUILD_FOLDER "/tests/fusion-with-scripts' one-atlas report 1 one.img");
  EXPECT_EQ(registering.status, 0) << registering.err;
  EXPECT_GT(shareRight("one.img"), 0.75);  // 0.68 without the deformation

  // An atlas that cannot be read must not be imported, and certainly not with the voxels of the
  // previous atlas.
  const std::string commands = commandsOf("guide/fusion.md", "sh"),
                    take = commands.substr(commands.find("take() {"));
  const Outcome outcome =
      runCommands("here=$PWD; cd ../../../project; . guide/paths; cd \"$here\"; side=40\n" +
                  take.substr(0, take.find("}\n") + 2) +
                  "mv atlas-labels.nii.gz 'its labels.nii.gz'\n"
                  "take 7 atlas.nii.gz 'its labels.nii.gz'\n"
                  "take 8 missing.nii.gz 'its labels.nii.gz'");
  EXPECT_NE(outcome.status, 0);
  EXPECT_TRUE(exists("labels7.img"));
  EXPECT_FALSE(exists("labels8.img"));
}
