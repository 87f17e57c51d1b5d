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
  // The build's programs come first, then the scripts that stand in for external programs, then
  // the former PATH. A script is thus found by its bare name unless the build has a program of
  // that name.
  const std::string folders = BUILD_FOLDER "/bin:" PROJECT_FOLDER "/guide/outside:";
  setenv("PATH", (folders + getenv("PATH")).c_str(), 1);
  Bench bench;
  for (const bool isAtlas : {false, true}) {
    const Bytes whole = phantom(side, depth, {isAtlas ? -4.0 : 0, isAtlas ? 0.7 : 0, 0.5});
    const Bytes labels = makeVolume<unsigned char>(side, width, depth, [&](int k, int i, int j) {
      // Cuts columns 3 to 40 out of the 44 of the phantom, so three are lost on each side and a
      // slice has 44 rows of 38 voxels.
      return whole[(k * side + i) * side + j + 3];
    });
    Bytes image = labels;
    // Each tissue gets a grey value that differs from its label. A result that held greys instead
    // of labels could therefore not reach the overlap demanded below.
    for (unsigned char &voxel : image)
      voxel = voxel == 250 ? 200 : voxel == 150 ? 140 : voxel == 50 ? 60 : 0;
    bench.add(image, labels);
    // Files ending in 1 belong to the new brain, those ending in 2 to the atlas. The header lists
    // the columns first (38, 44, 32), whereas makeVolume takes the rows first.
    for (const char *name : {"image", "labels"})
      ASSERT_EQ(run("analyze-header-write", {name + std::string(isAtlas ? "2.hdr" : "1.hdr"),
                                             "-d38,44,32", "-r1,1,1", "-tCHAR"})
                    .status,
                0);
  }
  // Fuses with both registrations switched on or off and returns the last number of the report:
  // rfind finds the last space, and atof skips it and reads what follows. Image_X_Size is the
  // number of rows here, the reverse of the order in the headers.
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
  // The low overlap without registration proves that the atlas is really displaced. Without this
  // check, the next one could pass although the scripts did nothing.
  EXPECT_LT(overlap("no"), 0.6);
  EXPECT_GT(overlap("yes"), 0.83);
}

// For example, a bone threshold in Hounsfield units can make a scan uniform if its intensities are
// on another scale.
TEST(OutsideScripts, RefuseToAlignAUniformImage) {
  WorkingFolder folder;
  writeText("scan.img", "0123456789ab");
  // Twelve equal bytes, as many as the scan has, so that uniformity is what distinguishes the two
  // images.
  writeText("mask.img", std::string(12, '\0'));
  // The uniform image is first the moving one and then the reference, named once without an
  // extension and once by its header. The message must name mask.img in both cases.
  for (const std::string images : {"-in mask -ref scan", "-in scan.img -ref mask.hdr"}) {
    const Outcome outcome =
        runCommands("'" PROJECT_FOLDER "/guide/outside/flirt' " + images + " -omat matrix");
    EXPECT_EQ(outcome.status, 1);
    EXPECT_EQ(outcome.err, "mask.img: all voxels have the same value\n");
  }
}

// Aligns a ball of radius 8 with itself. The first number of the matrix, where atof stops reading,
// is the scale along the first axis, so a value near 1 means that the ball was neither shrunk nor
// enlarged.
TEST(OutsideScripts, KeepTheSizeOfAMask) {
  WorkingFolder folder;
  writeFloatImage("mask.hdr", makeImage(30, 30, 30, [](int k, int i, int j) {
                    return std::hypot(k - 15, i - 15, j - 15) < 8 ? 255 : 0;
                  }));
  const Outcome outcome =
      runCommands("'" PROJECT_FOLDER
                  "/guide/outside/flirt' -interp nearestneighbour -in mask -ref mask -omat matrix");
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_NEAR(atof(readText("matrix").c_str()), 1, 0.01);
}

TEST(OutsideScripts, ResampleAnImageOf64Bits) {
  WorkingFolder folder;
  // The values reach 300 * 5 + 5 + 5 / 8 = 1505.625, too much for a byte. Eighths are exact in a
  // float too, so the result can be compared without a tolerance.
  const auto value = [](int k, int i, int j) { return 300 * k + i + j / 8.0; };
  writeFile("scan.img", makeVolume<double>(6, 6, 6, value));
  ASSERT_EQ(run("analyze-header-write", {"scan.hdr", "-d6,6,6", "-r1,1,1", "-tDOUBLE"}).status, 0);
  // The identity: resampling must change the type of the voxels but not their values.
  writeText("matrix", "1 0 0 0\n0 1 0 0\n0 0 1 0\n0 0 0 1\n");
  const std::string command = "'" PROJECT_FOLDER
                              "/guide/outside/flirt' -in scan -ref scan -out scan -init matrix "
                              "-applyxfm";
  // Simulates a full disk: mv copies the result if temporary files are on another disk.
  writeText("mv", "#!/bin/sh\nhead -c 99 \"$1\" >\"$2\"\nexit 1\n");
  // Recorded after the false mv is written, so that a difference can only come from the script.
  const auto before = folderContents();
  // The current folder leads the PATH for this one command, so the script calls the false mv,
  // which writes 99 bytes and fails. The script must pass on the failure, keep the scan, which is
  // also its output, and leave no other files behind. The next run finds the real mv again.
  EXPECT_EQ(runCommands("chmod +x mv; PATH=$PWD:$PATH " + command).status, 1);
  EXPECT_EQ(folderContents(), before);

  const Outcome outcome = runCommands(command);
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_EQ(voxels("scan.hdr"), makeVolume<float>(6, 6, 6, value));
}

// The reference is blurred, as a mean of several scans is, and a few voxels are far too bright.
TEST(OutsideScripts, MatchAScanToABlurredReference) {
  WorkingFolder folder;
  // A ball of radius 10 whose edge is a ramp as wide as the blur, centred on the surface. With a
  // blur of 6, the intensity is 0 three voxels outside the surface, half on it and full three
  // voxels inside.
  const auto ball = [](double blur, double intensity) {
    return makeImage(30, 30, 30, [=](int k, int i, int j) {
      const double depth = 10 - std::hypot(k - 15, i - 15, j - 15);
      return intensity * std::clamp(depth / blur + 0.5, 0.0, 1.0);
    });
  };
  FloatImage<3> scan = ball(1, 60);
  // These voxels lie in a corner, far from the ball. If the brightest voxel set the scale, 9000
  // would become 100 and the ball's 60 would become 0.7.
  scan.voxels[0] = scan.voxels[1] = 9000;
  scan.voxels[2] = NAN;
  writeFloatImage("scan.hdr", scan);
  writeFloatImage("mean.hdr", ball(6, 100));
  const Outcome outcome =
      runCommands("'" PROJECT_FOLDER "/guide/outside/tone-curve-align' mean.hdr scan.hdr scan.hdr");
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  // The centre of the ball must rise from 60 to the reference's 100.
  EXPECT_NEAR(voxels("scan.hdr")[(15 * 30 + 15) * 30 + 15], 100, 3);
  EXPECT_EQ(voxels("scan.hdr")[2], 0);  // ITK reads NaN as 0
}

// Slices count from 0, so 1 is the second one. The output has the name of the input, so the cut
// replaces the volume.
static void cutSecondSlice(int axis) {
  const Outcome outcome =
      runCommands("'" PROJECT_FOLDER "/guide/outside/plane-cut-single' scan.hdr scan.hdr 1 " +
                  std::to_string(axis));
  EXPECT_EQ(outcome.status, 0) << outcome.err;
}

// The slice replaces the volume. The volume is a NIfTI pair, whose orientation does not apply to
// all slices.
TEST(OutsideScripts, CutASliceAcrossEachAxis) {
  // Each value spells its position, 100 * k + 10 * i + j. Axis 0 fixes j at 1, which leaves 1, 11,
  // 101 and 111; axis 1 fixes i, and axis 2 fixes k.
  const std::vector<float> expected[] = {
      {1, 11, 101, 111}, {10, 11, 12, 110, 111, 112}, {100, 101, 102, 110, 111, 112}};
  // The spacing of the axis that was cut moves to the end: cutting axis 0 turns 1, 2, 4 into 2, 4,
  // 1.
  const std::array<double, 3> spacing[] = {{2, 4, 1}, {1, 4, 2}, {1, 2, 4}};
  for (const int axis : {0, 1, 2}) {
    WorkingFolder folder;
    FloatImage<3> scan =
        makeImage(3, 2, 2, [](int k, int i, int j) { return 100 * k + 10 * i + j; });
    scan.spacing = {1, 2, 4};
    writeFloatImage("scan.nii", scan);
    std::string file = readText("scan.nii");
    file.replace(108, 4, 4, '\0');  // the voxels are at the start of another file
    file[252] = 0;                  // the orientation is only given as a matrix
    file[345] = 'i';                // marks a pair
    // A NIfTI header has 348 bytes. Four more bytes follow it in a single file, so the voxels
    // start at 352.
    writeText("scan.hdr", file.substr(0, 348));
    writeText("scan.img", file.substr(352));
    remove("scan.nii");

    cutSecondSlice(axis);
    EXPECT_EQ(voxels("scan.hdr"), expected[axis]);
    EXPECT_EQ(readFloatImage<3>("scan.hdr").spacing, spacing[axis]);
  }
}

// Builds the header byte by byte with the high byte first, because the image library would write
// the byte order of this computer.
TEST(OutsideScripts, CutASliceOfABigEndianVolume) {
  WorkingFolder folder;
  std::string header(348, '\0');
  const auto put = [&](int position, const std::vector<int> &bytes) {
    std::copy(bytes.begin(), bytes.end(), header.begin() + position);
  };
  // The header's size as a 32-bit number: bytes 0 and 1 stay 0, and 348 is 1 * 256 + 92. A reader
  // can tell the byte order from it.
  put(2, {348 / 256, 348 % 256});
  // Pairs of bytes: the number of dimensions, then 3, 2, 2 and 1.
  put(40, {0, 3, 0, 3, 0, 2, 0, 2, 0, 1});                              // 3 x 2 x 2 voxels
  put(70, {0, 2, 0, 8});                                                // of one byte
  // 0x3f800000 is 1 as a float. Its last two bytes are already 0.
  for (const int position : {80, 84, 88}) put(position, {0x3f, 0x80});  // 1 mm
  writeText("scan.hdr", header);
  writeText("scan.img", "abcdefghijkl");

  cutSecondSlice(1);
  // The second row of each slice: with three voxels per row, letters 4 to 6 and 10 to 12.
  EXPECT_EQ(voxels("scan.hdr"), std::vector<float>({'d', 'e', 'f', 'j', 'k', 'l'}));
}

TEST(OutsideScripts, ReplaceTheMovingImage) {
  WorkingFolder folder;
  // The moving ball and its labels are two columns away from the fixed ball, so the registration
  // has something to correct.
  for (const auto &[name, centre] : {std::pair("fixed", 10), {"moving", 12}, {"labels", 12}})
    writeFloatImage(name + std::string(".hdr"),
                    makeImage(20, 20, 20, [c = centre](int k, int i, int j) {
                      return std::hypot(k - 10, i - 10, j - c) < 6 ? 200 : 0;
                    }));
  // The order matters: the second run overwrites its own moving image, which the first run still
  // needs. Equal results show that the image was read completely before it was replaced.
  for (const std::string result : {"result", "moving"}) {
    const Outcome outcome = runCommands(
        "PATH='" BUILD_FOLDER "/bin':$PATH '" PROJECT_FOLDER
        "/guide/outside/DemonsRegistration' -f fixed.hdr -m moving.hdr -O field.mha -w labels.hdr "
        "-u warped.hdr -o " +
        result + ".hdr");
    EXPECT_EQ(outcome.status, 0) << outcome.err;
  }
  EXPECT_EQ(voxels("moving.hdr"), voxels("result.hdr"));
}

TEST(OutsideScripts, KeepTheirInputIfTheDiskIsFull) {
  // Each command overwrites its input. The quote after the program's name closes the one opened
  // before the folder in the command below.
  for (const std::string command :
       {"plane-cut-single' scan.hdr scan.hdr 1", "tone-curve-align' scan.hdr scan.hdr scan.hdr",
        "fields/affine-rebase-warp' scan.img scan.img -v 10,10,10 -s affine"}) {
    WorkingFolder folder;
    // 30 * 10 * 10 floats are also 10 * 10 * 10 vectors of three, so the same file serves as a
    // displacement field for the last command.
    writeFloatImage("scan.hdr", makeImage(30, 10, 10, [](int k, int, int) { return k; }));
    writeFile("affine", std::vector<double>(12));
    const auto before = folderContents();
    // Files may not grow beyond one block. Ignoring XFSZ makes a longer write fail with an error
    // instead of killing the program, as on a full disk.
    const Outcome outcome =
        runCommands("trap '' XFSZ; ulimit -f 1; '" PROJECT_FOLDER "/guide/outside/" + command);
    EXPECT_NE(outcome.status, 0) << command;
    EXPECT_EQ(folderContents(), before) << command;
  }
}

// Status 4 means that the mean is complete, although an external program ended with an odd status.
TEST(OutsideScripts, KeepEveryCompleteMean) {
  for (const int status : {0, 4, 1}) {
    WorkingFolder folder;
    // The listed scan does not exist: the false population-mean-demons, found first through the
    // PATH, does not read it. It writes both files of the mean whatever its status.
    writeText("list", "a.hdr\n");
    writeText("population-mean-demons",
              "echo mean | tee CurrentMeanImage.hdr >CurrentMeanImage.img\nexit " +
                  std::to_string(status));
    const Outcome outcome = runCommands(
        "chmod +x population-mean-demons\n"
        "PATH=.:$PATH '" PROJECT_FOLDER "/guide/outside/ZORVAN_command' -f list");
    EXPECT_EQ(outcome.status, status) << outcome.err;
    // Both files must be there after 0 and 4. After 1 the mean must not be passed off as a result,
    // although its files were written.
    EXPECT_EQ(exists("mean_output_reg.hdr") && exists("mean_output_reg.img"), status != 1);
  }
}

// Some external programs have the names of programs of this collection, and are started by a path.
TEST(OutsidePage, ListsTheProgramsKnownAsExternal) {
  const std::string page = readText(PROJECT_FOLDER "/guide/outside.md");
  // The first pattern takes the first cell of a table row that starts with a backquote, and the
  // second one takes each quoted name in it, since a cell can list several.
  const std::regex row("\n\\| (`[^|]*)"), name("`([^`]+)`");
  const std::sregex_iterator end;
  int programs = 0;
  for (std::sregex_iterator i(page.begin(), page.end(), row); i != end; i++) {
    const std::string names = (*i)[1];
    // Exactly one must hold: either the name is known as external, or the build contains a program
    // of that name.
    for (std::sregex_iterator j(names.begin(), names.end(), name); j != end; j++, programs++)
      EXPECT_NE(isExternal((*j)[1]), exists(BUILD_FOLDER "/bin/" + std::string((*j)[1]))) << names;
  }
  // If the table's format changed so that no row matched, the loop would check nothing and the
  // test would pass without this line.
  EXPECT_GT(programs, 20);
}
