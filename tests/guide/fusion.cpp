// Atlases label a new brain.
#include <algorithm>

#include "tests/guide/pages.h"

TEST(Guide, LabelsANewBrainByFusion) {
  const Page page("guide/fusion.md");
  expectFigures("methods.txt", {0.91, 0.92, 0.93, 0.93, 0.94}, 0.005);
  EXPECT_EQ(readText("fusion.png").substr(1, 3), "PNG");

  // The result itself, which knew another atlas's labels only.
  const auto truth = readFile<unsigned char>("labels0.img"),
             result = readFile<unsigned char>("new-labels.img");
  ASSERT_EQ(result.size(), truth.size());
  double brain = 0, right = 0;
  for (size_t i = 0; i < truth.size(); i++) {
    brain += truth[i] != 0;
    right += truth[i] != 0 && result[i] == truth[i];
  }
  EXPECT_GT(right / brain, 0.9);  // a single atlas has 0.85

  // An atlas that has come from NIfTI files keeps its brain and its labels.
  const auto atlas = readFile<unsigned char>("labels1.img"),
             taken = readFile<unsigned char>("labels6.img");
  for (const int label : {250, 150, 50})
    EXPECT_EQ(std::count(taken.begin(), taken.end(), label),
              std::count(atlas.begin(), atlas.end(), label));

  // One that cannot be read is not taken, least of all as the one before.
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
