#include <algorithm>
#include <cmath>
#include <filesystem>
#include <random>

#include "lib/program/start_program.h"
#include "seg-tools/tissue-classes/adaptive_kmean.h"
#include "seg-tools/tissue-classes/option_scanner.h"
#include "tests/support/support.h"

namespace {

constexpr int side = 64, slices = 24;
const std::vector<std::string> sizes = {"-d", "64", "64", "-Z", "24"};

// Returns which band a voxel belongs to, counted from 1, or 0 for background. The bands divide rows
// 10 to 53. The first three and the last two slices are background.
int bandOf(int slice, int row, int column, int bands) {
  if (slice < 3 || slice > 21 || row < 10 || row >= 54 || column < 8) return 0;
  return 1 + (row - 10) * bands / 44;
}

template <class T>
std::vector<T> makeHead(const std::vector<double> &greys, double noise, unsigned seed = 1) {
  std::mt19937 generator(seed);
  std::uniform_real_distribution<double> error(-noise, noise);
  return makeVolume<T>(side, side, slices, [&](int k, int i, int j) {
    const int band = bandOf(k, i, j, greys.size());
    return band ? T(std::lround(greys[band - 1] + error(generator))) : T(0);
  });
}

// Returns the labels of the background and of each band, or -1 if fewer than 99.9% of the voxels
// there have the same label.
std::vector<int> labelsOfBands(const std::string &path, int bands) {
  const auto labels = readFile<unsigned char>(path);
  EXPECT_EQ(labels.size(), size_t(side) * side * slices);
  std::vector<std::vector<int>> counts(bands + 1, std::vector<int>(256));
  size_t voxel = 0;
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < side; i++)
      for (int j = 0; j < side; j++) counts[bandOf(k, i, j, bands)][labels[voxel++]]++;
  std::vector<int> result;
  for (const std::vector<int> &band : counts) {
    const auto most = std::max_element(band.begin(), band.end());
    int all = 0;
    for (int count : band) all += count;
    result.push_back(*most >= 0.999 * all ? int(most - band.begin()) : -1);
  }
  return result;
}

}  // namespace

TEST(TissueClassPartition, SeparatesBands) {
  const struct {
    std::vector<std::string> options;
    std::vector<double> greys;
    double noise;
    std::vector<int> labels;
  } cases[] = {
      {{"-r", "3"}, {60, 80, 160}, 2, {0, 83, 249, 166}},
      {{"-r", "3"}, {60, 80, 160}, 0, {0, 83, 249, 166}},
      // With so much noise, a seventh of the voxels in the first two bands look like the other
      // band. Only their neighbours show the right label.
      {{"-r", "3"}, {60, 80, 160}, 15, {0, 83, 249, 166}},
      // The program merges the first of the five classes with the last, and the third with the
      // fourth.
      {{}, {90, 110, 145, 175, 235}, 2, {0, 83, 249, 249, 249, 166}},
      {{"-r4"}, {70, 90, 120, 240}, 2, {0, 62, 248, 186, 124}},
      {{"-r", "1"}, {90}, 3, {0, 83}},
  };
  for (const auto &c : cases) {
    WorkingFolder folder;
    writeFile("head.img", makeHead<unsigned char>(c.greys, c.noise));
    const Outcome outcome =
        run("tissue-class-partition", with(c.options, with(sizes, {"head.img"})));
    ASSERT_EQ(outcome.status, 0) << outcome.out;
    EXPECT_EQ(outcome.out.substr(0, 41), "First slice found: 4   Last slice: 22\nNoR");
    EXPECT_EQ(labelsOfBands("Adpml_head.img", c.greys.size()), c.labels);

    // The counts in the log add up to all voxels, and the means are those of the bands.
    const std::string log = readText("Vol_Measure.dat");
    int counted = 0, lines = 0;
    for (size_t at = 0; (at = log.find("= ", at)) != std::string::npos; lines++)
      counted += atoi(&log[at += 2]);
    EXPECT_EQ(counted, 44 * 56 * 19) << log;
    EXPECT_EQ(lines, c.greys.size() == 4 ? 4 : 3);
    const auto means = readFile<unsigned char>("Adpmean.img");
    EXPECT_NEAR(means[(10 * side + 12) * side + 30], c.greys[0], 2);
  }
}

// In heavy noise, many labels depend on single neighbours. The expected counts come from a simple
// program that counts the neighbours of every voxel separately.
TEST(TissueClassPartition, EveryNeighbourCounts) {
  WorkingFolder folder;
  writeFile("head", makeHead<unsigned char>({60, 80, 160}, 45));
  ASSERT_EQ(run("tissue-class-partition", with({"-r", "3"}, with(sizes, {"head"}))).status, 0);
  EXPECT_EQ(readText("Vol_Measure.dat"),
            "head: Voxel No. of tissue type 1  = 16732\nhead: Voxel No. of tissue type 2  = 14896\n"
            "head: Voxel No. of tissue type 3  = 15188\n");
}

// The means must be updated after five classes are merged into three. The means are measured in
// windows around every third voxel.
TEST(TissueClassPartition, MeansBelongToTheFinalLabels) {
  WorkingFolder folder;
  const auto head = makeHead<unsigned char>({80, 100, 130, 160, 210}, 40);
  writeFile("head", head);
  ASSERT_EQ(run("tissue-class-partition", with(sizes, {"head"})).status, 0);
  const auto labels = readFile<unsigned char>("Adpml_head"),
             means = readFile<unsigned char>("Adpmean.img");
  const auto at = [](int slice, int row) { return (slice * side + row) * side + 30; };
  for (int row = 12; row < 54; row += 3) {
    double sum = 0, count = 0;
    for (int k = 11; k <= 15; k++)
      for (int i = row - 3; i <= row + 3; i++)
        for (int voxel = at(k, i) - 3; voxel <= at(k, i) + 3; voxel++)
          if (labels[voxel] == labels[at(13, row)]) {
            sum += head[voxel];
            count++;
          }
    EXPECT_NEAR(means[at(13, row)], sum / count, 0.51) << row;
  }
}

TEST(TissueClassPartition, AcceptsTwoEchoesAndAllVoxelTypes) {
  WorkingFolder folder;
  const std::vector<double> greys = {60, 80, 160};
  writeFile("head", makeHead<unsigned char>(greys, 2));
  ASSERT_EQ(run("tissue-class-partition", with({"-r", "3"}, with(sizes, {"head"}))).status, 0);
  const std::string labels = readText("Adpml_head");

  writeFile("short", makeHead<short>(greys, 2));
  writeFile("ushort", makeHead<unsigned short>(greys, 2));
  writeFile("int", makeHead<int>(greys, 2));
  auto floats = makeHead<float>(greys, 2);
  floats[0] = NAN;  // becomes background
  writeFile("float", floats);
  for (const auto &[name, type] :
       {std::pair{"short", "-2"}, {"ushort", "2"}, {"int", "4"}, {"float", "-4"}}) {
    ASSERT_EQ(
        run("tissue-class-partition", with({"-r", "3", "-t", type}, with(sizes, {name}))).status,
        0);
    EXPECT_EQ(readText(std::string("Adpml_") + name), labels) << name;
  }
  EXPECT_NE(run("tissue-class-partition", with(sizes, {"short"})).err.find("short: seems to have"),
            std::string::npos);  // without -t

  ASSERT_EQ(
      run("tissue-class-partition", with({"-e", "2", "-r", "3"}, with(sizes, {"head", "head"})))
          .status,
      0);
  EXPECT_EQ(labelsOfBands("Adpml_head", 3), (std::vector<int>{0, 83, 249, 166}));
  // Only the second echo shows the bands.
  writeFile("flat", makeHead<unsigned char>({100, 100, 100}, 2, 2));
  EXPECT_EQ(run("tissue-class-partition", with(sizes, {"head", "flat"})).err,
            "surplus argument 'flat' is ignored\n");
  ASSERT_EQ(run("tissue-class-partition",
                with({"-e2", "-r3", "-S", "6", "6"}, with(sizes, {"flat", "head"})))
                .status,
            0);
  EXPECT_EQ(labelsOfBands("Adpml_flat", 3), (std::vector<int>{0, 83, 249, 166}));
}

TEST(TissueClassPartition, KeepsItsInputAndTheOtherSlices) {
  WorkingFolder folder;
  writeFile("Mean.img", makeHead<unsigned char>({60, 80, 160}, 2));
  const std::string input = readText("Mean.img");
  ASSERT_EQ(
      run("tissue-class-partition", with({"-r", "3", "-z", "10", "12"}, with(sizes, {"Mean.img"})))
          .status,
      0);
  const std::string means = readText("Adpmean.img"), labels = readText("Adpml_Mean.img");
  const size_t begin = 9 * side * side, end = 12 * side * side;
  EXPECT_EQ(means.substr(0, begin), input.substr(0, begin));
  EXPECT_EQ(means.substr(end), input.substr(end));
  EXPECT_EQ(std::count(labels.begin(), labels.end(), 0), side * side * slices - 44 * 56 * 3);
}

TEST(TissueClassPartition, WarnsIfItLeavesOutSlices) {
  WorkingFolder folder;
  writeFile("head", std::vector<unsigned char>(4 * 140, 90));
  const struct {
    std::vector<std::string> options;
    int slices;  // in the results
    bool isAll;
  } cases[] = {
      {{}, 124, false},
      {{"-z", "5", "130"}, 130, false},
      {{"-z", "5", "140"}, 140, true},
      {{"-z", "0", "140"}, 124, false},  // 0: the program finds the range itself
      {{"-Z", "140", "-z", "5", "130", "-S", "6", "0"}, 140, true},
  };
  for (const auto &c : cases) {
    const Outcome outcome =
        run("tissue-class-partition", with(with({"-r", "1", "-d", "2", "2"}, c.options), {"head"}));
    ASSERT_EQ(outcome.status, 0) << outcome.out;
    EXPECT_EQ(readText("Adpml_head").size(), 4u * c.slices);
    EXPECT_EQ(outcome.err.empty(), c.isAll) << outcome.err;
  }
}

// Scripts may call the program in a `while read` loop, where its standard input is the rest of the
// list of scans. The program's prompts must not consume that list, and no scan may be overwritten.
TEST(TissueClassPartition, KeepsTheScansOfALoop) {
  WorkingFolder folder;
  const std::string scan(400, 'a');
  for (const char *name : {"data", "data/deep", "scripts"}) std::filesystem::create_directory(name);
  for (const char *name : {"data/a", "data/deep/b", "c", "next"}) writeText(name, scan);
  const auto classify = [](const std::string &name, const std::string &input) {
    return run("tissue-class-partition", {"-r1", "-d", "10", "10", "-Z", "4", name}, input).status;
  };
  const std::string path = folder.path();
  for (const auto &[name, result] : {std::pair<std::string, std::string>{"data/a", "data/a"},
                                     {"data/a", "data/a"},
                                     {"data/deep/b", "data/deep/b"},
                                     {path + "/c", path + "/c"},
                                     {"scripts/../c", "scripts_../c"}}) {
    EXPECT_EQ(classify(name, "next\n"), 0) << name;
    EXPECT_EQ(readText("Adpml_" + result), std::string(400, 83)) << name;
  }
  EXPECT_FALSE(exists("Adpml_scripts/../c"));
  // If the folder cannot be created, the program asks for another name, but does not accept that of
  // an existing scan.
  writeText("ml_blocked", "");
  std::filesystem::create_directory("blocked");
  writeText("blocked/d", scan);
  EXPECT_EQ(classify("blocked/d", "next\nc\n"), 255);
  EXPECT_EQ(classify("blocked/d", "next\nnew\n"), 0);
  EXPECT_EQ(readText("new"), std::string(400, 250));
  for (const char *name : {"data/a", "data/deep/b", "c", "next"})
    EXPECT_EQ(readText(name), scan) << name;

  // For the missing scan, the program asks for another name. This uses up one line of the list, and
  // the loop continues with the others.
  startProgram({"sh", "-c",
                "printf 'absent\\ndata/a\\nc\\nnext\\n' | while read scan; do "
                "\"$0\" -r1 -d 10 10 -Z 4 -z 1 4 $scan; done",
                PROGRAM_FOLDER "/tissue-class-partition"});
  EXPECT_TRUE(exists("Adpml_c") && exists("Adpml_next"));
}

TEST(TissueClassPartition, RefusesUnusableArguments) {
  WorkingFolder folder;
  writeFile("head", makeHead<unsigned char>({60, 80, 160}, 2));
  writeFile("empty", std::vector<unsigned char>(side * side * slices));
  writeText("small", "too short");
  const struct {
    std::vector<std::string> arguments;
    int status;
    const char *out, *err;
  } cases[] = {
      {{}, 255, "", "Usage: tissue-class-partition"},
      {{"-q", "head"}, 255, "Error: unknown option", "-e #"},
      {{"-t", "3", "head"}, 255, "parameter out of range", "-t #"},
      {{"-e", "3", "head"}, 255, "parameter out of range", "-e #"},
      {{"-r", "251", "head"}, 255, "parameter out of range", "-r #"},
      {{"-s", "none", "head"}, 255, "parameter out of range", "-s #"},
      {{"-z", "20", "25", "head"}, 255, "parameter out of range", "-z ##"},
      {{"-e", "2", "head"}, 255, "", "give the file of the second echo"},
      {{"-d", "64,64", "head"}, 255, "parameter out of range", "not a comma: -d 256 256"},
      {{"empty"}, 255, " <<< ERROR <<< Kmean2D_1echo: zero image.", ""},
      {{"-e", "2", "empty", "head"}, 255, "Kmean3D_2echo: zero image.", ""},
      {{"absent"}, 1, "I/O Error: could not read file 'absent'.\n", ""},
      {{"small"}, 1, "", "small: has only 9 bytes, less than one slice of 64 x 64 voxels"},
      {{"-Z", "99999999999", "head"}, 255, "parameter out of range", "-Z #"},
      {{"-z", "5", "6", "absent"}, 255, "Cannot open absent. Enter a new file name: ", ""},
  };
  for (const auto &c : cases) {
    const Outcome outcome =
        run("tissue-class-partition", c.arguments.empty() ? c.arguments : with(sizes, c.arguments));
    EXPECT_EQ(outcome.status, c.status) << outcome.out;
    EXPECT_NE(outcome.out.find(c.out), std::string::npos) << outcome.out;
    EXPECT_NE(outcome.err.find(c.err), std::string::npos) << outcome.err;
    EXPECT_FALSE(exists("Mean.img"));
  }
  EXPECT_EQ(
      run("tissue-class-partition", with(sizes, {"-r", "3", "-z", "5", "6", "absent"}), "head\n")
          .status,
      0);
  EXPECT_TRUE(exists("Adpml_head"));
}

// A few voxels within the second class are slightly closer to the mean of the first one. They only
// get the label of their neighbours if neighbours are taken into account.
TEST(Kmean, NeighboursCanChangeTheLabel) {
  for (const bool theyCount : {false, true}) {
    Echoes echoes;
    echoes.push_back({alloc_3Dimg(16, 16, 3), 1, 1});
    Labels labels = alloc_3Dchar(16, 16, 3);
    std::fill(labels.begin(), labels.end(), 1);
    for (int k = 0; k < 3; k++)
      for (int i = 0; i < 16; i++)
        for (int j = 0; j < 16; j++)
          echoes[0].volume[k][i][j] = i < 8 ? 10 : k == 1 && i % 4 == 1 && j % 4 == 1 ? 14.6 : 20;
    KmeanSettings settings;
    settings.NoRegion = 2;
    settings.Perturb = 0.33;
    settings.throughPlane = true;
    if (theyCount) settings.GibbsPotential = 1;
    testing::internal::CaptureStdout();
    Kmean3D(echoes, labels, settings);
    testing::internal::GetCapturedStdout();
    EXPECT_EQ(std::count(labels.begin(), labels.end(), 1), 3 * 16 * 8 + (theyCount ? 0 : 8));
  }
}

TEST(WindowMeanGrid, InterpolatesMeansBetweenItsPoints) {
  // One slice of 9 x 9 voxels, and windows of 5 x 5 around every second voxel. In class 1, the
  // intensity is 10 times the row. Class 2 has a mean of 200 and too few voxels in any window, so
  // its overall mean is used.
  Echo echo = {alloc_3Dimg(9, 9, 1), 1, 1};
  Labels labels = alloc_3Dchar(9, 9, 1);
  for (int i = 0; i < 9; i++)
    for (int j = 0; j < 9; j++) {
      labels[0][i][j] = i < 6 && j < 6;
      echo.volume[0][i][j] = 10 * i;
    }
  for (int j = 0; j < 5; j++) {
    labels[0][5][j] = 2;
    echo.volume[0][5][j] = 200 + 10 * j;
  }
  labels[0][7][7] = 2;
  echo.volume[0][7][7] = 100;
  WindowMeanGrid grid(echo, labels);
  grid.Total_Mn(2);
  grid.Update_Mn(2, 0);
  const struct {
    int row, column;
    float means[2];
  } cases[] = {
      {0, 0, {10, 200}},          // mean of rows 0 to 2
      {2, 2, {20, 200}},          // mean of rows 0 to 4
      {1, 2, {15, 200}},          // halfway between the windows of rows 0 to 2 and 0 to 4
      {4, 2, {30, 200}},          // five voxels of class 2 are too few
      {5, 4, {410 / 13.f, 200}},  // grid points in row 6 are background, so row 4 is used
      {7, 7, {650 / 31.f, 200}},  // all grid points around it are background: the overall mean
  };
  for (const auto &c : cases) {
    float means[2];
    grid.Interp_Mn(0, c.row, c.column, means);
    EXPECT_FLOAT_EQ(means[0], c.means[0]) << c.row << ' ' << c.column;
    EXPECT_FLOAT_EQ(means[1], c.means[1]) << c.row << ' ' << c.column;
  }
}

TEST(OptionScanner, FindsOptionsBeforeTheLastWord) {
  const struct {
    std::vector<std::string> words;
    int letter;
    const char *value;
    int next;
  } cases[] = {
      {{"-r3", "in"}, 'r', "3", 2},       {{"-r", "3", "in"}, 'r', "3", 3},
      {{"-", "in"}, '?', "", 2},          {{"a", "-e", "2", "b"}, 'e', "2", 4},
      {{"a", "-e"}, -1, "", 1},           {{"-x", "in"}, '?', "", 2},
      {{"-r", "3 4", "in"}, 'r', "3", 3},
  };
  for (const auto &c : cases) {
    std::vector<std::string> words = c.words;
    words.insert(words.begin(), "program");
    std::vector<char *> argv;
    for (std::string &word : words) argv.push_back(word.data());
    optsind = 1;
    optsarg = "";
    EXPECT_EQ(getopts(argv.size(), argv.data(), "e:r:"), c.letter) << c.words[0];
    EXPECT_EQ(optsarg, c.value);
    EXPECT_EQ(optsind, c.next);
  }
}
