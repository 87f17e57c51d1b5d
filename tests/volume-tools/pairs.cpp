/*
 * Runs the command-line tools that take two volumes and checks their output files, messages and
 * exit status. Each test opens a WorkingFolder, writes small inputs, runs a tool by name and reads
 * back what it wrote. Later runs in a test reuse files written earlier, so the order of statements
 * matters.
 */
#include "tests/support/support.h"

namespace {

using Bytes = std::vector<unsigned char>;

}  // namespace

TEST(Juxtapose, CropsBothToTheContentOfTheFirst) {
  WorkingFolder folder;
  // Content in rows 2 to 4 and columns 3 to 6. The second volume has only one slice.
  auto place = [](int k, int i, int j) { return 100 * k + 10 * i + j; };
  writeFile("a", makeVolume<unsigned char>(8, 8, 2, [&](int k, int i, int j) {
              return i >= 2 && i <= 4 && j >= 3 && j <= 6 ? place(k, i, j) : 0;
            }));
  writeFile("b", makeVolume<unsigned char>(8, 8, 1, place));
  Outcome outcome = run("volume-juxtapose", {"a", "b", "out", "-s", "8"});
  // The printed corners are inclusive, but the size is their difference: 4 - 2 = 2 rows and 2 * (6
  // - 3) = 6 columns.
  EXPECT_EQ(outcome.out,
            " image_size=8\n head_data1=0\n head_data2=0\nz_size1=2\nz_size2=1\n(2,3)<->(4,6)\n"
            "selected: (2,3)<->(4,6)\nsize: 2 6 2\nout\n");
  // An output row holds columns 3 to 6 of the first volume, then columns 4 and 5 of the second, or
  // 0 where the second has no slice.
  EXPECT_EQ(readFile<unsigned char>("out"),
            (Bytes{23,  24,  25,  26,  24, 25, 33,  34,  35,  36,  34, 35,  //
                   123, 124, 125, 126, 0,  0,  133, 134, 135, 136, 0,  0}));

  // The margin is clamped to the slice: row 2 - 3 becomes 0 and column 6 + 3 becomes 7.
  outcome = run("volume-juxtapose", {"a", "b", "out", "-s", "8", "-w", "3"});
  EXPECT_NE(outcome.out.find("selected: (0,0)<->(7,7)\nsize: 7 14 2\n"), std::string::npos);

  writeFile("dark", Bytes(64));
  outcome = run("volume-juxtapose", {"dark", "b", "out2", "-s", "8"});
  EXPECT_NE(outcome.out.find("(1000,1000)<->(-1000,-1000)\n"), std::string::npos);
  EXPECT_EQ(outcome.status, 1);
  EXPECT_FALSE(exists("out2"));
}

TEST(Pairs, AreCombinedWithoutTheirHeaders) {
  WorkingFolder folder;
  writeFile<unsigned char>("a", {99, 0, 3, 255, 7, 1, 1, 1, 1});
  writeFile<unsigned char>("b", {99, 99, 5, 4, 255, 0});
  const std::vector<std::string> arguments = {"a", "b", "out", "-s", "2", "-h", "1", "-t", "2"};
  EXPECT_EQ(run("volume-overlay-pair", arguments).status, 0);
  // Past the headers, 0 3 255 7 meets 5 4 255 0. The mean rounds down, (0 + 5) / 2 = 2, and 255
  // with 255 does not overflow.
  EXPECT_EQ(readFile<unsigned char>("out"), (Bytes{2, 3, 255, 3}));
  EXPECT_EQ(run("edge-layer-merge", arguments).status, 0);
  // The second volume shows only where the first is 0.
  EXPECT_EQ(readFile<unsigned char>("out"), (Bytes{5, 254, 254, 254}));
  EXPECT_EQ(run("edge-layer-merge", with(arguments, {"-f", "300"})).err.find("option -f: 300 "),
            0u);
  // A byte cannot hold 300, so 300 - 256 = 44 is stored after the warning.
  EXPECT_EQ(readFile<unsigned char>("out"), (Bytes{5, 44, 44, 44}));
}

TEST(Difference, IsSignedAbsoluteOrLimitedToATissue) {
  WorkingFolder folder;
  writeFile<unsigned char>("a", {100, 0, 255, 0, 90, 9});
  writeFile<unsigned char>("b", {90, 255, 0, 0, 100});  // one voxel short
  writeFile<unsigned char>("model", {150, 250, 50, 10, 250});
  // Signed results are limited to 127 either way and shifted by 128, so -255 gives 1 and 255 gives
  // 255. The -R values agree with percentages of the mean: -10 / 95 is -10.5, stored as 117. With
  // -d the model masks nothing.
  const struct {
    std::vector<std::string> options;
    Bytes expected;
  } cases[] = {
      {{}, {138, 1, 255, 128, 118, 137}},
      {{"-S", "2.0"}, {148, 1, 255, 128, 108, 146}},
      {{"-d"}, {10, 255, 255, 0, 10, 9}},
      {{"-d", "-S", "0.25", "-M", "model"}, {2, 63, 63, 0, 2, 2}},
      {{"-R"}, {138, 1, 255, 128, 117, 255}},
      {{"-M", "model"}, {138, 1, 0, 0, 118, 0}},
      {{"-M", "model", "-T", "50"}, {0, 0, 255, 0, 0, 0}},
  };
  for (const auto &c : cases) {
    const Outcome outcome = run("volume-difference", with({"a", "b", "out"}, c.options));
    EXPECT_EQ(outcome.status, 0);
    // The total is 10 + 255 + 255 + 0 + 10 + 9 for all options, so it ignores scaling and masking.
    // The missing sixth voxel counts as 0.
    EXPECT_NE(outcome.out.find("zs=6\nTotalDiff=539.000000\n"), std::string::npos) << outcome.out;
    EXPECT_EQ(readFile<unsigned char>("out"), c.expected) << testing::PrintToString(c.options);
  }
  EXPECT_EQ(run("volume-difference", {"a", "a", "out2", "-M", "none"}).err,
            "none: No such file or directory\n");
  EXPECT_EQ(run("volume-difference", {"b", "a", "out"}).err,
            "a: only the first 5 of 6 bytes are used; check sizes and voxel types\n");
  writeText("empty", "");
  EXPECT_EQ(run("volume-difference", {"empty", "b", "out2"}).err, "empty: the file is empty\n");
  writeText("scan.nii.gz", "\x1f\x8b\x08");
  EXPECT_EQ(run("volume-difference", {"a", "scan.nii.gz", "out2"}).status, 1);
  EXPECT_FALSE(exists("out2"));
}

TEST(Cooccurrence, CountsPairsOfValues) {
  WorkingFolder folder;
  // The pair (5, 7) occurs 1000 times, (6, 7) 400 times, (9, 1) 396 times and (9, 2) once. The
  // other voxels are 0 in one of the volumes.
  Bytes a, b;
  auto add = [&](int count, int valueA, int valueB) {
    a.insert(a.end(), count, valueA);
    b.insert(b.end(), count, valueB);
  };
  add(1000, 5, 7);
  add(400, 6, 7);
  add(396, 9, 1);
  add(1, 9, 2);
  add(3, 0, 7);
  // Fills the 50 x 50 slice. If zeros were counted, these 700 pairs would show up in both outputs.
  add(2500 - 1800, 9, 0);
  b.insert(b.end(), 2500, 1);  // a slice that only the second volume has
  writeFile("a", a);
  writeFile("b", b);
  const Outcome outcome = run("intensity-cooccurrence", {"a", "b", "joint", "-x", "50"});
  EXPECT_EQ(outcome.out, "a\nz_sizeA=1\nb\nz_sizeB=2\nmax=1000\njoint\n");
  EXPECT_EQ(outcome.err, "b: has 2 slices instead of 1; check sizes and voxel types\n");
  Bytes joint(65536);
  joint[5 * 256 + 7] = 255;
  // Counts are scaled by 255 / 1000 and rounded down: 400 gives 102 and 396 gives 100. The single
  // pair would give 0 but is kept visible as 1.
  joint[6 * 256 + 7] = 102;
  joint[9 * 256 + 1] = 100;
  joint[9 * 256 + 2] = 1;
  EXPECT_EQ(readFile<unsigned char>("joint"), joint);
  Bytes major(2500);
  std::fill_n(major.begin(), 1000, 5);
  // The 400 pairs are still major, the 396 pairs are not.
  std::fill_n(major.begin() + 1000, 400, 6);
  EXPECT_EQ(readFile<unsigned char>("MajorPoints.img"), major);

  // With no pair to count, the maximum is 0 and the scaling must cope with that.
  writeFile("a", Bytes(2500));
  EXPECT_EQ(run("intensity-cooccurrence", {"a", "b", "joint", "-x", "50"}).status, 0);
  EXPECT_EQ(readFile<unsigned char>("joint"), Bytes(65536));
}
