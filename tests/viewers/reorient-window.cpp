/*
 * Checks a reorientation window from the inside, by pressing its named controls, and the finished
 * program from the outside, by running it with good and bad arguments. useWindow fills a volume
 * from levelAt, so a test can compute the level it expects at a voxel instead of storing pictures.
 * The callback runs in another process, so its results come back through files or through the
 * Outcome. Tests that open a window create a TestScreen first, because that starts the display the
 * window connects to.
 */
#include <sys/stat.h>

#include "tests/support/surface.h"
#include "tests/viewers/controls.h"
#include "tests/viewers/screen.h"

namespace {

constexpr int width = 60, height = 50, slices = 20;

// The largest value is 4 * 59 + 3 + 1 = 240, so no level wraps in an unsigned char.
unsigned char levelAt(int k, int j, int i) {
  return static_cast<unsigned char>(4 * i + k % 4 + (j > height / 2));
}

// Every test runs the window in a separate process, because the toolkit leaks memory.
class ReorientationWindow : public testing::Test {
 protected:
  Outcome useWindow(const std::function<void(Controls &)> &use) {
    return runHere([&] {
      Volume<unsigned char> image(height, width, slices);
      for (int k = 0; k < slices; k++)
        for (int j = 0; j < height; j++)
          for (int i = 0; i < width; i++) image[k][j][i] = levelAt(k, j, i);
      Orientation orientation(std::move(image), {1, 1, 1});
      Controls controls(orientation, "a subject's \"scan\".img", "turned scan");
      use(controls);
    });
  }

  // Needs "draw cross" pressed beforehand, since clicks mark nothing without a drawing option. The
  // points (10, 10) and (30, 30) lie on a diagonal, so levelling their line takes a turn of 45
  // degrees.
  static void levelALine(Controls &window) {
    window.click(transverse, 10, 10);
    window.press("Set1");
    window.click(transverse, 30, 30);
    window.press("Set2");
    window.press("Draw Line");
    window.press("Level");
    window.press("Rotate");
  }

  WorkingFolder folder;
};

TEST_F(ReorientationWindow, rotatesAVolumeByMarkedPoints) {
  const TestScreen screen;
  // Records each argument on its own line, which shows whether the quotes and spaces in the file
  // names reach the program unchanged.
  writeText("angleresample", "#!/bin/sh\nprintf '%s\\n' \"$@\" > words\n");
  chmod("angleresample", 0755);
  const std::string path = getenv("PATH");
  // The folder comes first so that this script is found before an installed program of the same
  // name.
  setenv("PATH", (folder.path() + ":" + path).c_str(), 1);
  const Outcome outcome = useWindow([](Controls &window) {
    window.press("Angleresample (spline)");
    window.click(transverse, 1, 1);  // no drawing option is chosen, so this marks nothing
    window.press("draw cross");
    // No points are marked yet, so this press only reports that they are not paired.
    window.press("Level");
    levelALine(window);
    window.press("Get Final Angles");
    window.press("Save Final Angles");
    window.press("Angleresample (spline)");
    window.press("Reslice Image (trilin.)");
    window.press("Save Resliced Image");
  });
  setenv("PATH", path.c_str(), 1);
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_NE(outcome.out.find("Angles not final. \nPoints not paired.\n"), std::string::npos)
      << outcome.out;
  // Comparing text also fixes the sign of zero and the rounding of -45 degrees.
  EXPECT_EQ(readText("angles.deg"), "0.000000 -0.000000 -44.999996 \n");
  EXPECT_EQ(readText("words"),
            "-n\n3\n-b\n-r\n0.000000\n-0.000000\n-44.999996\n-V\n1.000000\n1.000000\n1.000000\n"
            "a subject's \"scan\".img\nturned scan\n");
  EXPECT_EQ(readText("reslicedImage").size(), size_t(width) * height * slices);
}

TEST_F(ReorientationWindow, showsTheOriginalVolumeAfterRestart) {
  const TestScreen screen;
  const Outcome outcome = useWindow([](Controls &window) {
    window.press("draw cross");
    levelALine(window);
    window.press("Restart");
    writeFile("transverse", window.picture(transverse, width, height));
    writeFile("coronal", window.picture(coronal, width, slices));
  });
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  const auto above = readFile<unsigned char>("transverse");
  const auto front = readFile<unsigned char>("coronal");
  ASSERT_EQ(above.size(), size_t(width) * height);
  for (int j = 0; j < height; j++)
    for (int i = 0; i < width; i++) ASSERT_EQ(above[j * width + i], levelAt(slices / 2, j, i));
  // The coronal picture has the last slice on top: slice 19 is in row 0 and slice 0 in row 19.
  for (int k = 0; k < slices; k++)
    EXPECT_EQ(front[(slices - 1 - k) * width + 7], levelAt(k, height / 2, 7));
}

TEST_F(ReorientationWindow, showsAllLevelsWithFewColours) {
  const TestScreen screen(8);
  const Outcome outcome = useWindow(
      [](Controls &window) { writeFile("transverse", window.picture(transverse, width, height)); });
  EXPECT_EQ(outcome.status, 0) << outcome.err;
  const auto levels = readFile<unsigned char>("transverse");
  // Neighbouring columns differ by 4, so a tolerance of 2 still notices a lost level.
  for (int i = 0; i < width; i++) EXPECT_NEAR(levels[i], levelAt(slices / 2, 0, i), 2);

  const int max_nbr = writeMesh("ball.ver", "ball.faces", octahedronBall(1));
  expectRefusal("mesh-shade-viewer", {"ball.ver", "ball.faces", "-h", std::to_string(max_nbr)});
}

TEST_F(ReorientationWindow, showsItsFileNameAndReportsAMissingColourMap) {
  const TestScreen screen;
  writeFile("scan", std::vector<unsigned char>(60 * 50 * 4, 100));
  const Viewer viewer(screen, "fiducial-reorient-gui",
                      {"scan", "turned", "-w", "60", "-h", "50", "-c", "missing"});
  EXPECT_EQ(viewer.title(), "fiducial-reorient-gui scan");
  EXPECT_NE(viewer.output().find("missing: "), std::string::npos);
}

TEST_F(ReorientationWindow, rejectsBadInputBeforeTheWindowOpens) {
  // Without a display no window can open, so the messages expected below must come from the checks
  // before it.
  setenv("DISPLAY", ":no-such-display", 1);
  writeFile("scan", std::vector<short>(10 * 10 * 3, -1));
  const std::vector<std::string> scan = {"scan", "turned", "-w", "10", "-h", "10"};
  expectRefusal("fiducial-reorient-gui", {"scan"}, true);
  const Outcome unknown = run("fiducial-reorient-gui", with(scan, {"-q"}));
  EXPECT_EQ(unknown.status, 1);
  EXPECT_EQ(unknown.out.rfind("USAGE: ", 0), 0u);
  expectRefusal("fiducial-reorient-gui", {"missing", "turned"});
  expectRefusal("fiducial-reorient-gui", {"scan", "turned"});
  // The last, empty entry adds no option, so there the scan itself has to be refused.
  const std::vector<std::vector<std::string>> options = {
      {"-w", "0"}, {"-x", "0"}, {"-g", "0"}, {"-2", "0"}, {"-2", "1"}, {"-o", "missing/copy"}, {}};
  for (const auto &more : options) expectRefusal("fiducial-reorient-gui", with(scan, more));
}

}  // namespace
