// The voxels that attract the vertices of a surface, and how well a position matches them.
#pragma once

#include <cmath>
#include <vector>

#include "lib/numeric/vector_geometry.h"
#include "lib/volume/neighbourhood.h"
#include "lib/volume/trilinear.h"

// Every vertex has a kind. Bit k of a voxel is set if the voxel attracts vertices of kind k. The
// voxels are stored in the order in which they are searched: the slice index changes fastest.
class Targets {
 public:
  static constexpr int mostKinds = 3;
  // `keeping`: a surface that reaches this voxel stays near it. `taken`: the surface has reached
  // this voxel.
  static constexpr unsigned char keeping = 64, taken = 128;

  // bitsOf(slice, row, column) returns the bits of a voxel.
  template <class BitsOf>
  Targets(int rows, int columns, int slices, BitsOf bitsOf) : bits_(columns, slices, rows) {
#pragma omp parallel for
    for (int i = 0; i < rows; i++)
      for (int k = 0; k < slices; k++)
        for (int j = 0; j < columns; j++) bits_[i][j][k] = bitsOf(k, i, j);
  }

  int rows() const {
    return bits_.slices();
  }
  int columns() const {
    return bits_.rows();
  }
  int slices() const {
    return bits_.columns();
  }
  const unsigned char *line(int row, int column) const {
    return bits_[row][column];
  }
  bool contains(const Fvector3d &p) const {
    return truncatedVoxel(bits_, p.y, p.z, p.x);
  }
  // at() truncates the position to a voxel, atNearest() rounds it. Both return the bits of that
  // voxel, or 0 outside the volume.
  unsigned char at(const Fvector3d &p) const {
    const unsigned char *bits = truncatedVoxel(bits_, p.y, p.z, p.x);
    return bits ? *bits : 0;
  }
  unsigned char atNearest(const Fvector3d &p) const {
    const unsigned char *bits = nearestVoxel(bits_, {p.y, p.z, p.x});
    return bits ? *bits : 0;
  }

  // Marks `keeping` voxels as taken if a vertex is at most `halfWidth` voxels away along each axis.
  void DetermineSurfaceLocatingOnImageEdges(const std::vector<Fvector3d> &positions, int halfWidth);

 private:
  Volume<unsigned char> bits_;
};

// Caches scores that depend only on the voxel to which a point is truncated. Several threads can
// use the cache at the same time.
class ScoresByVoxel {
 public:
  // `radius` is the radius of the neighbourhood on which the scores depend.
  ScoresByVoxel(const Targets &targets, int radius) : radius_(radius) {
    for (int kind = 0; kind < Targets::mostKinds; kind++)
      tables_.emplace_back(targets.columns(), targets.slices(), targets.rows());
  }

  // Returns the score of p, if possible from the cache. If rounding could put p + offset and
  // (truncated p) + offset into different voxels, the score is computed for p itself and not
  // cached.
  template <class Score>
  float get(const Fvector3d &p, int kind, Score score) {
    Volume<float> &table = tables_[kind];
    if (!(regular(p.x, table.slices()) && regular(p.y, table.rows()) &&
          regular(p.z, table.columns())))
      return score(p);
    const int i = int(p.x), j = int(p.y), k = int(p.z);
    float &entry = table[i][j][k];
    float known;
#pragma omp atomic read
    known = entry;
    if (known == 0) {
      const float computed = score({float(i), float(j), float(k)});
      known = computed == 0 ? zero : computed;
#pragma omp atomic write
      entry = known;
    }
    return known == zero ? 0 : known;
  }

 private:
  static constexpr float zero = -1;  // stored for a score of 0, because 0 means not computed yet

  bool regular(float coordinate, int n) const {
    return coordinate >= radius_ && coordinate < std::min(n, 1000) &&
           coordinate - int(coordinate) <= 0.9999f;
  }

  int radius_;
  std::vector<Volume<float>> tables_;
};

// Prints a warning if vertices lie outside the volume, where nothing attracts them.
void warnAboutOutside(const std::vector<Fvector3d> &vertices, const Targets &targets,
                      const char *advice);

// How evenly the voxels that match a vertex are distributed around a point: 1 if they are balanced,
// 0 if there are none.
class BallDegrees {
 public:
  // `ownVoxelCountsMore`: the point's own voxel has as much weight as a third of the ball.
  BallDegrees(const Targets &targets, int radius, bool ownVoxelCountsMore = false)
      : targets_(targets),
        radius_(radius),
        ball_(calculate_hood_special(radius)),
        headStart_(ownVoxelCountsMore ? int(ball_.size()) / 3 : 0),
        known_(targets, radius) {}

  int radius() const { return radius_; }
  float operator()(const Fvector3d &point, int kind) {
    return known_.get(point, kind, [&](const Fvector3d &p) {
      const int bit = 1 << kind;
      int found = targets_.at(p) & bit ? headStart_ : 0;
      Fvector3d sum = {0, 0, 0};
      for (const Fvector3d &offset : ball_)
        if (targets_.at(p + offset) & bit) {
          found++;
          sum = sum + offset;
        }
      return balance(sum, found, radius_);
    });
  }

  static float balance(const Fvector3d &sum, int found, int radius) {
    return found == 0 ? 0 : float(1 - Fvector3dmag(sum / float(radius * found)));
  }

 private:
  const Targets &targets_;
  int radius_;
  std::vector<Fvector3d> ball_;
  int headStart_;
  ScoresByVoxel known_;
};
