/*
 * Runs the whole elastic-pressure-warp program in a working folder and checks its exit status, its
 * messages and the files it leaves. The first tests put shell scripts in front of the PATH in
 * place of the landmark programs; each script logs its start in the file "started", so the tests
 * can tell which programs ran and in which order. The other tests cover refused input, warnings,
 * landmarks outside the grid, overlays and independence from the number of threads.
 */
#include <cmath>
#include <csignal>
#include <filesystem>

#include "tests/pressure-warp/fixture.h"

namespace {

namespace fs = std::filesystem;

void writeProgram(const std::string &name, const std::string &script) {
  writeText("bin/" + name, "#!/bin/sh\necho " + name + " >>started\n" + script);
  fs::permissions("bin/" + name, fs::perms::owner_all);
}

}  // namespace

// Provides stand-ins for the programs in which users place landmarks.
class PlacedLandmarks : public Warp {
 protected:
  PlacedLandmarks() {
    fs::create_directory("bin");
    setenv("PATH", (fs::current_path() / "bin:").string().append(path_).c_str(), 1);
    // Fails unless -infofile000 is its only argument. It keeps a copy of that file for the test to
    // read after the program has removed the original. It appends to mixedlands000, so landmarks
    // that were not moved away beforehand would show up as extra lines.
    writeProgram(
        "error",
        "[ \"$*\" = -infofile000 ] && cp infofile000 info && echo placed >>mixedlands000\n");
    writeProgram("brelt_to_lands", "cp \"$1\" \"$2\" && echo converted >>\"$2\"\n");
    // Its files must be used although it fails afterwards.
    writeProgram("split_markers",
                 "cp \"$1\" split; echo $4 >>split; cp one \"$2\"; cp two \"$3\"; exit 1\n");
    // The pair that split_markers hands out moves by 4 voxels along x, just like the two pairs in
    // the point files below.
    writeFile<Fvector3d>("one", {{20, 20, 8}});
    writeFile<Fvector3d>("two", {{24, 20, 8}});
    // These names break if they pass through a shell unquoted.
    writeFile<Fvector3d>(from_, {{40, 40, 16}, {30, 30, 12}});
    writeFile<Fvector3d>(to_, {{44, 40, 16}, {34, 30, 12}});
  }
  ~PlacedLandmarks() { setenv("PATH", path_.c_str(), 1); }

  Outcome place(const std::vector<std::string> &options) {
    return run("elastic-pressure-warp",
               with({"in", from_, to_, "out", "target", "-N", "64", "-l", "7"}, options));
  }

  // path_ is initialised before the constructor's body changes PATH, so it holds the value that
  // the destructor restores.
  const std::string path_ = getenv("PATH"), from_ = "it's $(one) of two", to_ = "-the 'other";
};

TEST_F(PlacedLandmarks, AreAddedToThePointFiles) {
  Outcome outcome = place({"-f", "-T", "1"});
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  // Two pairs come from the point files and one from split_markers.
  EXPECT_NE(outcome.out.find("Total number of corresponding points: 3\n"), std::string::npos);
  // All three pairs move by 4 voxels along x, which is one step of the grid, so the field is 1 in
  // x and 0 in y everywhere.
  for (const Fvector3d &v : readFile<Fvector3d>("in.vector_field_correspondence")) {
    ASSERT_EQ(v.x, 1);
    ASSERT_EQ(v.y, 0);
  }
  EXPECT_EQ(readText("info"), "in\n1\ntarget\n0\nmixedlands000\ndummy\n");
  // The lines show the path of the landmarks: written by error, passed through brelt_to_lands,
  // then given to split_markers along with the value of -l.
  EXPECT_EQ(readText("split"), "placed\nconverted\n7\n");
  EXPECT_EQ(readText("started"), "error\nbrelt_to_lands\nsplit_markers\n");
  for (const char *name : {"infofile000", "temporary000", "separatelands1000", "separatelands2000"})
    EXPECT_FALSE(exists(name)) << name;

  // -F reuses the landmarks placed before. Without -F, they are discarded.
  fs::remove("started");
  outcome = place({"-F"});
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_EQ(readText("started"), "split_markers\n");
  EXPECT_EQ(readText("mixedlands000"), "placed\nconverted\n");
  place({});
  EXPECT_EQ(readText("mixedlands000"), "placed\nconverted\n");
  EXPECT_FALSE(exists("mixedlands000.earlier"));
}

TEST_F(PlacedLandmarks, MissingFilesAreReported) {
  // Files left over from an earlier, interrupted run.
  for (const char *name : {"temporary000", "separatelands1000", "separatelands2000"})
    writeFile<Fvector3d>(name, {{1, 1, 1}});
  // The programs are broken in the reverse of the order in which they run, and stay broken. Each
  // round thus fails at the program broken last, which is the first to run without writing its
  // file. An exit status of 0 must not hide this, nor may the leftover files above be taken for
  // results.
  for (const char *program : {"split_markers", "brelt_to_lands", "error"}) {
    writeText("mixedlands000", "an hour's work");
    writeProgram(program, "exit 0\n");
    const Outcome outcome = place({});
    EXPECT_EQ(outcome.status, 1);
    EXPECT_NE(outcome.err.find(program), std::string::npos) << outcome.err;
    EXPECT_FALSE(exists("out.correspondence"));
  }
  EXPECT_EQ(readText("mixedlands000"), "an hour's work");

  // The old landmarks also survive when the run is interrupted.
  writeProgram("error", ": >mixedlands000; kill $PPID; exec sleep 60\n");
  EXPECT_EQ(place({}).status, 128 + SIGTERM);
  EXPECT_EQ(readText("mixedlands000"), "an hour's work");
}

TEST_F(PlacedLandmarks, AreNotRequestedIfTheRunWouldFail) {
  // Too short for a single point, so the mismatch only shows after split_markers has run. The
  // temporary files must be removed in this case too.
  writeText("two", "no point");
  Outcome outcome = place({});
  EXPECT_EQ(outcome.err, "separatelands2000: 0 points, but separatelands1000 has 1\n");
  for (const char *name : {"infofile000", "separatelands1000", "separatelands2000"})
    EXPECT_FALSE(exists(name)) << name;

  fs::remove("started");
  // Without its first byte, the file no longer holds two whole points, so it counts as one. This
  // can be found before any program starts, and must be, so that nobody places landmarks in vain.
  writeText(to_, readText(to_).substr(1));
  outcome = place({});
  EXPECT_EQ(outcome.status, 1);
  EXPECT_EQ(outcome.err, to_ + ": 1 points, but " + from_ + " has 2\n");
  EXPECT_FALSE(exists("started"));

  writeFile<Fvector3d>(to_, {{44, 40, 16}, {34, 30, 12}});
  // A folder with the name of a result cannot be opened for writing. It is removed after each
  // round so that the next one tests its own name only.
  for (const std::string result : {"in.vector_field_full_correspondence", "out.correspondence"}) {
    fs::create_directory(result);
    EXPECT_EQ(place({}).err, result + ": Is a directory\n");
    EXPECT_FALSE(exists("started"));
    fs::remove(result);
  }
}

TEST_F(Warp, InvalidArgumentsAndInputsAreRefused) {
  // These are 4032 bytes, while one slice needs 64 * 64 = 4096.
  writeFile("short", Bytes(64 * 63));
  writeFile<Fvector3d>("one", {{20, 20, 8}});
  writeText("text", "20 20 8\n");
  writeFile<Fvector3d>("two", {{20, 20, 8}, {40, 40, 16}});
  writeFile<Fvector3d>("moved", {{28, 20, 8}, {44, 44, 16}});
  writeMask("mask", ball(8));
  const std::vector<std::string> names = {"in", "from", "to", "out", "target", "-N", "64"};
  const std::vector<std::string> masks = {"-V", "mask", "-v", "mask"};
  // Each message is compared with the beginning of the error output, so nothing may be printed
  // before it, while the text after it is free.
  const struct {
    std::vector<std::string> arguments;
    const char *message;
  } cases[] = {
      {{"none", "from", "to", "out", "target", "-N", "64"}, "ERROR: Cannot open file none\n"},
      {{"in", "none", "to", "out", "target", "-N", "64"}, "ERROR: Cannot open file none\n"},
      {{"in", "from", "none", "out", "target", "-N", "64"}, "ERROR: Cannot open file none\n"},
      {{"in", "from", "to", "out", "none", "-N", "64"}, "ERROR: Cannot open file none\n"},
      {with(names, {"-V", "none", "-v", "mask"}), "ERROR: Cannot open file none\n"},
      {with(names, {"-V", "mask", "-v", "none"}), "ERROR: Cannot open file none\n"},
      {with(names, {"-V", "mask"}), "ERROR: Cannot open file (-V needs"},
      {with(names, {"-f", "-W", "none"}), "Error: Cannot open contour file none\n"},
      {with(names, {"-W", "text"}), "text: this is a text file, not a point list\n"},
      {{"short", "from", "to", "out", "target", "-N", "64"},
       "short: has only 4032 bytes, less than one slice"},
      {{"in", "two", "one", "out", "target", "-N", "64"}, "one: 1 points, but two has 2\n"},
      {{"in", "one", "text", "out", "target", "-N", "64"},
       "text: this is a text file, not a point list\n"},
      {with(names, {"-A", "-P"}), "You can only map Tissue volumes or PET counts, not both\n"},
      {with(names, {"-p", "0.8", "-Q"}),
       "Please provide the -Q option first, then the -p option\n"},
      {with(names, {"-G", "0"}), "option -G:"},
      {with(names, {"-c", "-E"}), "option -c:"},
      {with(names, {"-d", "0.5"}), "option -d:"},
      {with(names, {"-d", "5"}), "option -N:"},
      {with(names, {"-d", "64"}), "option -N:"},
      {with(names, {"-o", "-1"}), "option -o:"},
      {with(names, {"-a", "0"}), "option -a:"},
      {with(names, {"-L", "0"}), "option -L:"},
      {with(with(names, masks), {"-t", "0"}), "option -t:"},
      {with(with(names, masks), {"-e", "0"}), "option -e:"},
      {with(with(names, masks), {"-G", "0", "-z", "0"}), "option -z:"},
      // The file name must begin with the elasticity factor.
      {with(with(names, masks), {"-H", "1"}), "option -H:"},
      {{"in", "two", "moved", "out", "target", "-N", "64", "-w", "1.9"}, "option -w:"},
  };
  for (const auto &c : cases) {
    const Outcome outcome = run("elastic-pressure-warp", c.arguments);
    EXPECT_EQ(outcome.status, 1) << testing::PrintToString(c.arguments);
    EXPECT_EQ(outcome.err.rfind(c.message, 0), 0u) << outcome.err;
  }
  // No refused run may leave results behind. The prefix "in." has a dot so that the input itself,
  // "in", is not taken for one.
  for (const auto &entry : fs::directory_iterator("."))
    for (const char *result : {"out", "in.", "deformation"})
      EXPECT_NE(entry.path().filename().string().rfind(result, 0), 0u) << entry;

  expectRefusal("elastic-pressure-warp", {"in", "from", "to", "out"}, true);
  EXPECT_EQ(run("elastic-pressure-warp", with(names, {"-x"})).out,
            run("elastic-pressure-warp", {}).out);
}

TEST_F(Warp, WarnsAboutUselessResults) {
  writeMask("small", ball(6));
  writeMask("large", ball(11));
  writeMask("labels", [&](int k, int i, int j) { return ball(6)(k, i, j) ? 1 : 2; });
  // Warnings are prefixes too. The balls have radii 6 and 11, and (11 / 6)^3 is about 6.2, hence a
  // ratio that begins with 6. The input is 0 everywhere, so -A finds hardly any tissue.
  const struct {
    std::vector<std::string> options;
    const char *warning;
  } cases[] = {{{"-A"}, "in: hardly any voxel"},
               {{"-i", "2"}, "option -i: 2"},
               {{"-d", "32"}, "option -d: 24 slices are too few"},
               {{"-p", "150"}, "option -p: a volume ratio of 150"},
               {{"-p", "0"}, ""},
               {{"-V", "small", "-v", "large"}, "large: a volume ratio of 6"},
               {{"-V", "labels", "-v", "small"}, "labels: a mask must contain 1 inside"},
               {{"-v", "small"}, "option -v: is ignored"}};
  for (const auto &[options, warning] : cases) {
    // Calls run() directly because warp() expects no error output.
    const Outcome outcome = run("elastic-pressure-warp",
                                with({"in", "from", "to", "out", "target", "-N", "64"}, options));
    EXPECT_EQ(outcome.err.rfind(warning, 0), 0u) << outcome.err;
    // Every output begins with an empty warning, so this line is what checks that -p 0 prints
    // none.
    EXPECT_EQ(outcome.err.empty(), !*warning) << outcome.err;
  }
}

TEST_F(Warp, LandmarksOutsideTheGridAreIgnored) {
  // A NaN compares false with everything, so a range check must be written to reject it.
  const float nan = std::nanf("");
  setLandmarks({{20, 20, 8},
                {64, 20, 8},
                {40, 40, 16},
                {30, 30, 60},
                {30, 30, 8},
                {-0.5f, 0, 0},
                {20, 4, 8}},
               {{20, 20, 8},
                {20, 20, 8},
                {40, 40, 16},
                {30, 30, 8},
                {nan, 30, 8},
                {-0.5f, 0, 0},
                {20, 4, 8}});
  const Outcome outcome = run("elastic-pressure-warp",
                              {"in", "from", "to", "out", "target", "-N", "64", "-f", "-D", "100"});
  EXPECT_EQ(outcome.status, 0);
  // The three are row 64, slice 60 and the NaN; -0.5 still counts as inside. The total below
  // includes the ignored pairs.
  EXPECT_EQ(outcome.err, "3 of 7 landmarks lie outside the grid and are ignored\n");
  EXPECT_NE(outcome.out.find("Total number of corresponding points: 7\n"), std::string::npos);
  // The four pairs that are used do not move, so any other value would come from an ignored pair.
  for (float component : readFile<float>("in.vector_field_correspondence")) ASSERT_EQ(component, 0);
  // The volume change is 0 at landmarks, except near the grid's faces.
  Bytes growth(5 * 15 * 15, 100);
  // In steps of 4 voxels, the landmark at row 20, column 20, slice 8 is point 5, 5, 2, and the one
  // at 40, 40, 16 is point 10, 10, 4.
  growth[(2 * 15 + 5) * 15 + 5] = growth[(4 * 15 + 10) * 15 + 10] = 0;
  EXPECT_EQ(readFile<unsigned char>("deformation"), growth);
}

// Landmarks that are less than one grid step apart across slices must not determine how much the
// volume is scaled: they would stretch or flatten it too much.
TEST_F(Warp, LandmarksOnNearlyOneSliceKeepTheVolumesHeight) {
  for (const auto &[from, to] : {std::pair{12.0f, 16.0f}, {16, 12}, {14.5f, 18}, {18, 14.5f}}) {
    setLandmarks({{20, 20, 12}, {40, 40, from}}, {{20, 20, 12}, {40, 40, to}});
    warp({"-f"});
    // No landmark moves by more than 4 voxels, or one grid step, across slices. In the first case
    // both start on slice 12 but end 4 slices apart, so a scale taken from them would be 4 / 0.
    for (const Fvector3d &v : readFile<Fvector3d>("in.vector_field_correspondence"))
      ASSERT_LE(std::fabs(v.z), 1) << from << " " << to;
  }
}

TEST_F(Warp, TargetAndTumourAreDrawnOverTheImage) {
  // The texture has no zeros, so a 0 in the output means that the image did not reach that voxel.
  // This must come before the target is written, because setInput() overwrites the target.
  setTexture();
  writeMask("target", [](int k, int i, int) { return k == 3 ? 0 : i == 5 ? 255 : i == 7 ? 2 : 9; });
  // laid(slice, row) returns the value of the overlay, or -1 if the image is visible there.
  const auto expectLaid = [&](const std::vector<std::string> &options, const std::string &path,
                              auto laid) {
    SCOPED_TRACE(testing::PrintToString(options));
    warp(with({"-g", "0"}, options));
    expectVolume(path, slices, [&](int k, int i, int j) {
      // The last grid points lie at slice 5 * 4 = 20 and at row and column 15 * 4 = 60. The image
      // is 0 beyond them, but an overlay is still drawn there.
      const bool reached = k <= 20 && i <= 60 && j <= 60;
      return laid(k, i) >= 0 ? laid(k, i) : reached ? input(k, i, j) : 0;
    });
  };
  expectLaid({"-s", "0"}, "out.correspondence",
             [](int k, int i) { return k != 3 && i == 5 ? 255 : -1; });
  // Slice 3 is tested first because the target is 0 throughout it, even in rows 5 and 7.
  expectLaid({"-s", "1"}, "out.correspondence", [](int k, int i) {
    return k == 3 ? 0 : i == 7 ? 2 : -1;
  });

  const auto isTumour = [](int k, int i) { return k == 9 && i == 9; };
  writeMask("tumour", [&](int k, int i, int) { return isTumour(k, i); });
  const std::vector<std::string> masks = {"-c", "-V", "tumour", "-v", "tumour"};
  expectLaid(with(masks, {"-E"}), "out.pressure",
             [&](int k, int i) { return isTumour(k, i) ? 255 : -1; });
  // Without -E, the tumour is drawn into the input and warped with it.
  warp(with(masks, {"-g", "0"}));
  // Here the tumour is cut off at the last grid point like the rest of the image, so reached is
  // tested first, unlike in expectLaid. Both masks are the same file, so the volume does not
  // change.
  expectVolume("out.pressure", slices, [&](int k, int i, int j) {
    const bool reached = k <= 20 && i <= 60 && j <= 60;
    return !reached ? 0 : isTumour(k, i) ? 200 : input(k, i, j);
  });
}

// Sweeps run in parallel, and several threads write to the same output volume.
TEST_F(Warp, ResultsDoNotDependOnThreads) {
  setTexture();
  setLandmarks({{12, 20, 4}, {40, 44, 16}, {28, 30, 9}}, {{16, 20, 5}, {44, 40, 17}, {31, 35, 8}});
  writeMask("small", ball(8));
  writeMask("large", ball(10));
  const std::string threads = getenv("OMP_NUM_THREADS") ? getenv("OMP_NUM_THREADS") : "2";
  // Joins the printed output and the result files of all runs into one string. Each file is read
  // right after its run, before a later one can overwrite it.
  const auto results = [&](const char *count) {
    setenv("OMP_NUM_THREADS", count, 1);
    std::string all;
    const std::vector<std::string> stages = {"-V", "small", "-v", "large", "-G", "0", "-n"};
    for (const char *interpolation : {"0", "1"}) {
      all += warp(with(stages, {"-f", "-i", interpolation})).out;
      all += readText("out.pressure");
      all += warp(with(stages, {"-P", "-i", interpolation}), 1).out;
      all += readText("out");
    }
    return all + readText("in.position_field_pressure");
  };
  // Comparing inside EXPECT_TRUE keeps a failure from printing whole volumes.
  EXPECT_TRUE(results("1") == results("5"));
  // The variable belongs to the test process, so later tests would otherwise inherit the last
  // count.
  setenv("OMP_NUM_THREADS", threads.c_str(), 1);
}
