#include <algorithm>
#include <regex>

#include "tests/atlas/study.h"

namespace {

using Words = std::vector<std::string>;

// Runs the tests in a folder "work" next to the subject folders.
struct AtlasMeans : testing::Test {
  StandIns standIns{
      {"DemonsRegistration", "DemonsRegistrationOld", "flirt", "tone-curve-align", "elastix"}};
  // A relative link target is resolved from the folder that holds the link, so the link inside
  // "work" needs the extra "../". Entering "work" comes last because the paths before it start at
  // the parent folder. population-mean-bspline stops with an error if the parameter file is
  // missing.
  AtlasMeans() {
    std::filesystem::create_directory("work");
    std::filesystem::create_symlink("stand-ins/flirt", "flirt_old");
    std::filesystem::create_symlink("../stand-ins/flirt", "work/flirt");
    std::filesystem::current_path("work");
    writeText("parameters_BSpline_3D.txt", "");
  }
  // The body runs before the members are destroyed, so standIns is destroyed with the parent
  // folder current again.
  ~AtlasMeans() { std::filesystem::current_path(".."); }

  // Creates two subjects with three scans between them, all selected for age 70. Their weighted
  // mean is 57 only if the weights are not rounded to single precision.
  void makeSubjects(std::array<int, 3> lastSize = {6, 6, 3}) {
    // The mean is 0.58 * 40 + 0.34 * 50 + 0.08 * 210 = 23.2 + 17 + 16.8 = 57. An existing folder
    // is no error for create_directory, so a test may call this again to restore the lists and the
    // total.
    for (const char *name : {"../S1", "../S2"}) std::filesystem::create_directory(name);
    writeImageOf("../S1/a.hdr", 40);
    writeImageOf("../S1/b.hdr", 50);
    writeImageOf("../S2/a.hdr", 210, lastSize);
    writeSelection("../", 1, "70", {"a.img\nb.img\n", "", "0.58\n0.34\n"});
    writeSelection("../", 2, "70", {"a.img\n", "", "0.08\n"});
    writeText("../70TotalNum.txt", "3");
  }
};

// Compares without tolerance, so a mean has to be the exact float. The ASSERT macros leave only
// this function; the calling test goes on after a failure.
void expectImageOf(const std::string &name, float value) {
  ASSERT_TRUE(exists(name)) << name;
  const FloatImage<3> image = readFloatImage<3>(name);
  EXPECT_EQ(image.size, (std::array<int, 3>{6, 6, 3}));
  for (float voxel : image.voxels) ASSERT_EQ(voxel, value) << name;
}

}  // namespace

// The mean of 1, 2 and 4 is 7/3, which no float holds exactly, so the double quotient is rounded
// once to float. The list names b.img although the image was written as b.hdr: either file of a
// pair may stand for it.
TEST_F(AtlasMeans, OfListedImages) {
  writeImageOf("a.hdr", 1);
  writeImageOf("b.hdr", 2);
  writeImageOf("c.mha", 4);
  // A line break after the last name does not count as an empty line.
  for (const char *list :
       {"a.hdr\nb.img\nc.mha", "a.hdr\nb.img\nc.mha\n", "a.hdr\r\nb.img\r\nc.mha\r\n"}) {
    writeText("list", list);
    const Outcome outcome = run("mean-volume-list", {"list", "mean.img"});
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    expectImageOf("mean.img", float(7 / 3.0));
  }

  writeImageOf("small.hdr", 1, {6, 5, 3});
  const struct {
    const char *list, *message;
  } problems[] = {{"a.hdr\nsmall.hdr", "small.hdr: 6 x 5 x 3 voxels, but a.hdr has 6 x 6 x 3"},
                  {"a.hdr\n\nb.hdr", "list: line 2 is empty"},
                  {"a.hdr\nmissing.hdr", "missing.hdr"},
                  {"", "list: lists no images"}};
  // The runs above wrote mean.img, so out.img can only come from a run with one of these faulty
  // lists.
  for (const auto &[list, message] : problems) {
    writeText("list", list);
    const Outcome outcome = run("mean-volume-list", {"list", "out.img"});
    EXPECT_EQ(outcome.status, 1);
    EXPECT_NE(outcome.err.find(message), std::string::npos) << outcome.err;
    EXPECT_FALSE(exists("out.img"));
  }
  EXPECT_EQ(run("mean-volume-list", {"a.hdr", "b.hdr"}).err,
            "a.hdr: this is a binary file, not a text file\n");
  const Outcome usage = run("mean-volume-list", {"list"});
  EXPECT_EQ(usage.status, 1);
  EXPECT_EQ(usage.err.find("Missing Parameters \nUsage: "), 0u);
}

TEST_F(AtlasMeans, OfTheScansOfAnAge) {
  for (const std::string program : {"seed-template-demons", "seed-template-matched"}) {
    SCOPED_TRACE(program);
    // Matching resamples scans of any size to the same grid.
    makeSubjects({program == "seed-template-matched" ? 5 : 6, 6, 3});
    const Outcome outcome = run(program, {"2", "2", "3", "70", "1.5"});
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    for (const char *mean :
         {"FirstMeanImage.hdr", "MeanImg2.hdr", "CurrentMeanImage.hdr", "../70InitialAtlas.hdr"})
      expectImageOf(mean, 57);
    for (const char *file : {"../70InitialAtlas.hdr", "../70InitialAtlas.img"}) remove(file);
  }
  EXPECT_EQ(readText("ImgL.txt"), "Img0.hdr\nImg1.hdr\nImg2.hdr");
}

TEST_F(AtlasMeans, EachPassStartsFromThePreviousFields) {
  makeSubjects();
  standIns.workAndLogTo("log");
  ASSERT_EQ(run("seed-template-demons", {"2", "2", "2", "70", "1.5"}).status, 0);
  const std::string smoothing[] = {"1.5", "1.3", "1.1"};
  std::string expected;
  // All images of a pass are registered before the next pass starts. Field names end with image
  // and pass: in the second pass, image 1 writes Field11.mhd and starts from Field10.mhd by -b.
  // The smoothing falls by 0.2 per pass.
  for (int pass = 0; pass < 3; pass++)
    for (const std::string i : {"0", "1", "2"})
      expected += "DemonsRegistration -f CurrentMeanImage.hdr -m Img" + i + ".hdr -s " +
                  smoothing[pass] + " -o Out" + i + ".hdr -O Field" + i + text(pass) + ".mhd -e" +
                  (pass ? " -b Field" + i + text(pass - 1) + ".mhd" : "") + "\n";
  EXPECT_EQ(logged(), expected);

  // If an image cannot be registered, no mean may be written, even if a file with the same name is
  // left from an earlier pass or run.
  for (const char *field : {"Field10.mhd", "Field11.mhd -e -b"}) {
    remove("../70InitialAtlas.hdr");
    // The log separates words by |, so the pattern needs it in place of spaces, while the error
    // message shows the command with spaces. The longer pattern fits the second pass, where -e and
    // -b follow the name of the field that is written.
    standIns.failOn(std::regex_replace(field, std::regex(" "), "|").c_str());
    const Outcome outcome = run("seed-template-demons", {"2", "1", "2", "70", "1.5"});
    EXPECT_EQ(outcome.status, 1);
    EXPECT_NE(outcome.err.find(field), std::string::npos) << outcome.err;
    EXPECT_FALSE(exists("../70InitialAtlas.hdr"));
  }
}

TEST_F(AtlasMeans, InconsistentListsAreReported) {
  makeSubjects({5, 6, 3});
  const auto expectMessage = [](const char *message) {
    const Outcome outcome = run("seed-template-demons", {"2", "0", "3", "70", "1"});
    EXPECT_EQ(outcome.status, 1);
    EXPECT_NE(outcome.err.find(message), std::string::npos) << outcome.err;
  };
  writeText("../70TotalNum.txt", "4");
  expectMessage("../70TotalNum.txt: 4 scans, but the subjects have 3 for this age");
  writeText("../70TotalNum.txt", "0");
  // With the old selections, the subjects' 3 scans would contradict the total of 0, as in the case
  // above.
  for (int n : {1, 2}) writeSelection("../", n, "70", {});
  expectMessage("no scans are selected");
  EXPECT_FALSE(exists("Img0.hdr"));
  // Restores the selections and the total of 3, so that only the size of the last scan is wrong.
  makeSubjects({5, 6, 3});
  expectMessage("../S2/a.img: 5 x 6 x 3 voxels, but ../S1/a.img has 6 x 6 x 3");
}

TEST_F(AtlasMeans, OfAGroup) {
  const float values[] = {1, 2, 6};
  for (int i = 0; i < 3; i++) writeImageOf("scan" + text(i) + ".hdr", values[i]);
  writeText("list", "scan0.img\nscan1.img\nscan2.img");
  // Both runs with "0" come first because matrices stay in the folder: after a run with "1", the
  // check that AffineMatrix1to1.mat is absent would fail. The means are removed after each check
  // so that the next run has to write them again.
  for (const char *affine : {"0", "1"})
    for (const char *program : {"population-mean-demons", "population-mean-bspline"}) {
      SCOPED_TRACE(std::string(program) + affine);
      const Outcome outcome = run(program, {"3", "list", "15", "010", "5", "2", affine});
      ASSERT_EQ(outcome.status, 0) << outcome.err;
      for (const char *mean : {"CurrentMeanImage.img", "AVG_Iter1.img", "AVG_Iter3.img"}) {
        expectImageOf(mean, 3);
        remove(mean);
      }
      expectImageOf("Aligned_Atlas3.img", 6);
      EXPECT_EQ(exists("AffineMatrix1to1.mat"), affine[0] == '1');
    }
  EXPECT_EQ(readText("TransformParameters_Img2.txt"), "Affine_Atlas2_M.img");
  EXPECT_EQ(readText("AffineList.txt"),
            "Affine_Atlas1_M.img\nAffine_Atlas2_M.img\nAffine_Atlas3_M.img");
  EXPECT_EQ(readText("UpdateList.txt"),
            "Aligned_Atlas1.img\nAligned_Atlas2.img\nAligned_Atlas3.img");

  remove("parameters_BSpline_3D.txt");
  EXPECT_EQ(run("population-mean-bspline", {"3", "list", "15", "10", "5", "2", "1"}).err,
            "parameters_BSpline_3D.txt: No such file or directory\n");
}

TEST_F(AtlasMeans, OfAGroupRunTheirCommandsInOrder) {
  const std::string search =
      " -bins 256 -cost leastsq -searchrx -20 20 -searchry -20 20 -searchrz -20 20 -dof 12\n";
  std::filesystem::create_symlink(STAND_IN, "../stand-ins/mean-volume-list");
  for (const char *name : {"a.hdr", "b c.hdr"}) writeImageOf(name, 1);
  writeText("list", "a.hdr\nb c.hdr\n");
  standIns.workAndLogTo("log");
  ASSERT_EQ(run("population-mean-demons", {"2", "list", "15", "010", "5", "2", "1"}).status, 0);
  std::string expected = "tone-curve-align a.hdr b c.hdr Atlas2_M.img\n";
  for (const std::string i : {"1", "2"})
    expected += "flirt -ref Atlas1_M.img -in Atlas" + i + "_M.img -omat AffineMatrix" + i +
                "to1.mat -out Affine_Atlas" + i + "_M.img" + search;
  expected += "mean-volume-list AffineList.txt AVG_Iter1.img\n";
  const char *smoothing[] = {"2.5", "2.05", "1.6"};
  // Passes count from 0 in the field names but from 1 in the names of the means. The mean of the
  // first pass is therefore AVG_Iter1.img too and replaces the affine mean of that name.
  for (int pass = 0; pass < 3; pass++) {
    for (const std::string i : {"1", "2"})
      expected += "DemonsRegistrationOld -f CurrentMeanImage.hdr -m Affine_Atlas" + i +
                  "_M.hdr -o Aligned_Atlas" + i + ".hdr -O MField" + i + text(pass) +
                  ".mhd -i 15x010x5 -s " + smoothing[pass] + " -e" +
                  (pass ? " -b MField" + i + text(pass - 1) + ".mhd" : "") + "\n";
    expected += "mean-volume-list UpdateList.txt AVG_Iter" + text(pass + 1) + ".img\n";
  }
  EXPECT_EQ(logged(), expected);
}

// If a registration fails or writes another image format, the images of an earlier run still exist.
// They must be neither used nor removed.
TEST_F(AtlasMeans, OfAGroupNeverUseOutdatedImages) {
  for (const char *name : {"a.hdr", "b.hdr"}) writeImageOf(name, 1);
  writeText("list", "a.hdr\nb.hdr\n");
  const std::vector<std::string> arguments = {"2", "list", "1", "1", "1", "1", "1"};
  const struct {
    const char *program, *standIn, *message;
  } cases[] = {
      {"population-mean-demons", "./flirt", "this command did not write Affine_Atlas1_M.img: "},
      {"population-mean-demons", "../stand-ins/DemonsRegistrationOld",
       "this command did not write Aligned_Atlas1.img: "},
      {"population-mean-bspline", "../stand-ins/elastix",
       "not started because result.0.img was not written: cat result.0.img > Aligned_Atlas2.img"},
  };
  for (const auto &c : cases) {
    SCOPED_TRACE(c.standIn);
    // This run has to succeed, so that a complete set of results exists. The link then leads to
    // /bin/true, which reports success but writes nothing, so the exit status cannot reveal that
    // the results are old.
    ASSERT_EQ(run(c.program, arguments).status, 0);
    std::filesystem::remove(c.standIn);
    std::filesystem::create_symlink("/bin/true", c.standIn);
    const Outcome outcome = run(c.program, arguments);
    EXPECT_EQ(outcome.status, 1);
    EXPECT_NE(outcome.err.find(c.message), std::string::npos) << outcome.err;
    EXPECT_TRUE(exists("Aligned_Atlas2.img") && exists("Affine_Atlas2_M.img"));
    std::filesystem::remove(c.standIn);
    std::filesystem::create_symlink(STAND_IN, c.standIn);
  }
  // The missing image is not an argument of the next command, but is named in the list that this
  // command reads.
  standIns.workAndLogTo("log");
  standIns.failOn("-in|Atlas2_M.img");
  const Outcome outcome = run("population-mean-demons", arguments);
  EXPECT_NE(outcome.err.find(
                "because Affine_Atlas2_M.img was not written: mean-volume-list AffineList.txt"),
            std::string::npos)
      << outcome.err;
}

// Users may run the program again on its own results.
TEST_F(AtlasMeans, OfAGroupNeverOverwriteTheirInput) {
  // Only "scan" is not the name of a result, so it is the control case with status 0. The list
  // gives the image by both files of its pair and with "./" in front, so an input has to be
  // recognised in spite of the different spelling.
  for (const std::string name : {"scan", "Atlas1_M", "Aligned_Atlas2", "AVG_Iter2"})
    for (const char *program : {"population-mean-demons", "population-mean-bspline"}) {
      writeImageOf(name + ".hdr", 1);
      const std::string before = readText(name + ".img");
      writeText("list", "./" + name + ".img\n./" + name + ".hdr\n");
      const Outcome outcome = run(program, {"2", "list", "1", "1", "1", "1", "0"});
      EXPECT_EQ(outcome.status, name != "scan") << outcome.err;
      EXPECT_EQ(
          outcome.err.find("./" + name + ".img: this input would be overwritten by the result " +
                           name + ".img") == 0,
          name != "scan");
      EXPECT_TRUE(readText(name + ".img") == before) << name;
    }
}

TEST_F(AtlasMeans, AlignmentNumbersImagesFromZero) {
  writeImageOf("a.hdr", 1);
  writeImageOf("b.hdr", 2, {5, 5, 5});
  // With a count of 2, the third entry may name a file that does not exist. The second image is 5
  // x 5 x 5 and must come out on the 6 x 6 x 3 grid of the first.
  writeText("list", "a.hdr\nb.hdr\nnot read");
  const Outcome outcome = run("equalize-twelve-dof", {"2", "list", "0", "0", "0", "0", "1"});
  ASSERT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_EQ(outcome.out, "Performing Affine Registration...\nPerforming Affine Registration...\n");
  expectImageOf("Img0.img", 1);
  expectImageOf("Img1.hdr", 2);

  // The input images may be results of this program. UpdateList.txt is only written by other
  // programs, so the list may have this name.
  writeText("UpdateList.txt", "Img0.hdr\nImg1.hdr");
  EXPECT_EQ(run("equalize-twelve-dof", {"2", "UpdateList.txt", "0", "0", "0", "0", "0"}).status, 0);
  standIns.workAndLogTo("log");
  standIns.failOn("Atlas2_M.img|-omat");
  EXPECT_EQ(run("equalize-twelve-dof", {"2", "UpdateList.txt", "0", "0", "0", "0", "1"}).status, 1);
  expectImageOf("Img1.hdr", 2);
  standIns.failOn("nothing");

  const struct {
    const char *program, *count, *message;
  } problems[] = {{"equalize-twelve-dof", "4", "list: 3 entries instead of 4"},
                  {"population-mean-bspline", "2", "list: lists 3 images, not 2"}};
  // The same three entries are too few for a count of 4 and too many for 2. As the first run
  // shows, equalize-twelve-dof accepts surplus entries; population-mean-bspline does not.
  for (const auto &[program, count, message] : problems) {
    const Outcome outcome = run(program, {count, "list", "1", "1", "1", "1", "1"});
    EXPECT_EQ(outcome.status, 1);
    EXPECT_NE(outcome.err.find(message), std::string::npos) << outcome.err;
  }
}

// On a full disk, images may be incomplete. Here the list names the images that would be replaced.
TEST_F(AtlasMeans, AlignmentKeepsItsInputsIfAnImageIsIncomplete) {
  for (const int i : {0, 1}) writeImageOf("Img" + text(i) + ".hdr", i + 1);
  writeText("list", "Img0.img\nImg1.img\n");
  for (const char *status : {"0", "1"}) {
    // The fourth and eighth arguments are the values of -in and -out. The script copies the whole
    // header but only 100 of the 6 * 6 * 3 * 4 = 432 data bytes. With exit status 0, only the
    // short file shows that something went wrong.
    standIns.replace("flirt",
                     "cp \"${4%.img}.hdr\" \"${8%.img}.hdr\"\n"
                     "head -c 100 \"$4\" >\"$8\"\nexit " +
                         std::string(status));
    EXPECT_EQ(run("equalize-twelve-dof", {"2", "list", "1", "1", "1", "1", "1"}).status, 1);
    for (const int i : {0, 1}) expectImageOf("Img" + text(i) + ".img", i + 1);
  }
}

TEST_F(AtlasMeans, OnlyACompleteMeanReplacesAFinalAtlas) {
  writeText("70TotalNum.txt", "2");
  for (const int i : {0, 1}) writeImageOf("70M0" + text(i) + ".hdr", 2 * i + 1);
  // The inputs hold 1 and 3, so a new atlas has the value 2, while 9 means that the old one was
  // kept. In the second case the registration writes complete images before it exits with 7, so
  // the mean is still made and status 4 reports the failure. The third case leaves a truncated
  // mean.
  const struct {
    const char *program, *standIn, *script;
    int status;
    float atlas;
  } cases[] = {
      {"template-polish-quick", "DemonsRegistrationOld", "exit 1", 1, 9},
      {"template-polish-quick", "DemonsRegistrationOld", "DemonsRegistration \"$@\"; exit 7", 4, 2},
      {"template-polish-step", "ZORVAN_command",
       "cp 70M00.hdr mean_output_reg.hdr; head -c 100 70M00.img >mean_output_reg.img; exit 1", 1,
       9},
  };
  for (const auto &c : cases) {
    SCOPED_TRACE(c.script);
    writeImageOf("70Atlas.hdr", 9);
    standIns.replace(c.standIn, c.script);
    const Outcome outcome = run(c.program, {"0", "1", "70"});
    EXPECT_EQ(outcome.status, c.status) << outcome.err;
    expectImageOf("70Atlas.img", c.atlas);
  }
}
