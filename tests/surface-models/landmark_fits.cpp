#include <algorithm>

#include "lib/volume/volume_files.h"
#include "tests/surface-models/meshes.h"

namespace {

constexpr int side = 256;

std::string textSurface(const TestMesh &mesh, int firstCorner = 1) {
  std::string text = std::to_string(mesh.positions.size()) + "\n";
  for (const Fvector3d &p : mesh.positions)
    text += std::to_string(p.y) + " " + std::to_string(p.x) + " " + std::to_string(p.z) + "\n";
  text += std::to_string(mesh.faces.size()) + "\n";
  for (const Ivector3d &f : mesh.faces)
    for (int corner : {f.x, f.y, f.z}) text += std::to_string(corner + firstCorner) + "\n";
  return text;
}

TestMesh scaled(TestMesh mesh, Fvector3d centre, float factor) {
  for (Fvector3d &p : mesh.positions) p = centre + (p - centre) * factor;
  return mesh;
}

// Removes the faces that extend beyond this row.
TestMesh openAt(TestMesh mesh, float row) {
  const auto beyond = [&](const Ivector3d &f) {
    return std::max({mesh.positions[f.x].x, mesh.positions[f.y].x, mesh.positions[f.z].x}) > row;
  };
  mesh.faces.erase(std::remove_if(mesh.faces.begin(), mesh.faces.end(), beyond), mesh.faces.end());
  return mesh;
}

double meanDistance(const std::vector<Fvector3d> &a, const std::vector<Fvector3d> &b) {
  double sum = 0;
  for (size_t v = 0; v < a.size(); v++) sum += Fvector3dmag(a[v] - b[v]);
  return sum / double(a.size());
}

}  // namespace

TEST(BoneMeshMatch, MovesVerticesToThoseOfThePatient) {
  const Fvector3d centre = {50, 60, 70};
  const TestMesh model = sphere(8, 0, centre, 20), patient = scaled(model, centre, 1.1f);
  for (const std::vector<std::string> &options :
       {std::vector<std::string>{}, {"-S", "2"}, {"-O"}}) {
    WorkingFolder folder;
    writeModel(model, 7);
    SaveMaxNbrSize(neighbourBoundFile, 7);
    writeText("patient", textSurface(patient));
    const Outcome outcome = run("bone-mesh-match", with({"patient", "-R", "0.01"}, options));
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    const MeshVertices result = readMeshVertices("Tulv.ver.norm.nbr24", 7);
    EXPECT_LT(meanDistance(result.positions, patient.positions), 0.5);
  }
}

// The patient's bone is longer than the model's. With -O, the border of the model's open surface
// moves closer to that of the patient's.
TEST(BoneMeshMatch, MatchesBorders) {
  const Fvector3d centre = {50, 60, 70};
  const TestMesh model = openAt(box(centre, {12, 8, 8}, {2, 2, 2}), 73),
                 patient = openAt(box(centre, {14, 8, 8}, {2, 2, 2}), 77);
  double gap[2];
  for (int useStatus : {0, 1})
    for (int firstCorner : {0, 1}) {
      WorkingFolder folder;
      writeModel(model, 8);
      writeText("patient", textSurface(patient, firstCorner));
      std::vector<std::string> command = {"patient", "-h", "8", "-R", "0.01", "-i", "10"};
      if (useStatus) command.push_back("-O");
      const Outcome outcome = run("bone-mesh-match", command);
      ASSERT_EQ(outcome.status, 0) << outcome.err;
      const MeshVertices result = readMeshVertices("Tulv.ver.norm.nbr9", 8);
      double sum = 0;
      int count = 0;
      for (int v = 0; v < result.count(); v++)
        if (model.positions[v].x == centre.x + 22) {
          sum += std::fabs(result.positions[v].x - (centre.x + 26));
          count++;
        }
      gap[useStatus] = sum / count;
    }
  EXPECT_LT(gap[1], gap[0]);
}

TEST(GlandSurfaceFit, FindsBothPartsOfAPainting) {
  WorkingFolder folder;
  // With the default voxel sizes, each slice becomes five equal slices.
  writeFile("painting", makeVolume<unsigned char>(side, side, 14, [](int k, int i, int j) {
              const bool painted = k >= 4 && k < 10 && j >= 110 && j < 130;
              return painted && i >= 80 && i < 100 ? 204 : painted && i >= 100 && i < 120 ? 255 : 0;
            }));
  const Fvector3d step = {2, 2, 0.4f};
  writeModel(
      joined(box({83, 112, 4.6f}, {8, 8, 12}, step), box({99.5f, 112, 4.6f}, {9, 8, 12}, step)), 9);
  const Outcome outcome = run("gland-surface-fit", {"painting", "-a", "3"});
  ASSERT_EQ(outcome.status, 0) << outcome.err;
  const int surface = 20 * 20 * 30 - 18 * 18 * 28;
  EXPECT_NE(outcome.out.find("insideBoundaryNum=600, outsideBoundaryNum_Grey=" +
                             std::to_string(surface - 18 * 28) +
                             ", outsideBoundaryNum_White=" + std::to_string(surface - 20 * 30)),
            std::string::npos);
  const std::vector<Fvector3d> before = readMeshVertices(modelVertexFile, 9).positions,
                               after = readMeshVertices("Tulv.ver.norm.nbr24", 9).positions;
  const auto meanGap = [](const std::vector<Fvector3d> &positions) {
    double sum = 0;
    for (const Fvector3d &p : positions)
      sum += std::min({std::fabs(p.x - 80), std::fabs(p.x - 100), std::fabs(p.x - 119.5f),
                       std::fabs(p.y - 110), std::fabs(p.y - 129.5f), 5 * std::fabs(p.z - 3.6f),
                       5 * std::fabs(p.z - 9.5f)});
    return sum / double(positions.size());
  };
  EXPECT_LT(meanGap(after), 0.6 * meanGap(before));
}

// A structure with some landmarks on its surface.
TEST(LandmarkFits, FindAStructureWithLandmarks) {
  const Fvector3d centre = {110, 130, 35};
  const float radius = 18;
  for (const std::string program : {"landmark-mesh-fit", "mesial-shape-fit"}) {
    WorkingFolder folder;
    writeFile("labels", makeVolume<unsigned char>(side, side, 70, [&](int k, int i, int j) {
                const Fvector3d p = {float(i), float(j), float(k)};
                return Fvector3dmag(p - centre) <= radius ? 150 : 0;
              }));
    std::vector<unsigned char> marks(side * side * 70);
    for (const Fvector3d &p : sphere(2, 8, centre, radius).positions)
      marks[(int(p.z + 0.5f) * side + int(p.x + 0.5f)) * side + int(p.y + 0.5f)] = 255;
    writeFile("marks", marks);
    const TestMesh model = sphere(8, 0, centre, radius - 5);
    writeModel(model, 9);
    const Outcome outcome = run(program, {"labels", "marks", "-r", "12", "-a", "3"});
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    EXPECT_NE(outcome.out.find("There are 50 landmarks!"), std::string::npos);
    const MeshVertices result = readMeshVertices("Tulv.ver.norm.nbr24", 9);
    EXPECT_LT(::meanDistance(result.positions, centre, radius), 2) << program;
    if (program == "mesial-shape-fit") {
      EXPECT_LT(meanDistance(readMeshVertices("Tulv.ver.norm.nbr-1", 9).positions, model.positions),
                0.001);
    }
  }
}

// A tetrahedron with a landmark one row away from each corner. When a corner is visited, it moves
// towards its landmark, and the other three corners move along by a fraction of that displacement.
// The model is near the origin because the affine fit causes hardly any rounding errors there.
TEST(LandmarkFits, MoveAsFarAsTheirRulesSay) {
  const std::vector<Fvector3d> corners = {{4, 4, 4}, {14, 4, 4}, {4, 14, 4}, {4, 4, 14}};
  const TestMesh model = {corners, {{0, 2, 1}, {0, 1, 3}, {0, 3, 2}, {1, 2, 3}}};
  const double weight = std::exp(-1 / 6.0);
  const struct {
    std::vector<std::string> command;
    double way;   // displacement of a visited corner
    int visited;  // number of corners that are visited
  } cases[] = {{{"landmark-mesh-fit", "labels", "marks"}, 0.05, 2},
               {{"mesial-shape-fit", "labels", "marks", "-c", "0", "-L", "2"}, 0.15, 4},
               {{"bone-mesh-match", "patient", "-Y", "-h", "9", "-c", "0"}, 0.05, 4}};
  for (const auto &c : cases) {
    WorkingFolder folder;
    writeModel(model, 9);
    writeFile("labels", std::vector<unsigned char>(side * side * 40));
    std::vector<unsigned char> marks(side * side * 40);
    std::string patient = "4 0\n";
    for (const Fvector3d &p : corners) {
      marks[(int(p.z) * side + int(p.x) + 1) * side + int(p.y)] = 1;
      patient +=
          std::to_string(p.y) + " " + std::to_string(p.x + 1) + " " + std::to_string(p.z) + "\n";
    }
    writeFile("marks", marks);
    writeText("patient", patient);
    const Outcome outcome =
        run(c.command[0], with({c.command.begin() + 1, c.command.end()}, {"-i", "1"}));
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    const MeshVertices result = readMeshVertices("Tulv.ver.norm.nbr0", 9);
    for (int v = 0; v < 4; v++) {
      const double times = v < c.visited ? 1 + (c.visited - 1) * weight : c.visited * weight;
      EXPECT_NEAR(result.positions[v].x - corners[v].x, c.way * times, 1e-3) << c.command[0] << v;
      EXPECT_NEAR(result.positions[v].y, corners[v].y, 1e-3);
    }
  }
}

// The landmarks are the shifted vertices of the model. -I excludes the edges.
TEST(LandmarkFits, PlaceTheModelOnItsLandmarks) {
  const TestMesh model = box({40, 40, 16}, {3, 4, 5}, {7, 6, 3});
  const Fvector3d way = {5, -3, 2};
  for (const std::string program : {"landmark-mesh-fit", "mesial-shape-fit"}) {
    WorkingFolder folder;
    writeModel(model, 9);
    writeFile("labels", std::vector<unsigned char>(side * side * 60));
    std::vector<unsigned char> marks(side * side * 60);
    for (const Fvector3d &p : model.positions)
      marks[(int(p.z + way.z) * side + int(p.x + way.x)) * side + int(p.y + way.y)] = 255;
    writeFile("marks", marks);
    const Outcome outcome = run(program, {"labels", "marks", "-e", "-I", "-i", "0"});
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    const std::vector<Fvector3d> placed = readMeshVertices("Tulv.ver.norm.nbr999", 9).positions;
    for (size_t v = 0; v < placed.size(); v++)
      ASSERT_LT(Fvector3dmag(placed[v] - model.positions[v] - way), 0.8) << program;
  }
}

// Checks the enlarged edge map of a block with a spur and with CSF on two sides.
TEST(MesialShapeFit, DistinguishesTheKindsOfBoundaries) {
  WorkingFolder folder;
  writeFile("labels", makeVolume<unsigned char>(side, side, 40, [](int k, int i, int j) {
              const bool block = k >= 16 && k < 22 && i >= 50 && i < 56 && j >= 70 && j < 76;
              const bool spur = k == 18 && j == 72 && (i == 56 || i == 57);
              return block || spur ? 150 : i >= 56 || j >= 76 ? 10 : 0;
            }));
  writeFile("unmarked", std::vector<unsigned char>(side * side * 40));
  writeModel(box({48, 68, 14}, {5, 5, 5}, {2, 2, 2}), 9);
  ASSERT_EQ(run("mesial-shape-fit", {"labels", "unmarked", "-i", "0"}).status, 0);
  const auto edges = ReadImg<unsigned char>("seg.img.edg.zoom.deprived", side, side);
  const struct {
    int slice, row, column, expected;
  } cases[] = {{18, 52, 72, 150}, {18, 55, 74, 160}, {18, 55, 75, 255},
               {18, 57, 72, 255}, {18, 58, 72, 0},   {16, 50, 70, 150}};
  // The enlarged box starts 10 voxels before the model, and each voxel becomes two rows and two
  // columns. At the block's last row and column, the boundary lies in the second of these.
  for (const auto &c : cases)
    EXPECT_EQ(edges[3 * (c.slice - 4)][2 * (c.row - 38) + (c.row > 54)]
                   [2 * (c.column - 58) + (c.column > 74)],
              c.expected)
        << c.row << ' ' << c.column;
}

// The enlarged volume must be large enough for the longer side of the box around the model and the
// landmarks.
TEST(MesialShapeFit, MakesRoomAlongRowsAndColumns) {
  WorkingFolder folder;
  writeFile("empty", std::vector<unsigned char>(side * side * 12));
  for (const bool alongRows : {true, false}) {
    writeModel(box({20, 20, 4}, {alongRows ? 12 : 3, alongRows ? 3 : 12, 1}, {10, 10, 1}), 9);
    ASSERT_EQ(run("mesial-shape-fit", {"empty", "empty", "-i", "0"}).status, 0);
    const size_t longest = 2 * (120 + 2 * 10), deep = 3 * 11;
    EXPECT_EQ(readText("seg.img.edg.zoom.deprived").size(), longest * longest * deep);
  }
}

// -T shifts the placed model, and -x, -y and -z divide the positions written to the file.
TEST(MesialShapeFit, ShiftsAndScalesThePlacedModel) {
  WorkingFolder folder;
  writeFile("empty", std::vector<unsigned char>(side * side * 60));
  writeModel(box({40, 60, 16}, {3, 4, 5}, {7, 6, 3}), 9);
  std::vector<Fvector3d> placed[2];
  for (int shifted : {0, 1}) {
    const std::vector<std::string> options = {"-T", "1_-2_3", "-x", "2", "-y", "4", "-z", "0.5"};
    ASSERT_EQ(run("mesial-shape-fit", with({"empty", "empty", "-e", "-i", "0"},
                                           shifted ? options : std::vector<std::string>{}))
                  .status,
              0);
    placed[shifted] = readMeshVertices("Tulv.ver.norm.nbr999", 9).positions;
  }
  for (size_t v = 0; v < placed[0].size(); v++) {
    const Fvector3d &p = placed[0][v], expected = {(p.x + 1) / 2, (p.y - 2) / 4, (p.z + 3) / 0.5f};
    ASSERT_LT(Fvector3dmag(placed[1][v] - expected), 1e-4);
  }
}

// With -S 3, only every third vertex and landmark is used at first, but all of them are used in the
// last iterations.
TEST(BoneMeshMatch, UsesAllVerticesInTheEnd) {
  WorkingFolder folder;
  const TestMesh model = sphere(4, 0, {50, 60, 70}, 20);  // 162 vertices
  writeModel(model, 7);
  writeText("patient", textSurface(scaled(model, {50, 60, 70}, 1.1f)));
  for (const auto &[iterations, visited] : {std::pair{"3", false}, {"4", true}}) {
    const Outcome outcome =
        run("bone-mesh-match", {"patient", "-h", "7", "-S", "3", "-i", iterations});
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    EXPECT_EQ(outcome.out.find("\ns=100 tag") != std::string::npos, visited);
  }
}
