/*
 * Starts displacement-arrow-viewer on a test screen, sends it keys, mouse movements and typed
 * lines, and judges its pictures by the pixels of certain colours. The fixture shares one screen
 * among its tests, while each test has its own folder. arguments() writes the field that the
 * viewer reads, so it must run before the viewer starts. Expected positions are given in units
 * from the window's centre and converted to pixels.
 */
#include "lib/numeric/vectors.h"
#include "tests/viewers/screen.h"

namespace {

// The window is 512 pixels wide and shows 600 units.
constexpr double pixelsPerUnit = 512 / 600.0;

bool isMesh(const Colour &c) {
  return c == Colour{110, 180, 110};
}
// Green is left open, so that shades from red to yellow count as arrows.
bool isArrow(const Colour &c) {
  return c.red >= 240 && c.blue <= 60;
}
bool isLabel(const Colour &c) {
  return c == Colour{255, 107, 255};
}

class ArrowViewer : public testing::Test {
 protected:
  static void SetUpTestSuite() { screen = new TestScreen; }
  static void TearDownTestSuite() { delete screen; }

  std::vector<std::string> arguments(const Fvector3d &displacement) {
    // The same vector is used throughout, so the grid moves as a whole. The first two sizes must
    // agree with -D below.
    writeFile("field", std::vector<Fvector3d>(100 * 100 * 40, displacement));
    return {"-I", "field", "-T", "-R", "1,1,1", "-D", "100,100"};
  }
  static void expectSpan(const Picture &picture, const ColourTest &matches, double from,
                         double to) {
    const PixelArea area = picture.area(matches);
    // 256 is the middle of the window: -49 units are 41.8 pixels to the left of it, at 214.2.
    EXPECT_NEAR(area.left, 256 + from * pixelsPerUnit, 1.6);
    EXPECT_NEAR(area.right, 256 + to * pixelsPerUnit, 1.6);
    if (HasFailure()) picture.save("arrows");
  }

  // Number of lines that a row of pixels crosses.
  static int linesAcross(const Picture &picture, int row, const ColourTest &matches) {
    // A line is counted where a matching pixel follows one that does not match, whatever the
    // line's thickness. A line that starts in column 0 is not counted.
    int lines = 0;
    for (int x = 1; x < picture.width; x++)
      lines += matches(picture.at(x, row)) && !matches(picture.at(x - 1, row));
    return lines;
  }

  static TestScreen *screen;
  WorkingFolder folder;
};
TestScreen *ArrowViewer::screen;

TEST_F(ArrowViewer, showsTheDeformedGrid) {
  const Picture regular =
      Viewer(*screen, "displacement-arrow-viewer", arguments({0, 0, 0})).picture();
  // Lines are 5 units apart, at the columns 1, 6 ... 96. Measured from the middle at 50 these are
  // -49 to 46, which makes 20 lines.
  expectSpan(regular, isMesh, -49, 46);
  // Two rows below the top edge avoids the horizontal line there, in which the vertical ones would
  // merge into one.
  EXPECT_EQ(linesAcross(regular, regular.area(isMesh).top + 2, isMesh), 20);
  expectSpan(Viewer(*screen, "displacement-arrow-viewer", arguments({30, 0, 0})).picture(), isMesh,
             -19, 76);
}

TEST_F(ArrowViewer, showsArrows) {
  Viewer viewer(*screen, "displacement-arrow-viewer", with(arguments({4, 0, 0}), {"-G", "20"}));
  viewer.picture();
  viewer.after([&] { viewer.key("b"); });
  const Picture picture = viewer.after([&] { viewer.key("space"); });
  // The arrows are 12 units long and centred on the columns 1, 21 ... 81.
  expectSpan(picture, isArrow, -55, 37);
  // The topmost row of pixels crosses only the first row of arrows, one for each of the five
  // columns.
  EXPECT_EQ(linesAcross(picture, picture.area(isArrow).top, isArrow), 5);
}

TEST_F(ArrowViewer, appliesOptions) {
  const struct {
    std::vector<std::string> options;
    double from, to;
  } cases[] = {{{}, -55, 52}, {{"-G", "20"}, -55, 37}, {{"-Z", "3"}, -61, 58}, {{"-S"}, -49, 46}};
  // By default the columns reach from -49 to 46 and the arrows extend 6 units beyond them. A
  // spacing of 20 ends at column 81, so 31 + 6 = 37. With -Z 3 the arrows extend 12 units, and
  // with -S they do not reach beyond the columns.
  for (const auto &c : cases) {
    Viewer viewer(*screen, "displacement-arrow-viewer", with(arguments({4, 0, 0}), c.options));
    viewer.picture();
    viewer.after([&] { viewer.key("b"); });
    expectSpan(viewer.after([&] { viewer.key("space"); }), isArrow, c.from, c.to);
  }
}

TEST_F(ArrowViewer, keepsProportionsInAWideWindow) {
  Viewer viewer(*screen, "displacement-arrow-viewer", arguments({0, 0, 0}));
  viewer.picture();
  const Picture wide = viewer.after([&] { viewer.resize(600, 300); });
  ASSERT_EQ(wide.width, 600);
  const PixelArea mesh = wide.area(isMesh), label = wide.area(isLabel);
  // The shorter side of the window now shows the 600 units, so the 95 units of the mesh take 47.5
  // pixels in both directions. The label keeps to the left edge instead of moving with the mesh.
  EXPECT_NEAR(mesh.right - mesh.left, 95 * 300 / 600.0, 1.6);
  EXPECT_NEAR(mesh.bottom - mesh.top, 95 * 300 / 600.0, 1.6);
  EXPECT_LT(label.left, 50);
}

TEST_F(ArrowViewer, rotatesAndChangesPlanes) {
  Viewer viewer(*screen, "displacement-arrow-viewer", arguments({0, 0, 0}));
  const Picture front = viewer.picture();
  // "Z SLICE = 20" has 12 characters, 8 units apart. The last one is 5 units wide.
  const PixelArea label = front.area(isLabel);
  EXPECT_NEAR(label.right - label.left, 93 * pixelsPerUnit, 3);

  viewer.press(1);
  // Moving by 90 pixels turns the mesh by a quarter, so that it is seen edge-on.
  const Picture side = viewer.after([&] { viewer.moveBy(90, 0); });
  viewer.release(1);
  EXPECT_LT(side.area(isMesh).right - side.area(isMesh).left, 5);
  const Picture across = viewer.after([&] { viewer.key("x"); });
  // The 40 slices hold lines at a spacing of 5, which makes 8 lines and 7 gaps, 35 units.
  EXPECT_NEAR(across.area(isMesh).right - across.area(isMesh).left, 35 * pixelsPerUnit, 3);

  viewer.key("Escape");
  EXPECT_EQ(viewer.exitStatus(), 0);
}

TEST_F(ArrowViewer, answersQuestionsOnTheTerminal) {
  Viewer viewer(*screen, "displacement-arrow-viewer", arguments({1, 2, 3}));
  // The answers are typed before the questions are asked, among them text without numbers and a
  // slice beyond the 40 that exist.
  viewer.type("2.9 51.7 33\nwhat now\n5 5 500\n0 0 0\nnothing\n");
  viewer.typeEnd();
  viewer.picture();
  viewer.key("q");
  viewer.key("t");  // the input ends before a number is found
  EXPECT_GT(viewer.after([&] { viewer.key("y"); }).area(isLabel).count, 0);
  viewer.key("Escape");
  EXPECT_EQ(viewer.exitStatus(), 0);
  const std::string output = viewer.output();
  const size_t first = output.find("the Vector is: (1,2,3)");
  ASSERT_NE(first, std::string::npos);
  // The search starts at the first answer, so the order counts. The field holds only (1,2,3), so
  // zeros cannot have been read from it.
  EXPECT_NE(output.find("the Vector is: (0,0,0)", first), std::string::npos);
}

TEST_F(ArrowViewer, remainsUsableUntilAnAnswerIsTyped) {
  Viewer viewer(*screen, "displacement-arrow-viewer", with(arguments({4, 0, 0}), {"-G", "20"}));
  viewer.picture();
  viewer.key("q");
  viewer.after([&] { viewer.key("b"); });
  viewer.after([&] { viewer.key("space"); });
  viewer.key("t");
  // An unfinished line must not hold up the window. Only the line end typed below completes the
  // answer 4.5, after which most of the arrow pixels disappear.
  viewer.type("4.");
  const Picture arrows = viewer.after([&] { viewer.key("y"); });
  const Picture points = viewer.after([&] { viewer.type("5\n"); });
  EXPECT_LT(points.area(isArrow).count, arrows.area(isArrow).count / 4);
}

TEST_F(ArrowViewer, rejectsBadInputBeforeAWindowOpens) {
  // Called only to write the file; the returned arguments are not needed.
  arguments({0, 0, 0});
  std::string text;
  // The text has about 269,000 bytes, more than a slice of 100 x 100 vectors of 12 bytes, so it
  // cannot be refused merely for being too short.
  for (int i = 0; i < 10000; i++) text += "what was seen in scan " + std::to_string(i) + "\n";
  writeText("notes", text);
  expectRefusal("displacement-arrow-viewer", {"-I", "notes", "-D", "100,100"});
  // One slice of this size would need 9,720,000 bytes, while the file has 4,800,000.
  expectRefusal("displacement-arrow-viewer", {"-I", "field", "-D", "900,900"});
  expectRefusal("displacement-arrow-viewer", {"-I", "missing"});
  expectRefusal("displacement-arrow-viewer", {"-I", "field", "-D", "0"});
  const Outcome help = run("displacement-arrow-viewer", {"-G", "3", "-H"});
  EXPECT_EQ(help.status, 0);
  EXPECT_EQ(help.out.find("Undefined value"), std::string::npos);
  const std::string full = run("displacement-arrow-viewer", {"--help"}).out;
  // Apart from its first line, the long option must print the same text as -H.
  EXPECT_EQ(full.substr(full.find('\n') + 1), help.out);
}

}  // namespace
