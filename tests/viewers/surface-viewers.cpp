/*
 * Starts surface and lattice viewers on a virtual display and compares their pictures with the
 * geometry of the input. Tests write small meshes or fields into a working folder, start a viewer
 * on them, and measure the pixels that match a colour test. Expected positions are given in units
 * relative to the window's centre and converted to pixels with scaleOf(), so they don't depend on
 * the window size. The display is shared by the whole suite, while each test has its own folder.
 * The last test covers input that programs must refuse.
 */
#include "lib/mesh/vertex_colours.h"
#include "tests/support/surface.h"
#include "tests/viewers/screen.h"
#include "viewers/framework/xgl.h"

namespace {

constexpr double pi = 3.14159265358979323846;

// Pixels per unit. The shorter side of the window shows 220 units.
double scaleOf(const Picture &picture) {
  return std::min(picture.width, picture.height) / 220.0;
}

// Expects the matching pixels to form a disc with its centre at (x, y), in units from the middle
// of the window with y pointing up. Count, centre and width are checked separately, because a
// wrong shape could still have the right number of pixels.
void expectDisc(const Picture &picture, const ColourTest &matches, double radius, double x,
                double y = 0) {
  const double unit = scaleOf(picture);
  const PixelArea area = picture.area(matches);
  EXPECT_NEAR(area.count / (pi * radius * radius * unit * unit), 1, 0.025);
  EXPECT_NEAR(area.x, picture.width / 2.0 + x * unit, 1.5);
  // Pixel rows count downwards, hence the minus sign.
  EXPECT_NEAR(area.y, picture.height / 2.0 - y * unit, 1.5);
  EXPECT_NEAR(area.right - area.left, 2 * radius * unit, 4);
  // HasFailure() looks at the whole current test, so a picture is also saved if an earlier check
  // has failed and this one passed.
  if (testing::Test::HasFailure())
    picture.save(testing::UnitTest::GetInstance()->current_test_info()->name());
}

// Fixture that owns the display for the suite and a fresh folder for each test. The display must
// exist before the first viewer starts, which is why it is created in SetUpTestSuite() and not in
// a test.
class SurfaceViewers : public testing::Test {
 protected:
  static void SetUpTestSuite() { screen = new TestScreen; }
  static void TearDownTestSuite() { delete screen; }

  // Writes a ball around the origin and returns its two file names. The name contains the radius
  // as a whole number, so ball(25) called twice names the same pair of files.
  std::vector<std::string> ball(float radius) {
    const std::string name = "ball" + std::to_string(int(radius));
    writeMesh(name + ".ver", name + ".faces", octahedronBall(3, {{0, 0, 0}, radius}));
    return {name + ".ver", name + ".faces"};
  }
  // The viewer is a temporary object: it lives until its picture has been taken and is gone when
  // this function returns.
  Picture pictureOf(const std::vector<std::string> &options) {
    return Viewer(*screen, "mesh-shade-viewer", with(ball(40), with({"-h", "6"}, options)))
        .picture();
  }

  static TestScreen *screen;
  WorkingFolder folder;
};
TestScreen *SurfaceViewers::screen;

TEST_F(SurfaceViewers, showABall) {
  expectDisc(pictureOf({}), isLit, 40, 0);
  expectDisc(pictureOf({"-z", "0.5"}), isLit, 20, 0);
  const Picture red = pictureOf({"-O", "1,0,0"});
  expectDisc(red, isLit, 40, 0);
  // Counts over the whole window, so the background must be free of green and blue too.
  EXPECT_EQ(red.area([](const Colour &c) { return c.green > 0 || c.blue > 0; }).count, 0);
}

TEST_F(SurfaceViewers, applyTheirOptions) {
  const auto vertices = octahedronBall(3).positions.size();
  // The value 0.69 here and 0.71 below enclose the default threshold: 0.69 has to give the reddish
  // colour and 0.71 must not. With -T 0.68, the value 0.69 changes sides.
  writeVertexColours(std::vector<float>(vertices, 0.69f));
  const ColourTest reddish = [](const Colour &c) { return c.red > 0 && c.green == 0; },
                   bluish = [](const Colour &c) { return c.blue > c.red && c.green > 0; };
  // The uncut ball serves as the measure for the shares below, so no pixel scale is needed.
  const int whole = pictureOf({}).area(isLit).count;
  const struct {
    const char *what;
    std::vector<std::string> options;
    ColourTest colour;
    double share;  // fraction of the ball's pixels
  } cases[] = {
      {"lower half", {"-C", "50,0,50"}, isLit, 0.5},
      {"the same half, seen from above as a full disc", {"-C", "50,0,50", "-r", "90"}, isLit, 1},
      {"values below the default threshold", {"-B"}, reddish, 1},
      {"values above a lower threshold", {"-B", "-T", "0.68"}, bluish, 1},
  };
  for (const auto &c : cases)
    EXPECT_NEAR(double(pictureOf(c.options).area(c.colour).count) / whole, c.share, 0.03) << c.what;
  writeVertexColours(std::vector<float>(vertices, 0.71f));
  EXPECT_EQ(pictureOf({"-B"}).area(reddish).count, 0);

  const Picture white = pictureOf({"-w"});
  // The corner lies outside the ball and therefore shows the background.
  EXPECT_EQ(white.at(0, 0).brightness(), 3 * 255);
}

TEST_F(SurfaceViewers, areLitFromOneSide) {
  const Picture front = pictureOf({}), back = pictureOf({"-l"});
  const auto middle = [](const Picture &picture) {
    return picture.at(picture.width / 2, picture.height / 2).brightness();
  };
  // The maximum and minimum leave open which of the two pictures is the bright one. The full
  // brightness is 3 * 255 = 765.
  EXPECT_GT(std::max(middle(front), middle(back)), 600);
  EXPECT_LT(std::min(middle(front), middle(back)), 200);
}

TEST_F(SurfaceViewers, respondToMouseAndKeys) {
  Viewer viewer(*screen, "mesh-shade-viewer", with(ball(40), {"-h", "6"}));
  // Waits until the first picture is complete, so that the input below meets a window that has
  // been drawn.
  viewer.picture();
  viewer.press(3);
  // Dragging up by 50 pixels with button 3 held enlarges the view 1.5 times: the radius of 40
  // appears as 60.
  const Picture zoomed = viewer.after([&] { viewer.moveBy(0, -50); });
  expectDisc(zoomed, isLit, 60, 0);
  viewer.release(3);
  const Picture edges = viewer.after([&] { viewer.key("m"); });
  EXPECT_LT(edges.area(isLit).count, zoomed.area(isLit).count / 2);
  viewer.hold("m");
  // Auto-repeat must not switch the display back and forth, so several pictures in a row have to
  // stay the same while the key is down.
  for (int i = 0; i < 5; i++) EXPECT_TRUE(viewer.picture() == edges);
  // This key press ends the hold. The result must equal the earlier picture exactly, zoom
  // included.
  EXPECT_TRUE(viewer.after([&] { viewer.key("m"); }) == zoomed);
  viewer.key("q");
  EXPECT_EQ(viewer.exitStatus(), 1);
}

TEST_F(SurfaceViewers, showTwoSurfaces) {
  const std::vector<std::string> twice = with(ball(25), ball(25));
  Viewer viewer(*screen, "mesh-pair-overlay",
                with(twice, {"-H", "6", "-h", "6", "-s", "60,0,0", "-C", "1,0,0"}));
  const Picture picture = viewer.picture();
  // The surfaces are 60 units apart and the view is centred between them, which puts the discs at
  // -30 and 30. With a radius of 25 they don't overlap, so each can be measured by its colour.
  expectDisc(
      picture, [](const Colour &c) { return c.green > 0; }, 25, -30);
  expectDisc(
      picture, [](const Colour &c) { return c.red > 0 && c.green == 0; }, 25, 30);
  EXPECT_EQ(viewer.title(), "mesh-pair-overlay ball25.ver ball25.faces ball25.ver ball25.faces");
  viewer.key("Escape");
  EXPECT_EQ(viewer.exitStatus(), 1);
  // The ball has 8 * 4 * 4 * 4 = 512 faces and 512 / 2 + 2 = 258 vertices. The totals are twice
  // that.
  const std::string names = "ball25.ver\nball25.faces\n",
                    sizes = " current_faces=512\n current_vertices=258\n\n",
                    total = " current_faces_T=1024\n current_vertices_T=516\n\n";
  const std::string expected = names + names + names + sizes + names + sizes + total;
  // The output is searched after the program has ended, and the expected lines must follow each
  // other without a gap.
  EXPECT_NE(viewer.output().find(expected), std::string::npos) << viewer.output();
}

TEST_F(SurfaceViewers, shiftTheCentreOfTheView) {
  const std::vector<std::string> twice = with(ball(25), ball(25));
  // The given point moves to the middle of the window, so the ball at the origin appears on the
  // opposite side: (30, -20) puts it at (-30, 20).
  expectDisc(
      Viewer(*screen, "mesh-pair-overlay", with(twice, {"-H", "6", "-h", "6", "-c", "30,-20,0"}))
          .picture(),
      isLit, 25, -30, 20);
}

// Row numbers increase to the right, column numbers upwards.
TEST_F(SurfaceViewers, showALattice) {
  for (float shift : {0.0f, 20.0f}) {
    // Every vector holds the same displacement along the rows, so the lattice must move as a
    // whole, without bending.
    writeFile("field", std::vector<Fvector3d>(100 * 100 * 40, {shift, 0, 0}));
    Viewer viewer(*screen, "warp-lattice-viewer", {"field", "-D", "100,100"});
    // Nothing is drawn until m is pressed, so a picture of a single colour has to be accepted
    // here.
    EXPECT_TRUE(viewer.picture(true).blank());
    const Picture picture = viewer.after([&] { viewer.key("m"); });
    const double unit = scaleOf(picture);
    const PixelArea area = picture.area(isLit);
    // Lines are drawn for rows 0, 10, ..., 90 of 100. Around the centre they run from -50 to 40,
    // or from -30 to 60 with the shift of 20.
    EXPECT_NEAR(area.left, picture.width / 2 + (shift - 50) * unit, 1.5);
    EXPECT_NEAR(area.right, picture.width / 2 + (shift + 40) * unit, 1.5);
    // This row of pixels lies between two horizontal lines, so it only crosses the ten vertical
    // ones.
    const int y = int(picture.height / 2 + 5 * unit);
    std::vector<int> lines;
    for (int x = 0; x < picture.width; x++)
      if (isLit(picture.at(x, y))) lines.push_back(x);
    // Ten lit pixels also mean that each line is one pixel wide.
    ASSERT_EQ(lines.size(), 10u);
    EXPECT_EQ(picture.at(lines[0], y).brightness(), 3 * 255);
    // Each line is rounded to a whole pixel, which can change a distance by up to one pixel.
    for (int i = 1; i < 10; i++) EXPECT_NEAR(lines[i] - lines[i - 1], 10 * unit, 1.01);
  }
}

// Registers 101 grids of 3 x 3 vertices. The window can store only 100, so the last grid removes
// all others.
TEST_F(SurfaceViewers, removeAllMeshesWhenTheTableIsFull) {
  const auto showGrids = [](int, char **) {
    // Static storage keeps the grids alive after the callback has returned, since zooming redraws
    // them later.
    static Fvector3d vertices[101][3][3], normals[3][3];
    static float greys[3][3] = {{0, 0, 0}, {0.5, 0.5, 0.5}, {0, 0, 0}};
    static Fvector3d *normalRows[3], *vertexRows[101][3];
    static float *greyRows[3];
    beginDraw();
    for (int grid = 0; grid < 101; grid++) {
      for (int i = 0; i < 3; i++) {
        for (int j = 0; j < 3; j++) {
          // The first 100 grids cover -60 to -20 and the last one covers 0 to 40. If an earlier
          // grid survived, the left edge of the lit area would lie left of the centre.
          vertices[grid][i][j] = {i * 20.0f + (grid == 100 ? 0 : -60), j * 20.0f, 0};
          normals[i][j] = {0, 0, 1};
        }
        vertexRows[grid][i] = vertices[grid][i];
        normalRows[i] = normals[i];
        greyRows[i] = greys[i];
      }
      drawQuadRegMesh(vertexRows[grid], normalRows, greyRows, 3, 3);
    }
    endDraw();
  };
  Viewer viewer(*screen, [&] { xglInit(400, 400, 0, nullptr, showGrids, 90); });
  viewer.picture();
  viewer.press(3);  // zooming redraws the grids that are still registered
  const Picture picture = viewer.after([&] { viewer.moveBy(0, -50); });
  const double unit = 1.5 * scaleOf(picture);
  const PixelArea area = picture.area(isLit);
  EXPECT_NEAR(area.left, picture.width / 2.0, 1.5);
  EXPECT_NEAR(area.right, picture.width / 2.0 + 40 * unit, 1.5);
  EXPECT_NEAR(area.top, picture.height / 2.0 - 40 * unit, 1.5);
  EXPECT_NEAR(area.count, 40 * 40 * unit * unit, 0.03 * area.count);
  // Returns the colour at a row position in units, 10 units above the centre and so inside the
  // grid.
  const auto colourAt = [&](double row) {
    return picture.at(int(picture.width / 2 + row * unit), int(picture.height / 2 - 10 * unit));
  };
  // Each strip has the grey level of its first row: 0 between 0 and 20, 0.5 between 20 and 40.
  // Blending between rows would give the same grey at 10 and at 30.
  EXPECT_LT(colourAt(10).red, 10);
  EXPECT_NEAR(colourAt(30).red, 0.6 * 255, 5);  // grey level 0.5, plus 0.1 for ambient light
}

TEST_F(SurfaceViewers, rejectBadInputBeforeAWindowOpens) {
  const std::vector<std::string> mesh = ball(25);
  // One slice of 10 x 10 needs 100 vectors, so 99 are one too few for the case with -D 10,10.
  writeFile("field", std::vector<Fvector3d>(99));
  const struct {
    std::string program;
    std::vector<std::string> arguments;
    bool usage;
  } cases[] = {
      {"mesh-shade-viewer", {"ball25.ver"}, true},
      {"mesh-pair-overlay", mesh, true},
      {"warp-lattice-viewer", {}, true},
      {"mesh-shade-viewer", {"missing", "ball25.faces"}, false},
      {"mesh-shade-viewer", with(mesh, {"-h", "9"}), false},
      {"mesh-shade-viewer", with(mesh, {"-h", "0"}), false},
      {"mesh-shade-viewer", with(mesh, {"-h", "6", "-b"}), false},
      {"mesh-pair-overlay", with(with(mesh, mesh), {"-H", "6", "-h", "0"}), false},
      {"warp-lattice-viewer", {"field", "-D", "10,10"}, false},
      {"warp-lattice-viewer", {"field", "-D", "0,0"}, false},
  };
  for (const auto &c : cases) expectRefusal(c.program, c.arguments, c.usage);

  // Copied into a string, because setenv() may invalidate what getenv() returned. The suite's
  // display has to be restored at the end for later tests.
  const std::string display = getenv("DISPLAY");
  setenv("DISPLAY", ":no-such-display", 1);
  expectRefusal("mesh-shade-viewer", with(mesh, {"-h", "6"}));
  // Both the file and the display are missing. The message must begin with the file, which shows
  // that it is read before a window is opened.
  const Outcome unpainted = run("warp-lattice-viewer", {"field", "-D", "3,3", "-G", "missing"});
  EXPECT_EQ(unpainted.err.rfind("missing: No such file or directory\n", 0), 0u) << unpainted.err;
  setenv("DISPLAY", display.c_str(), 1);
}

}  // namespace
