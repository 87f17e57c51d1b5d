// Conversion between text isosurfaces and mesh files, and to point lists and tag points.
#include <algorithm>
#include <random>

#include "lib/mesh/text_surface.h"
#include "lib/mesh/vertex_colours.h"
#include "tests/support/support.h"
#include "tests/support/surface.h"

namespace {

// The centre and the proportions differ from axis to axis, so swapped coordinates cannot go
// unnoticed.
const BallShape ellipsoid = {{100.5, 90.25, 40}, 20, {1, 0.75, 0.5}};

TEST(Import, BothNumberingsGiveTheSameMesh) {
  WorkingFolder folder;
  std::string files[2];
  for (int first : {0, 1}) {
    // The same ball is written with vertex numbers from 0 and from 1. Level 3 of the subdivided
    // octahedron has 4^4 + 2 = 258 vertices and 8 * 4^3 = 512 triangles, which the program must
    // report for both.
    writeTextSurface("text", octahedronBall(3, ellipsoid), first);
    const Outcome outcome = run("contour-mesh-import", {"text", "-m"});
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    EXPECT_NE(outcome.out.find("current_ver=258\ncurrent_faces=  512\n"), std::string::npos);
    EXPECT_EQ(readText("Tulv.max_nbr.h"), "6\n");
    files[first] = readText("MDL.ver.norm.nbr") + readText("MDL.faces.hi");
  }
  EXPECT_TRUE(files[0] == files[1]);
}

// The neighbours of a vertex are not in ring order, so normals must come from the triangles.
TEST(Import, NormalsPointOutward) {
  WorkingFolder folder;
  for (int f : {0, 3}) {
    const Surface ball = octahedronBall(f, {{100, 90, 40}, 20});
    writeTextSurface("text", ball);
    ASSERT_EQ(run("contour-mesh-import", {"text"}).status, 0);
    // The vertex file has a fixed number of neighbour slots per vertex, so it can be read only
    // with the right maximum: 4 for the plain octahedron, 6 for the finer ball.
    const MeshVertices mesh =
        readMeshVertices("MDL.ver.norm.nbr", Determine_nbr(ball.faces, f ? 258 : 6).max_nbr());
    // On a ball of radius 20, the outward unit normal is the offset from the centre divided by 20.
    // A normal that points inward would miss it by about 2, far above the tolerance.
    for (int v = 0; v < mesh.count(); v++)
      EXPECT_LT(Fvector3dmag(mesh.normals[v] - (mesh.positions[v] - Fvector3d{100, 90, 40}) / 20),
                0.1);
  }
}

TEST(Import, VerticesAreInBisectionOrderUnlessTheOrderIsKept) {
  WorkingFolder folder;
  // A strip of nine vertices with x = 0 ... 8.
  std::string text = "9\n";
  // The second number of each line becomes x, which therefore tells the original index of a vertex
  // after reordering. The alternating third number gives the strip its width.
  for (int v = 0; v < 9; v++) text += "0 " + std::to_string(v) + " " + std::to_string(v % 2) + "\n";
  text += "7\n";
  // Vertex numbers start at 1 here. Triangle v joins three consecutive vertices, so neighbours are
  // at most 2 apart in x.
  for (int v = 1; v < 8; v++)
    text += std::to_string(v) + " " + std::to_string(v + 1) + " " + std::to_string(v + 2) + "\n";
  writeText("text", text);
  const struct {
    std::vector<std::string> options;
    std::vector<int> order;
  } cases[] = {{{}, {0, 8, 4, 2, 6, 1, 3, 5, 7}}, {{"-u"}, {0, 1, 2, 3, 4, 5, 6, 7, 8}}};
  for (const auto &c : cases) {
    ASSERT_EQ(run("contour-mesh-import", with({"text"}, c.options)).status, 0);
    // Inner vertices of the strip have three triangles, but four neighbours.
    const MeshVertices mesh = readMeshVertices("MDL.ver.norm.nbr", 4);
    ASSERT_EQ(mesh.count(), 9);
    for (int v = 0; v < 9; v++) {
      EXPECT_EQ(mesh.positions[v].x, c.order[v]);
      // Neighbour lists must be renumbered together with the vertices. Original vertex 8 becomes
      // number 1, for example, and its neighbours 6 and 7 become 4 and 8; stale numbers would link
      // distant vertices.
      for (int u : mesh.neighbours[v])
        EXPECT_LE(std::abs(mesh.positions[u].x - mesh.positions[v].x), 2);
    }
    // The triangles keep their order and orientation, and only their vertex numbers change. In
    // bisection order the first one is 0, 5, 3, which still stands for the original vertices 0, 1,
    // 2.
    const Ivector3d first = readFaces("MDL.faces.hi", mesh)[0];
    EXPECT_EQ(c.order[first.x], 0);
    EXPECT_EQ(c.order[first.y], 1);
    EXPECT_EQ(c.order[first.z], 2);
  }
}

TEST(Import, WarnsAboutSurfacesThatWouldBeWrong) {
  WorkingFolder folder;
  const Surface ball = octahedronBall(1);
  // The unused vertex is put first on purpose. Numbered from 0, the triangles then use 1 to 18 of
  // 19 vertices, which looks just like a file numbered from 1 whose last vertex is unused.
  Surface withUnused = {{{0, 0, 0}}, {}}, separate;
  withUnused = joined(withUnused, ball);
  // Each triangle gets three vertices of its own, so the surface looks closed but has no
  // connections between its triangles.
  for (const Ivector3d &face : ball.faces)
    separate = joined(
        separate,
        {{ball.positions[face.x], ball.positions[face.y], ball.positions[face.z]}, {{0, 1, 2}}});
  const struct {
    Surface surface;
    int firstVertex;
    std::string warning;
  } cases[] = {{withUnused, 0, "remove unused vertices"},
               {withUnused, 1, "remove unused vertices"},
               {separate, 0, "share no vertices"},
               {ball, 0, ""},
               {ball, 1, ""}};
  for (const auto &c : cases) {
    writeTextSurface("text", c.surface, c.firstVertex);
    const Outcome outcome = run("contour-mesh-import", {"text"});
    EXPECT_EQ(outcome.status, 0);
    // An empty warning is found in any text, so for the good surfaces only the next check counts.
    EXPECT_NE(outcome.err.find(c.warning), std::string::npos) << outcome.err;
    EXPECT_EQ(outcome.err.empty(), c.warning.empty()) << outcome.err;
  }
}

TEST(Export, CanBeImportedAgain) {
  for (const char *form : {"", "-y"}) {
    WorkingFolder folder;
    const Surface ball = octahedronBall(3, ellipsoid);
    // The export is called with -h -1, which takes the number of neighbour slots from this file
    // instead of the command line.
    SaveMaxNbrSize("Tulv.max_nbr.h", writeMesh("ver", "faces", ball));
    // Importing with -u keeps the vertex order. Without it, neither the face files nor the
    // positions could be compared one by one.
    std::vector<std::string> arguments = {"ver", "faces", "text", "-h", "-1"},
                             back = {"text", "-u"};
    if (*form) {
      arguments.push_back(form);
      // No vertex colours are written in this test, so the export could not succeed if -A took
      // effect.
      arguments.push_back("-A");  // no effect with -y
      back.push_back(form);
    }
    ASSERT_EQ(run("mesh-text-export", arguments).status, 0);
    ASSERT_EQ(run("contour-mesh-import", back).status, 0);
    EXPECT_TRUE(readText("MDL.faces.hi") == readText("faces"));
    const MeshVertices mesh = readMeshVertices("MDL.ver.norm.nbr", 6);
    ASSERT_EQ(mesh.positions.size(), ball.positions.size());
    // The coordinates pass through decimal text, so they agree only up to rounding, while the
    // faces must match byte for byte.
    for (int v = 0; v < mesh.count(); v++)
      EXPECT_LT(Fvector3dmag(mesh.positions[v] - ball.positions[v]), 0.01);
  }
}

TEST(Export, ReducedFormKeepsTheFirstPartAndStrongVertices) {
  WorkingFolder folder;
  // The first part has 18 vertices and 32 triangles, the second 6 vertices and 8 triangles.
  const Surface balls = joined(octahedronBall(1), octahedronBall(0, {{9, 9, 9}, 1}));
  const std::string slots = std::to_string(writeMesh("ver", "faces", balls));
  std::vector<float> colours(24, 0.5);
  // All vertices of the second part except the last one: four of its eight triangles are kept.
  std::fill(colours.begin() + 18, colours.end() - 1, 1);
  writeVertexColours(colours);
  ASSERT_EQ(run("mesh-text-export", {"ver", "faces", "text", "-A", "-h", slots}).status, 0);
  const std::string text = readText("text");
  // All 18 vertices of the first part stay although their colour is only 0.5, and 5 of the second
  // part join them. The triangles are 32 + 4 = 36, in a file of their own, so the text has one
  // line for the count and 23 for vertices.
  EXPECT_EQ(text.substr(0, 3), "23\n");
  EXPECT_EQ(readText("faces.velmor").substr(0, 3), "36\n");
  EXPECT_EQ(std::count(text.begin(), text.end(), '\n'), 24);
}

TEST(Join, KeepsBothSurfaces) {
  WorkingFolder folder;
  writeTextSurface("a", octahedronBall(2));
  writeTextSurface("b", octahedronBall(1, {{9, 8, 7}, 1}));
  ASSERT_EQ(run("contour-mesh-join", {"a", "b", "both"}).status, 0);
  ASSERT_EQ(run("contour-mesh-import", {"both", "-u"}).status, 0);
  const MeshVertices both = readMeshVertices("MDL.ver.norm.nbr", 6);
  // The two surfaces must remain separate regions, with the vertices of the first file before
  // those of the second. This is also why the vertices from 66 on can be averaged to find the
  // second centre.
  EXPECT_EQ(LabelRegionsInModel(both.neighbours).VerNumInRegion, (std::vector<int>{66, 18}));
  const Fvector3d centre = meanPosition({both.positions.begin() + 66, both.positions.end()});
  EXPECT_LT(Fvector3dmag(centre - Fvector3d{9, 8, 7}), 1e-5);

  // This file now numbers its vertices from 0. A join with a file numbered differently must be
  // refused in either order, since the triangles of one of them would be shifted.
  writeTextSurface("b", octahedronBall(1), 0);
  expectRefusal("contour-mesh-join", {"a", "b", "out"});
  expectRefusal("contour-mesh-join", {"b", "a", "out"});
}

TEST(PointLists, ContainVerticesOrPointsOnTriangles) {
  WorkingFolder folder;
  const Surface triangle = {{{0, 0, 6}, {6, 0, 0}, {0, 6, 0}}, {{0, 1, 2}}};
  writeTextSurface("text", triangle);
  ASSERT_EQ(run("contour-vertex-export", {"text", "list"}).status, 0);
  const std::string slots = std::to_string(writeMesh("ver", "faces", triangle));
  // Without -d, no points are added, and the result is the same list of bare vertices that the
  // other program makes from the text file.
  ASSERT_EQ(run("mesh-densify-export", {"ver", "list2", "-h", slots}).status, 0);
  EXPECT_EQ(readFile<float>("list"), (std::vector<float>{0, 0, 6, 6, 0, 0, 0, 6, 0}));
  EXPECT_EQ(readText("list2"), readText("list"));

  ASSERT_EQ(run("mesh-densify-export", {"ver", "list", "-h", slots, "-d", "5,faces"}).status, 0);
  const auto points = readFile<Fvector3d>("list");
  // Splitting each side of a triangle into 5 parts gives a grid of 6 + 5 + 4 + 3 + 2 + 1 = 21
  // points, corners included. The corners all satisfy x + y + z = 6, so every point on the
  // triangle must do so too.
  EXPECT_EQ(points.size(), 21u);
  for (const Fvector3d &p : points) EXPECT_FLOAT_EQ(p.x + p.y + p.z, 6);
}

TEST(TagPoints, ConvertBackToTheSameMask) {
  WorkingFolder folder;
  // A fixed seed makes the mask the same in every run, with about one voxel in 50 set.
  std::mt19937 random(5);
  const auto landmarks =
      makeVolume<unsigned char>(20, 20, 7, [&](int, int, int) { return random() % 50 ? 0 : 255; });
  writeFile("volume", landmarks);
  // Voxel sizes that differ per axis and are no round binary numbers test that each millimetre
  // position leads back to its own voxel and not to a neighbour.
  const std::vector<std::string> sizes = {"-X", "20", "-V", "0.7x1.3x2.1"};
  ASSERT_EQ(run("volume-to-pointfile", with({"volume", "tags"}, sizes)).status, 0);
  ASSERT_EQ(run("pointfile-to-volume", with({"volume", "tags", "back"}, sizes)).status, 0);
  EXPECT_TRUE(readText("back") == readText("volume"));
}

TEST(TagPoints, AreInMillimetres) {
  WorkingFolder folder;
  std::vector<unsigned char> volume(4 * 256 * 256);
  volume[(3 * 256 + 10) * 256 + 20] = 2;
  // This voxel equals the threshold of the first call, and only values above it count, so the tag
  // file gets a single point.
  volume[0] = 1;
  writeFile("volume", volume);
  ASSERT_EQ(run("volume-to-pointfile", {"volume", "tags", "-t", "1"}).status, 0);
  const std::string header = "MNI Tag Point File\nVolumes = 1;\n\nPoints =";
  // Column 20, row 10 and slice 3 become 20 * 0.9375, -10 * 0.9375 and 3 * 1.5 with the default
  // voxel sizes. Rows are written with a negative sign.
  EXPECT_EQ(readText("tags"), header + "\n18.750000 -9.375000 4.500000 1 2 1\n;\n");
  EXPECT_EQ(run("volume-to-pointfile", {"volume", "tags", "-t", "2"}).err,
            "volume: no voxel is above 2, so there are no points\n");

  // Labels and comments are skipped, the sign of row coordinates does not matter, and points
  // outside the volume cause a warning. The three numbers after the coordinates may be missing.
  writeText(
      "tags",
      "MNI Tag Point File\nVolumes = 1;\n% a scan\n\nPoints = 18.75 9.375 4.5 1 1 1 \"a 1; b\"\n"
      "0 0 -9\n-1 0 0 \"\" # the last one\n;");
  const Outcome outcome = run("pointfile-to-volume", {"volume", "tags", "back"});
  ASSERT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_NE(outcome.err.find("left out: 1"), std::string::npos);
  // The program marks voxels with 255 whatever their original value was, so the expected volume is
  // reduced to 0 and 255 first.
  for (unsigned char &voxel : volume) voxel = voxel ? 255 : 0;
  EXPECT_TRUE(readFile<unsigned char>("back") == volume);

  // Each text breaks one rule: the list does not end with a semicolon, two numbers follow the
  // coordinates instead of three or none, the header line is absent, or a label is not closed.
  for (const std::string &text :
       {header + "\n1 2 3 1 1 1\nx", header + "\n1 2 3 1 1\n;",
        std::string("Points = 1 2 3 1 1 1;"), header + "\n1 2 3 1 1 1 \"open"}) {
    writeText("tags", text);
    expectRefusal("pointfile-to-volume", {"volume", "tags", "out"});
  }
}

TEST(Conversion, ErrorsNameTheirCause) {
  WorkingFolder folder;
  const Surface ball = octahedronBall(2);
  writeMesh("ver", "faces", ball);
  writeTextSurface("text", ball);
  // The text breaks off in the middle, so the counts it announces cannot be satisfied.
  writeText("cut", readText("text").substr(0, 2900));
  // The triangle refers to vertex 4 of 3. The next file has a triangle whose corners are all the
  // same vertex.
  writeText("outside", "3\n0 0 0 1 0 0 0 1 0\n1\n1 2 4\n");
  writeText("point", "1\n0 0 0\n1\n1 1 1\n");
  writeText("counts", "3 1\n0 0 0 1 0 0 0 1 2\n1 2 3\n");
  writeText("points", "3.5 0 0\n1 0 0\n0 1 0\n2 2 2\n");
  writeText("none", "0\n0\n");
  writeText("empty", "");
  writeText("far", "3\n0 0 0 1e10 0 0 0 1 0\n1\n1 2 3\n");
  writeText("small", "abc");
  const struct {
    const char *program;
    std::vector<std::string> arguments;
    // True for the calls with too few arguments; the other calls are well formed but fail on their
    // files or values.
    bool usage = false;
  } cases[] = {
      {"contour-mesh-import", {}, true},
      {"contour-mesh-import", {"missing"}},
      {"contour-mesh-import", {"cut"}},
      {"contour-mesh-import", {"outside"}},
      {"contour-mesh-import", {"point"}},
      {"contour-mesh-import", {"far"}},
      {"contour-mesh-import", {"text", "-y"}},
      {"contour-mesh-join", {"text", "cut", "out"}},
      {"contour-mesh-join", {"text", "text"}, true},
      {"contour-vertex-export", {"cut", "folder/out"}},
      {"contour-vertex-export", {"text"}, true},
      {"contour-vertex-export", {"none", "out"}},
      {"contour-vertex-export", {"counts", "out"}},
      {"contour-vertex-export", {"points", "out"}},
      {"mesh-text-export", {"ver", "faces", "out", "-h", "5"}},
      {"mesh-text-export", {"ver", "faces", "out", "-h", "-1"}},
      {"mesh-text-export", {"ver", "faces", "out", "-h", "6", "-A"}},
      {"mesh-text-export", {"ver", "faces", "folder/out", "-h", "6"}},
      {"mesh-text-export", {"ver", "faces"}, true},
      {"mesh-densify-export", {"ver", "out", "-h", "6", "-d", "2"}},
      {"mesh-densify-export", {"ver", "out"}},
      {"mesh-densify-export", {"ver", "out", "-h", "6", "-d", "2,empty"}},
      {"volume-to-pointfile", {"small", "out"}},
      {"volume-to-pointfile", {"ver", "out", "-X", "4", "-V", "0x1x1"}},
      {"volume-to-pointfile", {"ver", "out", "-X", "0"}},
  };
  for (const auto &c : cases) {
    expectRefusal(c.program, c.arguments, c.usage);
    // A refused import must not leave a mesh file behind, because a later step could mistake it
    // for a result.
    EXPECT_FALSE(exists("MDL.ver.norm.nbr"));
  }
}

}  // namespace
