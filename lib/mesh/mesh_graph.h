// A mesh as a graph: walks ring by ring, connected parts, links between parts that lie close
// together, and the normals.
#pragma once

#include <cmath>
#include <string>
#include <vector>

#include "lib/mesh/mesh_files.h"

// The neighbour rows of a mesh that has only faces, listed triangle by triangle. They get as many
// slots as the busiest vertex has triangles, or neighbours where the mesh has a border.
NeighbourRows Determine_nbr(const Faces &faces, int vertices);

// Breadth-first walks. A vertex belongs to the current walk when its mark is the centre's index, so
// nothing is cleared between walks; start with another object to begin with no marks (-1).
class RingWalk {
 public:
  // With partners, the walk also crosses from a vertex to its partner, when it has one (>= 0).
  explicit RingWalk(const NeighbourRows &neighbours, const std::vector<int> *partners = nullptr)
      : neighbours_(neighbours), partners_(partners), marks_(neighbours.vertices(), -1) {}

  // Ring 0 is the centre alone.
  void start(int centre);
  // Collects the next ring, and returns how many vertices it has.
  int recurse_curvature();

  // All vertices so far, ring after ring, each ring in the order in which it was collected.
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

// How much a ring moves when its centre does.
inline float ExpWeight(int ring, int rings) {
  return float(std::exp(-double(ring) * ring / (3.0 * rings)));
}

// Connected parts are told apart by their vertex counts alone: two of one size count as one.
struct MeshParts {
  std::vector<int> VerNumInTheSameRegionOfCurrentVer;  // for each vertex the size of its part
  std::vector<int> VerNumInRegion;                     // the sizes, in order of first appearance
};
// Prints the sizes, too.
MeshParts LabelRegionsInModel(const NeighbourRows &neighbours);

// A vertex that lies close to another part is linked to the nearest vertex there.
struct PartLinks {
  static constexpr int none = -1000, dropped = -10000;
  std::vector<int> New_nbr_BetweenRegions;       // for each vertex its partner, or below 0
  std::vector<int> Back_New_nbr_BetweenRegions;  // the last vertex that has this one as partner
};
struct LinkRules {
  double distance;     // partners are nearer than this
  int fillPasses = 0;  // a vertex gets a partner when more than half of its neighbours have one
  int dropPasses = 0;  // and loses it when two or more of its neighbours have none
  float zScale = 1;    // slices are that much farther apart than rows
  const char *summary = "Total num";
  const char *gap = "";  // in front of a vertex without a partner among vertices with one
};
// Links over up to 3.3 voxels, in 10 passes that fill gaps and 2 that drop stray links.
constexpr LinkRules smoothLinks = {3.3, 10, 2};
PartLinks DetermineNewNeighborhoodsForCloseRegions(const std::vector<Fvector3d> &positions,
                                                   const NeighbourRows &neighbours,
                                                   const MeshParts &parts, const LinkRules &rules);

// Unit normals, against the winding of the faces; a vertex without a direction gets 0.
std::vector<Fvector3d> find_norms_byFaces(const std::vector<Fvector3d> &positions,
                                          const Faces &faces);

// Six times the volume of a tetrahedron, above 0 when b, c, d run clockwise as seen from a.
double VolumeOFspaceByFourPoints(const Fvector3d &a, const Fvector3d &b, const Fvector3d &c,
                                 const Fvector3d &d);
