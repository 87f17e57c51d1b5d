/*
 * Derives neighbour rows from triangles, walks them ring by ring to find connected parts, and
 * links vertices of parts that lie close together. The part sizes found by the walk tell the
 * linking step which vertices count as foreign. Links start from distance alone; the state of the
 * neighbours then fills gaps and removes strays. Normals and tetrahedron volumes are computed
 * independently, straight from positions.
 */
#include "lib/mesh/mesh_graph.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "lib/mesh/nearest_point.h"
#include "lib/numeric/vector_geometry.h"

NeighbourRows Determine_nbr(const Faces &faces, int vertices) {
  std::vector<std::vector<int>> lists(vertices);
  std::vector<int> triangles(vertices);
  for (const Ivector3d &face : faces) {
    const int corners[] = {face.x, face.y, face.z};
    for (int v : corners) {
      triangles[v]++;
      for (int u : corners)
        if (u != v && std::find(lists[v].begin(), lists[v].end(), u) == lists[v].end())
          lists[v].push_back(u);
    }
  }
  size_t slots = 0;
  // The row length covers the longest list, so append below always finds a free slot. A vertex at
  // the border of an open mesh with 2 triangles and 3 neighbours needs 3 slots.
  for (int v = 0; v < vertices; v++)
    slots = std::max({slots, size_t(triangles[v]), lists[v].size()});
  NeighbourRows neighbours(vertices, int(slots));
  for (int v = 0; v < vertices; v++)
    for (int u : lists[v]) neighbours.append(v, u);
  return neighbours;
}

void RingWalk::start(int centre) {
  centre_ = marks_[centre] = centre;
  vertices_ = {centre};
  ringStarts_ = {0, 1};
}

void RingWalk::collect(int vertex) {
  if (marks_[vertex] == centre_) return;
  marks_[vertex] = centre_;
  vertices_.push_back(vertex);
}

int RingWalk::recurse_curvature() {
  // The last entry of ringStarts_ is the end of the newest ring. From {0, 1}, a centre with 6
  // neighbours gives {0, 1, 7} and returns 6. `end` is fixed before the loop, so vertices
  // collected now are not expanded until the next call. Indices are used because collect may
  // reallocate vertices_.
  const int begin = ringStarts_[rings() - 1], end = ringStarts_.back();
  for (int i = begin; i < end; i++) {
    const int vertex = vertices_[i];
    for (int neighbour : neighbours_[vertex]) collect(neighbour);
    if (partners_ && (*partners_)[vertex] >= 0) collect((*partners_)[vertex]);
  }
  ringStarts_.push_back(int(vertices_.size()));
  return int(vertices_.size()) - end;
}

MeshParts LabelRegionsInModel(const NeighbourRows &neighbours) {
  MeshParts parts;
  std::vector<int> &sizes = parts.VerNumInTheSameRegionOfCurrentVer;
  sizes.assign(neighbours.vertices(), -1);
  RingWalk walk(neighbours);
  for (int v = 0; v < neighbours.vertices(); v++) {
    // A positive size means that an earlier walk reached this vertex. This relies on mutual
    // neighbours; a one-way link would let a later walk overwrite sizes.
    if (sizes[v] > 0) continue;
    walk.start(v);
    // The call does all the work; an empty ring means that the part is complete.
    while (walk.recurse_curvature() > 0) {
    }
    for (int u : walk.vertices()) sizes[u] = int(walk.vertices().size());
  }

  std::vector<int> &known = parts.VerNumInRegion;
  for (int size : sizes) {
    if (std::find(known.begin(), known.end(), size) != known.end()) continue;
    printf("%sVerNumInRegion[%d]=%d\n", known.empty() ? "\n\n\n" : "", int(known.size()), size);
    known.push_back(size);
  }
  printf("%d regions in this model!!!\n\n\n", int(known.size()));
  return parts;
}

namespace {

// Finds the nearest vertex that belongs to another part.
class OtherParts {
 public:
  OtherParts(const std::vector<Fvector3d> &positions, const std::vector<int> &partSizes,
             float zScale)
      : positions_(positions), partSizes_(partSizes), zScale_(zScale), tree_(scaled()) {}

  NearestPoints::Found nearest(int vertex, double reach = NearestPoints::anywhere) const {
    // The tree searches in scaled coordinates, but this function supplies the distance. It also
    // rules out the vertex's own part, where the vertex itself would be nearest.
    return tree_.nearest(scaled(vertex), reach, [&](int other) {
      return partSizes_[other] == partSizes_[vertex] ? NearestPoints::anywhere
                                                     : distance(vertex, other);
    });
  }

 private:
  Fvector3d scaled(int vertex) const {
    const Fvector3d &p = positions_[vertex];
    return {p.x, p.y, p.z * zScale_};
  }
  std::vector<Fvector3d> scaled() const {
    std::vector<Fvector3d> points;
    for (int v = 0; v < int(positions_.size()); v++) points.push_back(scaled(v));
    return points;
  }
  // Rounded to single precision, because the rounding decides which vertices tie for nearest.
  float distance(int a, int b) const {
    const Fvector3d d = positions_[a] - positions_[b];
    const double x = d.x, y = d.y, z = double(zScale_) * d.z;
    return float(std::sqrt(x * x + y * y + z * z));
  }

  const std::vector<Fvector3d> &positions_;
  const std::vector<int> &partSizes_;
  const float zScale_;
  // Must be declared last: scaled() reads positions_ and zScale_ while the tree is built.
  const NearestPoints tree_;
};

}  // namespace

PartLinks DetermineNewNeighborhoodsForCloseRegions(const std::vector<Fvector3d> &positions,
                                                   const NeighbourRows &neighbours,
                                                   const MeshParts &parts, const LinkRules &rules) {
  const int vertices = neighbours.vertices();
  const OtherParts others(positions, parts.VerNumInTheSameRegionOfCurrentVer, rules.zScale);
  PartLinks links;
  std::vector<int> &link = links.New_nbr_BetweenRegions;
  link.assign(vertices, PartLinks::none);
  int linked = 0;
  if (parts.VerNumInRegion.size() > 1)
    for (int v = 0; v < vertices; v++) {
      const NearestPoints::Found found = others.nearest(v, rules.distance);
      if (found.distance >= rules.distance) continue;
      link[v] = found.index;
      linked++;
    }
  printf("\n\n%s=%d\n\n", rules.summary, linked);

  std::vector<char> droppedNow(vertices);
  // Counting vertices dropped in the current pass as linked makes each decision depend on the
  // links at the start of that pass. Otherwise one removal could set off the next in the same
  // pass.
  auto linkedNeighbours = [&](int v) {
    int count = 0;
    for (int u : neighbours[v]) count += link[u] >= 0 || droppedNow[u];
    return count;
  };
  // New links count at once, so a fill can spread within a pass. Of 6 neighbours, 4 must be
  // linked; of 5, 3 are enough, as 5 / 2 is 2.
  for (int pass = 0; pass < rules.fillPasses; pass++)
    for (int v = 0; v < vertices; v++)
      if (link[v] < 0 && linkedNeighbours(v) > neighbours[v].size() / 2)
        link[v] = others.nearest(v).index;
  for (int pass = 0; pass < rules.dropPasses; pass++) {
    droppedNow.assign(vertices, false);
    for (int v = 0; v < vertices; v++)
      if (link[v] >= 0 && linkedNeighbours(v) < neighbours[v].size() - 1) {
        link[v] = PartLinks::dropped;
        droppedNow[v] = true;
      }
  }
  droppedNow.assign(vertices, false);

  links.Back_New_nbr_BetweenRegions.assign(vertices, PartLinks::none);
  // Several vertices can share a partner, and the highest index wins: if 3 and 9 both link to 20,
  // entry 20 becomes 9.
  for (int v = 0; v < vertices; v++)
    if (link[v] >= 0) links.Back_New_nbr_BetweenRegions[link[v]] = v;
  for (int v = 0; v < vertices; v++)
    if (link[v] < 0 && linkedNeighbours(v) == neighbours[v].size() - 1)
      printf("%s%4d\n", rules.gap, v);
  return links;
}

std::vector<Fvector3d> find_norms_byFaces(const std::vector<Fvector3d> &positions,
                                          const Faces &faces) {
  std::vector<Fvector3d> normals(positions.size());
  for (const auto &[a, b, c] : faces) {
    const Fvector3d n = crossProduct(positions[b] - positions[a], positions[c] - positions[a]);
    // Unit length gives each face the same weight, whatever its area. The negative divisor below
    // then turns the sum around.
    const Fvector3d unit = dividedByLength(n, Fvector3dmag(n));
    for (int corner : {a, b, c}) normals[corner] = normals[corner] + unit;
  }
  for (Fvector3d &n : normals) n = dividedByLength(n, -Fvector3dmag(n));
  return normals;
}

double VolumeOFspaceByFourPoints(const Fvector3d &a, const Fvector3d &b, const Fvector3d &c,
                                 const Fvector3d &d) {
  // Converts to double before subtracting, so the differences are not rounded to float. With a at
  // the origin and b, c, d at 1 on the x, y and z axes, the result is 1.
  auto edge = [&](const Fvector3d &p) {
    return Dvector3d{double(p.x) - a.x, double(p.y) - a.y, double(p.z) - a.z};
  };
  const Dvector3d u = edge(b), v = edge(c), w = edge(d);
  return u.x * (v.y * w.z - v.z * w.y) - v.x * (u.y * w.z - u.z * w.y) +
         w.x * (u.y * v.z - u.z * v.y);
}
