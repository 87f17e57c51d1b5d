#include <sys/stat.h>

#include <algorithm>
#include <sstream>

#include "tests/atlas/study.h"

namespace {

using Words = std::vector<std::string>;

// The commands expected for volumes of 6 x 6 x 3 voxels.
std::string header(const std::string &image) {
  return "makeaheader " + image + ".hdr 0 6 6 3 1 1 1\n";
}
std::string warp(const std::string &field, const std::string &input, const std::string &image) {
  return "warp-apply-byte " + field + " " + input + " " + image + ".img -v 6 -s 6\n" +
         header(image);
}
// The two fields are not interchangeable: 1to2 with 1to3.reverse serves an age near the second
// atlas, 1to3 with 1to2.reverse one near the third.
std::string chain(const std::string &first, const std::string &second, const std::string &output) {
  return "warp-pair-chain " + first + " " + second + " " + output + " -d 6,6,3\n";
}
std::string copy(const std::string &from, const std::string &to) {
  return "cat " + from + " >" + to + "\n";
}

// All stand-ins log their command lines instead of doing their work.
struct GrowthCommands : testing::Test {
  StandIns standIns{{"timepoint-mean-t1", "warp-apply-byte", "makeaheader", "cat",
                     "warp-pair-chain", "displacement-thinning", "warp-inverter",
                     "DemonsRegistration", "ConvertITKDemonToVORMEX", "scaled-8bit-export",
                     "cohort-series-warp", "cohort-series-warp-pyramid", "template-polish-step",
                     "template-polish-quick", "ZORVAN_command", "population-mean-demons"}};
  GrowthCommands() { standIns.logTo("log"); }

  // Creates one subject. `selected` contains the number of the scan selected for each of the ages
  // 70, 72 and 74.
  void makeStudy(const std::string &ages, const std::array<int, 3> &selected = {1, 1, 1}) {
    std::filesystem::create_directory("S1");
    writeText("S1/S1AgeList.txt", ages);
    for (int u = 0; u < 3; u++) {
      const std::string age = text(70 + 2 * u), scan = text(selected[u]);
      // One scan is selected for each age, with weight 1. Scan 1 needs no field to itself and gets
      // IdentityField, while scan 3 gets Field.1.img.1to3. The total written below must agree with
      // the number of selected scans, or the driver refuses to start.
      writeSelection(
          "", 1, age,
          {"scan" + scan + ".img\n",
           selected[u] == 1 ? "IdentityField\n" : "Field.1.img.1to" + scan + "\n", "1\n"});
      writeText(age + "TotalNum.txt", "1");
      writeImageOf(age + "M00.hdr", 1);
    }
  }
  // The order is subjects, size, slices, bandwidth, cutoff, time step, iterations, number of ages,
  // ages. Tests replace values by position: 6 is the iterations, 8 to 10 are the ages. A time step
  // of 0.02 fits ages two years apart; 70 and 74 are used with 0.04.
  Words arguments(const std::string &timeStep = "0.02") {
    return {"1", "6", "3", "2", "1.5", timeStep, "0", "3", "70", "72", "74"};
  }
};

// Fields between atlases and fields between a subject's scans share these names. The folder tells
// them apart: ./S1/Field.1.img.1to2 belongs to the scans of S1.
const std::string toField = "Field.1.img.1to";

}  // namespace

// The reference scan is the first one whose age is not below that of the first atlas, or the last
// scan if all are below. Its age decides which atlas is taken and how far it is moved towards its
// neighbour before the registration.
TEST_F(GrowthCommands, MoveTheNearestAtlasToTheSubjectsAge) {
  // The field between two atlases is reduced to a percentage and applied to the nearest one. The
  // reduced field is also kept under the subject's name and inverted, because warping the scans
  // later needs the way back.
  const auto moved = [](const std::string &makeField, const std::string &percentage,
                        const std::string &atlas) {
    return makeField + "displacement-thinning TargetField 6 3 " + percentage +
           " SampledTargetField\n" +
           warp("SampledTargetField", "IniAtlas0" + atlas + "_qmv.img.iso_y1", "TargetAtlas") +
           copy("SampledTargetField", "S1SampledField") +
           "warp-inverter S1SampledField S1SampledField.reverse -X 6\n";
  };
  // No sampled field is made here, so later steps have to manage without S1SampledField.reverse.
  const auto unmoved = [](const std::string &atlas) {
    return copy("IniAtlas0" + atlas + "_qmv.img.iso_y1", "TargetAtlas.img") + header("TargetAtlas");
  };
  // 70.5 is 0.5 of 2 years away from atlas 70, hence 25 percent. 71.5 is as far from 72, so the
  // second atlas is moved towards the first with the field that is not reversed. At 71 both are
  // equally near, and the earlier one is moved by 50 percent. 69 and 75 lie outside the series, so
  // the first or last atlas is used as it is.
  const struct {
    const char *ages;
    int reference;
    std::string commands;
  } cases[] = {
      {"70.5 73", 1, moved(copy(toField + "2.reverse", "TargetField"), "25", "1")},
      {"68 69 71.5", 3, moved(copy(toField + "2", "TargetField"), "25", "2")},
      {"72.5", 1, moved(chain(toField + "2", toField + "3.reverse", "TargetField"), "25", "2")},
      {"73.5", 1, moved(chain(toField + "3", toField + "2.reverse", "TargetField"), "25", "3")},
      {"71", 1, moved(copy(toField + "2.reverse", "TargetField"), "50", "1")},
      {"72 73", 1, unmoved("2")},
      {"67 69", 2, unmoved("1")},
      {"69 75", 2, unmoved("3")},
      {"74", 1, unmoved("3")},
  };
  for (const auto &[ages, reference, commands] : cases) {
    SCOPED_TRACE(ages);
    makeStudy(ages);
    remove("log");
    const Outcome outcome = run("growth-template-driver", arguments());
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    EXPECT_EQ(outcome.err, "");
    std::string image = "./S1/S1MeanT1.img", expected = "timepoint-mean-t1 1 6 3 2 1.5\n";
    // If the reference is not scan 1, the mean image is first warped with the reversed field of
    // the reference scan, and the result is registered instead.
    if (reference > 1) {
      expected += warp("./S1/" + toField + text(reference) + ".reverse", image, "S1MeanR");
      image = "S1MeanR.img";
    }
    expected += commands + "DemonsRegistration -f TargetAtlas.img -m " + image +
                " -s 3 -o DemonOut.hdr -e -O S1Fi0.mhd\n";
    EXPECT_EQ(logged().substr(0, expected.size()), expected);
  }
}

// The field for each age is chained in stages: C01 joins the scan's fields with the registration
// result, S1CMField adds the way back from the moved atlas, and C02 adds the step from the nearest
// atlas to the one being made. A stage with nothing to add becomes a plain copy, so the next one
// finds its input under the usual name.
TEST_F(GrowthCommands, WarpTheSelectedScansToEveryAtlas) {
  const std::string convert = "ConvertITKDemonToVORMEX S1Fi0.mhd S1Fi0VORMEX.mhd\n",
                    field = "S1Fi0VORMEX.raw", back = "S1SampledField.reverse", all = "S1CMField";
  std::string end;
  for (const std::string u : {"1", "2", "3"})
    end += "scaled-8bit-export 4DAtlas00" + u + "_qmv_float.img 4DAtlas00" + u +
           "_qmv.img -d 6,6\n" + header("4DAtlas00" + u + "_qmv");
  for (const std::string u : {"2", "3"})
    end += copy(toField + u, toField + u + ".0") +
           copy(toField + u + ".reverse", toField + u + ".reverse.0");
  const std::string series = " 4DAtlas0 3 6 0 0.070 0.75 0 0.58 0.58 0 1 1 1\n",
                    ages = " 0 3 70 72 74\n";

  // The third scan is the reference scan. Its age is close to that of the second atlas.
  makeStudy("68 69 71.5", {1, 2, 3});
  const Outcome outcome = run("growth-template-driver", arguments());
  ASSERT_EQ(outcome.status, 0) << outcome.err;
  std::string log = logged();
  // The comparison starts at the first conversion. Scan 1 is not the reference, so 1to3.reverse is
  // needed; scan 2 needs two fields, joined in ExtraComposeField; scan 3 is the reference and uses
  // IdentityField. As the second atlas is nearest, age 70 adds 1to2, age 72 adds nothing, and age
  // 74 adds 1to2 joined with 1to3.reverse.
  EXPECT_EQ(
      log.substr(log.find(convert)),
      convert + chain("./S1/" + toField + "3.reverse", field, "70S1C01.raw") +
          chain("70S1C01.raw", back, all) + chain(all, toField + "2", "70S1C02.raw") +
          warp("70S1C02.raw", "./S1/scan1.img", "70M00") + convert +
          chain("./S1/" + toField + "2", "./S1/" + toField + "3.reverse", "ExtraComposeField") +
          chain("ExtraComposeField", field, "72S1C01.raw") + chain("72S1C01.raw", back, all) +
          copy(all, "72S1C02.raw") + warp("72S1C02.raw", "./S1/scan2.img", "72M00") + convert +
          chain("./S1/IdentityField", field, "74S1C01.raw") + chain("74S1C01.raw", back, all) +
          chain(toField + "2", toField + "3.reverse", "TempSubField") +
          chain(all, "TempSubField", "74S1C02.raw") +
          warp("74S1C02.raw", "./S1/scan3.img", "74M00") + end + "cohort-series-warp-pyramid" +
          series + "template-polish-step" + ages);
  // The first line gives the age of the reference scan, the age of the nearest atlas and that
  // atlas's index, counted from 0.
  EXPECT_EQ(outcome.out,
            "71.5-----------72      1\n"
            "---------------------- Iteration 0 ------------------------\n"
            "---------------- Estimating Fi for Each Subject -----------------\n"
            "-------------- Finish Estimating Fi for each Subject -----------------\n"
            "----------------- Begin to Update the Atlas ----------------------\n"
            "S1 NOT with Time Point 1 Qualification\n"
            "Pass Dangerous Check Point!!!\n"
            "Sample Field Ind is 1\n"
            "S1 NOT with Time Point 1 Qualification\n"
            "Sample Field Ind is 1\n"
            "S1 NOT with Time Point 1 Qualification\n"
            "Sample Field Ind is 1\n"
            "----------------------- Finish Updating the Atlas ----------------------------\n"
            "-------------------------- Updating Chi for Each Subject "
            "-------------------------------\n");

  // The first scan is the reference scan. Its age is exactly that of the first atlas.
  makeStudy("70 73", {1, 2, 2});
  // Otherwise find would stop at the conversion logged by the first run.
  remove("log");
  ASSERT_EQ(run("growth-template-fast", arguments()).status, 0);
  log = logged();
  // The atlas was not moved, so S1CMField is a plain copy for all three ages. With scan 1 as the
  // reference, one field is enough for scan 2. The step from the first atlas uses reversed fields:
  // 1to2.reverse for 72 and 1to3.reverse for 74.
  EXPECT_EQ(log.substr(log.find(convert)),
            convert + chain("./S1/IdentityField", field, "70S1C01.raw") + copy("70S1C01.raw", all) +
                copy(all, "70S1C02.raw") + warp("70S1C02.raw", "./S1/scan1.img", "70M00") +
                convert + chain("./S1/" + toField + "2", field, "72S1C01.raw") +
                copy("72S1C01.raw", all) + chain(all, toField + "2.reverse", "72S1C02.raw") +
                warp("72S1C02.raw", "./S1/scan2.img", "72M00") + convert +
                chain("./S1/" + toField + "2", field, "74S1C01.raw") + copy("74S1C01.raw", all) +
                chain(all, toField + "3.reverse", "74S1C02.raw") +
                warp("74S1C02.raw", "./S1/scan2.img", "74M00") + end + "cohort-series-warp" +
                series + "template-polish-quick" + ages);
}

// An iteration count of 2 gives the passes 0, 1 and 2. Pass 0 starts from IniAtlas, and each later
// pass from the series numbered one lower: pass 1 reads 4DAtlas001, which is atlas 01 of pass 0.
TEST_F(GrowthCommands, StartEachPassFromTheSeriesOfThePreviousOne) {
  makeStudy("70 73");
  for (const char *name : {"70M", "72M", "74M"})
    for (const char *pass : {"10", "20"}) writeImageOf(std::string(name) + pass + ".hdr", 1);
  Words words = arguments();
  words[6] = "2";
  ASSERT_EQ(run("growth-template-driver", words).status, 0);
  const std::string log = logged();
  // The reference age is exactly 70, so each pass copies the first atlas without moving it.
  // Searching on from the previous place makes sure that the copies come in this order.
  size_t place = 0;
  for (const std::string series : {"IniAtlas", "4DAtlas0", "4DAtlas1"}) {
    place = log.find(copy(series + "01_qmv.img.iso_y1", "TargetAtlas.img"), place);
    ASSERT_NE(place, std::string::npos) << series;
  }
}

// If the fields of the second subject cannot be made, the files of the first one must not be used
// instead, and no atlas may be made from the first subject alone.
TEST_F(GrowthCommands, NeverUseTheFieldsOfAnotherSubject) {
  // Both subjects need a chained field called TargetField in the same folder, but with different
  // parts: 73.5 is near the third atlas, 72.5 near the second. The file left by S1 would therefore
  // be accepted by S2 without any visible sign.
  makeStudy("73.5");
  std::filesystem::create_directory("S2");
  writeText("S2/S2AgeList.txt", "72.5");
  for (const char *age : {"70", "72", "74"}) {
    writeSelection("", 2, age, {"scan1.img\n", "IdentityField\n", "1\n"});
    writeText(std::string(age) + "TotalNum.txt", "2");
  }
  for (const char *atlas : {"4DAtlas001_qmv.img", "70Atlas.img"}) writeText(atlas, "old");
  writeText(toField + "2", "field");
  Words words = arguments();
  words[0] = "2";
  // Bars separate the arguments, as in the raw log. This text occurs in the chain for S2, which
  // begins with 1to2, but not in that for S1, which begins with 1to3.
  standIns.failOn("1to2|Field.1.img.1to3.reverse|TargetField");
  const Outcome outcome = run("growth-template-driver", words);
  EXPECT_EQ(outcome.status, 1);
  for (const char *message :
       {"failed: warp-pair-chain Field.1.img.1to2 Field.1.img.1to3.reverse",
        "because TargetField was not written: displacement-thinning TargetField",
        "because S2Fi0.mhd was not written: ConvertITKDemonToVORMEX S2Fi0.mhd"})
    EXPECT_NE(outcome.err.find(message), std::string::npos) << message << "\n" << outcome.err;
  const std::string log = logged();
  EXPECT_NE(log.find("DemonsRegistration -f TargetAtlas.img -m ./S1/"), std::string::npos);
  EXPECT_EQ(log.find("DemonsRegistration -f TargetAtlas.img -m ./S2/"), std::string::npos);
  EXPECT_EQ(log.find("cohort-series-warp"), std::string::npos);
}

// After a failure, files of an older series are neither used as results nor lost.
TEST_F(GrowthCommands, KeepOlderAtlasesAfterAFailure) {
  makeStudy("70 73");
  const std::string files[] = {"70Atlas.img", "4DAtlas001_qmv.img.iso_y1", "72Atlas.img"};
  for (const std::string &file : files) writeText(file, "old");
  const Outcome outcome = run("growth-template-driver", arguments());
  EXPECT_EQ(outcome.status, 1);
  EXPECT_NE(outcome.err.find("did not write " + files[1]), std::string::npos) << outcome.err;
  standIns.failOn("72RF.txt");
  EXPECT_EQ(run("template-polish-step", {"0", "1", "72"}).status, 1);
  for (const std::string &file : files) EXPECT_EQ(readText(file), "old") << file;

  // If an image cannot be made, an older one with the same name must not be registered instead.
  writeText("IniAtlas01_qmv.img", "old");
  remove("log");
  standIns.failOn("scaled-8bit-export");
  EXPECT_EQ(run("template-seed-maker", {"6", "3", "5", "1", "70"}).status, 1);
  // The log ends with the failed export: neither the header nor the registration of the series was
  // started.
  EXPECT_EQ(logged(), "scaled-8bit-export 70InitialAtlas.img IniAtlas01_qmv.img -d 6,6\n");
}

TEST_F(GrowthCommands, AreNotStartedIfTheInputIsInvalid) {
  // The log is not removed in this test, so one started command would make all later checks fail
  // too. The study is changed step by step, and calls build on the files left by earlier ones.
  const auto expectMessage = [&](const Words &words, const std::string &message) {
    const Outcome outcome = run("growth-template-driver", words);
    EXPECT_EQ(outcome.status, 1);
    EXPECT_NE(outcome.err.find(message), std::string::npos) << outcome.err;
    EXPECT_EQ(logged(), "");
  };
  makeStudy("70 73");
  expectMessage(arguments("0"), "Time Step Between two Atlas Point: must be greater than 0, not 0");
  expectMessage(arguments("two"), "Time Step Between two Atlas Point: two is not a number");
  Words disordered = arguments();
  std::swap(disordered[9], disordered[10]);
  expectMessage(disordered, "Ages: 72 is not greater than the age before it");
  writeText("72TotalNum.txt", "3");
  expectMessage(arguments(), "./72TotalNum.txt: 3 scans, but the subjects have 1 for this age");
  writeText("72TotalNum.txt", "0");
  // With an empty selection the total of 0 agrees with the lists, so the check for differing
  // numbers passes and the one for an age without scans is reached.
  writeSelection("", 1, "72", {});
  expectMessage(arguments(), "./72TotalNum.txt: no scans are selected for this age");
  remove("S1/72S1NorWeight.txt");
  expectMessage(arguments(), "./S1/72S1NorWeight.txt: No such file");
  makeStudy("75");
  expectMessage(arguments(),
                "age 70: all scans selected for it belong to subjects who are left out");
  makeStudy("86.5");  // over 86, and therefore left out although the last atlas is for age 90
  expectMessage({"1", "6", "3", "2", "1.5", "0.02", "0", "2", "70", "90"},
                "age 70: all scans selected for it belong to subjects who are left out");
  writeText("S1/S1AgeList.txt", "\n");
  expectMessage(arguments(), "./S1/S1AgeList.txt: contains no numbers");

  // The eighth value announces two ages, but one follows. The reason goes to the error output and
  // the usage to the standard output.
  const Outcome usage =
      run("growth-template-driver", {"1", "6", "3", "2", "1.5", "2", "0", "2", "70"});
  EXPECT_EQ(usage.status, 1);
  EXPECT_EQ(usage.err, "Number of Years: must be 1, the number of values after it, not 2\n");
  EXPECT_EQ(usage.out,
            "Parameter Error!\nUsage: \nNumber of Subjects: \nSize in X and Y Dimension: \n"
            "Number of Slices in Z Dimension: \nKernel Bandwidth: \n"
            "Cutoff Point wrt Kernel Bandwidth:\nTime Step Between two Atlas Point:\n"
            "Number of Iterations: \nNumber of Years: \nAges: \n");
}

TEST_F(GrowthCommands, WarnAboutArgumentsThatAreProbablyWrong) {
  makeStudy("70 73");
  Outcome outcome = run("growth-template-driver", arguments("2"));
  EXPECT_EQ(outcome.status, 0);
  EXPECT_EQ(
      outcome.err.find("Time Step Between two Atlas Point: 2 does not fit the ages 70 and 72"), 0u);
  Words words = arguments();
  words[6] = "00";
  outcome = run("growth-template-driver", words);
  EXPECT_EQ(outcome.err.find("Number of Iterations: 00 must be typed as 0"), 0u);
}

TEST_F(GrowthCommands, ReceiveAgesUnchangedByAShell) {
  // A shell would end the command at the semicolon and run touch, which creates the file x. The
  // raw log, with bars between arguments, shows that the age stays within one argument despite its
  // blank.
  const std::string age = "5;touch x";
  ASSERT_EQ(run("template-seed-maker", {"6", "3", "5", "1", age}).status, 0);
  EXPECT_EQ(readText("log"),
            "scaled-8bit-export|5;touch xInitialAtlas.img|IniAtlas01_qmv.img|-d|6,6\n"
            "makeaheader|IniAtlas01_qmv.hdr|0|6|6|3|1|1|1\n"
            "cohort-series-warp|IniAtlas|1|6|5|0.07|0.75|0|0.58|0.58|0|1|1|1\n");
  EXPECT_FALSE(exists("x"));
}

TEST_F(GrowthCommands, AverageTheImagesOfTheLastPass) {
  // The total is 3 but two images exist, so the mean is made of 2: images missing at the end are
  // accepted, unlike a gap between them. 70M100 is pass 10, scan 0. For age 75 the count is 0, and
  // no copy to an atlas may follow.
  writeText("70TotalNum.txt", "3");
  writeText("75TotalNum.txt", "0");
  for (const char *name : {"70M100.hdr", "70M101.hdr"}) writeText(name, "");
  ASSERT_EQ(run("template-polish-quick", {"10", "2", "70", "75"}).status, 0);
  EXPECT_EQ(logged(), "population-mean-demons 2 70RF.txt 15 10 5 2 1\n" +
                          copy("CurrentMeanImage.img", "70Atlas.img") +
                          copy("CurrentMeanImage.hdr", "70Atlas.hdr") +
                          "population-mean-demons 0 75RF.txt 15 10 5 2 1\n");
  EXPECT_EQ(readText("70RF.txt"), "70M100.hdr\n70M101.hdr\n");

  // If no mean can be made for an age, that of the previous age must not be copied instead.
  remove("log");
  writeText("75TotalNum.txt", "2");
  standIns.failOn("75RF.txt");
  EXPECT_EQ(run("template-polish-step", {"10", "2", "70", "75"}).status, 1);
  EXPECT_EQ(logged(), "ZORVAN_command -f 70RF.txt\n" + copy("mean_output_reg.img", "70Atlas.img") +
                          copy("mean_output_reg.hdr", "70Atlas.hdr") +
                          "ZORVAN_command -f 75RF.txt\n");
  EXPECT_EQ(readText("75RF.txt"), "75M100.hdr\n75M101.hdr\n");
}

TEST_F(GrowthCommands, AnAgeWithoutAMeanDoesNotStopTheOthers) {
  const std::string ages[] = {"70", "72", "74"};
  for (const std::string &age : ages) {
    writeText(age + "TotalNum.txt", "3");
    writeText(age + "Atlas.img", "old");
    for (const char *scan : {"M10", "M11", "M12"}) writeText(age + scan + ".hdr", "");
  }
  // Scan 2 still exists, so this is a gap and not an early end of the images.
  remove("72M11.hdr");
  writeImageOf("mean.hdr", 5);
  // The mean for age 70 is incomplete.
  standIns.replace("population-mean-demons",
                   "for half in hdr img; do cp mean.$half CurrentMeanImage.$half; done\n"
                   "if [ $2 = 70RF.txt ]; then printf 5 >CurrentMeanImage.img; fi\n");
  const Outcome outcome = run("template-polish-quick", {"1", "3", "70", "72", "74"});
  EXPECT_EQ(outcome.status, 1);
  for (const char *message : {"CurrentMeanImage.img: the file is too short",
                              "72M11.hdr: missing, although 72M12.hdr exists"})
    EXPECT_NE(outcome.err.find(message), std::string::npos) << outcome.err;
  // Ages 70 and 72 keep the old atlas, and 74 gets a new one. Run alone, each age must give the
  // same result: true compares equal to status 1 and false to status 0.
  for (const std::string &age : ages) {
    EXPECT_EQ(readText(age + "Atlas.img") == "old", age != "74") << age;
    EXPECT_EQ(run("template-polish-quick", {"1", "1", age}).status, age != "74") << age;
  }
}

namespace {

// A failing ASSERT_EQ leaves just this function, so the calling test goes on with its next step.
void expectWorks(const std::string &program, const Words &arguments) {
  const Outcome outcome = run(program, arguments);
  ASSERT_EQ(outcome.status, 0) << program << "\n" << outcome.err;
}

}  // namespace

// Runs all steps from the scans to the atlases. The stand-ins move nothing, so every atlas must be
// the weighted mean of its scans.
TEST(GrowthTemplate, AveragesTheScansOfAnAge) {
  StandIns standIns{{"makeaheader", "DemonsRegistration", "ConvertITKDemonToVORMEX",
                     "cohort-series-warp", "cohort-series-warp-pyramid", "ZORVAN_command"}};
  // The second subject is left out: its first scan is later than the last atlas.
  const std::vector<std::vector<double>> ages = {{69, 71, 73}, {75, 75.5}, {72}, {67, 69.5}};
  // The averaged scans all differ: subject 1 has 30, 40 and 50, subject 3 has 70, and subject 4
  // has 90 and 100. Columns 3 to 5 are brighter by 5, so exchanged axes would show.
  const auto grey = [](int subject, int scan) { return 20 * subject + 10 * scan; };
  for (int n = 1; n <= 4; n++) {
    const std::string folder = "S" + text(n) + "/";
    std::filesystem::create_directory(folder);
    const int scans = int(ages[n - 1].size());
    std::string ageList;
    for (int k = 1; k <= scans; k++) {
      ageList += std::to_string(ages[n - 1][k - 1]) + "\n";
      const std::string scan = folder + "S" + text(n) + "0" + text(k) + "_qmv.img.iso_y1";
      writeFile(scan, makeVolume<unsigned char>(6, 6, 3, [&](int, int, int column) {
                  return grey(n, k) + (column > 2 ? 5 : 0);
                }));
      chmod(scan.c_str(), 0444);
      // Three floats of 4 bytes for each of the 6 x 6 x 3 voxels, all 0, leave the scans where
      // they are.
      for (const char *ending : {"", ".reverse"})
        writeText(folder + toField + text(k) + ending, std::string(12 * 6 * 6 * 3, '\0'));
    }
    writeText(folder + "S" + text(n) + "AgeList.txt", ageList);
    writeText(folder + "S" + text(n) + "NumImg.txt", text(scans));
  }
  // Run it twice: the scans are write-protected, but it must be possible to replace their copies.
  for (int time = 0; time < 2; time++) expectWorks("scan-header-copier", {"4", "6", "3"});
  expectWorks("subject-deform-catalog", {"4"});
  expectWorks("zero-displacement-writer", {"4", "6", "3"});
  std::filesystem::create_directory("work");
  // Bandwidth 2 and cutoff 2 select the scans less than 4 years away. That gives six for age 70
  // and five for age 74: 71, 73, 72 and both scans of subject 2.
  for (const char *age : {"70", "74"}) {
    expectWorks("subject-kernel-selector", {age, "2", "2", "4"});
    expectWorks("kernel-coeff-scaler", {age, "4"});
    std::filesystem::current_path("work");
    expectWorks("seed-template-demons", {"4", "1", "3", age, "1"});
    std::filesystem::current_path("..");
  }
  for (int time = 0; time < 2; time++)
    expectWorks("template-seed-maker", {"6", "3", "5", "2", "70", "74"});
  EXPECT_FALSE(exists("IniAtlas01_qmv.img.iso_y1.earlier"));
  // These files of earlier runs must neither be averaged nor look as if 74M13 were missing.
  for (const char *name : {"74M14.hdr", "74M14.img", "74M15.hdr"}) writeText(name, "");
  // The iteration count 1 gives the passes 0 and 1. For age 74 the total is 5, but two of these
  // scans belong to subject 2, so just the images 0 to 2 are made in each pass.
  const Outcome outcome =
      run("growth-template-driver", {"4", "6", "3", "2", "2", "0.04", "1", "2", "70", "74"});
  ASSERT_EQ(outcome.status, 0) << outcome.err;

  for (int u = 1; u <= 2; u++) {
    const std::string age = u == 1 ? "70" : "74";
    // The weights were normalised over all selected scans, including those of subject 2. For age
    // 74 the remaining ones add up to less than 1, and the step of 5 between columns shrinks with
    // them.
    double expected = 0, weightSum = 0;
    for (int n : {1, 3, 4}) {
      const std::string start = "S" + text(n) + "/" + age + "S" + text(n);
      std::istringstream weights(readText(start + "NorWeight.txt"));
      // The file holds one weight for each selected scan. The age is tested first, so that no
      // weight is read for a scan that was not selected, which would shift all later ones.
      for (int k = 1; k <= int(ages[n - 1].size()); k++)
        if (double weight; std::abs(ages[n - 1][k - 1] - stoi(age)) < 4 && weights >> weight) {
          expected += weight * grey(n, k);
          weightSum += weight;
        }
    }
    const FloatImage<3> atlas = readFloatImage<3>("4DAtlas10" + text(u) + "_qmv_float.hdr");
    ASSERT_EQ(atlas.size, (std::array<int, 3>{6, 6, 3}));
    // The last slice, row and column are not compared. Columns run fastest in the index: k = 1, i
    // = 2, j = 3 is voxel (6 + 2) * 6 + 3 = 51.
    for (int k = 0; k < 2; k++)
      for (int i = 0; i < 5; i++)
        for (int j = 0; j < 5; j++)
          ASSERT_NEAR(atlas.voxels[(k * 6 + i) * 6 + j], expected + (j > 2 ? 5 * weightSum : 0),
                      1e-4);
    EXPECT_EQ(readText(age + "Atlas.img"), readText(age + "M10.img"));
  }
  EXPECT_NE(readText("70Atlas.img"), readText("74Atlas.img"));
  EXPECT_EQ(readText("74RF.txt"), "74M10.hdr\n74M11.hdr\n74M12.hdr\n");
  EXPECT_FALSE(exists("74M14.hdr") || exists("74M15.hdr"));

  // If a scan cannot be warped, its version from the earlier run must not enter the average.
  const std::string atlases[] = {"4DAtlas001_qmv_float.img", "4DAtlas102_qmv.img", "70Atlas.img"};
  for (const std::string &atlas : atlases) writeText(atlas, "old");
  standIns.workAndLogTo("log");
  // Makes the registration of subject 3 fail. Its scan is number 3 for age 70, after the three of
  // subject 1, so 70M03 is the image that cannot be made, although the first run left one.
  standIns.failOn("S3MeanT1.img");
  const Outcome second =
      run("growth-template-driver", {"4", "6", "3", "2", "2", "0.04", "1", "2", "70", "74"});
  EXPECT_EQ(second.status, 1);
  EXPECT_NE(second.err.find(
                "because 70M03.hdr was not written: scaled-8bit-export 4DAtlas001_qmv_float.img"),
            std::string::npos)
      << second.err;
  for (const std::string &atlas : atlases) EXPECT_EQ(readText(atlas), "old") << atlas;

  // If the first series cannot be registered, the driver must not use an earlier one.
  standIns.failOn("nothing");
  std::string kept = ".earlier";
  // The series can fail in three ways: success without output, failure without output, and output
  // followed by failure. Even in the last case the new volumes must be gone afterwards, since the
  // driver has to report the first one as absent.
  for (const std::string script :
       {"exit 0", "exit 1", "for i in *_qmv.img; do cp $i $i.iso_y1; done; exit 1"}) {
    SCOPED_TRACE(script);
    const std::string series[] = {"IniAtlas01_qmv.img.iso_y1", "IniAtlas02_qmv.img.iso_y1"};
    for (const std::string &volume : series) writeText(volume, script);
    standIns.replace("cohort-series-warp", script);
    EXPECT_EQ(run("template-seed-maker", {"6", "3", "5", "2", "70", "74"}).status, 1);
    for (const std::string &volume : series) EXPECT_EQ(readText(volume + kept), script);
    // Volumes set aside earlier are not overwritten: the second round uses .earlier2 and the third
    // .earlier3.
    kept = kept == ".earlier" ? ".earlier2" : ".earlier3";
    const Outcome third =
        run("growth-template-driver", {"4", "6", "3", "2", "2", "0.04", "1", "2", "70", "74"});
    EXPECT_EQ(third.status, 1);
    EXPECT_NE(third.err.find("IniAtlas01_qmv.img.iso_y1: No such file"), std::string::npos)
        << third.err;
    for (const std::string &atlas : atlases) EXPECT_EQ(readText(atlas), "old") << atlas;
  }
}
