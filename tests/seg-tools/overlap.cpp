/*
 * Runs three command-line programs on small synthetic volumes and compares their printed results,
 * warnings and log files with numbers that can be worked out by hand. Each test first creates a
 * WorkingFolder, then writes its inputs under relative names and passes the same names to the
 * program. The Outcome of a run holds its exit status, standard output and standard error, which
 * are checked separately. The overlap tests share one block shape, so their expected counts follow
 * from the rows that two blocks have in common.
 */
#include "tests/support/support.h"

namespace {

using Bytes = std::vector<unsigned char>;

// Ten slices of 10 x 10 voxels, with a block of 4 x 4 x 4 voxels that starts at this row.
Bytes block(int firstRow, int value) {
  // The block fills columns 0 to 3 of slices 3 to 6, which makes 64 voxels. Blocks that start at
  // rows 2 and 3 share rows 3 to 5, so 3 x 4 x 4 = 48 voxels overlap and the overlap difference is
  // 1 - 48 / 64 = 0.25.
  return makeVolume<unsigned char>(10, 10, 10, [&](int k, int i, int j) {
    return i >= firstRow && i < firstRow + 4 && j < 4 && k >= 3 && k < 7 ? value : 0;
  });
}

void expectEnd(const Outcome &outcome, const std::string &end) {
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  // The sizes are unsigned, so without this check the subtraction below would wrap around for
  // short output and substr would throw. A failure here leaves only this helper, and the calling
  // test continues.
  ASSERT_GE(outcome.out.size(), end.size());
  EXPECT_EQ(outcome.out.substr(outcome.out.size() - end.size()), end);
}

}  // namespace

TEST(LabelOverlapScore, MeasuresTwoShiftedBlocks) {
  WorkingFolder folder;
  writeFile("a", block(2, 255));
  writeFile("b", block(3, 216));  // 39 below the label, so still included
  // The six bytes of text are a header, which the case with -t 6 skips. The 1000 zero voxels
  // behind it give a count of 0, and the volume difference is then 64 / 32 = 2, relative to the
  // mean of both counts.
  writeText("c", "header" + std::string(1000, '\0'));
  writeFile("low", block(2, 10));
  writeFile("moved", block(3, 10));
  const struct {
    std::vector<std::string> arguments;
    const char *printed;
  } cases[] = {
      {{"a", "b"},
       "z_size1=10\nz_size2=10\noverlay point number is 48\npoint numbers in hipp1 is 64\n"
       "point numbers in hipp2 is 64\noverlap difference percent 0.250000\n"
       "volume difference percent 0.000000\n"},
      // The background is not part of a structure with a low label.
      {{"low", "moved", "-L", "10"},
       "overlay point number is 48\npoint numbers in hipp1 is 64\n"
       "point numbers in hipp2 is 64\noverlap difference percent 0.250000\n"
       "volume difference percent 0.000000\n"},
      {{"a", "a", "-L", "0"},
       "overlay point number is 936\npoint numbers in hipp1 is 936\n"
       "point numbers in hipp2 is 936\noverlap difference percent 0.000000\n"
       "volume difference percent 0.000000\n"},
      {{"a", "b", "-e", "4"},
       "overlay point number is 24\npoint numbers in hipp1 is 32\npoint numbers in hipp2 is 32\n"
       "overlap difference percent 0.250000\nvolume difference percent 0.000000\n"},
      {{"a", "b", "-L", "215"},
       "overlay point number is 0\npoint numbers in hipp1 is 0\npoint numbers in hipp2 is 64\n"
       "overlap difference percent 1.000000\nvolume difference percent 2.000000\n"},
      {{"a", "c", "-t", "6", "-e", "-3"},
       "z_size2=10\noverlay point number is 0\npoint numbers in hipp1 is 64\n"
       "point numbers in hipp2 is 0\noverlap difference percent 1.000000\n"
       "volume difference percent 2.000000\n"},
  };
  for (const auto &c : cases) {
    const Outcome outcome = run("label-overlap-score", with(c.arguments, {"-s", "10"}));
    // Only the end is compared, because most cases list just the last lines of the output.
    expectEnd(outcome, c.printed);
    EXPECT_EQ(outcome.err, "");
  }
  // A position of 0 means that the message comes first in the error output. The voxels of 10 are
  // too far from the default label to be counted, so both structures are empty.
  EXPECT_EQ(run("label-overlap-score", {"low", "low", "-s", "10"}).err.find("nothing to compare"),
            0u);
  // Label 1 fills three rows (300 voxels) and label 2 two rows (200 voxels). With -L 2 the
  // neighbouring label 1 is counted too and outnumbers the chosen one, which triggers the warning.
  writeFile("close labels", makeVolume<unsigned char>(10, 10, 10, [](int, int i, int) {
              return i < 3 ? 1 : i < 5 ? 2 : 0;
            }));
  EXPECT_EQ(run("label-overlap-score", {"close labels", "close labels", "-s", "10", "-L", "2"})
                .err.find("option -L: most of the voxels counted have other labels than 2"),
            0u);
  // Files shorter than one slice are accepted.
  EXPECT_NE(run("label-overlap-score", {"a", "b"}).out.find("z_size1=0"), std::string::npos);
}

TEST(LabelOverlapScore, ComparesOnlyChosenTissues) {
  WorkingFolder folder;
  writeFile("a", block(2, 255));
  writeFile("b", block(3, 255));
  // The two headers differ in length, 4 and 6 bytes, so -h and -t must each reach the right file.
  writeText("a with header", "four" + readText("a"));
  writeText("b with header", "header" + readText("b"));
  // Rows 0 to 3 are grey matter, row 4 white matter, row 5 CSF, row 6 ventricle.
  writeFile("tissues", makeVolume<unsigned char>(10, 10, 8, [](int, int i, int) {
              const int rows[] = {150, 150, 150, 150, 250, 10, 50, 0, 0, 0};
              return rows[i];
            }));
  // Each row of a block has 16 voxels. By default only grey matter counts: rows 2 and 3 of "a"
  // give 32, row 3 of "b" gives 16. -W adds row 4. -C adds rows 5 and 6 instead, so "b" has rows
  // 3, 5 and 6, or 48. With -O, rows 2 to 5 count but not the ventricle in row 6.
  const struct {
    std::vector<std::string> options;
    const char *counts;
    // Used by the cases that give no names of their own.
    std::vector<std::string> names = {"a", "b"};
  } cases[] = {
      {{}, "is 16\npoint numbers in hipp1 is 32\npoint numbers in hipp2 is 16\n"},
      {{"-h", "4", "-t", "6"},
       "is 16\npoint numbers in hipp1 is 32\npoint numbers in hipp2 is 16\n",
       {"a with header", "b with header"}},
      {{"-W"}, "is 32\npoint numbers in hipp1 is 48\npoint numbers in hipp2 is 32\n"},
      {{"-C"}, "is 32\npoint numbers in hipp1 is 48\npoint numbers in hipp2 is 48\n"},
      {{"-O", "-L", "7"}, "is 48\npoint numbers in hipp1 is 64\npoint numbers in hipp2 is 48\n"},
  };
  for (const auto &c : cases) {
    const Outcome outcome =
        run("label-overlap-score", with(c.names, with({"-s", "10", "-S", "tissues"}, c.options)));
    // Grey and white matter fill rows 0 to 4, so the brain has 5 x 10 x 8 = 400 voxels whatever
    // the options are.
    EXPECT_NE(outcome.out.find("z_size=8\nbrain volume:  400\n"), std::string::npos);
    EXPECT_NE(outcome.out.find(c.counts), std::string::npos) << outcome.out;
    EXPECT_EQ(outcome.err, "tissues: has 8 slices instead of 10; check sizes and voxel types\n");
  }
}

TEST(LabelOverlapScore, AppendsResultsToALog) {
  WorkingFolder folder;
  writeFile("a", block(2, 255));
  writeFile("b", block(3, 255));
  writeFile("empty", Bytes(1000));
  writeFile("tissues", Bytes(1000, 150));
  const std::vector<std::string> options = {"-s", "10", "-R", "log"};
  run("label-overlap-score", with({"a", "b"}, options));
  run("label-overlap-score", with({"a", "empty"}, options));
  // The files are swapped here, and the log entry is headed by the second one, "a". All 1000
  // voxels of the tissue file are grey matter, so the counts stay the same and a brain volume is
  // added.
  run("label-overlap-score", with({"b", "a", "-S", "tissues"}, options));
  // The count of the second file comes first, as the entry for "empty" shows with 0 before 64.
  EXPECT_EQ(
      readText("log"),
      "\n\n\nb:\n  64  64           overlap error 25.000000    volume error 0.000000\n\n"
      "\n\n\nempty:\n  0  64           overlap error 100.000000    volume error 200.000000\n\n"
      "\n\n\na:\n  64  64           overlap error 25.000000    volume error 0.000000\n"
      "  brain volume:  1000\n\n");
}

TEST(SharedSupportCount, LogsWhetherVolumesOverlap) {
  WorkingFolder folder;
  // Two slices of 2 x 2 voxels. Only the third voxel is nonzero in both files; the 9 at the end
  // meets a missing voxel of "b".
  writeFile("a", Bytes{1, 0, 2, 0, 0, 0, 0, 9});
  writeFile("b", Bytes{0, 5, 7, 0});  // missing voxels are 0
  writeFile("none", Bytes(8));
  expectEnd(run("shared-support-count", {"a", "b", "log", "-s", "2"}),
            "z_size=2\nNumOfNonzeroVoxels=1    1\n");
  expectEnd(run("shared-support-count", {"a", "none", "log", "-s", "2"}),
            "z_size=2\nNumOfNonzeroVoxels=0    0\n");
  EXPECT_EQ(readText("log"), "a     1\na     0\n");
  // The third argument names the log. Here it is an existing volume, which must be refused and
  // keep its contents.
  expectRefusal("shared-support-count", {"a", "b", "none", "-s", "2"});
  EXPECT_EQ(readFile<unsigned char>("none"), Bytes(8));
}

TEST(LabelVolumeSurvey, ComparesRatersAndProgram) {
  WorkingFolder folder;
  writeText("subjects", "first 0002");
  // Number of voxels with label 3 and 7, from both raters and the program.
  const struct {
    const char *folder;
    int label3, label7;
  } volumes[] = {{"first/qmv1", 110, 10}, {"first/qmv2", 90, 20}, {"first/vormex", 110, 0},
                 {"0002/qmv1", 210, 30},  {"0002/qmv2", 190, 40}, {"0002/vormex", 90, 50}};
  for (const auto &volume : volumes) {
    Bytes labels(65536);
    std::fill_n(labels.begin(), volume.label3, 3);
    // The offset of 1000 keeps label 7 clear of label 3, which fills at most the first 210 voxels.
    std::fill_n(labels.begin() + 1000, volume.label7, 7);
    const std::string path = std::string("study/") + volume.folder;
    ASSERT_EQ(system(("mkdir -p " + path).c_str()), 0);
    writeFile(path + "/Warped.Lables.trans", labels);
  }
  const std::string gap(37, ' ');
  // The raters differ by 20 / 100 and 20 / 200, or 20% and 10%: mean 15, deviation 5. The program
  // is compared with the first rater: 110 against 110 is 0%, 90 against 210 is 120 / 150 = 80%, so
  // both numbers are 40. From the first subject to the second, both raters' counts rise while the
  // program's count stays below, hence 1 and -1.
  const std::string about3 = "\nIntra-rater  error of   3:  (Mean)-> 15.00    5.00 <-(Vari)\n" +
                             gap + "1.0000   1.0000   \n" + gap + "1.0000   1.0000   \n" +
                             "Vormex-rater error of   3:  (Mean)-> 40.00    40.00 <-(Vari)\n" +
                             gap + "1.0000   -1.0000   \n" + gap + "-1.0000   1.0000   \n";
  const std::string counts3 =
      "  3:       110         90         110\n  3:       210        190          90\n\n\n";
  expectEnd(run("label-volume-survey", {"subjects", "-D", "study"}), counts3 + "\n\n\n\n" + about3);

  const Outcome all = run("label-volume-survey", {"subjects", "-D", "study", "-P", "-L", "9"});
  EXPECT_NE(all.out.find(std::string(47, ' ') + "  7:           20\n"), std::string::npos);
  EXPECT_NE(all.out.find(counts3 + "  7:        10         20           0\n"), std::string::npos);
  EXPECT_NE(all.out.find(about3 + "\nIntra-rater  error of   7:"), std::string::npos) << all.out;
  // No volume contains label 9, so all its counts are 0, and the error must still be printed as 0.
  EXPECT_NE(all.out.find("error of   9:  (Mean)-> 0.00    0.00"), std::string::npos);
  EXPECT_EQ(all.out.find("  0: "), std::string::npos);
  EXPECT_EQ(all.err.rfind("label 9: missing in the vormex volume of 0002", 0), 0u) << all.err;
  // A voxel of one byte cannot hold 300, so this label must be reported as missing and not be cut
  // down to a smaller one.
  EXPECT_EQ(run("label-volume-survey", {"subjects", "-D", "study", "-L", "300"})
                .err.rfind("label 300: missing in the vormex volume of 0002", 0),
            0u);
}
