// Where the vertices of a surface may come to lie, and how well they would lie there.
#pragma once

#include <cmath>
#include <vector>

#include "lib/numeric/vector_geometry.h"
#include "lib/volume/neighbourhood.h"
#include "lib/volume/trilinear.h"

// Vertices are of a few kinds, and bit k of a voxel tells whether it suits those of kind k. The
// voxels stand in the order in which searches try them: slices innermost.
class Targets {
 public:
  static constexpr int mostKinds = 3;
  // Voxels that keep their surface near once one lies there, and those where one lies.
  static constexpr unsigned char keeping = 64, taken = 128;

  // bitsOf(slice, row, column)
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
  // 0 outside.
  unsigned char at(const Fvector3d &p) const {
    const unsigned char *bits = truncatedVoxel(bits_, p.y, p.z, p.x);
    return bits ? *bits : 0;
  }
  unsigned char atNearest(const Fvector3d &p) const {
    const unsigned char *bits = nearestVoxel(bits_, {p.y, p.z, p.x});
    return bits ? *bits : 0;
  }

  // Marks as taken what keeps its surface and lies in a cube of this half width around a vertex.
  void DetermineSurfaceLocatingOnImageEdges(const std::vector<Fvector3d> &positions, int halfWidth);

 private:
  Volume<unsigned char> bits_;
};

// Scores of points that depend on nothing but the voxel beneath them, each computed once. It serves
// several threads.
class ScoresByVoxel {
 public:
  // For points whose surroundings within the radius count.
  ScoresByVoxel(const Targets &targets, int radius) : radius_(radius) {
    for (int kind = 0; kind < Targets::mostKinds; kind++)
      tables_.emplace_back(targets.columns(), targets.slices(), targets.rows());
  }

  // score(point) is asked for the point itself where the rounding of point + offset could lead to
  // another voxel than that of voxel + offset.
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
  static constexpr float zero = -1;  // 0 stands for what is not known yet

  bool regular(float coordinate, int n) const {
    return coordinate >= radius_ && coordinate < std::min(n, 1000) &&
           coordinate - int(coordinate) <= 0.9999f;
  }

  int radius_;
  std::vector<Volume<float>> tables_;
};

// How evenly the voxels that suit a vertex lie around a point: 1 when they balance, 0 without any.
class BallDegrees {
 public:
  // `ownVoxelCountsMore`: as much as a third of the ball, found in its middle.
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
