#include <algorithm>
#include <random>

#include "surface-models/surface.h"
#include "surface-models/targets.h"
#include "tests/surface-models/meshes.h"

namespace {

constexpr int side = 256;

void writeBall(const std::string &path, int slices, Fvector3d centre, float radius,
               int value = 200) {
  writeFile(path, makeVolume<unsigned char>(side, side, slices, [&](int k, int i, int j) {
              const Fvector3d p = {float(i), float(j), float(k)};
              return Fvector3dmag(p - centre) <= radius ? value : 0;
            }));
}

// Writes a volume that is 255 on the surface of a ball and 0 elsewhere.
void writeShell(const std::string &path, int slices, Fvector3d centre, float radius) {
  writeFile(path, makeVolume<unsigned char>(side, side, slices, [&](int k, int i, int j) {
              const Fvector3d p = {float(i), float(j), float(k)};
              return std::fabs(Fvector3dmag(p - centre) - radius) < 0.6 ? 255 : 0;
            }));
}

// Lists the neighbours of each vertex in random order.
NeighbourRows shuffledRows(const TestMesh &mesh) {
  NeighbourRows neighbours = rowsOf(mesh, 6);
  std::mt19937 random(5);
  std::vector<int> &rows = neighbours.table();
  for (auto row = rows.begin(); row != rows.end(); row += 7)
    std::shuffle(row, row + row[6] + 1, random);
  return neighbours;
}

}  // namespace

// The model must be in the middle of the enlarged volume and about 1.8 times as large as the ball.
// For volumes with fewer than 60 slices, the model must be made for 124 slices.
TEST(CavitySurfaceFit, FindsABall) {
  const struct {
    int value, slices;
    std::vector<std::string> options;
  } cases[] = {{200, 64, {}}, {50, 56, {"-S"}}};
  for (const auto &c : cases) {
    WorkingFolder folder;
    const Fvector3d centre = {110, 140, 26};
    const float radius = 14;
    writeBall("ball", c.slices, centre, radius, c.value);
    TestMesh model = sphere(16, 84, {128, 128, c.slices / 2.0f}, 1.8f * radius - 4);
    if (c.slices < 60)
      for (Fvector3d &p : model.positions) p.z = 62 + 2 * (p.z - (c.slices / 2 - 2));
    writeModel(model, 10);
    const Outcome outcome =
        run("cavity-surface-fit", with({"ball", "-u", "1", "-r", "12", "-a", "3"}, c.options));
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    const MeshVertices fitted = readMeshVertices("Tulv.ver.norm.nbr24", 10);
    EXPECT_LT(meanDistance(fitted.positions, centre, radius), 1);
  }
}

// Parts other than the ventricles only start to move after half of the iterations.
TEST(CavitySurfaceFit, MovesOtherPartsLater) {
  WorkingFolder folder;
  writeBall("ball", 60, {110, 140, 30}, 14);
  writeModel(sphere(6, 0, {128, 128, 30}, 21), 10);
  ASSERT_EQ(run("cavity-surface-fit", {"ball", "-u", "1", "-a", "3", "-i", "5"}).status, 0);
  const auto radius = [](int iteration) {
    const auto path = "Tulv.ver.norm.nbr" + std::to_string(iteration);
    return meanDistance(readMeshVertices(path, 10).positions, {110, 140, 30}, 0);
  };
  EXPECT_NEAR(radius(2), 21 / 1.8, 0.01);
  EXPECT_GT(radius(3), 21 / 1.8 + 0.02);
}

TEST(EdgeVolumeFits, FindAShell) {
  const struct {
    std::string program;
    TestMesh model;
  } cases[] = {{"mesh-fit-gated", sphere(15, 147, {100, 120, 30}, 17)},
               {"kolt3D", sphere(10, 0, {100, 120, 30}, 17)}};
  for (const auto &c : cases) {
    WorkingFolder folder;
    writeShell("edges", 60, {100, 120, 30}, 20);
    writeModel(c.model, 10);
    const Outcome outcome = run(c.program, {"edges", "edges", "-r", "12", "-a", "3", "-l", "5"});
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    EXPECT_EQ(outcome.err, "");
    const MeshVertices fitted = readMeshVertices("Tulv.ver.norm.nbr29", 10);
    EXPECT_LT(meanDistance(fitted.positions, {100, 120, 30}, 20), 1) << c.program;
    const auto curvature = readFile<float>("Tulv.ver.norm.kappa29");
    ASSERT_EQ(curvature.size(), 7 * fitted.positions.size());
    // The shell is convex; only a few vertices of the fitted surface lie in dents.
    const int convex = std::count(curvature.end() - fitted.count(), curvature.end(), 0);
    EXPECT_GT(convex, 0.9 * fitted.count()) << c.program;
  }
}

TEST(Curvature, DoesNotDependOnTheOrderOfNeighboursAndTriangles) {
  const TestMesh mesh = sphere(20, 0, {0, 0, 0}, 20);
  Surface surface = {{mesh.positions, {}, shuffledRows(mesh)}, mesh.faces};
  for (const Ivector3d &face : mesh.faces) surface.faces.push_back({face.x, face.y, face.y});
  for (const float expected : {0.0f, 0.05f}) {
    const std::vector<float> curvatures = calculate_curvature(surface);
    for (float curvature : curvatures) ASSERT_NEAR(curvature, expected, 0.005);
    std::reverse(surface.faces.begin(), surface.faces.end());
    EXPECT_EQ(calculate_curvature(surface), curvatures);
    for (Ivector3d &face : surface.faces) std::swap(face.x, face.y);  // the sphere is now a hollow
  }
}

TEST(Curvature, IsRightAtTheBorderOfAnOpenSurface) {
  TestMesh bowl = sphere(20, 0, {0, 0, 0}, 20);
  bowl.faces.resize(bowl.faces.size() / 2);
  for (Ivector3d &face : bowl.faces) std::swap(face.x, face.y);
  const auto curvatures =
      calculate_curvature({{bowl.positions, {}, shuffledRows(bowl)}, bowl.faces});
  for (const Ivector3d &face : bowl.faces)
    for (int corner : {face.x, face.y, face.z}) ASSERT_NEAR(curvatures[corner], 0.05, 0.005);
}

// cavity-surface-fit expects the model in the enlarged volume and converts the result back to the
// scan. The other programs work in the scan itself.
TEST(ImageFits, ReturnTheModelIfNothingMovesIt) {
  const Fvector3d centre = {120, 130, 31};
  const struct {
    std::vector<std::string> command;
    Fvector3d middle;     // of the volume in which the program fits the model
    float inSlice, zoom;  // enlargement of that volume within and across slices
  } cases[] = {{{"cavity-surface-fit", "ball", "-g", "2", "-u", "1.5"}, {128, 128, 31}, 2, 3},
               {{"mesh-fit-gated", "ball", "ball"}, centre, 1, 1},
               {{"kolt3D", "ball", "ball"}, centre, 1, 1}};
  for (const auto &c : cases) {
    WorkingFolder folder;
    writeBall("ball", 62, centre, 12);
    const TestMesh model = sphere(6, 0, c.middle, 20);
    writeModel(model, 10);
    const Outcome outcome = run(
        c.command[0], with({c.command.begin() + 1, c.command.end()}, {"-i", "1", "-m", "20000"}));
    ASSERT_EQ(outcome.status, 0) << outcome.err;
    const MeshVertices result = readMeshVertices("Tulv.ver.norm.nbr0", 10);
    ASSERT_EQ(result.count(), int(model.positions.size()));
    for (int v = 0; v < result.count(); v++) {
      const Fvector3d d = model.positions[v] - c.middle;
      const Fvector3d expected = centre + Fvector3d{d.x / c.inSlice, d.y / c.inSlice, d.z / c.zoom};
      ASSERT_LT(Fvector3dmag(result.positions[v] - expected), 0.01) << c.command[0] << ' ' << v;
      // The normals are perpendicular to the sphere.
      const Fvector3d &n = result.normals[v];
      ASSERT_NEAR(std::fabs(n.x * d.x + n.y * d.y + n.z * d.z), 20, 0.5);
    }
    EXPECT_EQ(readText("Tulv.faces.hi0"), readText(modelFaceFile));
  }
}

// Cached scores must equal scores that are computed for the point itself.
TEST(BallDegrees, EqualThoseComputedDirectly) {
  std::mt19937 random(5);
  const int rows = 20, columns = 17, slices = 23;
  const Targets targets(rows, columns, slices, [&](int, int, int) { return random() % 8; });
  const int radius = 3;
  const std::vector<Fvector3d> ball = calculate_hood_special(radius);
  for (bool ownVoxelCountsMore : {false, true}) {
    BallDegrees degrees(targets, radius, ownVoxelCountsMore);
    std::uniform_real_distribution<float> coordinate(-4, 26);
    for (int n = 0; n < 60000; n++) {
      Fvector3d p = {coordinate(random), coordinate(random), coordinate(random)};
      if (n % 3 == 0) p.x = std::nextafter(std::round(p.x), -100.0f);
      const int kind = n % 3;
      int found = ownVoxelCountsMore && targets.at(p) >> kind & 1 ? 41 : 0;
      Fvector3d sum = {0, 0, 0};
      for (const Fvector3d &offset : ball)
        if (targets.at(p + offset) >> kind & 1) {
          found++;
          sum = sum + offset;
        }
      const float expected = found ? float(1 - Fvector3dmag(sum / float(radius * found))) : 0;
      ASSERT_EQ(degrees(p, kind), expected) << p.x << ' ' << p.y << ' ' << p.z;
    }
  }
}

// Only `keeping` voxels can be taken, and only as long as a vertex is close to them.
TEST(Targets, AreTakenByNearbyVertices) {
  Targets targets(20, 18, 16, [](int, int, int j) { return j % 2 ? Targets::keeping : 1; });
  for (const Fvector3d &p : {Fvector3d{5.5f, 6.5f, 7.5f}, Fvector3d{10, 1, 0}}) {
    targets.DetermineSurfaceLocatingOnImageEdges({p}, 2);
    int taken = 0;
    for (int i = 0; i < 20; i++)
      for (int j = 0; j < 18; j++)
        for (int k = 0; k < 16; k++)
          if (targets.line(i, j)[k] & Targets::taken) {
            taken++;
            EXPECT_TRUE(j % 2 && std::abs(i - int(p.x)) <= 2 && std::abs(j - int(p.y)) <= 2 &&
                        std::abs(k - int(p.z)) <= 2);
          }
    EXPECT_EQ(taken, 5 * 2 * (p.z > 2 ? 5 : 3));
  }
}

TEST(EdgeVolumeFits, DoNotDependOnTheNumberOfThreads) {
  expectSameForAnyThreads([] {
    writeShell("edges", 40, {60, 60, 20}, 14);
    writeModel(sphere(8, 0, {60, 60, 20}, 12), 9);
    return run("kolt3D", {"edges", "edges", "-r", "4", "-i", "2", "-h", "9"});
  });
}
