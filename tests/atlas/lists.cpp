/*
 * Tests the programs that prepare the lists, weights and fields for the atlases. makeSubject
 * writes a subject's scan count and ages, subject-deform-catalog makes lists from them,
 * subject-kernel-selector picks the entries near an age, and kernel-coeff-scaler turns their
 * weights into shares of the sum over all subjects. Each reads what the previous one wrote, so
 * they must run in this order. Other tests cover zero and scaled fields, headers and means, and
 * check that errors leave the folder unchanged.
 */
#include <cmath>

#include "tests/support/stand_ins.h"

namespace {

using Words = std::vector<std::string>;

// An existing folder is accepted and its two files are overwritten, so tests also call this to
// change a subject. Lists that the programs made from the old values stay as they were.
void makeSubject(int number, const char *scans, const char *ages = "") {
  const std::string name = "S" + std::to_string(number), start = name + "/" + name;
  std::filesystem::create_directory(name);
  writeText(start + "NumImg.txt", scans);
  writeText(start + "AgeList.txt", ages);
}

double density(double mean, double deviation, double x) {
  const double z = (x - mean) / deviation;
  return exp(-z * z / 2) / (deviation * sqrt(2 * M_PI));
}

struct AtlasLists : testing::Test {
  WorkingFolder folder;
};

}  // namespace

TEST_F(AtlasLists, ContainTheSelectedScansAndTheirWeights) {
  // The ages are spread over two lines, which must not matter. With deviation 2 and cutoff 2 a
  // scan has to be less than 4 years from 70: 66 and 74 are out, while 66.5, 68 and 72 are in.
  makeSubject(1, "6", "66 66.5 68\n72 74 75\n");
  makeSubject(2, "1", "70.5");
  makeSubject(3, "2", "80 81");
  ASSERT_EQ(run("subject-deform-catalog", {"3"}).status, 0);
  EXPECT_EQ(readText("S3/S3GrowthList.txt"), "S301_qmv.img.iso_y1.img\nS302_qmv.img.iso_y1.img");
  EXPECT_EQ(readText("S3/S3WarpedList.txt"), "S301_qmv.img.iso_y1.img\nWarped.org.2to1.img");
  EXPECT_EQ(readText("S3/S3FieldList.txt"), "IdentityField\nField.1.img.1to2");
  EXPECT_EQ(readText("S2/S2FieldList.txt"), "IdentityField\n");

  // Scans exactly two standard deviations away from 70 are not selected.
  const Outcome selector = run("subject-kernel-selector", {"70.0", "2", "2", "3", "surplus"});
  ASSERT_EQ(selector.status, 0) << selector.err;
  EXPECT_EQ(readText("S1/70S1SelectedAgeList.txt"), "66.5\n68\n72\n");
  EXPECT_EQ(readText("S1/70S1SelectedGrowthList.txt"),
            "S102_qmv.img.iso_y1.img\nS103_qmv.img.iso_y1.img\nS104_qmv.img.iso_y1.img\n");
  EXPECT_EQ(readText("S1/70S1SelectedWarpedList.txt"),
            "Warped.org.2to1.img\nWarped.org.3to1.img\nWarped.org.4to1.img\n");
  EXPECT_EQ(readText("S1/70S1SelectedFieldList.txt"),
            "Field.1.img.1to2\nField.1.img.1to3\nField.1.img.1to4\n");
  // substr(10) skips the weight of 66.5, about 0.0431, and its line end. 68 and 72 are both one
  // deviation away and therefore weigh the same.
  EXPECT_EQ(readText("S1/70S1WeightList.txt").substr(10), "0.120985\n0.120985\n");
  // The numbers have no line ends, so 3, 1 and 0 selected scans join to 310.
  EXPECT_EQ(readText("S1/70S1Num.txt") + readText("S2/70S2Num.txt") + readText("S3/70S3Num.txt"),
            "310");
  EXPECT_EQ(readText("S3/70S3SelectedFieldList.txt"), "");

  ASSERT_EQ(run("kernel-coeff-scaler", {"70", "3"}).status, 0);
  EXPECT_EQ(readText("70TotalNum.txt"), "4");
  // The weights are divided by the sum over all subjects, about 0.4784, and not by a sum for each
  // subject. 66.5 gets 0.0431 / 0.4784 = 0.090 and 70.5 gets 0.404, and the four shares add up to
  // 1.
  const double near = density(70, 2, 68), far = density(70, 2, 66.5),
               nearest = density(70, 2, 70.5), sum = 2 * near + far + nearest;
  double weights[4];
  const std::string lists = readText("S1/70S1NorWeight.txt") + readText("S2/70S2NorWeight.txt");
  ASSERT_EQ(sscanf(lists.c_str(), "%lf\n%lf\n%lf\n%lf\n", &weights[0], &weights[1], &weights[2],
                   &weights[3]),
            4);
  const double expected[] = {far, near, near, nearest};
  for (int i = 0; i < 4; i++) EXPECT_NEAR(weights[i], expected[i] / sum, 2e-6);
}

TEST_F(AtlasLists, AreEmptyIfNoScanIsSelected) {
  makeSubject(1, "1", "70");
  run("subject-deform-catalog", {"1"});
  // Cutoff 0 excludes even the scan aged exactly 70, since its distance must be smaller than the
  // limit. There is then no weight to divide by, and kernel-coeff-scaler must still succeed and
  // write an empty list.
  ASSERT_EQ(run("subject-kernel-selector", {"70", "2", "0", "1"}).status, 0);
  ASSERT_EQ(run("kernel-coeff-scaler", {"70", "1"}).status, 0);
  EXPECT_EQ(readText("S1/70S1NorWeight.txt"), "");
  EXPECT_EQ(readText("70TotalNum.txt"), "0");
}

TEST_F(AtlasLists, FieldsAreZeroFilledOrScaled) {
  makeSubject(1, "1");
  makeSubject(2, "1");
  ASSERT_EQ(run("zero-displacement-writer", {"2", "4", "3"}).status, 0);
  // 4 x 4 x 3 voxels with three floats of 4 bytes each make 576 bytes.
  for (const char *name : {"S1/IdentityField", "S2/IdentityField"})
    EXPECT_EQ(readText(name), std::string(576, '\0'));

  remove("S2/IdentityField");
  // On Linux, writing to /dev/full fails as if the disk were full, so the program has to notice
  // failed writes.
  std::filesystem::create_symlink("/dev/full", "S2/IdentityField");
  EXPECT_EQ(run("zero-displacement-writer", {"2", "4", "3"}).status, 1);

  std::vector<float> field;
  for (int i = 0; i < 3 * 2 * 2 * 3; i++) field.push_back(0.1f * i - 1.7f);
  for (const char *percentage : {"50", "100", "-100", "33", "0.5"}) {
    SCOPED_TRACE(percentage);
    writeFile("field", field);
    // Input and output may be the same file.
    ASSERT_EQ(run("displacement-thinning", {"field", "2", "3", percentage, "field"}).status, 0);
    std::vector<float> expected;
    // The percentage counts as a whole number, so 0.5 becomes 0 and clears the field. The product
    // is formed as a double and then rounded to float, in this order because the comparison is
    // exact.
    for (float value : field) expected.push_back(float(value * (0.01 * atoi(percentage))));
    EXPECT_EQ(readFile<float>("field"), expected);
  }

  // Fields written by a registration start with their size, which must be skipped.
  writeFile("field", field);
  // The length 8 keeps the zero bytes, at which a plain C string would end. They store 2 and 3 as
  // integers of 4 bytes, the same size and number of slices as in the arguments.
  writeText("sized", std::string("\2\0\0\0\3\0\0\0", 8) + readText("field"));
  ASSERT_EQ(run("displacement-thinning", {"sized", "2", "3", "100", "out"}).status, 0);
  EXPECT_EQ(readFile<float>("out"), field);
  // The file holds 36 floats, which is 144 bytes, but 2 x 2 x 2 voxels need just 96.
  EXPECT_EQ(run("displacement-thinning", {"field", "2", "2", "100", "out"}).err,
            "field: only the first 96 of 144 bytes are used; check sizes and voxel types\n");
}

TEST(AtlasScans, GetHeadersAndAMean) {
  StandIns standIns{{"cat", "makeaheader", "stack-mean-rescale"}};
  makeSubject(1, "2");
  makeSubject(2, "1");
  makeSubject(3, "0");
  standIns.logTo("log");
  ASSERT_EQ(run("scan-header-copier", {"3", "0256", "124"}).status, 0);
  std::string expected;
  // 0256 must be read as a decimal number. The target of the redirection is logged without its
  // folder, so substr(5) removes the leading ./S1/. Subject 3 has no scans and adds no commands.
  for (const std::string scan : {"./S1/S101", "./S1/S102", "./S2/S201"}) {
    const std::string name = scan + "_qmv.img.iso_y1";
    expected += "cat|" + name + "|>" + name.substr(5) + ".img\nmakeaheader|" + name +
                ".hdr|0|256|256|124|1|1|1\n";
  }
  EXPECT_EQ(readText("log"), expected);

  // The redirections left empty copies, which timepoint-mean-t1 would reject because of their
  // size.
  for (const char *empty : {"S1/S101", "S1/S102", "S2/S201"})
    std::filesystem::remove(std::string(empty) + "_qmv.img.iso_y1.img");
  remove("log");
  ASSERT_EQ(run("timepoint-mean-t1", {"1", "256", "124", "x", "y"}).status, 0);
  EXPECT_EQ(readText("log"),
            "cat|./S1/S101_qmv.img.iso_y1.img|./S1/S102_qmv.img.iso_y1.img|>CubeN\n"
            "stack-mean-rescale|CubeN|./S1/S1MeanT1.img|-s|1|-z|124|-x|256|-y|256\n"
            "makeaheader|./S1/S1MeanT1.hdr|0|256|256|124|1|1|1\n");
  standIns.failOn("S1MeanT1.hdr");
  const Outcome failed = run("timepoint-mean-t1", {"2", "256", "124", "x", "y"});
  EXPECT_EQ(failed.status, 1);
  EXPECT_NE(failed.err.find("makeaheader ./S1/S1MeanT1.hdr"), std::string::npos);
  // Subject 2 is still processed after the header of subject 1 has failed, and the failure is kept
  // in the status.
  EXPECT_NE(readText("log").find("S2MeanT1.hdr"), std::string::npos);
}

TEST_F(AtlasLists, ErrorsAreReportedBeforeAnythingIsWritten) {
  makeSubject(1, "2", "70 71");
  ASSERT_EQ(run("subject-deform-catalog", {"1"}).status, 0);
  ASSERT_EQ(run("subject-kernel-selector", {"70", "2", "2", "1"}).status, 0);
  makeSubject(2, "0", "none");
  writeText("field", "short");
  // Each case is compared with this state. Subject 1 is valid where subject 2 is not, so a program
  // has to check all subjects before it writes anything for the first.
  const auto before = folderContents();
  const struct {
    const char *program;
    Words arguments;
    const char *named;
  } cases[] = {
      {"subject-deform-catalog", {"3"}, "./S3/"},
      {"subject-deform-catalog", {"none"}, "Number of Subjects: none"},
      {"subject-deform-catalog", {"1", "2"}, "'2' is one argument too many"},
      {"subject-kernel-selector", {"70", "2", "2", "2"}, "./S2/S2AgeList.txt"},
      {"subject-kernel-selector", {"70", "-2", "2", "1"}, "SD of the Kernel: must"},
      {"kernel-coeff-scaler", {"5.5", "1"}, "5.5"},
      {"kernel-coeff-scaler", {"70", "2"}, "./S2/70S2Num.txt"},
      {"zero-displacement-writer", {"2", "abc", "3"}, "X and Y Dimension Size: abc"},
      {"displacement-thinning", {"missing", "2", "3", "50", "out"}, "File error: missing"},
      {"displacement-thinning", {"field", "2", "3", "50", "out"}, "field: the file is too short"},
      {"displacement-thinning", {"field", "2", "3", "x", "out"}, "Percentage to sample: x"},
      {"timepoint-mean-t1", {"2", "2", "3", "1", "1"}, "./S2/S2NumImg.txt: no scan"},
  };
  for (const auto &[program, arguments, named] : cases) {
    SCOPED_TRACE(std::string(program) + " " + named);
    const Outcome outcome = run(program, arguments);
    EXPECT_EQ(outcome.status, 1);
    EXPECT_NE(outcome.err.find(named), std::string::npos) << outcome.err;
    EXPECT_EQ(folderContents(), before);
  }
  EXPECT_EQ(run("zero-displacement-writer", {"3", "2", "3"}).err.rfind("./S3/", 0), 0u);
  // These lists have fewer lines than there are ages.
  makeSubject(2, "2", "70 71");
  for (const char *list : {"Growth", "Warped", "Field"})
    writeText(std::string("S2/S2") + list + "List.txt", "one line");
  EXPECT_EQ(run("subject-kernel-selector", {"70", "2", "2", "2"}).err,
            "./S2/S2GrowthList.txt: 1 entries instead of 2\n");
  makeSubject(1, "2", "70");
  writeText("S1/S1GrowthList.txt", "one\ntwo\n\n");
  EXPECT_EQ(run("subject-kernel-selector", {"70", "2", "2", "1"}).err,
            "./S1/S1AgeList.txt: only 1 ages, but 2 scans. The last scans are ignored\n");
}

TEST_F(AtlasLists, ScansOfTheWrongSizeGetNoHeaders) {
  makeSubject(1, "2");
  writeText("S1/S101_qmv.img.iso_y1", std::string(12, 1));
  // 2 x 2 x 3 voxels need 12 bytes, and the second scan has none, one too few or one too many. The
  // first scan has the right size but gets no copy either, so all sizes must be checked before the
  // first copy.
  for (const std::string &scan : {std::string(), std::string(11, 1), std::string(13, 1)}) {
    writeText("S1/S102_qmv.img.iso_y1", scan);
    EXPECT_EQ(run("scan-header-copier", {"1", "2", "3"}).err,
              "./S1/S102_qmv.img.iso_y1: " + std::to_string(scan.size()) +
                  " bytes instead of 2 x 2 x 3\n");
    EXPECT_FALSE(exists("S1/S101_qmv.img.iso_y1.img"));
  }
  writeText("S1/S101_qmv.img.iso_y1.img", std::string(12, 1));
  EXPECT_EQ(run("timepoint-mean-t1", {"1", "2", "2", "1", "1"}).err,
            "./S1/S101_qmv.img.iso_y1.img: 12 bytes instead of 2 x 2 x 2\n");
}

TEST_F(AtlasLists, MissingArgumentsPrintTheUsage) {
  // Besides too few values, this covers ages that do not fit their number: two announced with one
  // given, and a number of 0 with none given.
  const struct {
    const char *program;
    Words arguments;
    const char *usage;
  } cases[] = {
      {"subject-deform-catalog",
       {},
       "Wrong Number of Parameters! \nUsage: \nNumber of Subjects: \n"},
      {"kernel-coeff-scaler",
       {"70"},
       "Wrong Number of Parameters! \nUsage: \nAge to Normalize The Weight: \nNumber of "
       "Subjects:\n"},
      {"zero-displacement-writer",
       {"1", "4"},
       "Parameter Error!\nUsage: \nNumber of Subjects: \nX and Y Dimension Size: \n"
       "Z Dimension Size: \n"},
      {"template-polish-step",
       {"1", "2", "70"},
       "Parameter Error!\nUsage: \nNumber of Iterations: \nNumber of Years: \nAges: \n"},
      {"template-seed-maker",
       {"256", "124", "5", "0"},
       "Parameter Error!\nUsage: \nSize in X and Y Dimension: \nNumber of Slices in Z Dimension: \n"
       "Number of Iterations: \nNumber of Years: \nAges: \n"},
  };
  for (const auto &[program, arguments, usage] : cases) {
    const Outcome outcome = run(program, arguments);
    EXPECT_EQ(outcome.status, 1) << program;
    EXPECT_EQ(outcome.out, usage);
  }
}
