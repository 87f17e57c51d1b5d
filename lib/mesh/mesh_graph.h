// Meshes as graphs: rings of neighbours around a vertex, connected parts, links between parts that
// are close together, and normals.
#pragma once

#include <cmath>
#include <string>
#include <vector>

#include "lib/mesh/mesh_files.h"

// Builds the neighbour rows from the faces. Neighbours are listed in the order in which they appear
// in the faces. max_nbr becomes the largest number of triangles or neighbours of any vertex.
NeighbourRows Determine_nbr(const Faces &faces, int vertices);

// Collects the rings of neighbours around a vertex by breadth-first search. The mark of a vertex is
// the centre of the last walk that reached it, or -1, so marks need not be cleared between walks.
// Each vertex can therefore be the centre of only one walk.
class RingWalk {
 public:
  // If `partners` is given, a vertex's partner (>= 0 if it has one) is treated as one of its
  // neighbours.
  explicit RingWalk(const NeighbourRows &neighbours, const std::vector<int> *partners = nullptr)
      : neighbours_(neighbours), partners_(partners), marks_(neighbours.vertices(), -1) {}

  // Ring 0 is the centre alone.
  void start(int centre);
  // Collects the next ring and returns its number of vertices.
  int recurse_curvature();

  // All vertices collected so far, ring by ring.
  const std::vector<int> &vertices() const { return vertices_; }
  int rings() const { return int(ringStarts_.size()) - 1; }
  int ringStart(int ring) const { return ringStarts_[ring]; }
  int ringSize(int ring) const { return ringStarts_[ring + 1] - ringStarts_[ring]; }
  int mark(int vertex) const { return marks_[vertex]; }

 private:
  void collect(int vertex);

  const NeighbourRows &neighbours_;
  const std::vector<int> *partners_;
  std::vector<int> marks_, vertices_, ringStarts_;
  int centre_ = -1;
};

// Fraction of a vertex's displacement that is applied to a ring of its neighbours.
inline float ExpWeight(int ring, int rings) {
  return float(std::exp(-double(ring) * ring / (3.0 * rings)));
}

// Connected parts are identified by their number of vertices. Parts of the same size are therefore
// treated as one.
struct MeshParts {
  std::vector<int> VerNumInTheSameRegionOfCurrentVer;  // per vertex: the size of its part
  std::vector<int> VerNumInRegion;  // the different sizes, in order of first appearance
};
// Finds the connected parts and prints their sizes.
MeshParts LabelRegionsInModel(const NeighbourRows &neighbours);

// Links between parts. A vertex close to another part has the nearest vertex of that part as its
// partner.
struct PartLinks {
  static constexpr int none = -1000, dropped = -10000;
  std::vector<int> New_nbr_BetweenRegions;  // per vertex: its partner, or `none` or `dropped`
  // Per vertex v: the last vertex that has v as its partner, or `none`.
  std::vector<int> Back_New_nbr_BetweenRegions;
};
struct LinkRules {
  double distance;  // in voxels; vertices closer than this to another part are linked
  // Number of passes that link a vertex, at any distance, if more than half of its neighbours are
  // linked.
  int fillPasses = 0;
  // Number of passes that unlink a vertex if two or more of its neighbours are not linked.
  int dropPasses = 0;
  float zScale = 1;                   // slice spacing divided by voxel width
  const char *summary = "Total num";  // printed before the number of links made by `distance`
  // Text printed before the index of an unlinked vertex if all but one of its neighbours are
  // linked.
  const char *gap = "";
};
// Links vertices of different parts that are less than 3.3 voxels apart. 10 passes then fill gaps,
// and 2 remove stray links.
constexpr LinkRules smoothLinks = {3.3, 10, 2};
PartLinks DetermineNewNeighborhoodsForCloseRegions(const std::vector<Fvector3d> &positions,
                                                   const NeighbourRows &neighbours,
                                                   const MeshParts &parts, const LinkRules &rules);

// Computes a unit normal for each vertex from its faces. The normal of a face (a, b, c) is opposite
// to (b - a) x (c - a), so it points inward if that cross product points outward. A vertex gets (0,
// 0, 0) if the normals of its faces cancel out.
std::vector<Fvector3d> find_norms_byFaces(const std::vector<Fvector3d> &positions,
                                          const Faces &faces);

// Six times the volume of a tetrahedron. Positive if b, c, d are in clockwise order as seen from a.
double VolumeOFspaceByFourPoints(const Fvector3d &a, const Fvector3d &b, const Fvector3d &c,
                                 const Fvector3d &d);
