#include <algorithm>
#include <sstream>

#include "tests/support/stand_ins.h"

namespace {

using Words = std::vector<std::string>;

// All programs that a driver starts are replaced by stand-ins, which only log their command lines.
struct Drivers : testing::Test {
  // With cp and rm in this list, the copies and removals of a driver show up in the log and leave
  // the files alone.
  StandIns standIns{{"channel-rescaler",
                     "slice-mass-center",
                     "rectum-crest-finder",
                     "PruneNullRows",
                     "surface-shift-intensity",
                     "surface-shift-labels",
                     "crest-translate-list",
                     "rectal-box-cutter",
                     "voxel-level-gate",
                     "flirt",
                     "metaio-analyze-saver",
                     "mask-recode-150",
                     "VORMEX_Dev",
                     "warp-apply-byte",
                     "makeaheader",
                     "tone-curve-align",
                     "elastix",
                     "transformix",
                     "param-interp-zero",
                     "tile-merge-plane",
                     "cp",
                     "rm"}};
  // logged(), the loops that remove the log and the script in PelvicStepsRunInOrder use this name
  // too, so change them together.
  Drivers() { standIns.logTo("log"); }
};

// Expected commands, written with spaces between the words. The log has bars instead.
struct Commands {
  std::string text;

  // Turns "rm -r img2.img" into the line "rm|-r|img2.img". As every space becomes a bar, a word
  // that contains a blank cannot be expected this way; PassOnNamesWithBlanksUnchanged writes its
  // line by hand.
  Commands &operator<<(std::string command) {
    std::replace(command.begin(), command.end(), ' ', '|');
    text += command + "\n";
    return *this;
  }
};

// A driver that starts nothing leaves no log. That counts as empty text and so equals a Commands
// object to which nothing was added.
std::string logged() {
  return exists("log") ? readText("log") : "";
}

std::string text(int number) {
  return std::to_string(number);
}

}  // namespace

// The order matters because later steps read what earlier ones write: centres lead to crest
// points, these are pruned, and the pruned lists are passed to the steps that shift images, maps
// and labels.
TEST_F(Drivers, PelvicStepsRunInOrder) {
  const std::string id = "P7", atlasMaps = "maps/",
                    test = "PruneNullRowsTopRectumSurfacePointTestImage.txt";
  // Slice counts of atlases 1 to 9, found at index i - 1, so atlas 5 has 46. The test image has
  // 24, from the argument "024", whose leading zero must not reach the commands.
  const int slices[] = {33, 37, 33, 39, 46, 40, 33, 40, 25};
  const auto pruned = [](int i) {
    return "PruneNullRowsTopRectumSurfacePointAtlas" + text(i) + ".txt";
  };
  Commands expected;
  for (int d = 1; d <= 53; d++) {
    const std::string map = "./PA_P7_f" + text(d) + ".img";
    expected << "channel-rescaler " + map + " " + map;
  }
  for (int i = 1; i <= 9; i++)
    for (int d = 1; d <= 53; d++) {
      const std::string map = "maps/Atlas" + text(i) + "_f" + text(d) + ".img";
      expected << "channel-rescaler " + map + " " + map;
    }
  expected << "slice-mass-center RegionGrowTest.img RectumCentroidPointTest.txt 24";
  for (int i = 1; i <= 9; i++)
    expected << "slice-mass-center RegionGrowAtlas" + text(i) + ".img RectumCentroidPointAtlas" +
                    text(i) + ".txt " + text(slices[i - 1]);
  expected << "rectum-crest-finder RegionGrowTest.img RectumCentroidPointTest.txt 24 "
              "TopRectumSurfacePointTestImage.txt";
  for (int i = 1; i <= 9; i++)
    expected << "rectum-crest-finder RegionGrowAtlas" + text(i) + ".img RectumCentroidPointAtlas" +
                    text(i) + ".txt " + text(slices[i - 1]) + " TopRectumSurfacePointAtlas" +
                    text(i) + ".txt";
  expected << "PruneNullRows TopRectumSurfacePointTestImage.txt " + test + " 24";
  for (int i = 1; i <= 9; i++)
    expected << "PruneNullRows TopRectumSurfacePointAtlas" + text(i) + ".txt " + pruned(i) + " " +
                    text(slices[i - 1]);
  // The list of the test image comes first and that of the atlas second, as the atlas is what gets
  // moved.
  const auto shift = [&](const std::string &program, int i, const std::string &files) {
    expected << program + " " + test + " " + pruned(i) + " " + files;
  };
  for (int i = 1; i <= 9; i++)
    shift("surface-shift-intensity", i,
          "PA_P7_TRA_C.img Atlas" + text(i) + "_PP7_M.img Aligned_Atlas" + text(i) + ".img");
  for (int i = 1; i <= 9; i++)
    for (int d = 1; d <= 53; d++) {
      // The folder belongs to the input alone: maps/Atlas1_f1.img becomes Aligned_Atlas1_f1.img in
      // the working folder.
      const std::string map = "Atlas" + text(i) + "_f" + text(d) + ".img";
      shift("surface-shift-intensity", i, "PA_P7_TRA_C.img maps/" + map + " Aligned_" + map);
    }
  for (int i = 1; i <= 9; i++)
    shift("surface-shift-labels", i,
          "PA_P7_TRA_C.img Atlas" + text(i) + "_Pro_PP7.img Aligned_Atlas" + text(i) + "_Pro.img");
  for (int i = 1; i <= 9; i++)
    shift("crest-translate-list", i, "Aligned_Atlas" + text(i) + "_TopSurface.txt");
  // The test image is cut with its own pruned list. The atlases are cut with the Aligned_ lists,
  // so crest-translate-list must have run before.
  expected << "rectal-box-cutter " + test +
                  " PA_P7_TRA_C.img Crop_PA_P7_TRA_C.img 80 60 24 TestingROI.txt";
  for (int i = 1; i <= 9; i++)
    expected << "rectal-box-cutter Aligned_Atlas" + text(i) + "_TopSurface.txt Aligned_Atlas" +
                    text(i) + ".img Crop_Atlas" + text(i) + "_PP7_M.img 80 60 24 Atlas" + text(i) +
                    "ROI.txt";

  // The votes need the box even if the image cannot be cut.
  standIns.replace(
      "rectal-box-cutter",
      "{ printf rectal-box-cutter; printf '|%s' \"$@\"; echo; } >>log; echo box >$7; exit 1");
  const Outcome outcome =
      run("pelvic-steps-runner", {"P7", "TRA", "024", "./", "maps/", "80", "60", "24"});
  // Each call of rectal-box-cutter fails, so the driver must report 1 in the end. It must still go
  // on to the last command, which the comparison of the logs shows.
  EXPECT_EQ(outcome.status, 1) << outcome.err;
  EXPECT_TRUE(exists("TestingROI.txt") && exists("Atlas9ROI.txt"));
  EXPECT_EQ(logged(), expected.text);
  // Checks the loops above: 530 commands for the maps, 30 for centres, crests and pruning, 504 for
  // the shifts (9 + 477 + 9 + 9) and 10 for the boxes make 1074.
  EXPECT_EQ(std::count(expected.text.begin(), expected.text.end(), '\n'), 1074);
  EXPECT_EQ(outcome.out.find("Number of Slices for Testing Image: 24\n------------------- Step9: "),
            0u);
}

TEST_F(Drivers, OtherProgramsRunInOrder) {
  // fill adds the expected commands. Cases that leave out and err away expect that the driver
  // prints nothing there.
  const struct {
    const char *program;
    Words arguments;
    std::function<void(Commands &)> fill;
    std::string out = "", err = "";
  } cases[] = {
      {"tile-merge-range",
       {"Prob", "2", "3", "04", "merged"},
       [](Commands &c) {
         // Both ends of the range are included, and "04" is passed on as it was typed.
         c << "tile-merge-plane Prob 2 04 merged_S2.img"
           << "tile-merge-plane Prob 3 04 merged_S3.img";
       }},
      {"tile-merge-range",
       {"Prob", "3", "2", "4", "merged"},
       [](Commands &) {},
       "",
       "Slices 3 to 2: this range is empty\n"},
      {"channel-descriptor-copy",
       {"7", "3"},
       [](Commands &c) {
         // The header of the first channel is the source, so copying starts at 2. With a count of
         // 1, as in the next case, nothing is left to do.
         c << "cp PA_7_f1.hdr PA_7_f2.hdr"
           << "cp PA_7_f1.hdr PA_7_f3.hdr";
       }},
      {"channel-descriptor-copy", {"7", "1"}, [](Commands &) {}},
      {"gland-mask-cutoff",
       {"5", "2"},
       [](Commands &c) {
         // AAA.img is shared by all images. The second command must therefore bring the result
         // back to the mask before the next image overwrites AAA.img.
         for (const char *k : {"1", "2"}) {
           const std::string mask = std::string("PA5_img") + k + "_aligned_pro_uc_128.img";
           c << "voxel-level-gate " + mask + " AAA.img -b 250"
             << "voxel-level-gate AAA.img " + mask + " -R 0,255";
         }
       }},
      {"treatment-frame-linear",
       {"5", "2"},
       [](Commands &c) {
         c << "flirt -interp nearestneighbour -in PA5_img2_aligned_pro_uc_128.img -ref "
              "PA5_img1_aligned_pro_uc_128.img -out PA52to1Affine.img -omat PA52to1Matrix"
           << "voxel-level-gate PA52to1Affine.img PA52to1Affine.img -b 50"
           << "voxel-level-gate PA52to1Affine.img PA52to1Affine.img -R 0,255";
       }},
      {"treatment-frame-warp",
       {"5", "3"},
       [](Commands &c) {
         c << "mask-recode-150 PA5_img1_aligned_pro_uc_128.img PA5PlanningSegVX.img";
         // Images count from 2 but these outputs from 0, hence k - 2: image 3 gives
         // IntraAffineSegVX1.img.
         for (int k : {2, 3})
           c << "mask-recode-150 PA5" + text(k) + "to1Affine.img IntraAffineSegVX" + text(k - 2) +
                    ".img"
             << "flirt -interp trilinear -in PA5_img" + text(k) +
                    "_aligned_uc_128.img -ref PA5_img1_aligned_uc_128.img -applyxfm -init PA5" +
                    text(k) + "to1Matrix -out IntraAffineOri" + text(k - 2) + ".img";
         // This loop starts after the affine results of all images are made. Here n is the output
         // number, and adding 2 leads back to the image: "1" belongs to PA53to1Affine.img.
         for (const std::string n : {"0", "1"})
           c << "VORMEX_Dev PA5PlanningSegVX.img IntraAffineSegVX" + n + ".img IntraHField" + n +
                    ".raw -B -F -fs 5 -v 1,1,15 -i 20 -N -X 128 -m 0.8 -t 0.9"
             << "warp-apply-byte IntraHField" + n + ".raw PA5" + text(stoi(n) + 2) +
                    "to1Affine.img IntraWarpedVX" + n + ".img -v 128 -s 128 -I"
             << "warp-apply-byte IntraHField" + n + ".raw IntraAffineOri" + n +
                    ".img IntraWarpedVXOri" + n + ".img -v 128 -s 128"
             << "makeaheader IntraWarpedVX" + n + ".hdr 0 128 128 25 1 1 3"
             << "makeaheader IntraWarpedVXOri" + n + ".hdr 0 128 128 25 1 1 3";
       },
       "mask-recode-150 PA5_img1_aligned_pro_uc_128.img PA5PlanningSegVX.img\n"},
      {"pelvis-rigid-analyze",
       {"05", "2"},
       [](Commands &c) {
         // The matrix is estimated on the thresholded images, then applied to the full image and
         // its mask. Nearest neighbour keeps the mask free of mixed values. The subject "05"
         // appears as 5 in the names.
         c << "voxel-level-gate img1.img img1_bone.img -b 1200"
           << "voxel-level-gate img2.img img2_bone.img -b 1200"
           << "flirt -dof 6 -in img2_bone.img -ref img1_bone.img -omat PA52to1Rigid"
           << "flirt -dof 6 -in img2.img -ref img1.img -applyxfm -init PA52to1Rigid -out "
              "PA5_img2_aligned_origin.img"
           << "flirt -dof 6 -interp nearestneighbour -in img2_pro.img -ref img1.img -applyxfm "
              "-init "
              "PA52to1Rigid -out PA5_img2_aligned_pro.img";
       }},
      {"pelvis-rigid-mhd",
       {"5", "2"},
       [](Commands &c) {
         // The converted files of image 2 are removed as soon as flirt has read them, but img1.hdr
         // must stay, because it is also the reference for the mask.
         c << "voxel-level-gate img1.mhd img1_bone.img -b 1200"
           << "voxel-level-gate img2.mhd img2_bone.img -b 1200"
           << "flirt -dof 6 -in img2_bone.img -ref img1_bone.img -omat PA52to1Rigid"
           << "metaio-analyze-saver img1.mhd img1.hdr"
           << "metaio-analyze-saver img2.mhd img2.hdr"
           << "flirt -dof 6 -in img2.hdr -ref img1.hdr -applyxfm -init PA52to1Rigid -out "
              "PA5_img2_aligned_origin.img"
           << "rm -r img2.img"
           << "rm -r img2.hdr"
           << "metaio-analyze-saver img2_pro.mhd img2_pro.hdr"
           << "flirt -dof 6 -interp nearestneighbour -in img2_pro.hdr -ref img1.hdr -applyxfm "
              "-init "
              "PA52to1Rigid -out PA5_img2_aligned_pro.img"
           << "rm -r img2_pro.img"
           << "rm -r img2_pro.hdr";
       },
       "Binary Thresholding\nEstimating Transformation Matrix\nInitialize Planning Image\n"
       "Generate Aligned Treatment Image\nGenerate Aligned Segmentation Groundtruth\n"},
      {"atlas-warp-onestage",
       {"t.img", "par.txt", "1"},
       [](Commands &c) {
         // T_Order0.txt must be written before transformix reads it. The 0 in result.0.img is the
         // number that elastix gives to the first parameter file.
         c << "tone-curve-align t.img Atlas1.img Atlas1_M.img"
           << "elastix -f t.img -m Atlas1_M.img -out ./ -p par.txt"
           << "cp result.0.img Aligned_Atlas1.img"
           << "cp result.0.hdr Aligned_Atlas1.hdr"
           << "param-interp-zero TransformParameters.0.txt T_Order0.txt"
           << "transformix -in Atlas1_Pro.img -out ./ -tp T_Order0.txt"
           << "cp result.img Aligned_Atlas1_Pro.img"
           << "cp result.hdr Aligned_Atlas1_Pro.hdr";
       }},
      {"atlas-warp-twostage",
       {"t.img", "par.txt", "2"},
       [](Commands &c) {
         // Here all tone curves are aligned before the first elastix run, and with two parameter
         // files the final result has the number 1.
         for (const std::string i : {"1", "2"})
           c << "tone-curve-align t.img Atlas" + i + ".img Atlas" + i + "_M.img";
         // Each atlas writes the same result files, so they must be copied to their Aligned_ names
         // before the next atlas starts.
         for (const std::string i : {"1", "2"})
           c << "elastix -f t.img -m Atlas" + i +
                    "_M.img -out ./ -p Par0001translation.txt -p par.txt"
             << "cp result.1.img Aligned_Atlas" + i + ".img"
             << "cp result.1.hdr Aligned_Atlas" + i + ".hdr"
             << "param-interp-zero TransformParameters.1.txt T_Order0.txt"
             << "transformix -in Atlas" + i + "_Pro.img -out ./ -tp T_Order0.txt"
             << "cp result.img Aligned_Atlas" + i + "_Pro.img"
             << "cp result.hdr Aligned_Atlas" + i + "_Pro.hdr";
       }},
  };
  for (const auto &c : cases) {
    std::filesystem::remove("log");
    const Outcome outcome = run(c.program, c.arguments);
    Commands expected;
    c.fill(expected);
    EXPECT_EQ(outcome.status, 0) << c.program;
    EXPECT_EQ(outcome.err, c.err) << c.program;
    EXPECT_EQ(logged(), expected.text) << c.program;
    EXPECT_EQ(outcome.out, c.out) << c.program;
  }
}

TEST_F(Drivers, PassOnNamesWithBlanksUnchanged) {
  // A shell that parsed this name would split it at the blank and run touch x, which would create
  // the file x.
  const std::string name = "a b;touch x";
  ASSERT_EQ(run("channel-descriptor-copy", {name, "2"}).status, 0);
  EXPECT_EQ(logged(), "cp|PA_" + name + "_f1.hdr|PA_" + name + "_f2.hdr\n");
  EXPECT_FALSE(exists("x"));
}

// After a failure, only commands that need a missing file are skipped.
TEST_F(Drivers, NeverUseFilesOfAFailedCommand) {
  const struct {
    const char *program;
    Words arguments;
    const char *failing;
    Words missing, present;
  } cases[] = {
      {"atlas-warp-twostage",
       {"t", "p", "3"},
       "elastix|-f|t|-m|Atlas2_M.img",
       {"Aligned_Atlas2.", "Aligned_Atlas2_Pro", "transformix|-in|Atlas2"},
       {"Aligned_Atlas1.hdr", "Aligned_Atlas3.img", "Aligned_Atlas3_Pro.hdr"}},
      {"gland-mask-cutoff",
       {"5", "2"},
       "PA5_img1_aligned_pro_uc_128.img|AAA.img",
       {"AAA.img|PA5_img1"},
       {"AAA.img|PA5_img2"}},
      {"treatment-frame-linear",
       {"5", "3"},
       "PA52to1Affine.img|-b",
       {"PA52to1Affine.img|-R"},
       {"PA53to1Affine.img|-R"}},
      {"treatment-frame-warp",
       {"5", "2"},
       "to1Affine.img|IntraWarpedVX0.img",
       {"makeaheader|IntraWarpedVX0"},
       {"makeaheader|IntraWarpedVXOri0"}},
      {"pelvis-rigid-mhd",
       {"5", "3"},
       "img2.mhd|img2.hdr",
       {"-in|img2.hdr"},
       {"-in|img3.hdr", "-in|img2_pro.hdr"}},
  };
  for (const auto &c : cases) {
    std::filesystem::remove("log");
    standIns.failOn(c.failing);
    const Outcome outcome = run(c.program, c.arguments);
    EXPECT_EQ(outcome.status, 1) << c.program;
    // The message shows the command with spaces, so the bars are turned back, the reverse of what
    // Commands does.
    std::string failed = c.failing;
    std::replace(failed.begin(), failed.end(), '|', ' ');
    EXPECT_NE(outcome.err.find(failed), std::string::npos) << outcome.err;
    for (const std::string &command : c.missing)
      EXPECT_EQ(logged().find(command), std::string::npos) << c.program << ": " << command;
    for (const std::string &command : c.present)
      EXPECT_NE(logged().find(command), std::string::npos) << c.program << ": " << command;
  }
}

TEST_F(Drivers, NeverUseOutdatedResults) {
  const struct {
    const char *program;
    Words arguments, inputs, results;
  } cases[] = {
      {"atlas-warp-onestage",
       {"t", "p", "1"},
       {"t", "Atlas1_Pro.img"},
       {"result.0.img", "result.0.hdr", "result.img", "result.hdr"}},
      {"pelvis-rigid-analyze", {"5", "2"}, {"img1.img"}, {"PA5_img2_aligned_origin.img"}},
      {"treatment-frame-linear",
       {"5", "2"},
       {"PA5_img1_aligned_pro_uc_128.img"},
       {"PA52to1Affine.img", "PA52to1Matrix"}},
  };
  for (const auto &c : cases) {
    for (const std::string &name : c.inputs) writeText(name, "given");
    for (const std::string &name : c.results) writeText(name, "old");
    const Outcome outcome = run(c.program, c.arguments);
    EXPECT_EQ(outcome.status, 1) << c.program;
    for (const std::string &name : c.results) EXPECT_EQ(readText(name), "old") << name;
    for (const std::string &name : c.inputs) EXPECT_EQ(readText(name), "given") << name;
  }
}

TEST_F(Drivers, RefuseToOverwriteTheUsersImages) {
  // The message must come first, and the empty log shows that the driver refuses before its first
  // command. This lambda hides the helper of the same name that the last test uses.
  const auto expectRefusal = [](const char *message) {
    const Outcome outcome = run("pelvis-rigid-mhd", {"5", "2"});
    EXPECT_EQ(outcome.status, 1);
    EXPECT_EQ(outcome.err.find(message), 0u) << outcome.err;
    EXPECT_EQ(logged(), "");
  };
  // A directory counts as well: whatever has the name of a temporary image must stop the driver.
  std::filesystem::create_directory("img2_pro.img");
  expectRefusal("img2_pro.img exists already");
  // The target "gone" does not exist, so a check that follows links would find nothing here. The
  // link itself must be noticed.
  std::filesystem::create_symlink("gone", "img2_pro.hdr");
  // Now img2.img and img2_pro.hdr are both in the way, and img2.img is reported first. Once it is
  // removed, the link is reported.
  std::filesystem::rename("img2_pro.img", "img2.img");
  expectRefusal("img2.img exists already");
  EXPECT_TRUE(std::filesystem::is_directory("img2.img"));
  std::filesystem::remove("img2.img");
  expectRefusal("img2_pro.hdr exists already");
  EXPECT_TRUE(std::filesystem::is_symlink("img2_pro.hdr"));
}

TEST_F(Drivers, RemoveTemporaryImagesWhenStopped) {
  // Writes the pair that a conversion makes: for img2.hdr also img2.img.
  standIns.replace("metaio-analyze-saver", "echo new >$2; echo new >${2%.hdr}.img");
  // The first flirt call has no -applyxfm and succeeds. The next one stops its parent, the driver,
  // while the temporary images exist; the sleep keeps the command running, so that the driver
  // cannot simply finish its work.
  standIns.replace("flirt", "case $* in *-applyxfm*) kill $PPID; exec sleep 60 ;; esac");
  // Files left by the first run would make the second one refuse to start. The variable hides the
  // function run, hence ::run.
  for (int run : {1, 2}) {
    const Outcome outcome = ::run("pelvis-rigid-mhd", {"5", "2"});
    EXPECT_EQ(outcome.status, 128 + SIGTERM) << run << outcome.err;
    EXPECT_TRUE(exists("img1.img"));
    EXPECT_FALSE(exists("img2.img") || exists("img2.hdr"));
  }
}

TEST_F(Drivers, DontEmptyMasksOfZerosAndOnes) {
  // With a threshold of 250, a mask of 0 and 1 would become empty. In the first round image 1 is
  // reported; then it is set to zeros, which is accepted, so the second round gets as far as image
  // 2.
  for (const std::string number : {"1", "2"}) {
    const std::string mask = "PA5_img" + number + "_aligned_pro_uc_128.img";
    writeFile<unsigned char>(mask, {0, 1});
    EXPECT_EQ(run("gland-mask-cutoff", {"5", "2"}).err,
              mask + ": the highest value is 1, but masks must use 0 and 255\n");
    writeFile<unsigned char>(mask, {0, 0});  // an empty mask is valid
  }
}

TEST_F(Drivers, PrintTheirUsage) {
  // One argument is too few for each of these programs, but they differ in the status they return.
  const struct {
    const char *program;
    int status;
  } cases[] = {{"pelvic-steps-runner", 255},
               {"atlas-warp-onestage", 255},
               {"param-interp-zero", 255},
               {"tile-merge-range", 1},
               {"channel-descriptor-copy", 1}};
  for (const auto &c : cases) {
    const Outcome outcome = run(c.program, {"one"});
    EXPECT_EQ(outcome.status, c.status) << c.program;
    EXPECT_NE(outcome.err.find(std::string("/") + c.program + " "), std::string::npos)
        << outcome.err;
  }
  const Outcome outcome = run("gland-mask-cutoff", {"5"});
  EXPECT_EQ(outcome.status, 1);
  EXPECT_EQ(outcome.out, "Parameter Error!\nUsage: \nSubject ID: \nNumber of Images: \n");
  EXPECT_EQ(outcome.err, "");
  const std::string help = run("gland-mask-cutoff", {"--help"}).out;
  EXPECT_NE(help.find("Voxels below 250 become 0"), std::string::npos);
  EXPECT_NE(help.find("/gland-mask-cutoff <Subject ID> <Number of Images"), std::string::npos);
}

TEST(ParamInterpZero, ChangesOnlyTheFinalInterpolationOrder) {
  WorkingFolder folder;
  // The later line contains FinalBSplineInterpolator, which resembles the name searched for but
  // must stay as it is. The output gets one more line end than the input had.
  const std::string before = "(Transform \"BSplineTransform\")\n(FinalBSplineInterpolationOrder ",
                    after = ")\n(ResampleInterpolator \"FinalBSplineInterpolator\")\nxFxxxxB\n";
  writeText("in", before + "3" + after);
  ASSERT_EQ(run("param-interp-zero", {"in", "out"}).status, 0);
  EXPECT_EQ(readText("out"), before + "0" + after + "\n");
  // The line stops where the number should be. Input and output are the same file here, so it must
  // be read completely before it is written.
  const std::string tooShort = "(FinalBSplineInterpolationOrder ";
  writeText("in", tooShort);
  EXPECT_EQ(run("param-interp-zero", {"in", "in"}).err,
            "in: copied unchanged, as it has no line (FinalBSplineInterpolationOrder 3)\n");
  EXPECT_EQ(readText("in"), tooShort + "\n");
  std::filesystem::remove("out");
  expectRefusal("param-interp-zero", {"none", "out"});
}
