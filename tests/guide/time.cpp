// Tests guide/time.md: measures growth and finds a new lesion in repeated scans of one brain.
#include <filesystem>

#include "tests/guide/pages.h"

namespace {

// Mean of a voxel and its 26 neighbours in a result with 64 voxels along each axis.
double meanAround(const std::string &path, int slice, int row, int column) {
  const auto voxels = readFile<unsigned char>(path);
  double sum = 0;
  for (int k = slice - 1; k <= slice + 1; k++)
    for (int i = row - 1; i <= row + 1; i++)
      for (int j = column - 1; j <= column + 1; j++) sum += voxels.at((k * 64 + i) * 64 + j);
  return sum / 27;
}

}  // namespace

TEST(Guide, MeasuresChangeAndFindsALesion) {
  const Page page("guide/time.md");
  expectFigures("growth.txt", {1.33, 1.34, 1.35, 1.36}, 0.005);
  std::filesystem::current_path("..");
  expectFigures("growth.txt", {1.34, 1.64, 1.99}, 0.005);
  EXPECT_EQ(readText("time.png").substr(1, 3), "PNG");

  const auto inLesion = [](int result) {
    return meanAround("ResImg." + std::to_string(result), 32, 46, 32);
  };
  EXPECT_NEAR(inLesion(1), 108, 1);
  EXPECT_NEAR(inLesion(2), 2.4, 0.1);
  EXPECT_NEAR(inLesion(3), 37, 1);
  EXPECT_NEAR(inLesion(5), 71, 1);
  EXPECT_LT(meanAround("ResImg.3", 32, 18, 32), 5);  // unchanged white matter
  EXPECT_GT(meanAround("new-lesions", 32, 46, 32), 128);
  EXPECT_EQ(meanAround("new-lesions", 32, 18, 32), 0);

  // With the registration's own fields, the lesion is not found.
  for (int t : {2, 3, 4})
    std::filesystem::rename("DeformationField.float.img.t" + std::to_string(t - 1),
                            "Field.1.img.1to" + std::to_string(t + 1));
  EXPECT_EQ(run("lesion-trend-detect", {"AE", "-X", "64", "-f", "5"}).status, 0);
  EXPECT_LT(inLesion(3), 5);
}
