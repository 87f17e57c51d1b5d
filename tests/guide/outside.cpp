// Tests the replacements for external programs in guide/outside that the pages' own tests do not
// cover.
#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <regex>

#include "guide/data/phantom.h"
#include "lib/program/start_program.h"
#include "tests/guide/pages.h"
#include "tests/label-fusion/bench.h"
#include "tests/support/images.h"

// The atlas is shifted and deformed, and its slices are not square.
TEST(OutsideScripts, RegisterAnAtlasForTheFusion) {
  constexpr int side = 44, width = 38, depth = 32;
  const std::string folders = BUILD_FOLDER "/bin:" PROJECT_FOLDER "/guide/outside:";
  setenv("PATH", (folders + getenv("PATH")).c_str(), 1);
  Bench bench;
  for (const bool isAtlas : {false, true}) {
    const Bytes whole = phantom(side, depth, {isAtlas ? -4.0 : 0, isAtlas ? 0.7 : 0, 0.5});
    const Bytes labels = makeVolume<unsigned char>(side, width, depth, [&](int k, int i, int j) {
      return whole[(k * side + i) * side + j + 3];
    });
    Bytes image = labels;
    for (unsigned char &voxel : image)
      voxel = voxel == 250 ? 200 : voxel == 150 ? 140 : voxel == 50 ? 60 : 0;
    bench.add(image, labels);
    for (const char *name : {"image", "labels"})
      ASSERT_EQ(run("analyze-header-write", {name + std::string(isAtlas ? "2.hdr" : "1.hdr"),
                                             "-d38,44,32", "-r1,1,1", "-tCHAR"})
                    .status,
                0);
  }
  const auto overlap = [&](const std::string &registers) {
    bench.writeParameters({{"PBL_Method", "MV"},
                           {"Image_X_Size", "44"},
                           {"Image_Y_Size", "38"},
                           {"Image_Z_Size", "32"},
                           {"Demons_Sigma", "1.5"},
                           {"Demons_Iterations", "15,10,5"},
                           {"NeedLinearReg", registers},
                           {"NeedDeformableReg", registers}});
    const Outcome outcome = run("../tests/fusion-with-scripts", {"p", "report", "1", "result"});
    EXPECT_EQ(outcome.status, 0) << outcome.err;
    const std::string report = readText("report");
    return atof(report.substr(report.rfind(' ')).c_str());
  };
  EXPECT_LT(overlap("no"), 0.6);
  EXPECT_GT(overlap("yes"), 0.83);
}

// For example, a bone threshold in Hounsfield units can make a scan uniform if its intensities are
// on another scale.
TEST(OutsideScripts, RefuseToAlignAUniformImage) {
  WorkingFolder folder;
  writeText("scan.img", "0123456789ab");
  writeText("mask.img", std::string(12, '\0'));
  for (const std::string images : {"-in mask -ref scan", "-in scan.img -ref mask.hdr"}) {
    const Outcome outcome =
        runCommands("'" PROJECT_FOLDER "/guide/outside/flirt' " + images + " -omat matrix");
    EXPECT_EQ(outcome.status, 1);
    EXPECT_EQ(outcome.err, "mask.img: all voxels have the same value\n");
  }
}

// The reference is blurred, as a mean of several scans is, and a few voxels are far too bright.
TEST(OutsideScripts, MatchAScanToABlurredReference) {
  WorkingFolder folder;
  const auto ball = [](double blur, double intensity) {
    return makeImage(30, 30, 30, [=](int k, int i, int j) {
      const double depth = 10 - std::hypot(k - 15, i - 15, j - 15);
      return intensity * std::clamp(depth / blur + 0.5, 0.0, 1.0);
    });
  };
  FloatImage<3> scan = ball(1, 60);
  scan.voxels[0] = scan.voxels[1] = 9000;
  writeFloatImage("scan.hdr", scan);
  writeFloatImage("mean.hdr", ball(6, 100));
  const Outcome outcome = runCommands(
      "'" PROJECT_FOLDER "/guide/outside/tone-curve-align' mean.hdr scan.hdr result.hdr");
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_NEAR(voxels("result.hdr")[(15 * 30 + 15) * 30 + 15], 100, 3);
}

// Status 4 means that the mean is complete, although an external program ended with an odd status.
TEST(OutsideScripts, KeepEveryCompleteMean) {
  for (const int status : {0, 4, 1}) {
    WorkingFolder folder;
    writeText("list", "a.hdr\n");
    writeText("population-mean-demons",
              "echo mean | tee CurrentMeanImage.hdr >CurrentMeanImage.img\nexit " +
                  std::to_string(status));
    const Outcome outcome = runCommands(
        "chmod +x population-mean-demons\n"
        "PATH=.:$PATH '" PROJECT_FOLDER "/guide/outside/ZORVAN_command' -f list");
    EXPECT_EQ(outcome.status, status) << outcome.err;
    EXPECT_EQ(exists("mean_output_reg.hdr") && exists("mean_output_reg.img"), status != 1);
  }
}

// Some external programs have the names of programs of this collection, and are started by a path.
TEST(OutsidePage, ListsTheProgramsKnownAsExternal) {
  const std::string page = readText(PROJECT_FOLDER "/guide/outside.md");
  const std::regex row("\n\\| (`[^|]*)"), name("`([^`]+)`");
  const std::sregex_iterator end;
  int programs = 0;
  for (std::sregex_iterator i(page.begin(), page.end(), row); i != end; i++) {
    const std::string names = (*i)[1];
    for (std::sregex_iterator j(names.begin(), names.end(), name); j != end; j++, programs++)
      EXPECT_NE(isExternal((*j)[1]), exists(BUILD_FOLDER "/bin/" + std::string((*j)[1]))) << names;
  }
  EXPECT_GT(programs, 20);
}
