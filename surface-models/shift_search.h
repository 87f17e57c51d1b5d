// Finds the shift with which a vertex and its neighbourhood best match the target voxels.
#pragma once

#include "lib/numeric/vector_geometry.h"
#include "surface-models/fit_rules.h"

// Tries the shifts on a grid around one vertex and returns the one with which its neighbourhood
// scores highest on the target voxels. find first has collect copy the sampled vertices, ring
// weights and reference tetrahedra from the walk, then goes through the places on the three axes.
// A candidate must pass the voxel tests, the rules and keepsShape before score adds up its
// degrees. The vectors are working storage that collect fills and the later steps read, so collect
// has to run first. Moving the vertices is left to the caller.
template <class Rules>
class ShiftSearch {
 public:
  // Stays at degree 0 and a zero shift if no candidate scores above 0.
  struct Found {
    float degree = 0;
    Fvector3d shift = {0, 0, 0};
  };

  ShiftSearch(Rules &rules, const Step &step, const Schedule &schedule)
      : rules_(rules), step_(step), schedule_(schedule) {}

  // Ties go to the first shift, so the result depends on the order in which shifts are tried.
  Found find(const RingWalk &walk, int rings) {
    const int vertex = walk.vertices()[0], bit = 1 << rules_.kinds[vertex];
    const Fvector3d &position = rules_.surface.mesh.positions[vertex];
    const Fvector3d &normal = rules_.surface.mesh.normals[vertex];
    collect(walk, rings);
    const std::vector<Place> rows = placesFrom(position.x, rules_.targets.rows()),
                             columns = placesFrom(position.y, rules_.targets.columns()),
                             slices = placesFrom(position.z, rules_.targets.slices());
    Found best;
    float leastCost = 10000;
    for (const Place &row : rows)
      for (const Place &column : columns) {
        const unsigned char *line = rules_.targets.line(row.index, column.index);
        for (const Place &slice : slices) {
          const unsigned char bits = line[slice.index];
          if (!(bits & bit)) continue;
          const Fvector3d shift = {row.shift, column.shift, slice.shift};
          // A voxel that the surface has already reached can still hold a vertex close to it, but
          // does not attract one from beyond keepReach.
          if ((bits & Targets::taken) && !isSmall(shift)) continue;
          if (!rules_.admits(shift, normal, step_.shift())) continue;
          for (size_t ring = 0; ring < weights_.size(); ring++)
            ringShifts_[ring] = shift * weights_[ring];
          if (!keepsShape(position)) continue;
          float cost = 0;
          const float degree = score(int(walk.vertices().size()), leastCost, cost);
          // Written this way round, the test also refuses a degree that is not a number.
          if (!(degree > best.degree)) continue;
          best = {degree, shift};
          leastCost = cost;
        }
      }
    return best;
  }

 private:
  // A shift along one axis and the index of the voxel it leads to.
  struct Place {
    float shift;
    int index;
  };
  // The tetrahedron formed by the vertex and three vertices of one ring. Changes in its volume
  // measure how much a shift changes the local shape.
  struct Level {
    int ring;
    Fvector3d corners[3];
    double volume;
  };
  struct Entry {
    Fvector3d position;
    int ring, kind;
  };

  // Steps by incre, which must be positive or the loop would not end. With coordinate 2.5, n = 10,
  // a largest shift of 4 and incre 2, the shift -4 leads to -1.5 and is dropped; the others lead
  // to voxels 0, 2, 4 and 6.
  std::vector<Place> placesFrom(float coordinate, int n) const {
    std::vector<Place> places;
    for (long long shift = -step_.shift(); shift <= step_.shift(); shift += schedule_.incre) {
      const float moved = coordinate + float(shift);
      if (moved > -1 && moved < n) places.push_back({float(shift), int(moved)});
    }
    return places;
  }

  void collect(const RingWalk &walk, int rings) {
    const MeshVertices &mesh = rules_.surface.mesh;
    const std::vector<int> &vertices = walk.vertices();
    if (!Rules::fixedRings && rings >= 100) printf("\n\n\n\nWatch here!!!\n\n");
    weights_.clear();
    levels_.clear();
    entries_.clear();
    for (int ring = 0; ring < walk.rings() && walk.ringSize(ring) > 0; ring++) {
      weights_.push_back(ExpWeight(ring, rings));
      const int first = walk.ringStart(ring), size = walk.ringSize(ring);
      // The index runs through the whole walk and does not restart at each ring. With STEPNBR 3
      // and rings of 1, 6 and 12 vertices, the entries are 0, 3, 6, 9, 12, 15 and 18.
      for (int i = first; i < first + size; i++)
        if (i % schedule_.STEPNBR == 0)
          entries_.push_back({mesh.positions[vertices[i]], ring, rules_.kinds[vertices[i]]});
      if (ring == 0 || ring >= rings) continue;
      Level level = {ring, {}, 0};
      // Spreads the corners around the ring: with 8 vertices they are numbers 0, 2 and 5. A ring
      // of one or two vertices repeats a corner, so its volume is 0.
      for (int l = 0; l < 3; l++) level.corners[l] = mesh.positions[vertices[first + l * size / 3]];
      level.volume = VolumeOFspaceByFourPoints(mesh.positions[vertices[0]], level.corners[0],
                                               level.corners[1], level.corners[2]);
      if (level.volume == 0 && rules_.headingWithoutVolume()) {
        level.volume = 1;
        printf("%sPnumSmLvl[%d]=%d: ", rules_.headingWithoutVolume(), ring, size);
        for (const Fvector3d &p :
             {mesh.positions[vertices[0]], level.corners[0], level.corners[1], level.corners[2]})
          printf("(%f,%f,%f)  ", p.x, p.y, p.z);
        printf("\n");
      }
      levels_.push_back(level);
    }
    ringShifts_.resize(weights_.size());
    // Rings that the walk could not supply still count in this divisor. If it is 0, there are no
    // levels either, so nothing is divided by it.
    levelsAsked_ = rings - 1;
  }

  // Tests a cube, borders included, not a ball: with keepReach 2, the shift (2, 2, 2) is small.
  bool isSmall(const Fvector3d &shift) const {
    return std::fabs(shift.x) <= Rules::keepReach && std::fabs(shift.y) <= Rules::keepReach &&
           std::fabs(shift.z) <= Rules::keepReach;
  }

  // Whether the shift preserves the local shape well enough. Returns false if the change is not a
  // number, as happens in a flat neighbourhood.
  bool keepsShape(const Fvector3d &position) const {
    const float most = rules_.settings.Affine_Degree;
    const Fvector3d centre = position + ringShifts_[0];
    float change = 0;
    // A change that is not a number passes the test inside the loop and stays in the sum, so the
    // comparison after the loop rejects it.
    for (const Level &level : levels_) {
      const Fvector3d &shift = ringShifts_[level.ring];
      const double volume = VolumeOFspaceByFourPoints(
          centre, level.corners[0] + shift, level.corners[1] + shift, level.corners[2] + shift);
      change += rules_.shapeChange(level.volume, volume) / levelsAsked_;
      if (change >= most) return false;
    }
    return change < most;
  }

  // The cost approximates the mean of 1 - degree over all vertices. With 40 vertices and STEPNBR
  // 4, ten entries of degree 0.5 add 0.05 each, 0.5 in total. Once it exceeds the cost of the best
  // shift so far, the rest is skipped and the total stays incomplete.
  float score(int count, float leastCost, float &cost) const {
    float total = 0;
    for (const Entry &entry : entries_) {
      const float degree = rules_.degree(entry.position + ringShifts_[entry.ring], entry.kind);
      if (Rules::boundsCost) {
        cost += (1 - degree) / count * schedule_.STEPNBR;
        if (cost > leastCost) break;
      }
      total += degree;
    }
    return rules_.score(total, count, schedule_.STEPNBR);
  }

  Rules &rules_;
  const Step step_;
  const Schedule schedule_;
  std::vector<float> weights_;  // one per ring
  std::vector<Fvector3d> ringShifts_;
  std::vector<Level> levels_;
  std::vector<Entry> entries_;
  int levelsAsked_ = 0;
};
