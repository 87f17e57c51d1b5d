// Tests of mesh files, text surfaces and the vertex colour file.
#include "lib/mesh/text_surface.h"
#include "lib/mesh/vertex_colours.h"
#include "tests/support/support.h"
#include "tests/support/surface.h"

namespace {

// Every vertex has the three others as neighbours.
const Surface tetrahedron = {{{0, 0, 0}, {4, 0, 0}, {0, 4, 0}, {0, 0, 4}},
                             {{0, 2, 1}, {0, 1, 3}, {0, 3, 2}, {1, 2, 3}}};

TEST(MeshFiles, MeshesAreReadBackUnchanged) {
  WorkingFolder folder;
  ASSERT_EQ(writeMesh("ver", "faces", tetrahedron), 3);
  const std::string bytes = readText("ver");
  // The 160 bytes are 40 numbers of 4 bytes: 6 per vertex make 24, then come 4 indices of last
  // slots, then 4 * 3 neighbour slots.
  ASSERT_EQ(bytes.size(), 160u);
  EXPECT_EQ(readFile<int>("ver")[24 + 3], 2);  // index of the last slot in use
  EXPECT_EQ(readText("faces").size(), 48u);

  writeText("ver", bytes + "x");  // extra bytes at the end are ignored
  const MeshVertices mesh = readMeshVertices("ver", 3);
  ASSERT_EQ(mesh.count(), 4);
  EXPECT_EQ(mesh.neighbours[0].size(), 3);
  writeMeshVertices("copy", mesh);
  EXPECT_EQ(readText("copy"), bytes);
  writeFaces("copy", readFaces("faces", mesh));
  EXPECT_EQ(readText("copy"), readText("faces"));
}

TEST(MeshFiles, InvalidMeshesAreRejected) {
  WorkingFolder folder;
  const int slots = writeMesh("ball", "ball faces", octahedronBall(3));
  // The number of slots must fit the file exactly. The last value would also overflow 32 bits when
  // multiplied by the 4 bytes of a slot.
  for (int wrong : {slots - 1, slots + 1, 0, -1, 2000000000}) {
    const Outcome outcome = runHere([&] { readMeshVertices("ball", wrong); });
    EXPECT_EQ(outcome.status, 1) << wrong;
    EXPECT_NE(outcome.err.find("-h"), std::string::npos) << outcome.err;
  }

  writeMesh("ver", "faces", tetrahedron);
  const std::vector<int> sound = readFile<int>("ver");
  // Number 24 + v belongs to vertex v. With 3 slots the last index is 2, so 4 and 3 are too high,
  // and -1 would mean no neighbours. As floats, 0x7fc00000 is NaN and 0x50000000 is about 8.6e9.
  const struct {
    int at, value;
  } faults[] = {{24, 4}, {25, -1}, {27, 3}, {0, 0x7fc00000}, {2, 0x50000000}};
  for (const auto &fault : faults) {
    // Each fault starts from a fresh copy, so exactly one number in the file is wrong.
    std::vector<int> numbers = sound;
    numbers[fault.at] = fault.value;
    writeFile("ver", numbers);
    EXPECT_EQ(runHere([] { readMeshVertices("ver", 3); }).status, 1) << fault.at;
  }

  // The faces of another mesh can refer to vertices that don't exist, or that aren't neighbours.
  writeMesh("ver", "faces", tetrahedron);
  // In the tetrahedron all vertices are neighbours of each other, so the failure has to come from
  // corner numbers above 3.
  EXPECT_EQ(runHere([] { readFaces("ball faces", readMeshVertices("ver", 3)); }).status, 1);
  writeFaces("faces", {{0, 1, 37}, {0, 37, 1}});
  EXPECT_EQ(runHere([&] { readFaces("faces", readMeshVertices("ball", slots)); }).err,
            "faces: connects vertices that are not neighbours; does it belong to another mesh?\n");
  // A triangle that names a corner twice is accepted: an edge from a vertex to itself does not
  // count as a missing neighbour.
  writeFaces("faces", {{0, 0, 1}});
  EXPECT_EQ(runHere([&] { readFaces("faces", readMeshVertices("ball", slots)); }).err, "");
}

TEST(TextSurface, BothFormsAndBothNumberingsGiveTheSameSurface) {
  WorkingFolder folder;
  const std::string points = "0 0 0\n0 4.5 0 4 0 0\t0 0 4\n";
  const struct {
    TextForm form;
    std::string text;
  } cases[] = {{TextForm::standard, "4\n" + points + "2\n1 2 3\n2 3 4\n"},
               {TextForm::standard, "4 " + points + "2 0 1 2 1 2 3"},
               {TextForm::countsFirst, "4 2\n" + points + "1 2 3\n2 3 4\n"}};
  for (const auto &c : cases) {
    writeText("text", c.text);
    TextSurface surface = readTextSurface("text", c.form);
    ASSERT_EQ(surface.vertices.size(), 4u);
    // The file has 0 4.5 0 for this vertex, so rowsFirst moves the second coordinate to x.
    EXPECT_EQ(rowsFirst(surface.vertices)[1].x, 4.5f);
    // This turns 1 2 3 and 2 3 4 into 0 1 2 and 1 2 3, and leaves the second case, which already
    // counts from 0, as it is.
    countCornersFromZero(surface.faces);
    ASSERT_EQ(surface.faces.size(), 2u);
    for (int f : {0, 1}) {
      EXPECT_EQ(surface.faces[f].x, f);
      EXPECT_EQ(surface.faces[f].z, f + 2);
    }
    // Cutting at the last space removes one corner number, which leaves the last triangle
    // incomplete.
    writeText("text", c.text.substr(0, c.text.rfind(' ')));
    EXPECT_EQ(runHere([&] { readTextSurface("text", c.form); }).status, 1);
  }
}

// If a file with both counts at the start were read in the standard form, the vertices would be
// wrong.
TEST(TextSurface, BothNumbersFirstAreNotTheStandardForm) {
  WorkingFolder folder;
  // In the standard form, the first text would have the vertices 1 5 0, 0 6 0 and 0 5 1 and then 2
  // triangles, but only three corner numbers are left instead of six. The fourth text fits both
  // forms, because its first coordinate 1 could be the number of triangles. The requested form
  // then applies.
  const struct {
    const char *text;
    bool refused;
  } cases[] = {
      {"3 1\n5 0 0\n6 0 0\n5 1 2\n1 2 3\n", true},
      {"3 1\n5.5 0 0\n6 0 0\n5 1 2.5\n0 1 2\n", true},
      {"3\n5 0 0\n6 0 0\n5 1 2\n1\n1 2 3\n", false},
      {"3\n1 0 0\n6 0 0\n5 1 2\n1\n1 2 3\n", false},
      {"3\n5 0 0\n6 0 0\n5 1 2\n", false},  // without triangles
  };
  for (const auto &c : cases) {
    writeText("text", c.text);
    const Outcome outcome = runHere([] { readTextSurface("text", TextForm::standard, false); });
    EXPECT_EQ(outcome.status, int(c.refused)) << c.text;
    EXPECT_EQ(outcome.err.find("text: the number of triangles comes before") == 0, c.refused);
  }
}

// The vertices would be wrong here, too.
TEST(TextSurface, TheStandardFormDoesNotHaveBothNumbersFirst) {
  WorkingFolder folder;
  // With both counts first, the first text would announce 5 triangles but has only three numbers
  // left for corners. The fourth text also fits the standard form, with 1 5 0 as its first vertex,
  // and is accepted because it fits the requested one.
  const std::pair<const char *, bool> cases[] = {
      {"3\n5 0 0\n6 0 0\n5 1 2\n1\n1 2 3\n", true},
      {"3\n5.5 0 0\n6 0 0\n5 1 2\n1\n1 2 3\n", true},
      {"3\n-5 0 0\n6 0 0\n5 1 2\n1\n1 2 3\n", true},  // as a count, -5 would be invalid
      {"3 1\n5 0 0\n6 0 0\n5 1 1\n1 2 3\n", false},
      {"3 5\n5 0 0\n6 0 0\n5 1 0\n", false},  // without triangles
  };
  for (const auto &[text, refused] : cases) {
    writeText("text", text);
    const Outcome outcome = runHere([] { readTextSurface("text", TextForm::countsFirst, false); });
    EXPECT_EQ(outcome.status, int(refused)) << text;
    EXPECT_EQ(outcome.err.find("text: the number of triangles comes after") == 0, refused);
  }
}

TEST(TextSurface, CornerNumbersAreLoweredByTenThousandAndOneAtMost) {
  // Subtracting the lowest number would give 0. The limit gives 10003 - 10001 = 2.
  Faces faces = {{10003, 10004, 10005}};
  countCornersFromZero(faces);
  EXPECT_EQ(faces[0].x, 2);
}

TEST(VertexColours, TheFileLengthDistinguishesNumbersFromColours) {
  WorkingFolder folder;
  writeVertexColours(std::vector<float>{0.25, 0.5, 0.75, 1});
  // Four vertices need 4 numbers or 4 * 3 colour components. The file has 4 numbers, so there are
  // no colours, and a fifth vertex gets the value 0.
  EXPECT_TRUE(readVertexColours(4).empty());
  EXPECT_EQ(readVertexValues(5), (std::vector<float>{0.25, 0.5, 0.75, 1, 0}));
  writeVertexColours(std::vector<Fvector3d>{{0, 0.5, 1}, {1, 0, 0}, {0, 0, 1}, {1, 1, 0}});
  ASSERT_EQ(readVertexColours(4).size(), 4u);
  EXPECT_EQ(readVertexColours(4)[3].y, 1);
}

TEST(VertexColours, AFileOfAnotherMeshCausesAWarning) {
  WorkingFolder folder;
  const auto warns = [](const std::function<void()> &read) {
    return runHere(read).err.find("another mesh") != std::string::npos;
  };
  writeVertexColours(std::vector<float>(6));
  for (const int vertices : {3, 5, 6, 7})
    EXPECT_EQ(warns([&] { readVertexValues(vertices); }), vertices != 6) << vertices;
  EXPECT_EQ(runHere([] { readVertexValues(6); }).err, "");
  // With 2 vertices, the 6 values are colours.
  EXPECT_EQ(runHere([] { readVertexValues(2); }).err.find("Boundary.Strong.Color: contains three"),
            0u);
  writeVertexColours(std::vector<Fvector3d>(6));
  for (const int vertices : {5, 6, 7})
    EXPECT_EQ(warns([&] { readVertexColours(vertices); }), vertices != 6);
}

}  // namespace
