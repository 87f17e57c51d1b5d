/*
 * Runs gray-landmark-remap on small files in a working folder and compares its exit status,
 * messages and output with values worked out by hand. Each test writes 16-bit voxels and a text
 * model first, then names both on the command line; results are read back as floats.
 */
#include <algorithm>
#include <numeric>

#include "tests/support/support.h"

namespace {

using Voxels = std::vector<unsigned short>;

void writeModel(const char *low, const char *high, const char *middle) {
  writeText("model", std::string("Model_pc1 = 1\nModel_pc2 = 99\nModel_s1 = ") + low +
                         "\nModel_s2 = " + high + "\nModel_Mean = " + middle);
}

Voxels ascending() {
  Voxels voxels(100);
  std::iota(voxels.begin(), voxels.end(), 0);
  return voxels;
}

}  // namespace

TEST(Standardisation, MapsLandmarksToThoseOfTheModel) {
  WorkingFolder folder;
  writeFile("in", ascending());
  writeModel("100", "1060", "815");
  const Outcome outcome = run("gray-landmark-remap", {"in", "out", "model", "-v", "5,10,2"});
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_EQ(outcome.out,
            "parsing the command\nImage size: 5x10x2\nModel_pc1 = 1.000000 Model_pc2=99.000000\n"
            "Model_Mean = 815.000000\nBefore: [0 1.000000 97.000000 99]\n"
            "After:  [90 100.000000 1069.000000 1080]\nDONE.\n");
  const auto result = readFile<float>("out");
  ASSERT_EQ(result.size(), 100u);
  // The landmarks 1 and 97 go to 100 and 1060, a slope of 960 / 96 = 10. The middle, 815, lies on
  // the same line at 72.5, so one formula holds on both sides of it.
  for (int v = 0; v < 100; v++) EXPECT_EQ(result[v], 10 * v + 90);
}

TEST(Standardisation, LimitsValuesToTheRangeOf16Bits) {
  WorkingFolder folder;
  writeFile("in", ascending());
  writeModel("5", "65535", "720");  // slopes of 10 and 2645 below and above the middle
  // One slice of 5 x 10 voxels takes 100 bytes, half of the file.
  EXPECT_EQ(run("gray-landmark-remap", {"in", "out", "model", "-v", "5,10,1"}).err,
            "in: only the first 100 of 200 bytes are used; check sizes and voxel types\n");
  EXPECT_EQ(run("gray-landmark-remap", {"in", "out", "model", "-v", "5,10,2"}).status, 0);
  const auto result = readFile<float>("out");
  // Value 0 would become 5 - 10 = -5 and is raised to 0. Value 99 lies beyond the upper landmark,
  // which is already at 65535.
  EXPECT_EQ(result[0], 0);
  EXPECT_EQ(result[1], 5);
  EXPECT_EQ(result[99], 65535);
}

TEST(Standardisation, RefusesInvalidInput) {
  WorkingFolder folder;
  writeFile("in", ascending());
  writeFile("constant", Voxels(100, 7));
  writeModel("100", "1060", "815");
  writeText("empty", "# nothing\n");
  // A third slice would need 300 bytes where the file has 200, and a constant volume has no
  // distance between its landmarks to derive a slope from.
  for (const std::vector<std::string> &arguments :
       std::vector<std::vector<std::string>>{{"in", "out"},
                                             {"in", "out", "model"},
                                             {"in", "out", "model", "-v"},
                                             {"in", "out", "model", "-v", "5,10"},
                                             {"in", "out", "model", "-x", "5,10,2"},
                                             {"in", "out", "model", "-v", "5,10,3"},
                                             {"in", "out", "empty", "-v", "5,10,2"},
                                             {"in", "out", "missing", "-v", "5,10,2"},
                                             {"missing", "out", "model", "-v", "5,10,2"},
                                             {"constant", "out", "model", "-v", "5,10,2"}})
    expectRefusal("gray-landmark-remap", arguments);
}
