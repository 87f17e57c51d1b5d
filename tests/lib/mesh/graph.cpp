// Tests of ring walks, connected parts, links, normals, nearest points and triangle samples.
#include <algorithm>
#include <random>

#include "lib/mesh/mesh_graph.h"
#include "lib/mesh/nearest_point.h"
#include "lib/mesh/triangle_samples.h"
#include "tests/support/support.h"
#include "tests/support/surface.h"

namespace {

TEST(Balls, AreClosedAndHaveTheRightNumberOfVertices) {
  const struct {
    Surface ball;
    size_t vertices;
  } cases[] = {{octahedronBall(0), 6},
               {octahedronBall(3), 258},
               {icosahedronBall(1), 12},
               {icosahedronBall(5), 252}};
  for (const auto &[ball, vertices] : cases) {
    EXPECT_EQ(ball.positions.size(), vertices);
    // A closed surface of triangles has V - E + F = 2 and 3F = 2E, hence F = 2V - 4. For 258
    // vertices that is 512 triangles.
    EXPECT_EQ(ball.faces.size(), 2 * vertices - 4);
    const auto normals = find_norms_byFaces(ball.positions, ball.faces);
    for (size_t v = 0; v < vertices; v++)  // the normals point inward
      EXPECT_LT(Fvector3dmag(normals[v] + ball.positions[v]), 0.1);
  }
}

TEST(RingWalk, CollectsRingsAndFollowsLinks) {
  // Two chains of vertices, 0-1-2-3 and 4-5.
  NeighbourRows rows(6, 2);
  // Each edge is stored in both directions. Vertex 3 is left out because 3 and 4 belong to
  // different chains.
  for (int v : {0, 1, 2, 4}) {
    rows.append(v, v + 1);
    rows.append(v + 1, v);
  }
  // Negative numbers mean that a vertex has no partner. The link is stored for vertex 1 only, so a
  // walk can go from 1 to 5 but not back by the link.
  const std::vector<int> partners = {-1000, 5, -1, -1, -1, -1};
  const struct {
    const std::vector<int> *partners;
    std::vector<int> vertices, ringSizes;
  } cases[] = {{nullptr, {1, 0, 2, 3}, {1, 2, 1, 0}},
               {&partners, {1, 0, 2, 5, 3, 4}, {1, 3, 2, 0}}};
  for (const auto &c : cases) {
    RingWalk walk(rows, c.partners);
    for (int centre : {3, 1}) {  // marks from the first walk must not affect the second
      walk.start(centre);
      // The walk ends with a ring that has no new vertices. This empty ring is counted too, so the
      // expected sizes end in 0. With partners, ring 1 around vertex 1 holds its neighbours 0 and
      // 2 first and then its partner 5.
      while (walk.recurse_curvature() > 0) {
      }
    }
    EXPECT_EQ(walk.vertices(), c.vertices);
    ASSERT_EQ(walk.rings(), int(c.ringSizes.size()));
    for (int ring = 0; ring < walk.rings(); ring++)
      EXPECT_EQ(walk.ringSize(ring), c.ringSizes[ring]);
  }
}

TEST(PartLinks, ConnectPartsThatAreCloseTogether) {
  const Surface sheets = joined(sheet(9, 0), sheet(7, 3));
  const NeighbourRows rows = Determine_nbr(sheets.faces, int(sheets.positions.size()));
  EXPECT_EQ(runHere([&] { LabelRegionsInModel(rows); }).out,
            "\n\n\nVerNumInRegion[0]=81\nVerNumInRegion[1]=49\n2 regions in this model!!!\n\n\n");
  const MeshParts parts = LabelRegionsInModel(rows);
  // Vertex 80 is the last of the first sheet and 81 is the first of the second, so a shift by one
  // at the border would be noticed.
  EXPECT_EQ(parts.VerNumInTheSameRegionOfCurrentVer[80], 81);
  EXPECT_EQ(parts.VerNumInTheSameRegionOfCurrentVer[81], 49);

  auto linked = [&](const LinkRules &rules) {
    return DetermineNewNeighborhoodsForCloseRegions(sheets.positions, rows, parts, rules);
  };
  // Only the 81 vertices of the larger sheet are counted, since the links of the other sheet are
  // in the same array.
  auto countOnFirst = [](const PartLinks &links) {
    const auto &partners = links.New_nbr_BetweenRegions;
    return std::count_if(partners.begin(), partners.begin() + 81, [](int p) { return p >= 0; });
  };
  EXPECT_EQ(countOnFirst(linked({3})), 0);  // the distance must be less than 3, not equal
  const PartLinks links = linked({3.05});
  EXPECT_EQ(countOnFirst(links), 49);
  // Row 2, column 5 is vertex 23 in the sheet of width 9 and vertex 81 + 19 = 100 in the sheet of
  // width 7.
  EXPECT_EQ(links.New_nbr_BetweenRegions[9 * 2 + 5], 81 + 7 * 2 + 5);
  EXPECT_EQ(links.Back_New_nbr_BetweenRegions[9 * 2 + 5], 81 + 7 * 2 + 5);
  // Vertex 80 is the far corner of the larger sheet, which extends beyond the smaller one.
  EXPECT_EQ(links.New_nbr_BetweenRegions[80], PartLinks::none);
  EXPECT_EQ(countOnFirst(linked({3.05, 0, 0, 1.1f})), 0);
  // The fill passes add links at the border of the linked area, and the drop passes remove links
  // there.
  EXPECT_GT(countOnFirst(linked({3.6, 10})), countOnFirst(linked({3.6})));
  const int left = countOnFirst(linked({3.05, 0, 2}));
  EXPECT_EQ(left, 29);
}

TEST(Determine_nbr, HasEnoughSlotsForVerticesOnABorder) {
  // Vertex 0 is in two triangles but has three neighbours, because a vertex on a border has one
  // neighbour more than it has triangles. Two slots would be too few.
  const NeighbourRows rows = Determine_nbr({{0, 1, 2}, {0, 2, 3}}, 4);
  EXPECT_EQ(rows.max_nbr(), 3);
  EXPECT_EQ(std::vector<int>(rows[0].begin(), rows[0].end()), (std::vector<int>{1, 2, 3}));
}

TEST(NearestPoints, AreTheSameAsInAnExhaustiveSearch) {
  // The positions are on a coarse grid, so that many distances are equal.
  std::mt19937 random(1);
  auto points = [&](int n) {
    std::vector<Fvector3d> result;
    for (int i = 0; i < n; i++)
      result.push_back({float(random() % 12), float(random() % 9), float(random() % 7) / 3});
    return result;
  };
  const std::vector<Fvector3d> targets = points(700), queries = points(300);
  for (int step : {1, 3}) {
    const NearestPoints nearest(targets, step);
    for (const Fvector3d &p : queries) {
      // Every fifth target gets the distance that also serves as the limit of an unlimited search,
      // which tests that the caller's own distances are respected.
      auto squared = [&](int i) {
        const Fvector3d d = targets[i] - p;
        return i % 5 == 0 ? NearestPoints::anywhere : d.x * d.x + d.y * d.y + d.z * d.z;
      };
      int best = -1;
      float least = 1e9;
      // Only a smaller distance replaces the best one, so the lowest index wins among equal
      // distances. NearestPoints has to settle ties in the same way, and with step 3 it may only
      // return 0, 3, 6 and so on.
      for (int i = 0; i < int(targets.size()); i += step)
        if (squared(i) < least) {
          least = squared(i);
          best = i;
        }
      EXPECT_EQ(nearest.nearest(p, NearestPoints::anywhere, squared).index, best);
      // The limit is a distance while the callback returns squares, hence 0.5 * 0.5 = 0.25. A
      // target exactly at the limit still counts, and -1 means that none is near enough.
      EXPECT_EQ(nearest.nearest(p, 0.5, squared).index, least <= 0.25 ? best : -1);
    }
  }
}

TEST(Samples, CoverTheTriangle) {
  // With n whole steps per side there are (n + 1)(n + 2) / 2 points: 6 for 2 and 66 for 10. The
  // fraction of 2.5 is dropped, and 0 steps give no points at all.
  const struct {
    float steps;
    int points;
  } cases[] = {{2, 6}, {10, 66}, {2.5, 6}, {0, 0}};
  for (const auto &c : cases) {
    int points = 0;
    sampleTriangle({0, 0, 5}, {4, 0, 5}, {0, 4, 5}, c.steps, [&](const Fvector3d &p) {
      // The small margins allow for rounding at the edges y = 0 and x + y = 4.
      EXPECT_TRUE(p.x >= 0 && p.y > -1e-6 && p.x + p.y < 4.00001);
      EXPECT_FLOAT_EQ(p.z, 5);
      points++;
    });
    EXPECT_EQ(points, c.points) << c.steps;
  }
}

}  // namespace
