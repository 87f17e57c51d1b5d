// Tests guide/paths and guide/scans, the shell functions shared by the pages, on unusual
// intensities and labels.
#include <algorithm>
#include <cmath>
#include <filesystem>
#include <functional>
#include <numeric>
#include <random>

#include "guide/data/phantom.h"
#include "lib/image/float_image.h"
#include "tests/guide/pages.h"

namespace {

// Loads the functions into a new shell for each call. Variables such as side do not outlast it, so
// each command has to set those it needs.
Outcome call(const std::string &command) {
  return runCommands("PATH='" BUILD_FOLDER "/bin':$PATH\n. '" PROJECT_FOLDER "/guide/scans'\n" +
                     command);
}

// Sends the intensities through in_bytes by way of raw files in the current folder. The next call
// overwrites both files, so results to be compared later must be kept in memory.
std::vector<unsigned char> inBytes(const std::vector<float> &greys) {
  writeFile("greys", greys);
  const Outcome outcome = call("in_bytes greys bytes");
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  const auto bytes = readFile<unsigned char>("bytes");
  EXPECT_EQ(bytes.size(), greys.size());
  return bytes;
}

}  // namespace

// The shells start as cron starts them, with almost no environment variables, and read guide/paths
// through a link.
TEST(Paths, AreFoundFromAnyFolderOrAskForTheProjectFolder) {
  const WorkingFolder folder;
  std::filesystem::create_symlink(PROJECT_FOLDER "/guide/paths", "link");
  const std::string start = "env -i PATH=/usr/bin:/bin ";
  // With -e and -u, an unset variable or a missing on_grid ends the shell with an error. The last
  // command prints where makeaheader was found, which shows that the link was followed to the real
  // guide folder.
  const Outcome bash =
      runCommands(start + "bash -euc '. ./link; type on_grid >/dev/null; command -v makeaheader'");
  EXPECT_EQ(bash.status, 0) << bash.err;
  EXPECT_NE(bash.out.find("/guide/outside/makeaheader"), std::string::npos) << bash.out;

  const Outcome dash = runCommands(start + "dash -c '. ./link'");
  EXPECT_NE(dash.status, 0);
  // Position 0 means that nothing else may be printed before the advice.
  EXPECT_EQ(dash.err.find("guide/paths: change to the project's folder first"), 0) << dash.err;
}

TEST(Scans, GetTheSameIntensitiesWhateverTheirScale) {
  const WorkingFolder folder;
  // The default seed gives the same random numbers in each run.
  std::mt19937 random;
  std::normal_distribution<float> noise(0, 4);
  std::vector<float> head;
  // Of every ten voxels, six are air around 5, one is about 30, two are about 80 and one is about
  // 110, all with noise of standard deviation 4.
  for (int i = 0; i < 60000; i++)
    head.push_back(noise(random) + (i % 10 < 6 ? 5 : i % 10 < 7 ? 30 : i % 10 < 9 ? 80 : 110));
  const auto expected = inBytes(head);

  // Each function gives the intensity of voxel i in a changed version of the same head. They refer
  // to the head rather than copy it, so it must stay unchanged while they are in use.
  const std::map<std::string, std::function<float(int)>> scans = {
      {"dark", [&](int i) { return head[i] / 1000; }},
      {"negative", [&](int i) { return head[i] - 1000; }},
      {"whole numbers", [&](int i) { return std::round(50 * head[i]); }},
      {"bright voxels", [&](int i) { return i % 6000 == 0 ? 1e6 : head[i]; }},
      {"no numbers", [&](int i) { return i % 100 == 0 ? NAN : head[i]; }},
      {"more air", [&](int i) { return i < int(head.size()) ? head[i] : 5; }}};
  for (const auto &[name, grey] : scans) {
    std::vector<float> scan;
    // The scan with more air is twice as long: its second half is plain air at 5, which must not
    // shift the scale of the first half.
    for (int i = 0; i < int(head.size()) * (name == "more air" ? 2 : 1); i++)
      scan.push_back(grey(i));
    const auto bytes = inBytes(scan);
    double difference = 0;
    // Leaves out the voxels that were replaced. Those without a number are at multiples of 100,
    // and so are the bright ones at multiples of 6000. The rest may differ by less than one grey
    // level on average.
    for (size_t i = 0; i < head.size(); i++)
      if (scan[i] < 1e6 && i % 100) difference += std::abs(bytes[i] - expected[i]);
    EXPECT_LT(difference / head.size(), 1) << name;
  }
}

TEST(Scans, MayHaveFewDifferentIntensities) {
  const WorkingFolder folder;
  std::vector<float> greys(1000, 0);
  // The second call overwrites part of the first: 20 voxels of 3, then 280 of 2, and 700 of 0.
  // Voxels 0, 20 and 999 below stand for these three groups.
  std::fill_n(greys.begin(), 300, 2);
  std::fill_n(greys.begin(), 20, 3);
  const auto bytes = inBytes(greys);
  EXPECT_GT(bytes[0], bytes[20]);
  EXPECT_GT(bytes[20], 100);
  EXPECT_EQ(bytes[999], 0);

  // 0.1 has no exact binary form, so the scan must count as uniform even if sums over it are
  // rounded.
  writeFile("greys", std::vector<float>(1000, 0.1f));
  const Outcome outcome = call("in_bytes greys bytes");
  EXPECT_NE(outcome.status, 0);
  EXPECT_EQ(outcome.err, "greys: all voxels have the same intensity\n");
}

TEST(Scans, AreNotOverwritten) {
  const WorkingFolder folder;
  ImageGrid<3> grid;
  grid.size = {4, 3, 2};
  writeFloatImage("scan.nii.gz", FloatImage<3>(grid));
  // Unpacking again is allowed, because it replaces an earlier result and not the scan that is
  // read.
  const Outcome twice = call("unpack scan.nii.gz scan; unpack scan.nii.gz scan");
  EXPECT_EQ(twice.status, 0) << twice.err;

  ASSERT_EQ(call("ln -s scan.hdr link.hdr; ln -s scan.img link.img").status, 0);
  // In each pair, the output would replace the input, which is disguised by an extension, a
  // relative or absolute path, or a link on either side. Comparing the names as text would not be
  // enough.
  for (const std::string names : {"scan.hdr scan", "./scan.img scan", "scan.mhd $PWD/scan",
                                  "link.hdr scan", "scan.img link", "scan.nii.gz scan.nii.gz"}) {
    const Outcome outcome = call("unpack " + names);
    EXPECT_NE(outcome.status, 0) << names;
    EXPECT_NE(outcome.err.find("would be overwritten"), std::string::npos) << outcome.err;
  }
}

TEST(Scans, HaveNoIntensitiesBelowAir) {
  const WorkingFolder folder;
  ImageGrid<3> grid;
  grid.size = {6, 6, 4};
  grid.spacing = {1, 1, 3};
  FloatImage<3> scan(grid);
  // The integer division gives the slice, so the four slices hold -100, 0, 100 and 200.
  for (size_t i = 0; i < scan.voxels.size(); i++) scan.voxels[i] = 100.f * (i / 36) - 100;
  writeFloatImage("scan.nii.gz", scan);
  const Outcome outcome = call(
      "side=16; on_grid scan.nii.gz scan && along scan scan.nii.gz t1 &&\n"
      "along scan scan.nii.gz unchanged -N");
  ASSERT_EQ(outcome.status, 0) << outcome.err;
  const auto range = [](const std::string &name) {
    const auto voxels = readFile<float>(name);
    const auto [least, most] = std::minmax_element(voxels.begin(), voxels.end());
    return std::pair(*least, *most);
  };
  // By default, the lowest intensity is moved to 0, which turns 200 into 300. With -N, the values
  // stay as they are.
  EXPECT_EQ(range("t1"), std::pair(0.f, 300.f));
  EXPECT_EQ(range("unchanged"), std::pair(-100.f, 200.f));
}

TEST(Scans, MustFitIntoTheGrid) {
  const WorkingFolder folder;
  ImageGrid<3> grid;
  grid.size = {20, 20, 20};
  FloatImage<3> labels(grid);
  std::fill(labels.voxels.begin(), labels.voxels.end(), 50);
  writeFloatImage("labels.nii.gz", labels);
  // The labels fill a cube of 20 voxels, which fits into a grid of 22 but not into one of 16. An
  // empty complaint stands for an empty error stream.
  const std::map<std::string, std::string> complaints = {
      {"side=22", ""},
      {"side=16", "brain: 39% is outside the grid. Unless it is just neck, set side=256\n"},
      {"unset side", "side: is not set\n"}};
  for (const auto &[setting, complaint] : complaints) {
    const Outcome outcome = call(setting + "; labels_on_grid labels.nii.gz brain ''");
    // A grid that is too small only causes a warning, because cutting off the neck is harmless. A
    // missing side is an error.
    EXPECT_EQ(outcome.status == 0, setting != "unset side") << outcome.err;
    // Compares the end of the error stream, so other lines may come before the complaint. If it is
    // not found, min turns npos into the length, and the comparison fails with an empty string
    // instead of an exception. An empty complaint is found at 0, so the whole stream must then be
    // empty.
    EXPECT_EQ(outcome.err.substr(std::min(outcome.err.find(complaint), outcome.err.size())),
              complaint);
  }
}

// Scans are resampled to the grid of their labels, whether that grid is centred on the head or on
// the scan.
TEST(Scans, LieOnTheirLabels) {
  const WorkingFolder folder;
  ImageGrid<3> grid;
  grid.size = {12, 10, 8};
  FloatImage<3> labels(grid), t1(grid);
  for (int i = 0; i < int(t1.voxels.size()); i++) {
    const int column = i % 12, row = i / 12 % 10, slice = i / 120;
    // A cube of three voxels near one corner. Its centre is at column 2 and the scan's is at 5.5,
    // so the two ways of centring give different grids.
    const bool head = column > 0 && column < 4 && row > 5 && row < 9 && slice > 2 && slice < 6;
    labels.voxels[i] = head ? 50 : 0;
    // Air is 7 and is moved to 0, so the head becomes 100, twice its label of 50. The comparison
    // below relies on this factor.
    t1.voxels[i] = head ? 107 : 7;
  }
  writeFloatImage("labels.nii.gz", labels);
  writeFloatImage("t1.nii.gz", t1);
  std::vector<unsigned char> grids[2];
  // Tries all four combinations: the T1 must follow the grid of its labels whether or not along is
  // given -c itself.
  for (const bool centred : {false, true})
    for (const std::string option : {"", " -c"}) {
      const Outcome outcome =
          call("side=16; labels_on_grid labels.nii.gz brain 50,50" +
               std::string(centred ? " -c" : "") + " && along brain t1.nii.gz t1" + option);
      ASSERT_EQ(outcome.status, 0) << outcome.err;
      grids[centred] = readFile<unsigned char>("brain");
      const auto greys = readFile<float>("t1");
      ASSERT_EQ(greys.size(), grids[centred].size());
      for (size_t i = 0; i < greys.size(); i++) ASSERT_EQ(greys[i], 2 * grids[centred][i]) << i;
    }
  // If both grids were equal, the loop could not show that along tells them apart.
  EXPECT_NE(grids[0], grids[1]);

  // Replaces the log from which along learns the centring. It must then refuse instead of choosing
  // one.
  writeText("brain.log", "another program's lines\n");
  const Outcome outcome = call("side=16; along brain t1.nii.gz t1");
  EXPECT_NE(outcome.status, 0);
  EXPECT_EQ(outcome.err,
            "brain.log does not show how the grid was centred: convert brain to the grid again\n");
}

TEST(Scans, CanBeRelabelled) {
  const WorkingFolder folder;
  writeFile<float>("labels", {4, 50, 10, 150, 250, 1035, -1, 0});
  // The pairs apply to the original labels, not one after another: 4 becomes 50 and is not carried
  // on to 150. Labels without a pair, such as 150 and 250, become 0.
  EXPECT_EQ(call("labels_in_bytes labels changed '4,50 50,150 10,250 1035,10'").status, 0);
  // Converts to floats and back with the same file as input and output. Without pairs, the labels
  // keep their values.
  EXPECT_EQ(call("in_floats changed changed && labels_in_bytes changed changed").status, 0);
  EXPECT_EQ(readFile<unsigned char>("changed"),
            (std::vector<unsigned char>{50, 150, 250, 0, 0, 10, 0, 0}));

  const std::string pair = " of labels such as 2,150; the second one must be 0 to 255\n";
  // In order: a label too large for a byte, pairs whose first labels do not occur, a wrong
  // separator, a missing second label, and a second label above 255.
  const std::map<std::string, std::string> complaints = {
      {"", "labels: 1035 is not a label from 0 to 255\n"},
      {"1,10 2,150", "labels: no labels are left\n"},
      {"4:50 50:150", "\"4:50\" is not a pair" + pair},
      {"4,50 50", "\"50\" is not a pair" + pair},
      {"4,300", "\"4,300\" is not a pair" + pair}};
  for (const auto &[changes, complaint] : complaints) {
    const Outcome outcome = call("labels_in_bytes labels changed '" + changes + "'");
    EXPECT_NE(outcome.status, 0) << changes;
    EXPECT_EQ(outcome.err, complaint);
  }
}

TEST(Scans, AreRotatedToTheSameOrientation) {
  const WorkingFolder folder;
  const std::string programs = BUILD_FOLDER "/bin:" PROJECT_FOLDER "/guide/outside:";
  setenv("PATH", (programs + getenv("PATH")).c_str(), 1);
  constexpr int side = 48;
  // Samples the phantom at positions rotated within the slice, which turns the head by this angle
  // without interpolating labels.
  const auto head = [](double angle) {
    const double c = std::cos(angle), s = std::sin(angle);
    return makeVolume<unsigned char>(side, side, side, [&](int k, int i, int j) {
      const double x = phantomPosition(i, side), y = phantomPosition(j, side);
      return phantomLabel(c * x - s * y, s * x + c * y, phantomPosition(k, side), 0.4);
    });
  };
  const auto straight = head(0), turned = head(15 * std::acos(-1) / 180);
  // The fraction of voxels whose label differs from the straight head: not_equal_to yields 1 for
  // each difference and plus adds them up. The start value 0.0 keeps the sum a double, so the
  // division is not one of integers.
  const auto different = [&](const std::vector<unsigned char> &labels) {
    return std::inner_product(labels.begin(), labels.end(), straight.begin(), 0.0, std::plus<>(),
                              std::not_equal_to<>()) /
           straight.size();
  };
  writeFile("a head", straight);
  for (const char *name : {"turned head", "labels"}) writeFile(name, turned);
  const std::string command = "side=48; lie_like 'a head' 'turned head' 6 -N labels";
  writeFile("floats", std::vector<float>(turned.begin(), turned.end()));
  // One extra file is missing, and the other has four bytes per voxel instead of one. Both must be
  // rejected before the head is replaced, as the next line checks.
  for (const char *wrong : {" none", " floats"}) EXPECT_NE(call(command + wrong).status, 0);
  EXPECT_EQ(readFile<unsigned char>("turned head"), turned);

  const Outcome outcome = call(command);
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  // Before the alignment, more than 8% of the voxels differ, so less than 4% afterwards shows that
  // the files were really turned.
  EXPECT_GT(different(turned), 0.08);
  for (const char *name : {"turned head", "labels"}) {
    const auto result = readFile<unsigned char>(name);
    ASSERT_EQ(result.size(), straight.size());
    EXPECT_LT(different(result), 0.04) << name;
  }

  // A field without any displacement maps the head to the aligned one. Converted by original_field,
  // it must align the original one, as a bare field file and as an image.
  writeFile("original", turned);
  // The text header is followed by 12 zero bytes for each voxel: three floats of displacement.
  writeText("turned head.field.mha",
            "ObjectType = Image\nNDims = 3\nDimSize = 48 48 48\nElementType = MET_FLOAT\n"
            "ElementNumberOfChannels = 3\nElementDataFile = LOCAL\n" +
                std::string(straight.size() * 12, '\0'));
  // The zero field has no rotation of its own, so the original can only come out straight if
  // original_field adds the one found by lie_like.
  const Outcome converted = call(
      "side=48; original_field 'turned head' 'a field' && with_header original &&\n"
      "warp-apply-byte 'a field' original bare -v 48 -s 48 -I &&\n"
      "field-resample-typed original.grid.hdr image.hdr 'a field.mha' -I 2");
  EXPECT_EQ(converted.status, 0) << converted.err;
  for (const char *name : {"bare", "image.img"})
    EXPECT_LT(different(readFile<unsigned char>(name)), 0.04) << name;
}

TEST(Scans, AreOnlyMovedToTheModelIfItsCentreIsKnown) {
  const WorkingFolder folder;
  writeText("model.mhd", "DimSize = 2 2 2\nElementSpacing = 1 1 1\n");
  writeText("model.log", "another program's lines\n");
  // There is no file named floats in this folder. The exact message below therefore also shows
  // that the centre is checked before the input is missed.
  const Outcome outcome = call("onto_model floats");
  EXPECT_NE(outcome.status, 0);
  EXPECT_EQ(outcome.err,
            "model.log does not contain the centre: convert the model to the grid again\n");
}
