// Tools that examine the parts of a mesh or the neighbourhood of its vertices.
#include <algorithm>
#include <random>

#include "lib/mesh/vertex_colours.h"
#include "tests/support/options.h"
#include "tests/support/surface.h"

namespace {

const BallShape big = {{60, 60, 60}, 30}, distant = {{200, 60, 60}, 9};

void clean(const Surface &surface, const std::vector<std::string> &options, MeshVertices &mesh,
           Faces &faces) {
  writeMesh("ver", "faces", surface);
  const Outcome outcome =
      run("mesh-fold-cleaner", with({"ver", "faces", "ver2", "faces2", "-h", "6"}, options));
  ASSERT_EQ(outcome.status, 0) << outcome.err;
  mesh = readMeshVertices("ver2", printed(outcome, "UPDATE_max_nbr="));
  faces = readFaces("faces2", mesh);
}

TEST(FoldCleaner, KeepsDistantPartsAndRemovesSmallOnes) {
  WorkingFolder folder;
  const Surface ball = octahedronBall(3, big), balls = joined(octahedronBall(2, distant), ball);
  MeshVertices mesh;
  Faces faces;
  clean(balls, {}, mesh, faces);
  EXPECT_TRUE(readText("faces2") == readText("faces"));
  EXPECT_TRUE(mesh.neighbours.table() == readMeshVertices("ver", 6).neighbours.table());
  EXPECT_EQ(mesh.normals[7].x, 0);

  clean(balls, {"-n", "100"}, mesh, faces);
  EXPECT_EQ(mesh.count(), 258);
  writeFaces("expected", ball.faces);
  EXPECT_TRUE(readText("faces2") == readText("expected"));
  expectRefusal("mesh-fold-cleaner", {"ver", "faces", "out", "out", "-h", "6", "-n", "1000"});
}

TEST(FoldCleaner, RemovesTheFirstOfTwoLayersAndJoinsTheSeam) {
  WorkingFolder folder;
  // The second sheet slopes away from the first one. From row 7 onwards, the two are too far apart
  // to be linked.
  Surface slope = sheet(12, 0);
  for (Fvector3d &p : slope.positions) p.z = 1.5f + p.x / 2;
  MeshVertices mesh;
  Faces faces;
  clean(joined(sheet(13, 0), slope), {}, mesh, faces);
  int onSlope = 0, across[2] = {};
  for (int v = 0; v < mesh.count(); v++) {
    const Fvector3d &p = mesh.positions[v];
    onSlope += p.z > 0;
    EXPECT_TRUE(p.z > 0 || p.x >= 5);
    for (int u : mesh.neighbours[v]) across[p.z > 0] += (mesh.positions[u].z > 0) != (p.z > 0);
  }
  EXPECT_EQ(onSlope, 12 * 12);
  EXPECT_GE(across[0], 12);
  EXPECT_EQ(across[0], across[1]);
}

TEST(FoldCleaner, KeepsTheLayerNextToARemovedOne) {
  WorkingFolder folder;
  // The middle layer is linked to the last one, the closer of its two neighbours. Removing the
  // first layer clears these links, so the middle layer is kept.
  MeshVertices mesh;
  Faces faces;
  clean(joined(joined(sheet(13, 0), sheet(12, 3)), sheet(11, 5.5)), {}, mesh, faces);
  int left[2] = {};
  for (const Fvector3d &p : mesh.positions)
    if (p.z < 4) left[p.z > 0]++;
  EXPECT_LT(left[0], 13 * 13 / 2);
  EXPECT_EQ(left[1], 12 * 12);
}

TEST(FoldCleaner, AddsAtMostAsManyNeighboursAsThereWereSlots) {
  WorkingFolder folder;
  // A tiny triangle above the middle of a sheet: all vertices near it link to its three corners.
  writeMesh("ver", "faces",
            joined(sheet(13, 0), {{{6, 6, 1}, {6.1f, 6, 1}, {6, 6.1f, 1}}, {{0, 1, 2}}}));
  EXPECT_EQ(printed(run("mesh-fold-cleaner", {"ver", "faces", "ver2", "faces2", "-h", "6"}),
                    "UPDATE_max_nbr="),
            2 + 6);
}

TEST(EdgeStrength, IsHighWhereTheImageHasEdges) {
  WorkingFolder folder;
  const Surface balls =
      joined(octahedronBall(2, {{60, 60, 20}, 10}), octahedronBall(1, {{160, 160, 20}, 10}));
  writeMesh("ver0", "faces", balls);
  writeMesh("ver1", "faces", balls);
  // Only the first ball has edges. They are twice as strong in the second sample.
  for (int strength : {100, 200})
    writeFile(strength == 100 ? "edge0" : "edge1",
              makeVolume<unsigned char>(256, 256, 40, [&](int k, int i, int j) {
                return std::abs(std::hypot(i - 60, j - 60, k - 20) - 10) < 0.5 ? strength : 0;
              }));
  const Outcome outcome = run("edge-strength-train", {"ver", "edge", "-h", "6", "-n", "2"});
  ASSERT_EQ(outcome.status, 0) << outcome.err;
  const std::vector<float> strengths = readVertexValues(84);
  for (int v = 0; v < 84; v++) EXPECT_NEAR(strengths[v], v < 66, 0.05);
  // The mean edge strength of the two samples is 150. The mean of the surrounding box, about 1, is
  // subtracted from it.
  EXPECT_NEAR(printed(outcome, "boundary: min=0.000000 max="), 149, 1);
  EXPECT_NE(outcome.out.find("strongness[1]=0.00"), std::string::npos);

  const auto runAgain = [] {
    return run("edge-strength-train", {"ver", "edge", "-h", "6", "-n", "2"});
  };
  const std::vector<unsigned char> noEdges(256 * 256 * 39);
  writeFile("edge1", noEdges);
  EXPECT_EQ(runAgain().err, "");
  writeFile("edge0", noEdges);
  EXPECT_EQ(runAgain().err.rfind("edge0: no vertex has stronger edges", 0), 0u);
  writeMesh("ver1", "faces", octahedronBall(2));
  EXPECT_NE(runAgain().err.find("first sample"), std::string::npos);
}

TEST(EdgeStrength, IsThePeakMinusTheMeanAroundIt) {
  WorkingFolder folder;
  constexpr int side = 256, slices = 30;
  std::mt19937 random(2);
  const auto edges = makeVolume<unsigned char>(
      side, side, slices, [&](int, int, int) { return random() % 30 ? 0 : random() % 256; });
  writeFile("edge0", edges);
  // Some vertices are inside the volume, some at its border and some outside.
  const Surface ball = octahedronBall(2, {{100, 60, 12.4f}, 106.5f, {1, 0.7f, 0.2f}});
  writeMesh("ver0", "faces", ball);
  const Outcome outcome = run("edge-strength-train", {"ver", "edge", "-h", "6"});
  ASSERT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_NE(outcome.err.find("vertices lie outside edge0"), std::string::npos);

  auto forEachEdge = [&](const Fvector3d &p, int inSlice, int acrossSlices, auto use) {
    for (int k = int(p.z - acrossSlices); k <= p.z + acrossSlices; k++)
      for (int i = int(p.x - inSlice); i <= p.x + inSlice; i++)
        for (int j = int(p.y - inSlice); j <= p.y + inSlice; j++)
          if (k >= 0 && k < slices && i >= 0 && i < side && j >= 0 && j < side)
            use(edges[(k * side + i) * side + j]);
  };
  std::vector<double> strengths;
  for (const Fvector3d &p : ball.positions) {
    int peak = 0, sum = 0;
    forEachEdge(p, 6, 2, [&](int edge) { peak = std::max(peak, edge); });
    forEachEdge(p, 18, 6, [&](int edge) { sum += edge; });
    strengths.push_back(peak - sum / 50653.0);
  }
  const auto [min, max] = std::minmax_element(strengths.begin(), strengths.end());
  const std::vector<float> values = readVertexValues(int(strengths.size()));
  double mean = 0;
  for (size_t v = 0; v < strengths.size(); v++) {
    EXPECT_NEAR(values[v], (strengths[v] - *min) / (*max - *min), 1e-5);
    mean += values[v] / strengths.size();
  }
  EXPECT_NEAR(printed(outcome, "strongness[0]="), mean, 1e-5);
}

TEST(DescriptorRank, ColoursVerticesByTheirShape) {
  WorkingFolder folder;
  // The shape around a vertex of a long ellipsoid depends on its position.
  const Surface surface = octahedronBall(4, {{0, 0, 0}, 20, {1, 1, 3}});
  writeMesh("MDL.ver.norm.nbr", "MDL.faces.hi", surface);
  const Outcome outcome = run("surface-descriptor-rank", {"-h", "6", "-l", "10"});
  ASSERT_EQ(outcome.status, 0) << outcome.err;
  EXPECT_GE(printed(outcome, "selected vertex "), 0);
  const std::vector<Fvector3d> colours = readVertexColours(1026);
  ASSERT_EQ(colours.size(), 1026u);
  EXPECT_EQ(colours[382].x, 0.5);  // dark red
  EXPECT_EQ(colours[382].z, 0);
  EXPECT_TRUE(std::any_of(colours.begin(), colours.end(),
                          [](const Fvector3d &c) { return c.x == 0 && c.z == 0.5625f; }));

  writeMesh("MDL.ver.norm.nbr", "MDL.faces.hi", octahedronBall(3));
  EXPECT_EQ(run("surface-descriptor-rank", {"-h", "6"}).status, 1);
}

TEST(DescriptorRank, RingsContinueOnATouchingLayer) {
  WorkingFolder folder;
  // Two layers that only touch around one pole.
  writeMesh("MDL.ver.norm.nbr", "MDL.faces.hi",
            joined(octahedronBall(3, {{0, 0, 0}, 20, {1, 0.8f, 1.5f}}),
                   icosahedronBall(5, {{3, 0, 0}, 23, {1, 0.8f, 1.5f}})));
  const Outcome outcome = run("surface-descriptor-rank", {"-h", "6", "-l", "9"});
  ASSERT_EQ(outcome.status, 0) << outcome.err;
  // The expected numbers were computed by a separate, simpler program that compares all vertices
  // with each other.
  EXPECT_EQ(printed(outcome, "selected vertex "), 179);
  EXPECT_NEAR(printed(outcome, "with total difference "), 0.58214, 1e-5);
  EXPECT_NEAR(printed(outcome, "boundary: min="), -11.48339, 1e-4);
  Fvector3d sum = {0, 0, 0};
  for (const Fvector3d &colour : readVertexColours(510)) sum = sum + colour;
  EXPECT_EQ(sum.x, 253.5);
  EXPECT_EQ(sum.y, 345.375);
  EXPECT_EQ(sum.z, 259.875);
}

TEST(DescriptorRank, ComparesAsManyRingsAsRequested) {
  WorkingFolder folder;
  writeMesh("MDL.ver.norm.nbr", "MDL.faces.hi", octahedronBall(5, {{0, 0, 0}, 20, {1, 1.4f, 3}}));
  expectOptionEffects({"surface-descriptor-rank",
                       {"-h", "6"},
                       "Boundary.Strong.Color",
                       {"-l", "30"},
                       {{"-l", "29"}, {"-l", "10"}}});
}

}  // namespace
