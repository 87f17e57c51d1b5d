// Compares the fits with a simple implementation of their rules that has no optimisations, such as
// cached scores.
#include <random>

#include "lib/numeric/alignment.h"
#include "lib/volume/neighbourhood.h"
#include "lib/volume/trilinear.h"
#include "lib/volume/volume_files.h"
#include "tests/surface-models/meshes.h"

namespace {

constexpr int side = 256, slices = 40, max_nbr = 10, range = 13, iterations = 3;
constexpr float stiffness = 0.8f;

// One fit in its plainest form. Derived classes replace the virtual methods with the rules of one
// program. The public fields must be filled before the first iterate(), because the rules look up
// rows, sizes and links by vertex.
class PlainFit {
 public:
  virtual ~PlainFit() = default;

  std::vector<Fvector3d> positions;
  Faces faces;
  NeighbourRows rows;
  std::vector<int> sizes, links;
  Volume<unsigned char> image;

  // Moves vertices in place, one walk after the other, then aligns the result with the old
  // positions and keeps a part of each displacement. With 3 iterations and a range of 13, r is 0,
  // 1/3 and 2/3, and b starts as 13, 9 and 3.
  void iterate(int i) {
    normals_ = find_norms_byFaces(positions, faces);
    std::vector<Fvector3d> before = positions;
    r = float(i) / iterations;
    b = std::max(1, int(std::exp(-r * r / 2 / 0.16) * range));
    // This has to stay between the lines that set r and b, which it uses, and the rest, which
    // depends on the limits, links and keepHalf that it may set.
    begin(i);
    if (keepHalf > 0) markSurroundings();
    const int n = int(positions.size());
    RingWalk walk(rows, &links);
    int visited = 0, last = start_;
    for (int k = 0; k < n; k += sweep) {
      const int s = (start_ + k) % n;
      // A vertex that is passed over neither counts as visited nor changes last. The next
      // iteration thus starts at the vertex that began the last walk.
      if (!visits(s, k, walk.mark(s), visited)) continue;
      visited++;
      last = s;
      walk.start(s);
      // The walk is extended before the limit is tested, so it is extended once more when rings
      // has already reached most. Swapping the conditions would leave out the vertices of that
      // step.
      int rings = 1;
      while ((walk.recurse_curvature() > 0 || allRings) && rings < most) rings++;
      Fvector3d shift = {0, 0, 0};
      // A force replaces the search. Without one, a best score of 0.1 or less leaves the whole
      // walk in place, without any smoothing either.
      if (force(s, shift) || search(walk, rings, shift) > 0.1f) move(walk, rings, shift);
    }
    start_ = last;
    alignPoints(positions.data(), before.data(), n);
    for (int v = 0; v < n; v++) {
      // With local(v) = 0.6 and a divisor of 1.2, half of the displacement that remains after the
      // alignment is kept.
      const Fvector3d d = (positions[v] - before[v]) * float(local(v));
      positions[v] = {float(before[v].x + d.x / divisor), float(before[v].y + d.y / divisor),
                      float(before[v].z + d.z / divisor)};
    }
  }

 protected:
  // Parameters of the fit. iterate() sets r and b; begin() may then change b and the others.
  float r = 0;
  // Shifts of up to b / 2 per axis are tried at intervals of step. A walk is limited by most, its
  // vertices are scored at the stride every, and its starting vertices are taken at the stride
  // sweep.
  int b = 1, step = 1, most = 1, atLeast = 0, every = 6, radius = 3, sweep = 1, headStart = 0;
  int keepHalf = 0, keepReach = 0;
  bool allRings = false, cone = true, boundsCost = false;
  double divisor = 1.2;

  virtual void begin(int i) = 0;
  virtual bool visits(int, int, int mark, int visited) const {
    return mark == 0 || visited < atLeast;
  }
  virtual bool force(int, Fvector3d &) const { return false; }
  virtual bool fits(int value, int v) const = 0;
  virtual bool keeps(int) const { return false; }
  // The change is relative to the mean of both sizes: from 2 to 3 it is 1 / 2.5 = 0.4. Two volumes
  // of zero give a value that is not a number, which search() rejects.
  virtual double change(double was, double is) const {
    return std::fabs(is - was) / ((std::fabs(is) + std::fabs(was)) / 2);
  }
  virtual std::vector<int> pulling(int u) const { return {rows[u].begin(), rows[u].end()}; }
  virtual float smoothing(int) const { return 0.05f; }
  virtual double rate(int) const { return 0.05f; }
  virtual double local(int) const = 0;

  // The number grows as b shrinks. With part = 2.5, b = 13 gives 1 - 13 / 18 / 2.5, about 71
  // percent of the vertices, and b = 3 about 93 percent.
  int visitsFor(double part) const {
    return int((1 - b / (range + 5.0) / part) * int(positions.size()));
  }
  // Gives 9, 8 and 5 for the three iterations.
  int ringLimit() const { return int(1 + (1 - r * r) * 8); }

 private:
  // The starting vertex has the weight 1. With 9 rings, ring 3 has exp(-9 / 27), about 0.72, and
  // ring 9 about 0.05.
  static float weight(int ring, int rings) {
    return std::exp(-double(ring * ring) / (3.0 * rings));
  }
  bool fitsAt(const Fvector3d &p, int v) const {
    const unsigned char *value = truncatedVoxel(image, p);
    return value && fits(*value, v);
  }

  // Marks a cube around each vertex, 11 voxels wide if keepHalf is 5. This happens once per
  // iteration, so the marks show where the surface was before the walks moved it.
  void markSurroundings() {
    near_ = Volume<char>::like(image);
    for (const Fvector3d &p : positions)
      for (int x = -keepHalf; x <= keepHalf; x++)
        for (int y = -keepHalf; y <= keepHalf; y++)
          for (int z = -keepHalf; z <= keepHalf; z++)
            if (const char *voxel =
                    truncatedVoxel(near_, p + Fvector3d{float(x), float(y), float(z)}))
              *const_cast<char *>(voxel) = 1;
  }
  bool mayMove(int s, const Fvector3d &d) const {
    const Fvector3d p = positions[s] + d, &n = normals_[s];
    // This test must come first. It rejects targets without a voxel, and the last condition reads
    // both volumes at p without checking for null.
    if (!fitsAt(p, s)) return false;
    const int farthest = b / 2;
    const float along = d.x * n.x + d.y * n.y + d.z * n.z;
    // This applies from b / 2 = 6 on. The shift must then be below 6 along the normal and below 3
    // sideways. There is no lower limit for along, so -6 passes where 6 does not.
    if (cone && farthest >= 6 &&
        !(along < farthest && Fvector3dmag(d - n * along) < farthest / 2.0))
      return false;
    const float reach = std::max({std::fabs(d.x), std::fabs(d.y), std::fabs(d.z)});
    // A shift beyond keepReach must not end close to the old surface on a voxel that keeps()
    // accepts. With keepReach = 5 and b = 13, this concerns shifts with a coordinate of 6 or -6.
    // keepHalf is tested first because near_ is not filled when it is 0.
    return keepHalf == 0 || reach <= keepReach || !*truncatedVoxel(near_, p) ||
           !keeps(*truncatedVoxel(image, p));
  }

  // Tries each shift of the grid without moving anything. Returns the best score and stores its
  // shift, or returns 0 and leaves bestShift alone if no shift scores above 0.
  float search(const RingWalk &walk, int rings, Fvector3d &bestShift) const {
    const std::vector<int> &list = walk.vertices();
    const std::vector<Fvector3d> ball = calculate_hood_special(radius);
    const int count = int(list.size()), farthest = b / 2;
    float best = 0, bestCost = 10000;
    for (int x = -farthest; x <= farthest; x += step)
      for (int y = -farthest; y <= farthest; y += step)
        for (int z = -farthest; z <= farthest; z += step) {
          const Fvector3d d = {float(x), float(y), float(z)};
          if (!mayMove(list[0], d)) continue;
          const auto moved = [&](int v, int ring) {
            return positions[v] + d * weight(ring, rings);
          };
          float changes = 0;
          // Compares the volumes spanned by the starting vertex and three vertices spread over the
          // ring, such as numbers 0, 4 and 8 of 12. If rings is 1, the loop does not run, so there
          // is no division by zero.
          for (int ring = 1; ring < rings && walk.ringSize(ring) > 0; ring++) {
            const int *first = &list[walk.ringStart(ring)], size = walk.ringSize(ring);
            // Within this loop, b is a vertex and hides the field of the same name.
            const int a = first[0], b = first[size / 3], c = first[2 * size / 3];
            changes += change(VolumeOFspaceByFourPoints(positions[list[0]], positions[a],
                                                        positions[b], positions[c]),
                              VolumeOFspaceByFourPoints(moved(list[0], 0), moved(a, ring),
                                                        moved(b, ring), moved(c, ring))) /
                       (rings - 1);
          }
          // The negated form also rejects a sum that is not a number; changes >= stiffness would
          // let it pass.
          if (!(changes < stiffness)) continue;
          float total = 0, cost = 0;
          for (int j = 0, ring = 0; j < count; j += every) {
            while (j >= walk.ringStart(ring + 1)) ring++;
            const Fvector3d p = moved(list[j], ring);
            int found = fitsAt(p, list[j]) ? headStart : 0;
            Fvector3d sum = {0, 0, 0};
            for (const Fvector3d &offset : ball)
              if (fitsAt(p + offset, list[j])) {
                found++;
                sum = sum + offset;
              }
            // Fitting offsets that lie evenly around the point cancel out and give 1. A single one
            // of (3, 0, 0) with a radius of 3 and no head start gives 1 - 3 / 3 = 0. A head start
            // raises found but not sum, so uneven surroundings cost less.
            const float degree = found ? 1 - Fvector3dmag(sum / float(radius * found)) : 0;
            cost += (1 - degree) / count * every;
            if (boundsCost && cost > bestCost) break;
            total += degree;
          }
          // Both forms are the same product, but they can round differently, and the comparison
          // below depends on the last digit. With 10 vertices and a stride of 6, two of them are
          // scored, so the score can reach 2 / 10 * 6 = 1.2.
          const float score = headStart ? every * total / count : total / count * every;
          // Among equal scores the first shift wins, so the order of the three loops is part of
          // the rules.
          if (score <= best) continue;
          best = score;
          bestCost = cost;
          bestShift = d;
        }
    return best;
  }

  // Positions change while the list is processed, so a vertex may be pulled towards neighbours
  // that have already moved. Working from a copy would give other results.
  void move(const RingWalk &walk, int rings, const Fvector3d &shift) {
    for (int j = 0, ring = 0; j < int(walk.vertices().size()); j++) {
      while (j >= walk.ringStart(ring + 1)) ring++;
      const int u = walk.vertices()[j];
      const std::vector<int> pulls = pulling(u);
      Fvector3d mean = {0, 0, 0};
      for (int neighbour : pulls) mean = mean + positions[neighbour];
      const Fvector3d pull = (mean / float(pulls.size()) - positions[u]) * smoothing(u);
      // At a rate of 0.05, a shift of 6 moves the starting vertex by only 0.3, apart from the
      // pull. Larger displacements add up over several walks.
      positions[u] = positions[u] + (shift * weight(ring, rings) + pull) * float(rate(u));
    }
  }

  // These belong to the positions at the start of the iteration and are not updated between walks.
  std::vector<Fvector3d> normals_;
  Volume<char> near_;
  int start_ = 0;
};

class PlainGated : public PlainFit {
  // The main part is recognised only by its exact number of vertices, so the model in the test
  // decides whether its rules are used.
  bool isMain(int v) const { return sizes[v] == 2399; }
  void begin(int) override {
    boundsCost = true;
    keepHalf = keepReach = 5;
    most = std::min(b, ringLimit());
    atLeast = visitsFor(2.5);
  }
  bool visits(int s, int k, int mark, int visited) const override {
    // Other parts start walks only from r = 0.3 on, which means from the second of the three
    // iterations.
    return PlainFit::visits(s, k, mark, visited) && (isMain(s) || r >= 0.3f);
  }
  bool fits(int value, int v) const override {
    return value >= (isMain(v) && links[v] < 0 ? 250 : 80);
  }
  bool keeps(int value) const override { return value > 80; }
  float smoothing(int u) const override { return links[u] >= 0 ? 0.15f : 0.05f; }
  double rate(int u) const override {
    // A negative link means that there is no linked vertex, so it is tested before it serves as an
    // index. Vertices that are not free get a rate of about 0.005 at r = 1/3 and 0.029 at r = 2/3.
    const bool free = r < 0.3f || isMain(u) || (links[u] >= 0 && isMain(links[u]));
    return free ? 0.05f : 0.05f * std::exp(-(r - 1) * (r - 1) / 0.2);
  }
  double local(int v) const override {
    const double rest = (r - 1) * (r - 1);
    return sizes[v] > 380 && !isMain(v) ? std::exp(-rest / 2 / 0.15 / 0.15)
                                        : std::exp(-rest / 2 / 0.25 / 0.25) * 0.65 + 0.25;
  }
};

class PlainKolt : public PlainFit {
  void begin(int i) override {
    // This happens before iterate() creates its walk, which therefore sees no links between parts.
    std::fill(links.begin(), links.end(), -1);
    allRings = true;
    cone = false;
    keepHalf = 11;
    keepReach = 10;
    divisor = 1;
    // Here b falls linearly, to 13, 10 and 7. The limits below are derived from it: most becomes
    // 8, 6 and 4, and radius 4, 4 and 3.
    b = range - int((range - 3.0) * i / iterations);
    most = std::min(b, std::max(1, 2 * b / 3));
    radius = 3 + std::min(2, b / 10);
    atLeast = visitsFor(1);
  }
  // The mark itself is compared with atLeast, unlike in the base class, which compares the number
  // of visits.
  bool visits(int, int k, int mark, int) const override { return mark < atLeast || k < atLeast; }
  bool fits(int value, int) const override { return value > 99; }
  bool keeps(int value) const override { return value >= 129; }
  double change(double was, double is) const override {
    // The change is relative to the old volume only, and the small addend avoids a division by
    // zero.
    return std::fabs(is - was) / (std::fabs(was) + 0.0001);
  }
  float smoothing(int) const override { return 0.1f; }
  double local(int) const override { return 0.5 + 0.5 * std::exp(-b / 2.0 / 20 / 20); }
};

// There are no landmarks in this test, so the program searches from the first iteration.
class PlainLandmarkMesh : public PlainFit {
  void begin(int) override {
    most = std::min(b, ringLimit());
    // Longer walks are scored more sparsely: 9 rings at r = 0 give a stride of 18, and 8 rings at
    // r = 1/3 give 13.
    every = int((2 - r) * most);
    radius = 1;
    headStart = 2;
    atLeast = visitsFor(2.5);
  }
  bool fits(int value, int) const override { return value == 255; }
  float smoothing(int) const override { return 0; }
  double local(int) const override { return 0.025 + 0.175 * std::exp(-b * b / 800.0); }
};

// There are three groups of vertices, each of which matches voxels of a different value: the outer
// vertices of the first part, those of the second part, and the vertices where the parts touch.
class PlainGland : public PlainFit {
  // The link is tested first, so linked vertices of both parts get 100. The parts are told apart
  // by their sizes, which must therefore differ.
  int valueOf(int v) const { return links[v] >= 0 ? 100 : sizes[v] == sizes[0] ? 204 : 255; }
  void begin(int) override {
    // The lines below need the raised value. With b = 13, 9 and 4, step is 3, 2 and 1, and radius
    // is 3, 4 and 2.
    b = std::max(b, 4);
    sweep = 2;
    cone = false;
    step = std::max(1, b / 2 / 2);
    most = ringLimit();
    every = int((2 - r) * most);
    radius = 1 + (b / 3 > 3 ? 2 : b / 3);
    atLeast = visitsFor(1);
    findForces(int(1 + (1 - r * r) * 3));
  }
  // Derives two pulls for each vertex: by_ is the mean vector to the sampled voxels that have this
  // vertex as their nearest match, and to_ is the vector to its own nearest matching voxel.
  void findForces(int sampling) {
    const int n = int(positions.size());
    by_.assign(n, {0, 0, 0});
    to_.assign(n, {0, 0, 0});
    std::vector<float> nearest(n, 10000000);
    std::vector<int> multiple(n);
    int seen[256] = {};
    for (int k = 0; k < slices; k++)
      for (int i = 0; i < side; i++)
        for (int j = 0; j < side; j++) {
          const int value = image[k][i][j];
          if (value == 0) continue;
          // Voxels of the interface are all used. Of each other value, every sampling-th voxel
          // counts in scan order, so with 4 these are numbers 0, 4, 8 and so on. Voxels left out
          // here still count for to_.
          const bool sampled = value == 100 || seen[value]++ % sampling == 0;
          float least = 100000;
          int chosen = -1;
          for (int v = 0; v < n; v++) {
            if (valueOf(v) != value) continue;
            const Fvector3d d = Fvector3d{float(i), float(j), float(k)} - positions[v];
            const float squared = d.x * d.x + d.y * d.y + d.z * d.z;
            if (squared < least) {
              least = squared;
              chosen = v;
            }
            if (squared < nearest[v]) {
              nearest[v] = squared;
              to_[v] = d;
            }
          }
          if (!sampled || chosen < 0) continue;
          const Fvector3d d = Fvector3d{float(i), float(j), float(k)} - positions[chosen];
          // The factor for interface voxels grows from 3 at distance 0 towards 6 far away.
          by_[chosen] =
              by_[chosen] + d * float(value == 100 ? 3 * (2 - std::exp(-least / 150.0)) : 1);
          multiple[chosen]++;
        }
    for (int v = 0; v < n; v++)
      if (multiple[v]) by_[v] = by_[v] / float(multiple[v]);
  }
  // Forces apply up to r = 0.5, so the third iteration always searches. Before that, a vertex
  // searches only if no voxel pulls it and its nearest match is less than 6 away.
  bool force(int s, Fvector3d &shift) const override {
    if (r > 0.5 || (Fvector3dmag(by_[s]) == 0 && Fvector3dmag(to_[s]) < 6)) return false;
    shift = (by_[s] + to_[s]) / 2;
    return true;
  }
  bool fits(int value, int v) const override { return value == valueOf(v); }
  std::vector<int> pulling(int u) const override {
    std::vector<int> all = PlainFit::pulling(u);
    // The neighbours of the linked vertex pull as well, so the smoothing takes both parts into
    // account.
    if (links[u] >= 0) all.insert(all.end(), rows[links[u]].begin(), rows[links[u]].end());
    return all;
  }
  double rate(int) const override { return 0.05f + 0.025 * r; }
  double local(int) const override { return 0.45 * std::exp(-(1 - r) * (1 - r) / 2.0 / 3 / 3); }

  std::vector<Fvector3d> by_, to_;
};

template <class Plain>
void expectRules(const std::string &program, const std::vector<std::string> &arguments,
                 const LinkRules &linkRules, Volume<unsigned char> image) {
  // The literals 10 and 0.8 must agree with max_nbr and stiffness, because the plain fit uses
  // those constants.
  const Outcome outcome =
      run(program, with(arguments, {"-h", "10", "-r", std::to_string(range), "-a", "0.8", "-i",
                                    std::to_string(iterations)}));
  ASSERT_EQ(outcome.status, 0) << outcome.err;
  const MeshVertices model = readMeshVertices(modelVertexFile, max_nbr);
  const MeshParts parts = LabelRegionsInModel(model.neighbours);
  Plain plain;
  plain.positions = model.positions;
  plain.faces = readFaces(modelFaceFile, model);
  plain.rows = model.neighbours;
  plain.sizes = parts.VerNumInTheSameRegionOfCurrentVer;
  plain.links =
      DetermineNewNeighborhoodsForCloseRegions(model.positions, model.neighbours, parts, linkRules)
          .New_nbr_BetweenRegions;
  plain.image = std::move(image);
  // The program leaves one result per iteration. Comparing each of them shows in which iteration
  // the two fits part.
  for (int i = 0; i < iterations; i++) {
    plain.iterate(i);
    const MeshVertices result = readMeshVertices("Tulv.ver.norm.nbr" + std::to_string(i), max_nbr);
    double farthest = 0, way = 0;
    for (int v = 0; v < model.count(); v++) {
      farthest = std::max(farthest, Fvector3dmag(result.positions[v] - plain.positions[v]));
      way = std::max(way, Fvector3dmag(result.positions[v] - model.positions[v]));
    }
    EXPECT_LT(farthest, 1e-3) << program << i;
    // Without this check, the test would also pass if neither fit moved anything.
    EXPECT_GT(way, 0.05) << program << i;
  }
}

}  // namespace

// Compares each program with its simple counterpart. The first model consists of three spheres, two
// of which nearly touch, in a volume with edges of many strengths.
TEST(Fits, FollowTheirRules) {
  WorkingFolder folder;
  // The fixed seed gives the same volume in each run.
  std::mt19937 random(3);
  const Fvector3d centre = {60, 60, 20}, other = {60, 60 + 24.2f, 20}, third = {60, 120, 20};
  const auto edges = makeVolume<unsigned char>(side, side, slices, [&](int k, int i, int j) {
    const Fvector3d p = {float(i), float(j), float(k)};
    const bool surface =
        std::fabs(Fvector3dmag(p - centre) - 14) < 1 || std::fabs(Fvector3dmag(p - other) - 10) < 1;
    return surface ? 70 + random() % 186 : random() % 60;
  });
  writeFile("edges", edges);
  // Each plain fit takes over its image, so the file is read anew for each of them.
  const auto readEdges = [] { return ReadImg<unsigned char>("edges", side, side); };
  const TestMesh small = joined(sphere(3, 0, other, 9), sphere(7, 0, third, 8));
  writeModel(joined(sphere(15, 147, centre, 13), small), max_nbr);
  expectRules<PlainGated>("mesh-fit-gated", {"edges", "edges", "-t"}, {3.3, 10, 2}, readEdges());

  writeModel(joined(sphere(6, 0, centre, 13), small), max_nbr);
  expectRules<PlainKolt>("kolt3D", {"edges", "edges", "-t"}, {3.3, 10, 2}, readEdges());

  // Two balls with the label 150. Only their boundary is used.
  const auto inside = [&](int k, int i, int j) {
    const Fvector3d p = {float(i), float(j), float(k)};
    return Fvector3dmag(p - centre) < 14 || Fvector3dmag(p - other) < 10;
  };
  writeFile("labels", makeVolume<unsigned char>(side, side, slices, [&](int k, int i, int j) {
              return inside(k, i, j) ? 150 : 50;
            }));
  writeFile("unmarked", std::vector<unsigned char>(side * side * slices));
  // Only the plain fit gets this volume; the program must find the boundary in the labels itself.
  // A voxel belongs to it if it is inside and at least one of its six neighbours is not.
  writeFile("boundary", makeVolume<unsigned char>(side, side, slices, [&](int k, int i, int j) {
              return inside(k, i, j) &&
                             !(inside(k - 1, i, j) && inside(k + 1, i, j) && inside(k, i - 1, j) &&
                               inside(k, i + 1, j) && inside(k, i, j - 1) && inside(k, i, j + 1))
                         ? 255
                         : 0;
            }));
  expectRules<PlainLandmarkMesh>("landmark-mesh-fit", {"labels", "unmarked"}, {10.8},
                                 ReadImg<unsigned char>("boundary", side, side));

  // Two boxes that touch. The first box has the smaller row numbers. The interface consists of
  // voxels of the second box.
  writeModel(
      joined(box({41, 42, 11}, {6, 8, 8}, {2, 2, 2}), box({53.7f, 42, 11}, {7, 8, 8}, {2, 2, 2})),
      max_nbr);
  const auto paint = [](int k, int i, int j) {
    const bool painted = k >= 9 && k < 29 && j >= 40 && j < 60 && i >= 40 && i < 70;
    return !painted ? 0 : i < 54 ? 204 : 255;
  };
  writeFile("painting", makeVolume<unsigned char>(side, side, slices, paint));
  writeFile("boundary", makeVolume<unsigned char>(side, side, slices, [&](int k, int i, int j) {
              // This comes before the test for the border, so the whole layer i = 54 gets 100,
              // including its rim. These values must match PlainGland::valueOf().
              if (i == 54 && paint(k, i, j)) return 100;
              const bool atBorder = !paint(k - 1, i, j) || !paint(k + 1, i, j) ||
                                    !paint(k, i - 1, j) || !paint(k, i + 1, j) ||
                                    !paint(k, i, j - 1) || !paint(k, i, j + 1);
              return atBorder ? paint(k, i, j) : 0;
            }));
  expectRules<PlainGland>("gland-surface-fit", {"painting", "-x", "1", "-z", "1"}, {1.2, 3},
                          ReadImg<unsigned char>("boundary", side, side));
}
