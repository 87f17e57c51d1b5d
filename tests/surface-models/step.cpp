// The fit of mesh-fit-gated held against its rules, written down plainly: no search is cut short
// and nothing is remembered.
#include <random>

#include "libfield/neighbourhood.h"
#include "libfield/trilinear.h"
#include "libvolume/alignment.h"
#include "libvolume/files.h"
#include "tests/surface-models/meshes.h"

namespace {

constexpr int side = 256, slices = 40, max_nbr = 10, range = 9, iterations = 4;
constexpr float threshold = 80, stiffness = 0.8f;

struct PlainFit {
  std::vector<Fvector3d> positions;
  Faces faces;
  NeighbourRows rows;
  MeshParts parts;
  std::vector<int> links;
  Volume<unsigned char> edges;
  int start = 0;

  bool isMain(int v) const { return parts.VerNumInTheSameRegionOfCurrentVer[v] == 2399; }
  bool fits(const Fvector3d &p, int v) const {
    const unsigned char *edge = truncatedVoxel(edges, p);
    return edge && *edge >= (isMain(v) && links[v] < 0 ? 250 : threshold);
  }

  void iterate(int i) {
    const std::vector<Fvector3d> normals = find_norms_byFaces(positions, faces);
    std::vector<Fvector3d> before = positions;
    const float r = float(i) / iterations;
    const int n = int(positions.size()), b = std::max(1, int(std::exp(-r * r / 2 / 0.16) * range)),
              shift = b / 2, most = std::min(b, int(1 + (1 - r * r) * 8)),
              atLeast = int((1 - b / (range + 5.0) / 2.5) * n);
    RingWalk walk(rows, &links);
    int visited = 0, last = start;
    for (int k = 0; k < n; k++) {
      const int s = (start + k) % n;
      if ((walk.mark(s) != 0 && visited >= atLeast) || (!isMain(s) && r < 0.3f)) continue;
      visited++;
      last = s;
      walk.start(s);
      int rings = 1;
      while (walk.recurse_curvature() > 0 && rings < most) rings++;
      Fvector3d best = {0, 0, 0};
      if (search(walk, rings, shift, best) > 0.1f) move(walk, rings, best, r);
    }
    start = last;

    alignPoints(positions.data(), before.data(), n);
    for (int v = 0; v < n; v++) {
      const double rest = (r - 1) * (r - 1);
      const bool large = parts.VerNumInTheSameRegionOfCurrentVer[v] > 380 && !isMain(v);
      const float local = large ? std::exp(-rest / 2 / 0.15 / 0.15)
                                : std::exp(-rest / 2 / 0.25 / 0.25) * 0.65 + 0.25;
      const Fvector3d d = (positions[v] - before[v]) * local;
      positions[v] = {float(before[v].x + d.x / 1.2), float(before[v].y + d.y / 1.2),
                      float(before[v].z + d.z / 1.2)};
    }
  }

  static float weight(int ring, int rings) {
    return std::exp(-double(ring * ring) / (3.0 * rings));
  }

  float search(const RingWalk &walk, int rings, int farthest, Fvector3d &bestShift) const {
    const std::vector<int> &list = walk.vertices();
    const std::vector<Fvector3d> ball = calculate_hood_special(3);
    const int count = int(list.size());
    float best = 0, bestCost = 10000;
    for (int x = -farthest; x <= farthest; x++)
      for (int y = -farthest; y <= farthest; y++)
        for (int z = -farthest; z <= farthest; z++) {
          const Fvector3d d = {float(x), float(y), float(z)};
          const auto moved = [&](int v, int ring) {
            return positions[v] + d * weight(ring, rings);
          };
          if (!fits(positions[list[0]] + d, list[0])) continue;
          float change = 0;
          for (int ring = 1; ring < rings; ring++) {
            const int *first = &list[walk.ringStart(ring)], size = walk.ringSize(ring);
            const int a = first[0], b = first[size / 3], c = first[2 * size / 3];
            const double was = VolumeOFspaceByFourPoints(positions[list[0]], positions[a],
                                                         positions[b], positions[c]),
                         is = VolumeOFspaceByFourPoints(moved(list[0], 0), moved(a, ring),
                                                        moved(b, ring), moved(c, ring));
            change += std::fabs(is - was) / ((std::fabs(is) + std::fabs(was)) / 2) / (rings - 1);
          }
          if (!(change < stiffness)) continue;
          float total = 0, cost = 0;
          for (int j = 0, ring = 0; j < count; j += 6) {
            while (j >= walk.ringStart(ring + 1)) ring++;
            const Fvector3d p = moved(list[j], ring);
            int found = 0;
            Fvector3d sum = {0, 0, 0};
            for (const Fvector3d &offset : ball)
              if (fits(p + offset, list[j])) {
                found++;
                sum = sum + offset;
              }
            const float degree = found ? 1 - Fvector3dmag(sum / float(3 * found)) : 0;
            cost += (1 - degree) / count * 6;
            if (cost > bestCost) break;
            total += degree;
          }
          if (total / count * 6 <= best) continue;
          best = total / count * 6;
          bestCost = cost;
          bestShift = d;
        }
    return best;
  }

  void move(const RingWalk &walk, int rings, const Fvector3d &shift, float r) {
    for (int j = 0, ring = 0; j < int(walk.vertices().size()); j++) {
      while (j >= walk.ringStart(ring + 1)) ring++;
      const int u = walk.vertices()[j], partner = links[u];
      Fvector3d mean = {0, 0, 0};
      for (int neighbour : rows[u]) mean = mean + positions[neighbour];
      const Fvector3d pull =
          (mean / float(rows[u].size()) - positions[u]) * (partner >= 0 ? 0.15f : 0.05f);
      const bool free = r < 0.3f || isMain(u) || (partner >= 0 && isMain(partner));
      const float rate = free ? 0.05f : 0.05f * std::exp(-(r - 1) * (r - 1) / 0.2);
      positions[u] = positions[u] + (shift * weight(ring, rings) + pull) * rate;
    }
  }
};

}  // namespace

TEST(MeshFitGated, FollowsItsRules) {
  WorkingFolder folder;
  std::mt19937 random(3);
  const Fvector3d centre = {60, 60, 20}, other = {60, 60 + 24.2f, 20};
  writeFile("edges", makeVolume<unsigned char>(side, side, slices, [&](int k, int i, int j) {
              const Fvector3d p = {float(i), float(j), float(k)};
              const bool surface = std::fabs(Fvector3dmag(p - centre) - 14) < 1 ||
                                   std::fabs(Fvector3dmag(p - other) - 10) < 1;
              return surface ? 70 + random() % 186 : random() % 60;
            }));
  writeModel(joined(sphere(15, 147, centre, 13),
                    joined(sphere(3, 0, other, 9), sphere(7, 0, {60, 120, 20}, 8))),
             max_nbr);
  const Outcome outcome = run("mesh-fit-gated", {"edges", "edges", "-r", std::to_string(range),
                                                 "-a", "0.8", "-i", std::to_string(iterations)});
  ASSERT_EQ(outcome.status, 0) << outcome.err;

  const MeshVertices model = readMeshVertices(modelVertexFile, max_nbr);
  PlainFit plain;
  plain.positions = model.positions;
  plain.faces = readFaces(modelFaceFile, model.count());
  plain.rows = model.neighbours;
  plain.parts = LabelRegionsInModel(model.neighbours);
  plain.links = DetermineNewNeighborhoodsForCloseRegions(model.positions, model.neighbours,
                                                         plain.parts, {3.3, 10, 2})
                    .New_nbr_BetweenRegions;
  plain.edges = ReadImg<unsigned char>("edges", side, side);
  for (int i = 0; i < iterations; i++) {
    plain.iterate(i);
    const MeshVertices result = readMeshVertices("Tulv.ver.norm.nbr" + std::to_string(i), max_nbr);
    double farthest = 0, way = 0;
    for (int v = 0; v < model.count(); v++) {
      farthest = std::max(farthest, Fvector3dmag(result.positions[v] - plain.positions[v]));
      way = std::max(way, Fvector3dmag(result.positions[v] - model.positions[v]));
    }
    EXPECT_LT(farthest, 1e-3) << i;
    EXPECT_GT(way, 0.1) << i;
  }
}
