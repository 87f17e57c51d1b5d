// Forces with which landmarks pull on the vertices near them.
#pragma once

#include <map>
#include <vector>

#include "lib/mesh/nearest_point.h"
#include "lib/volume/volume.h"

// Every landmark and every vertex has a kind. Landmarks only pull on vertices of the same kind.
struct Landmarks {
  std::vector<Fvector3d> points;
  std::vector<unsigned char> kinds;
  int count() const { return int(points.size()); }
  void add(const Fvector3d &point, unsigned char kind = 0) {
    points.push_back(point);
    kinds.push_back(kind);
  }
};

// Returns one landmark per non-zero voxel, slice by slice and row by row. Prints their number.
Landmarks Stack3DlandmarksTO1D(const Volume<unsigned char> &image);

// The forces on the vertices, with one entry per vertex.
struct LandmarkForces {
  explicit LandmarkForces(int vertices)
      : forceByLandmarks(vertices), forceToLandmarks(vertices), multiple(vertices) {}

  std::vector<Fvector3d> forceByLandmarks;  // mean force of the landmarks that pull on the vertex
  std::vector<Fvector3d> forceToLandmarks;  // displacement from the vertex to the nearest landmark
  std::vector<int> multiple;                // number of landmarks that pull on the vertex
};

// Distances are compared as squares in single precision. Ties go to the first point.
inline float squaredLength(const Fvector3d &d) {
  return d.x * d.x + d.y * d.y + d.z * d.z;
}

inline bool isZero(const Fvector3d &force) {
  return force.x == 0 && force.y == 0 && force.z == 0;
}

struct PairingRules {
  float beyond;  // the squared distance of a pair must be smaller than this
  int step = 1;  // only every step-th vertex is used
};

// Finds the nearest point of the same kind, for many points in parallel.
class PointsByKind {
 public:
  // Uses only every step-th point.
  PointsByKind(const std::vector<Fvector3d> &points, const std::vector<unsigned char> &kinds,
               int step = 1);
  explicit PointsByKind(const Landmarks &landmarks)
      : PointsByKind(landmarks.points, landmarks.kinds) {}

  // Finds the nearest point for every step-th point of `from`; the other entries have the index -1.
  // `beyond` is the square of the largest distance searched.
  std::vector<NearestPoints::Found> nearestTo(const std::vector<Fvector3d> &from,
                                              const std::vector<unsigned char> &kinds, int step,
                                              float beyond) const;

  const Fvector3d &operator[](int index) const { return points_[index]; }

 private:
  std::vector<Fvector3d> points_;
  std::map<unsigned char, NearestPoints> ofKind_;
};

struct EqualWeights {
  float operator()(const Fvector3d &, unsigned char) const { return 1; }
};

// Sets forceByLandmarks and `multiple`. Every landmark pulls on the nearest vertex of its kind with
// a force of weight(d, kind) * d, where d is the displacement from the vertex to the landmark.
template <class Weight = EqualWeights>
void SearchTheNearestVertexForEachLandmark(LandmarkForces &forces,
                                           const std::vector<Fvector3d> &positions,
                                           const std::vector<unsigned char> &kinds,
                                           const Landmarks &landmarks, const PairingRules &rules,
                                           Weight weight = {}) {
  forces.forceByLandmarks.assign(positions.size(), {0, 0, 0});
  forces.multiple.assign(positions.size(), 0);
  const std::vector<NearestPoints::Found> nearest =
      PointsByKind(positions, kinds, rules.step)
          .nearestTo(landmarks.points, landmarks.kinds, 1, rules.beyond);
  for (int l = 0; l < landmarks.count(); l++) {
    const Fvector3d &landmark = landmarks.points[l];
    const NearestPoints::Found &found = nearest[l];
    if (!(found.distance < rules.beyond)) continue;
    const Fvector3d way = landmark - positions[found.index];
    Fvector3d &force = forces.forceByLandmarks[found.index];
    force = force + way * weight(way, landmarks.kinds[l]);
    forces.multiple[found.index]++;
  }
  for (size_t v = 0; v < positions.size(); v++)
    if (forces.multiple[v] > 0)
      forces.forceByLandmarks[v] = forces.forceByLandmarks[v] / float(forces.multiple[v]);
}

// Sets forceToLandmarks. If a vertex has no landmark in range, its force is 0 and
// reportNone(vertex) is called.
template <class ReportNone>
void SearchTheNearestLandmarkForEachVertex(LandmarkForces &forces,
                                           const std::vector<Fvector3d> &positions,
                                           const std::vector<unsigned char> &kinds,
                                           const PointsByKind &landmarks, const PairingRules &rules,
                                           ReportNone reportNone) {
  const std::vector<NearestPoints::Found> nearest =
      landmarks.nearestTo(positions, kinds, rules.step, rules.beyond);
  for (int v = 0; v < int(positions.size()); v += rules.step) {
    const NearestPoints::Found &found = nearest[v];
    const bool near = found.distance < rules.beyond;
    if (!near) reportNone(v);
    forces.forceToLandmarks[v] = near ? landmarks[found.index] - positions[v] : Fvector3d{0, 0, 0};
  }
}
void printWithoutLandmark(int vertex);

// Moves the centre of the model to that of the landmarks. Does nothing if there are no landmarks.
void MoveModel2CenterOfSubject(std::vector<Fvector3d> &positions, const Landmarks &landmarks);
