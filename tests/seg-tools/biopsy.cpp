#include <algorithm>

#include "lib/numeric/vectors.h"
#include "tests/support/support.h"

namespace {

using Bytes = std::vector<unsigned char>;

constexpr int slices = 5;

int at(int slice, int row, int column) {
  return (slice * 256 + row) * 256 + column;
}

// Writes one sample file per list of rows, with a cube of cancer around each of these rows, at
// column 60 and slice 2.
void writeSamples(const std::vector<std::vector<int>> &samples, int halfSide = 0, int first = 1) {
  for (size_t s = 0; s < samples.size(); s++) {
    Bytes volume(256 * 256 * slices, 255);
    for (int row : samples[s])
      for (int k = -halfSide; k <= halfSide; k++)
        for (int i = -halfSide; i <= halfSide; i++)
          for (int j = -halfSide; j <= halfSide; j++) volume[at(2 + k, row + i, 60 + j)] = 10;
    writeFile("Pcancer" + std::to_string(first + s) + ".img", volume);
  }
}

void expectText(const Outcome &outcome, const std::string &text) {
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_NE(outcome.out.find(text), std::string::npos) << outcome.out;
}

}  // namespace

TEST(BiopsyPlan, FindsTheSitesOfCancer) {
  WorkingFolder folder;
  writeSamples({{40, 90}, {40}, {90}, {40}, {90, 200}, {40}});
  writeFile("atlas", Bytes(256 * 256 * (slices + 1), 7));
  const struct {
    const char *program, *report;
  } programs[] = {
      {"biopsy-plan-greedy", "1th needle: (40,60,2)\n2th needle: (90,60,2)\n"},
      {"biopsy-plan-packed",
       "1th needle: (40,60,2)   0.666667 (missed 2)\n"
       "2th needle: (90,60,2)   1.000000 (missed 0)\n"},
  };
  Bytes marked(256 * 256 * (slices + 1), 7);
  for (int row : {40, 90})
    for (int k = 0; k <= 5; k++)
      for (int i = -3; i <= 3; i++)
        for (int j = -3; j <= 3; j++)
          if (k != 2 && i && j) marked[at(k, row + i, 60 + j)] = 255;
  for (const auto &[program, needles] : programs) {
    const Outcome outcome = run(program, {"atlas", "-M", "6", "-B", "my"});
    expectText(outcome, "100 percent detection rate has been reached!\ntrue needle number 2\n");
    EXPECT_EQ(outcome.err, "atlas: has 6 slices instead of 5; check sizes and voxel types\n");
    const char *const report = "myPositionsOf_2needle_At0Size_From6Subjects.txt";
    EXPECT_EQ(readText(report),
              "Total 2 needles, 6 subjects\ntrue needle size: 0.000296\n"
              "correct cancer detection rate: 1.000000\n" +
                  std::string(needles));
    EXPECT_EQ(readFile<unsigned char>("atlas.2needle"), marked);
    EXPECT_EQ(remove(report) + remove("atlas.2needle"), 0);
  }

  // With too few needles, the rate is below 1. With -O, the atlas need not exist.
  expectText(run("biopsy-plan-greedy", {"none", "-M", "6", "-K", "1", "-O"}),
             "Left_Prostates=2\n1th needle position: (90.000000,60.000000,2.000000)\n");
  EXPECT_NE(readText("PositionsOf_1needle_At0Size_From6Subjects.txt").find("rate: 0.666667\n1th"),
            std::string::npos);
}

TEST(BiopsyPlan, NeedleHitsAllVoxelsOfItsBox) {
  // The needle is placed at row 40, where two samples have cancer. The third sample has a single
  // voxel of cancer, at the given distance from the needle.
  const struct {
    const char *radius;
    int rows, columns, slices, missed;
  } cases[] = {{"2", 2, -2, 1, 0}, {"2", 3, 0, 0, 1},   {"2", 0, 3, 0, 1},
               {"2", 0, 0, 2, 1},  {"2.9", 0, 0, 2, 0}, {"1.3", 0, 0, 1, 1}};
  for (const auto &c : cases) {
    WorkingFolder folder;
    writeSamples({{40}, {40}, {}});
    Bytes third(256 * 256 * slices);
    third[at(2 + c.slices, 40 + c.rows, 60 + c.columns)] = 10;
    writeFile("Pcancer3.img", third);
    expectText(run("biopsy-plan-packed", {"none", "-M", "3", "-K", "1", "-O", "-R", c.radius}),
               "(missed " + std::to_string(c.missed) + ")");
  }
}

TEST(BiopsyPlan, SmoothingCountsEverySample) {
  // All samples have cancer at row 90, and all but one also at row 40. In a tie, row 40 would win.
  for (int count = 2; count <= 7; count++) {
    WorkingFolder folder;
    std::vector<std::vector<int>> samples(count, {40, 90});
    samples.back() = {90};
    writeSamples(samples, 1);
    expectText(
        run("biopsy-plan-greedy", {"none", "-M", std::to_string(count), "-K", "1", "-O", "-S"}),
        "filter_width=2\n0th needle position: (90.000000,60.000000,2.000000)\n");
  }
  // Smoothing removes small lesions that only one sample has. A single warning says so.
  WorkingFolder folder;
  writeSamples({{40}, {90}, {200}});
  for (const auto &[program, names] :
       {std::pair<const char *, std::vector<std::string>>{"biopsy-plan-greedy", {"none", "-O"}},
        {"biopsy-plan-packed", {"none", "-O"}},
        {"biopsy-plan-loo", {}}}) {
    const std::string err = run(program, with(names, {"-M", "3", "-S"})).err;
    EXPECT_EQ(err.find("from needle 1 on"), 0u) << program;
    EXPECT_EQ(std::count(err.begin(), err.end(), '\n'), 1) << program;
  }
}

TEST(BiopsyPlan, LocalSearchImprovesThePlan) {
  WorkingFolder folder;
  // A needle at row 40 hits four samples, but only rows 90 and 140 together hit all six.
  writeSamples({{40, 90}, {40, 90}, {40, 140}, {40, 140}, {90}, {140}});
  const std::vector<std::string> arguments = {"none", "-M", "6", "-K", "2", "-O"};
  expectText(run("biopsy-plan-packed", arguments), "(missed 1)");
  expectText(run("biopsy-plan-packed", with(arguments, {"-s"})),
             "There are 0 subjects that will be missed.\nSuccess rate is 1.000000.\n");
  EXPECT_EQ(run("biopsy-plan-packed", with(arguments, {"-s"})).out.find("iteration=3"),
            std::string::npos);
  EXPECT_EQ(readText("PositionsOf_2needle_At0Size_From6Subjects.txt"),
            "Total 2 needles, 6 subjects\ntrue needle size: 0.000296\n"
            "correct cancer detection rate: 1.000000\n"
            "1th needle: (140,60,2)   0.500000 (missed 3)\n"
            "2th needle: (90,60,2)   1.000000 (missed 0)\n");

  // A needle is removed if the others hit all samples without it.
  const Outcome outcome = run("biopsy-plan-packed", {"none", "-M", "6", "-K", "3", "-O", "-s"});
  expectText(outcome, "Deleting 0th needle\n");
  EXPECT_NE(readText("PositionsOf_3needle_At0Size_From6Subjects.txt")
                .find("1.000000\n1th needle: (90,60,2)   0.500000 (missed 3)\n2th needle: (140"),
            std::string::npos);
}

TEST(BiopsyPlanLoo, TestsOnTheSampleLeftOut) {
  WorkingFolder folder;
  writeSamples({{40}, {40}, {200}});
  // This cancer is two slices away from the needle. The program plans with needles that reach one
  // slice, but tests the plan with needles that reach two, so it finds the cancer.
  Bytes near(256 * 256 * slices);
  near[at(4, 41, 60)] = 10;
  writeFile("Pcancer4.img", near);
  expectText(run("biopsy-plan-loo", {"-M", "4", "-K", "1"}),
             "Failed in detecting cancer in the 2-th subject\n");
  EXPECT_EQ(readText("LeaveOneOutMethod_1_needle_From4Subjects.txt"),
            "Total 1 needles, 4 subjects\n1th subject: 1\n2th subject: 1\n3th subject: 0\n"
            "4th subject: 1\nsucceed in 3 subjects, at 0.750000 percent\n");
  expectText(run("biopsy-plan-loo", {"-M", "1"}), "true needle number 0\nFailed in");
}

TEST(BiopsyPlanHoldout, TestsTypedPositions) {
  WorkingFolder folder;
  writeSamples({{40}, {200}, {90}}, 0, 65);
  const std::vector<std::string> arguments = {"-M", "3", "-K", "2"};
  // The first needle hits cancer two slices away. The second answer is invalid, so the question is
  // repeated.
  const Outcome outcome = run("biopsy-plan-holdout", arguments, "42,61,4\n90 60 2\n90,60,0\n");
  expectText(outcome,
             "2th needle position (x,y,z):2th needle position (x,y,z):90.000000 60.000000 "
             "0.000000\nPcancer65.img\nSucceed in detecting cancer in the 65-th subject 1\n\n"
             "Pcancer66.img\nFailed in");
  expectText(outcome, "sucess: 2 out 3\n");
  EXPECT_EQ(outcome.err,
            "Enter row, column and slice, separated by commas, for example 138,140,54\n");
  writeFile("Pcancer66.img", Bytes(65536, 10));
  EXPECT_EQ(run("biopsy-plan-holdout", arguments, "42,61,4\n90,60,0\n").err,
            "Pcancer66.img: has 1 slices instead of 5; check sizes and voxel types\n");
  writeFile("Pcancer65.img", Bytes(65536, 255));
  EXPECT_EQ(run("biopsy-plan-holdout", {"-M", "1", "-K", "1"}, "42,61,4\n").err,
            "Pcancer65.img: no voxel has the value 10, which marks cancer\n");
  const Outcome early = run("biopsy-plan-holdout", arguments, "42,61,4\n");
  EXPECT_EQ(early.status, 1);
  EXPECT_EQ(early.err, "standard input ends before the position of needle 2\n");
}

TEST(BiopsyTrackRaster, DrawsHalfCylinders) {
  WorkingFolder folder;
  writeText("needles", "2 3.5 2.5\n 10 10 10  0 0 1  1 0 0\n20 1 10 0 1 0 0 0 1\n");
  ASSERT_EQ(run("biopsy-track-raster", {"needles", "out", "-d", "30,20,25"}).status, 0);
  const Bytes volume = readFile<unsigned char>("out");
  ASSERT_EQ(volume.size(), 30u * 20 * 25);
  // 7 steps along the axis, times 13 voxels of the half disc (3 x 5 without two corners). Two steps
  // of the second needle are outside the volume.
  EXPECT_EQ(std::count(volume.begin(), volume.end(), 10), 7 * 13);
  EXPECT_EQ(std::count(volume.begin(), volume.end(), 20), 5 * 13);
  const auto voxel = [&](int slice, int row, int column) {
    return volume[(slice * 30 + row) * 20 + column];
  };
  EXPECT_EQ(voxel(13, 12, 10), 10);
  EXPECT_EQ(voxel(10, 9, 10), 0);
  EXPECT_EQ(voxel(10, 11, 12), 10);
  EXPECT_EQ(voxel(12, 20, 4), 20);

  std::string many = "26 0 1\n";
  for (int n = 0; n < 26; n++) many += std::to_string(n) + " 0 0 1 0 0 0 1 0\n";
  writeText("needles", many);
  EXPECT_EQ(run("biopsy-track-raster", {"needles", "out"}).err.find("needles: only the first 25"),
            0u);
  EXPECT_EQ(readFile<unsigned char>("out")[25 * 256], 4);

  const struct {
    const char *list, *warning;
  } mistakes[] = {
      {"1 9 2  9 9 9  0 0 1  1 0 0  9 3 9  0 0 1  1 0 0",
       "needles: begins with the number 1, so only that many needles are drawn\n"},
      {"2 9 2  9 9 9  0 0 1  1 0 0  9 30 9  0 0 1  1 0 0",
       "needles: no voxel of needle #1 is in the image\n"},
      {"1 9 2  9 9 9  0 1 1  1 0 0",
       "needles: needle #0 is distorted: its directions must have length 1 and be at right "
       "angles\n"},
      {"1 9 2  9 9 9  0 0.71 0.71  1 0 0\n", ""},
  };
  for (const auto &c : mistakes) {
    writeText("needles", c.list);
    EXPECT_EQ(run("biopsy-track-raster", {"needles", "out", "-d", "30,20,25"}).err, c.warning);
  }

  writeText("needles", "2 3.5 2.5\n 10 10 10  0 0 1  1 0 0\n20 1 10 0 1 0 0 0\n");
  EXPECT_EQ(remove("out"), 0);
  expectRefusal("biopsy-track-raster", {"needles", "out"});
}
