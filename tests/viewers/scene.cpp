/*
 * Checks the geometry and colours that the viewers draw, without opening a window. Small meshes
 * and displacement fields with known coordinates go through View, meshScene, pairScene,
 * latticeScene or GenerateMeshCrossView, and the results are compared with values worked out by
 * hand. meshOf adds the neighbour lists that a scene needs to a plain surface, and sceneOf applies
 * a test's options to it. Scenes keep hidden faces in their list with three equal corners, so
 * visibleFaces has to filter them out before counting.
 */
#include <cmath>

#include "lib/mesh/vertex_colours.h"
#include "tests/support/points.h"
#include "tests/support/support.h"
#include "tests/support/surface.h"
#include "viewers/framework/view.h"
#include "viewers/scene/lattice.h"
#include "viewers/scene/surface_scene.h"

namespace {

Mesh meshOf(const Surface &surface) {
  const int vertices = int(surface.positions.size());
  return {
      {surface.positions, std::vector<Fvector3d>(vertices), Determine_nbr(surface.faces, vertices)},
      surface.faces};
}

// Starts from the default options, so a test names only the ones it changes.
SurfaceScene sceneOf(const Mesh &mesh, const std::function<void(SurfaceOptions &)> &choose) {
  SurfaceOptions options;
  choose(options);
  return meshScene(mesh.vertices, mesh.faces, options);
}

// Returns positions in the complete face list. Hidden faces keep their places there, so the
// numbers match those of the input mesh.
std::vector<int> visibleFaces(const Faces &faces) {
  std::vector<int> visible;
  for (int i = 0; i < int(faces.size()); i++)
    if (faces[i].x != faces[i].y || faces[i].y != faces[i].z) visible.push_back(i);
  return visible;
}

Fvector3d colourOf(const SurfaceScene &scene, int v) {
  return {scene.red[v], scene.green[v], scene.blue[v]};
}

// The position at which the view shows a point.
Fvector3d seen(const View &view, const Fvector3d &p) {
  // The matrix is stored by columns, so row i consists of elements i, i + 4, i + 8 and i + 12, the
  // last being the translation. The zoom multiplies the translated point and therefore scales
  // about the origin of the view.
  const ViewMatrix &m = view.rotatematrix();
  const auto row = [&](int i) {
    return view.zoom() * (m[i] * p.x + m[i + 4] * p.y + m[i + 8] * p.z + m[i + 12]);
  };
  return {row(0), row(1), row(2)};
}

TEST(View, addsCentresAndAppliesRotationsAfterThem) {
  View view;
  view.setCenter(10, 20, 30);
  // The second centre is added to the first, so the point (11, 22, 33) moves to the origin.
  view.setCenter(1, 2, 3);
  // The second angle turns about x, and the extra 360 degrees must change nothing. The point (12,
  // 23, 33) lies at (1, 1, 0) from the centre, and the quarter turn carries its y part to z.
  view.incrementRot(0, 90 + 360);
  expectPoint(seen(view, {11, 22, 33}), {0, 0, 0});
  expectPoint(seen(view, {12, 23, 33}), {1, 0, 1});
  // The first angle turns about y, which takes (1, 0, 1) to (1, 0, -1).
  view.incrementRot(90, 0);
  expectPoint(seen(view, {12, 23, 33}), {1, 0, -1});
}

TEST(View, rotatesAboutXFirst) {
  View view;
  // The order shows in the result: turning about x first takes (0, 0, 1) to (0, -1, 0), which the
  // turn about y leaves alone. The other order would end at (1, 0, 0).
  view.incrementRot(90, 90);
  expectPoint(seen(view, {0, 0, 1}), {0, -1, 0});
}

TEST(View, rotatesAndZoomsByMouse) {
  // One pixel turns by one degree, and 100 pixels upwards add 1 to the zoom: 150 give 1 + 1.5 =
  // 2.5. Dragging 150 down would give -0.5 and 1500 up would give 16, so both limits are reached.
  const struct {
    const char *what;
    std::vector<int> buttons;
    int dx, dy;
    Fvector3d x, y;  // where (1, 0, 0) and (0, 1, 0) appear after a drag from (150, 100)
  } cases[] = {
      {"no button", {}, 90, 0, {1, 0, 0}, {0, 1, 0}},
      {"button 1", {1}, 90, 0, {1, 0, 0}, {0, 1, 0}},
      {"button 2 after 1 is ignored", {1, 2}, 90, 0, {1, 0, 0}, {0, 1, 0}},
      {"rotate sideways", {2}, 90, 0, {0, 0, -1}, {0, 1, 0}},
      {"rotate downwards", {2}, 0, 90, {1, 0, 0}, {0, 0, 1}},
      {"about the line of sight, buttons 2 and 1", {2, 1}, -50, 50, {0, -1, 0}, {1, 0, 0}},
      {"about the line of sight, buttons 2 and 3", {2, 3}, -50, 50, {0, -1, 0}, {1, 0, 0}},
      {"zoom in", {3}, 7, -150, {2.5, 0, 0}, {0, 2.5, 0}},
      {"minimum zoom is 0", {3}, 0, 150, {0, 0, 0}, {0, 0, 0}},
      {"maximum zoom is 10", {3}, 0, -1500, {10, 0, 0}, {0, 10, 0}},
  };
  for (const auto &c : cases) {
    SCOPED_TRACE(c.what);
    View view;
    // Turns about the line of sight are measured around this origin. The drag from (150, 100) to
    // (100, 150) runs a quarter of the way round it.
    view.setOrigin(100, 100);
    for (int button : c.buttons) view.press(button, 150, 100);
    view.move(150 + c.dx, 100 + c.dy);
    expectPoint(seen(view, {1, 0, 0}), c.x);
    expectPoint(seen(view, {0, 1, 0}), c.y);
  }
}

TEST(View, continuesEachMotionFromTheLastOne) {
  View view;
  view.press(3, 0, 0);
  // Both positions are measured from the press, so the zoom ends at 1 + 100 / 100 = 2. Adding the
  // two distances would give 2.5.
  for (int y : {-50, -100}) view.move(0, y);
  view.release(3);
  view.press(2, 0, 0);
  // Likewise this is a turn of 90 degrees, not 120, and the zoom of 2 from the first drag remains.
  for (int x : {30, 90}) view.move(x, 0);
  expectPoint(seen(view, {1, 0, 0}), {0, 0, -2});
}

TEST(View, redrawsOnReleaseOfASingleMiddleOrRightButton) {
  View view;
  // With two buttons down, neither release asks for a redraw. The next single press has to work
  // normally again.
  for (int button : {2, 1}) view.press(button, 0, 0);
  EXPECT_EQ(view.release(2), FaceList::none);
  EXPECT_EQ(view.release(1), FaceList::none);
  view.press(3, 0, 0);
  EXPECT_EQ(view.release(3), FaceList::resting);
}

TEST(SurfaceScene, scalesAboutTheMeanVertex) {
  const Mesh ball = meshOf(octahedronBall(0, {{20, 30, 40}, 10}));
  const SurfaceScene scene = sceneOf(ball, [](SurfaceOptions &o) {
    // The shift is applied before the zoom but does not move the centre. Vertex 0 starts at x = 30
    // and lands at 20 + 0.5 * (30 + 2 - 20) = 26. Vertex 2 starts at z = 50 and lands at 40 + 0.5
    // * 3 * 10 = 55.
    o.shift = {2, 0, 0};
    o.zoom_ratio = 0.5;
    o.ratio = {1, 1, 3};
  });
  expectPoint(scene.centre, {20, 30, 40});
  expectPoint(scene.positions[0], {26, 30, 40});
  expectPoint(scene.positions[2], {21, 30, 55});
}

TEST(SurfaceScene, normalsAreOppositeToTheFaces) {
  const Mesh ball = meshOf(octahedronBall(2));
  for (bool inverse : {false, true}) {
    const SurfaceScene scene =
        sceneOf(ball, [&](SurfaceOptions &o) { o.lightingInverse = inverse; });
    // The ball has radius 1 about the origin, so a vertex position is also its outward direction.
    // The product is -1 for a normal that points inwards and 1 for one that points outwards.
    const Fvector3d &p = scene.positions[0], &n = scene.normals[0];
    EXPECT_NEAR(p.x * n.x + p.y * n.y + p.z * n.z, inverse ? 1 : -1, 1e-3);
  }
}

TEST(SurfaceScene, thinsFaces) {
  const Mesh ball = meshOf(octahedronBall(0));
  EXPECT_EQ(visibleFaces(sceneOf(ball, [](SurfaceOptions &o) { o.transparent = true; }).faces),
            (std::vector<int>{1, 3, 4, 6}));
}

TEST(SurfaceScene, showsOneConnectedPart) {
  const Surface large = octahedronBall(1, {{0, 0, 0}, 5}), small = octahedronBall(0, {{20, 0, 0}});
  const Mesh both = meshOf(joined(large, small));
  const int border = int(large.positions.size());
  // There are only two parts, so 3 matches neither of them and must leave the whole surface
  // visible.
  for (int part : {1, 2, 3}) {
    const SurfaceScene scene =
        sceneOf(both, [&](SurfaceOptions &o) { o.ShowCertainSubSurface = part; });
    for (int v : {0, border}) {
      const Fvector3d &p = both.vertices.positions[v];
      // Part 1 hides the vertices from border on and part 2 hides those before it. Hidden vertices
      // collapse to the origin.
      const bool hidden = part != 3 && (part == 1) != (v < border);
      expectPoint(scene.positions[v], hidden ? Fvector3d{0, 0, 0} : p);
    }
  }
}

TEST(SurfaceScene, appliesTheCutBoxToTheScaledSurface) {
  const Mesh ball = meshOf(octahedronBall(0, {{0, 0, 0}, 10}));
  const auto left = [&](float zoom, float maxX, float minZ) {
    return visibleFaces(sceneOf(ball, [=](SurfaceOptions &o) {
                          o.zoom_ratio = zoom;
                          o.cut = true;
                          o.cutMax.x = maxX;
                          o.cutMin.z = minZ;
                        }).faces);
  };
  // The limits are inclusive: a vertex exactly at x = 10 stays. A limit of 9 removes it with its
  // four faces, and a limit of z = -9 removes two more. At half size the surface reaches only x =
  // 5, so nothing is cut.
  EXPECT_EQ(left(1, 10, -10).size(), 8u);
  EXPECT_EQ(left(1, 9, -10).size(), 4u);
  EXPECT_EQ(left(0.5, 9, -10).size(), 8u);
  EXPECT_EQ(left(1, 9, -9).size(), 2u);
}

TEST(SurfaceScene, paintsVertices) {
  WorkingFolder folder;
  const Mesh ball = meshOf(octahedronBall(0));  // 6 vertices
  // Four levels for six vertices: vertices 4 and 5 have none and must keep the grey of the
  // surface.
  writeVertexColours(std::vector<float>{0.1f, 0.9f, 0.5f, 0.2f});
  const Fvector3d yellow = {1, 1, 0.03f}, blue = {0, 0, 1}, grey = {0.5f, 0.5f, 0.5f};
  const auto level = [](float g) { return Fvector3d{g, g, g}; };
  // The option point wins over the yellow marks, and a colour for the whole surface wins over both
  // marks and grey. With two colours, a level below the threshold g becomes (1, 0, g) and any
  // other (g, 1, 1), so 0.5 itself counts as above.
  const struct {
    const char *what;
    std::function<void(SurfaceOptions &)> choose;
    std::vector<Fvector3d> colours;  // of the first vertices; the last entry is for vertex 5
  } cases[] = {
      {"marks",
       [](SurfaceOptions &o) { o.FeaPointNum = 2, o.point = 1; },
       {yellow, blue, grey, grey}},
      {"more marks than vertices",
       [](SurfaceOptions &o) { o.FeaPointNum = 100, o.point = 100; },
       {yellow, yellow}},
      {"grey levels for the vertices in the file",
       [](SurfaceOptions &o) { o.BoundaryStrongnessAsGreyValue = true; },
       {level(0.1f), level(0.9f), level(0.5f), level(0.2f), grey}},
      {"two colours",
       [](SurfaceOptions &o) { o.BoundaryStrongnessAsColor = true, o.ColorThreshold = 0.5f; },
       {{1, 0, 0.1f}, {0.9f, 1, 1}, {0.5f, 1, 1}, {1, 0, 0.2f}, grey}},
      {"one colour for the whole surface",
       [](SurfaceOptions &o) {
         o.FeaPointNum = 2, o.colour = {1, 0, 0};
       },
       {{1, 0, 0}, {1, 0, 0}}},
  };
  const auto check = [&](const auto &c) {
    SCOPED_TRACE(c.what);
    const SurfaceScene scene = sceneOf(ball, [&](SurfaceOptions &o) {
      o.colorSurf = 0.5;
      c.choose(o);
    });
    for (size_t v = 0; v + 1 < c.colours.size(); v++)
      expectPoint(colourOf(scene, int(v)), c.colours[v]);
    expectPoint(colourOf(scene, 5), c.colours.back());
  };
  for (const auto &c : cases) check(c);
  // Vertex 5 is the last one and is accepted silently, while 6 is just out of range and must cause
  // a message.
  for (const int vertex : {5, 6}) {
    const auto mark = [&] { sceneOf(ball, [&](SurfaceOptions &o) { o.point = vertex; }); };
    EXPECT_EQ(runHere(mark).err.empty(), vertex == 5);
  }

  // With three values for each vertex the same option shows the stored colours directly, without a
  // threshold.
  writeVertexColours(std::vector<Fvector3d>(6, {0.1f, 0.2f, 0.3f}));
  const SurfaceScene scene =
      sceneOf(ball, [](SurfaceOptions &o) { o.BoundaryStrongnessAsColor = true; });
  expectPoint(colourOf(scene, 5), {0.1f, 0.2f, 0.3f});
}

TEST(PairScene, joinsTwoSurfaces) {
  const Mesh balls[2] = {meshOf(octahedronBall(0)), meshOf(octahedronBall(1))};
  PairOptions options;
  options.shift = {60, 0, 0};
  options.transparent = true;
  options.zoom_ratio = 2;
  options.centerShift = {0, 5, 0};
  SurfaceScene scene = pairScene(balls, options);
  // The centre is the mean of all 24 vertices: 6 lie around x = 0 and 18 around x = 60, which
  // gives 45.
  const float meanX = 60.0f * 18 / 24;
  expectPoint(scene.centre, {meanX, 5, 0});
  // The zoom works about the shifted centre: x becomes 45 + 2 * (1 - 45) = -43 and y becomes 5 + 2
  // * (0 - 5) = -5.
  expectPoint(scene.positions[0], {meanX + 2 * (1 - meanX), -5, 0});
  // Vertex 6 is the first of the second ball. Both first vertices start at the same place on their
  // balls, so they differ by the zoomed shift, 2 * 60.
  expectPoint(scene.positions[6] - scene.positions[0], {120, 0, 0});
  expectPoint(scene.normals[6], {-1, 0, 0});
  expectPoint(colourOf(scene, 5), {1, 1, 1});
  expectPoint(colourOf(scene, 6), {0.625, 0.625, 0.625});
  // Hidden faces of the second surface: 0, 4, 9, 13, 18, 22, 27 and 31.
  EXPECT_EQ(scene.faces.size(), 40u);
  EXPECT_EQ(visibleFaces(scene.faces).size(), 32u);
  EXPECT_EQ(scene.faces[8 + 4].x, scene.faces[8 + 4].z);
  // Faces of the second ball must refer to the joined vertex list, so their indices start at 6.
  EXPECT_GE(scene.faces[9].x, 6);

  options.reversedGreys = true;
  options.colour = {0, 1, 0};
  // Mirroring x moves vertex 6 to the other side of its ball, so the normal towards the middle
  // changes its sign too.
  options.ratio = {-1, 1, 1};
  scene = pairScene(balls, options);
  expectPoint(scene.normals[6], {1, 0, 0});
  expectPoint(colourOf(scene, 0), {0.5, 0.5, 0.5});
  expectPoint(colourOf(scene, 6), {0, 1, 0});
}

Volume<Fvector3d> fieldOf(int rows, int columns, int slices, const Fvector3d &displacement = {}) {
  Volume<Fvector3d> field(rows, columns, slices);
  std::fill(field.begin(), field.end(), displacement);
  return field;
}

TEST(Lattice, hasNodesEveryTenthOfTheRowsAndFourthOfTheSlices) {
  const Volume<Fvector3d> field = fieldOf(31, 46, 13, {0.5, 0, -1});
  const SurfaceScene scene = latticeScene(field, {}, {});
  ASSERT_EQ(scene.positions.size(), 11u * 16 * 5);  // 5 planes of 11 x 16 nodes
  // The nodes are 3 voxels apart, from 31 / 10 and 13 / 4. Node (1, 2) starts at (3, 6, 0), with x
  // along the rows, and is moved by the displacement.
  expectPoint(scene.positions[16 + 2], {3.5, 6, -1});
  expectPoint(scene.positions[11 * 16], {0.5, 0, 2});
  expectPoint(scene.centre, {15, 23, 6});
  // Lines from node (1, 2) to the next row, the next column, the previous row and the previous
  // column.
  const int node = 16 + 2, ends[] = {node + 16, node + 1, node - 16, node - 1};
  for (int i = 0; i < 4; i++) {
    EXPECT_EQ(scene.faces[4 * node + i].x, node);
    EXPECT_EQ(scene.faces[4 * node + i].y, ends[i]);
    EXPECT_EQ(scene.faces[4 * node + i].z, ends[i]);
  }
  EXPECT_EQ(scene.faces[3].y, 0);  // no previous column: the line ends at the first node itself
}

// A tenth of 3 rows and a fourth of 1 slice are 0 in whole numbers, so the spacing has to be
// raised to 1.
TEST(Lattice, smallFieldsHaveANodeForEveryVoxel) {
  // 6 nodes; the other 6 entries are not used.
  EXPECT_EQ(latticeScene(fieldOf(3, 2, 1), {}, {}).positions.size(), 12u);
}

TEST(Lattice, isCutBeforeScalingAndColouredByAnImage) {
  Volume<unsigned char> grey(20, 20, 8);
  grey[2][4][6] = 255;
  SurfaceOptions options;
  options.zoom_ratio = 0.5;
  options.cut = true;
  // The nodes lie at x = 0, 2, ..., 18, so only the last row is beyond 17. After scaling they
  // would end at 14 and none would be cut.
  options.cutMax.x = 17;  // leaves 9 of 10 rows of nodes
  options.ShowCertainSubSurface = 1;
  const SurfaceScene scene = latticeScene(fieldOf(20, 20, 8), grey, options);
  int lines = 0;
  for (const Ivector3d &face : scene.faces) lines += face.x != face.y;
  // Each of the 4 planes keeps 9 rows with 9 gaps between columns and 8 gaps between rows in 10
  // columns. Each line is drawn from both of its ends, hence the factor 2.
  EXPECT_EQ(lines, 4 * 2 * (9 * 9 + 8 * 10));
  // Voxel [2][4][6] belongs to node (2, 3) of the second plane. Half size about the centre (10,
  // 10, 4) takes (4, 6, 2) to (7, 8, 3).
  const int bright = 100 + 2 * 10 + 3;
  expectPoint(scene.positions[bright], {7, 8, 3});
  EXPECT_FLOAT_EQ(scene.green[bright], 1.85f);
  EXPECT_FLOAT_EQ(scene.green[bright + 1], 0.05f);
}

TEST(Lattice, canShowThreeOrthogonalPlanes) {
  const Lattice lattice = GenerateMeshCrossView(fieldOf(9, 7, 5, {0, 0, 0.5}), {4, 2, 3}, 2);
  // With a spacing of 2 there are 5 nodes along the rows, 4 along the columns and 3 along the
  // slices. The planes z = 3, x = 4 and y = 2 follow one another in the list, starting at 0, 20
  // and 32.
  ASSERT_EQ(lattice.positions.size(), 5u * 4 + 3 * 4 + 3 * 5);
  expectPoint(lattice.positions[4 + 1], {2, 2, 3.5});
  expectPoint(lattice.positions[20 + 4 + 1], {4, 2, 2.5});
  expectPoint(lattice.positions[32 + 5 + 1], {2, 2, 2.5});
  // Here the faces are real triangles: node 5 with its neighbours in the next row, 5 + 4, and the
  // next column, 5 + 1.
  const Ivector3d &face = lattice.faces[4 * 5];
  EXPECT_EQ(std::vector<int>({face.x, face.y, face.z}), (std::vector<int>{5, 9, 6}));
}

}  // namespace
