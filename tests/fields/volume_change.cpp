#include "lib/numeric/vectors.h"
#include "tests/support/support.h"

// In a linear field, the volume changes by the same factor everywhere. The program compares each
// voxel with the next row, column and slice. The last ones have none: there the map contains 88, as
// if the factor were 0.
TEST(WarpVolumeChange, MapsTheVolumeChangeOfLinearFields) {
  WorkingFolder folder;
  const struct {
    float slopes[3][3];  // of x, y and z, each with increasing row, column and slice index
    unsigned char inside;
    const char *extremes;
  } cases[] = {
      {{{0, 0, 0}, {0, 0, 0}, {0, 0, 0}}, 128, "max=1.000000  min=1.000000\n"},
      {{{0.5, 0, 0}, {0, 0.25, 0}, {0, 0, -0.5}}, 125, "max=0.937500  min=0.937500\n"},
      {{{0, 0.5, 0}, {0.5, 0, 0}, {0, 0, 0}}, 118, "max=0.750000  min=0.750000\n"},
      {{{3, 0, 0}, {0, 1, 0}, {0, 0, 0}}, 255, "max=8.000000  min=8.000000\n"},
      {{{-4, 0, 0}, {0, 0, 0}, {0, 0, 0}},
       0,
       "max=0.000000  min=-3.000000\n"},  // folded: negative change
  };
  for (const auto &c : cases)
    for (const bool header : {false, true}) {
      const auto component = [&](int n, int k, int i, int j) {
        return c.slopes[n][0] * i + c.slopes[n][1] * j + c.slopes[n][2] * k;
      };
      auto field = makeVolume<Fvector3d>(8, 8, 5, [&](int k, int i, int j) {
        return Fvector3d{component(0, k, i, j), component(1, k, i, j), component(2, k, i, j)};
      });
      std::vector<std::string> arguments = {"field", "map", "-v", "8"};
      writeFile("field", field);
      if (header) {
        writeText("field", std::string("\x8\0\0\0\x5\0\0\0", 8) + readText("field"));
        arguments.insert(arguments.end(), {"-h", "1"});
      }
      const Outcome outcome = run("warp-volume-change", arguments);
      EXPECT_EQ(outcome.status, 0);
      EXPECT_EQ(outcome.out, std::string("given: image_size=8 z_size=5\n") +
                                 (header ? "Last_image_size=8 Last_z_size=5\n" : "") +
                                 "z=0\nz=1\nz=2\nz=3\n" + c.extremes);
      EXPECT_EQ(readFile<unsigned char>("map"),
                makeVolume<unsigned char>(8, 8, 5, [&](int k, int i, int j) {
                  return k == 4 || i == 7 || j == 7 ? 88 : c.inside;
                }));
    }
}

TEST(WarpVolumeChange, LeavesOutVoxelsWithoutAnInverse) {
  WorkingFolder folder;
  std::vector<Fvector3d> field(8 * 8 * 5);
  field[200] = {100000, 100000, 100000};
  writeFile("field", field);
  const std::string out = run("warp-volume-change", {"field", "map", "-v", "8"}).out;
  EXPECT_NE(out.find("max=1.000000  min=1.000000\n"), out.npos) << out;
}
