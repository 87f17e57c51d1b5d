/*
 * Checks how ventricle masks become a strain, grid fractions, boundary marks and finally a
 * displacement field and a warped image. Some tests call the routines directly. The others write
 * masks and often an input volume, run the program through warp with command-line options, and
 * read its files back. Runs reuse the same output names, so a result must be read before the next
 * run.
 */
#include <cmath>
#include <numeric>

#include "pressure-warp/boundary_pull.h"
#include "tests/pressure-warp/fixture.h"

namespace {

const std::string image = "out.pressure";

int sumOf(const std::string &path) {
  const Bytes voxels = readFile<unsigned char>(path);
  return std::accumulate(voxels.begin(), voxels.end(), 0);
}

}  // namespace

TEST(Strain, FollowsTheRatioOfVolumes) {
  // Above 1, the strain grows by 1.66 per unit of ratio: (4 - 1) * 1.66 = 4.98. At 5 this would
  // give 6.64, so the expected 5 is a limit.
  const float cases[][2] = {{0.2f, -2}, {0.5f, -1.425f}, {1, 0}, {2, 1.66f}, {4, 4.98f}, {5, 5}};
  for (const auto &[ratio, strain] : cases) EXPECT_FLOAT_EQ(strainOfRatio(ratio), strain) << ratio;
}

TEST_F(Warp, MasksAreClosedAndMarked) {
  writeMask("box",
            [](int k, int i, int j) { return k < 12 && i >= 20 && i < 40 && j >= 24 && j < 40; });
  for (bool boundaryPull : {false, true}) {
    Settings s;
    s.side = 64;
    s.solvedSlices = s.otherSlices = slices;
    s.sourceMask = s.targetMask = "box";
    // Without the pull, the dilated mask is eroded again, so row 19, just outside the box, ends as
    // 0. With it, the 1 remains.
    s.boundaryPull = boundaryPull;
    layGrid(s);
    Volume<unsigned char> input;
    const Ventricles ventricles = readVentricles(s, input);
    // The fraction is always 0 in the first grid slice that contains data.
    EXPECT_EQ(ventricles.fraction[5][6][7], 0);
    // Grid row 6 and column 7 are voxel row 24 and column 28, inside the box. Its 12 slices end
    // before grid slice 8.
    EXPECT_EQ(ventricles.fraction[6][6][7], 1);
    EXPECT_EQ(ventricles.fraction[8][6][7], 0);
    // A difference across slices alone is too weak to be marked as a boundary.
    EXPECT_EQ(ventricles.marks[11][30][30], 0);
    EXPECT_EQ(ventricles.marks[11][39][30], 255);
    // With -G the mask is only dilated.
    EXPECT_EQ(ventricles.target[5][19][30], boundaryPull);
  }
}

TEST_F(Warp, VentriclesGrowAndShrinkWithTheStrain) {
  setInput(64, ball(7));
  const std::string mask = "infant.vent";  // must not be read as the number "inf"
  writeMask(mask, ball(7));
  const auto voxelsWith = [&](const char *strain) {
    warp({"-Q", "-p", strain, "-V", mask, "-v", mask});
    return sumOf(image);
  };
  const int before = sumOf("in"), shrunk = voxelsWith("-1"), same = voxelsWith("0"),
            grown = voxelsWith("1");
  EXPECT_LT(shrunk, 0.8 * before);
  EXPECT_EQ(same, before);
  EXPECT_GT(grown, 1.2 * before);

  // Unless -p is given, the strain is derived from the volumes of the masks, which are 1 : 1.5
  // here.
  writeMask("larger", ball(8.013));
  const Outcome measured = warp({"-V", mask, "-v", "larger"});
  const size_t at =
      measured.out.find("RATIO OF VENTRICULAR VOLUMES AFTER GLOBAL VOLUMETRIC CHANGE");
  ASSERT_NE(at, std::string::npos);
  float ratio = 0, strain = 0;
  // The scan skips to the first equals sign, then matches the words literally. If they differ,
  // strain stays 0 and the last check fails, since it expects about 0.83.
  sscanf(measured.out.c_str() + at, "%*[^=]= %f ----> VENTICULAR STRAIN = %f", &ratio, &strain);
  // (8.013 / 7)^3 is 1.5, but counting whole voxels only approximates it.
  EXPECT_NEAR(ratio, 1.5, 0.05);
  EXPECT_NEAR(strain, (ratio - 1) * 1.66, 1e-5);
}

TEST_F(Warp, PressurePushesOutwards) {
  // With a grid spacing of 4, the box holds grid slices 2 and 3 and grid rows and columns 6 to 9.
  // Row 10, column 10 and slice 4 are the first grid points beyond it.
  writeMask("box", [](int k, int i, int j) {
    return k >= 8 && k < 16 && i >= 22 && i < 40 && j >= 22 && j < 40;
  });
  const auto field = [&](const std::vector<std::string> &options) {
    warp(with({"-Q", "-p", "1", "-f", "-V", "box", "-v", "box"}, options));
    return readFile<Fvector3d>("in.vector_field_pressure");
  };
  const auto pushed = field({});
  const auto at = [](int slice, int row, int column) { return (slice * 16 + row) * 16 + column; };
  EXPECT_GT(pushed[at(3, 10, 7)].x, 0.1);
  EXPECT_GT(pushed[at(3, 7, 10)].y, 0.1);
  EXPECT_GT(pushed[at(4, 7, 7)].z, 0.05);
  // Closing does not change a mask without holes.
  EXPECT_TRUE(std::equal(pushed.begin(), pushed.end(), field({"-e", "3"}).begin(),
                         [](auto &a, auto &b) { return a.x == b.x && a.y == b.y && a.z == b.z; }));
  EXPECT_LT(field({"-t", "9"})[at(4, 7, 7)].z, pushed[at(4, 7, 7)].z / 3);
}

TEST_F(Warp, VentriclesAsStiffAsTheTissueChangeNothing) {
  setInput(64, ball(10));
  const auto field = [&](const std::string &mask, const std::vector<std::string> &options) {
    // Both names get the same ball, so only the number at the start of the name can explain a
    // different field.
    writeMask(mask, ball(10));
    warp(with({"-Q", "-p", "1", "-t", "1", "-f", "-V", mask, "-v", mask}, options));
    return readFile<float>("in.vector_field_pressure");
  };
  const auto plain = field("1.0 ventricles", {});
  EXPECT_EQ(field("1.0 ventricles", {"-H", "1"}), plain);
  const auto soft = field("0.5 ventricles", {"-H", "1"});
  EXPECT_NE(soft, plain);
  for (float component : soft) ASSERT_LT(std::fabs(component), 2);
}

TEST_F(Warp, TheBoundaryIsPulledOntoTheTargets) {
  writeMask("small", ball(8));
  writeMask("large", ball(11));
  setInput(64, ball(8));
  // For voxels of 0 and 1, this is twice the shared volume over the sum of both volumes. Unmoved
  // balls with radii 8 and 11 give about 2 * 512 / (512 + 1331) = 0.56.
  const auto overlap = [&](const char *target, const std::vector<std::string> &options) {
    warp(with({"-Q", "-p", "0", "-V", "small", "-v", target}, options));
    const Bytes a = readFile<unsigned char>(image), b = readFile<unsigned char>(target);
    return 2.0 * std::inner_product(a.begin(), a.end(), b.begin(), 0) /
           (sumOf(image) + sumOf(target));
  };
  const double without = overlap("large", {});
  EXPECT_GT(overlap("large", {"-G", "0"}), without + 0.1);
  EXPECT_GT(overlap("large", {"-G", "0", "-n"}), without + 0.1);
  // A boundary that already fits stays in place.
  EXPECT_GT(overlap("small", {"-G", "0"}), 0.95);
  EXPECT_GT(overlap("small", {"-G", "0", "-n"}), 0.95);
}

TEST_F(Warp, SolverOptionsTakeEffect) {
  writeMask("small", ball(8));
  writeMask("large", ball(11));
  setInput(64, ball(8));
  const auto result = [&](const std::vector<std::string> &options) {
    warp(with({"-V", "small", "-v", "large", "-G", "0", "-f"}, options));
    return readText("in.vector_field_pressure");
  };
  const std::string plain = result({});
  const struct {
    const char *option, *preset, *other;
  } cases[] = {{"-L", "20000", "9000"},  {"-I", "100", "60"}, {"-t", "1.5", "3"},
               {"-r", "2", "6"},         {"-R", "8", "2"},    {"-m", "3", "60"},
               {"-z", "1.5957447", "3"}, {"-e", "1", "2"},    {"-w", "1", "1.2"}};
  std::vector<std::string> presets;
  for (const auto &c : cases) {
    // The presets pile up for the last run, while each run in the loop changes one option alone.
    presets = with(presets, {c.option, c.preset});
    EXPECT_TRUE(result({c.option, c.other}) != plain) << c.option;
  }
  EXPECT_TRUE(result(presets) == plain);
}

TEST(CenterDist, SearchGrowsUntilItHoldsEnoughBoundary) {
  Settings s;
  Ventricles ventricles;
  ventricles.target = Volume<unsigned char>(30, 30, 20);
  ventricles.marks = Volume<unsigned char>(30, 30, 20);
  // Seen from row 15, column 15 and slice 10, the marks are 3 rows, 6 columns and 3 slices away.
  // As distances, these are 3, 6 and 3 * 1.6 = 4.8.
  ventricles.marks[10][18][15] = 255;
  ventricles.marks[10][15][9] = 255;
  ventricles.marks[13][15][15] = 255;
  const Shells shells = makeShells(s.largestRadius + 1, s.sliceRatio, 20);
  const struct {
    float mass;
    int largestRadius;
    bool found;
    Fvector3d centre;
  } cases[] = {
      {1, 8, true, {3, 0, 0}},
      // Slices are 1.6 times as far apart as rows.
      {2, 8, true, {1.5f, 0, 1.5f}},
      {3, 8, true, {1, -2, 1}},
      // The last ball has a radius of one voxel more than -R. It is used even if it contains too
      // few boundary voxels.
      {3, 4, true, {1.5f, 0, 1.5f}},
      {1, 1, false, {0, 0, 0}},
  };
  for (const auto &c : cases) {
    // The offset is the mean of the marks found: for a mass of 3, (3 / 3, -6 / 3, 3 / 3) = (1, -2,
    // 1). With a largest radius of 4, the last ball has radius 5 and misses the mark at 6.
    s.smallestMass = c.mass;
    s.largestRadius = c.largestRadius;
    const Pull pull = center_dist(s, ventricles, shells, {15, 15, 10}, nullptr);
    EXPECT_EQ(pull.found, c.found);
    EXPECT_FLOAT_EQ(pull.offset.x, c.centre.x);
    EXPECT_FLOAT_EQ(pull.offset.y, c.centre.y);
    EXPECT_FLOAT_EQ(pull.offset.z, c.centre.z);
  }
}
