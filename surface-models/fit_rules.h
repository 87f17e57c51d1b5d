// What the fitting programs decide for themselves in a step of the fit.
#pragma once

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <optional>

#include "lib/volume/voxel_value.h"
#include "surface-models/fit_settings.h"
#include "surface-models/surface.h"
#include "surface-models/targets.h"

struct Step {
  int range;    // of the search, in voxels: twice the largest shift
  float ratio;  // of the iterations that are done
  int shift() const { return range / 2; }
};

struct Schedule {
  int incre;        // between two shifts that are tried
  int maxLevel;     // rings around a vertex that move with it
  int searchedNum;  // so many vertices are visited in any case
  int t;            // the level of the ball in which suitable voxels are looked for
  int STEPNBR = 0;  // every so many vertices of a neighbourhood count
};

struct Visit {
  int vertex, place;  // and its place in the sweep
  int mark;           // the last visited vertex in whose neighbourhood it was, or -1
  int visited;        // vertices so far
};

// The rules of a program are a final class, so that they are compiled into the loops.
class FitRules {
 public:
  // In which a movement is computed. rate(vertex, step), the share of it that is made, has this
  // type.
  using Real = float;
  static constexpr bool searches = false;
  static constexpr bool fixedRings = false;   // weigh rings as if the mesh had all that were asked
  static constexpr bool pullsAcross = false;  // a partner's neighbours pull, too
  static constexpr bool showsRatio = true;
  static constexpr bool showsSampling = true;  // tell about neighbourhoods and their sampling
  static constexpr int reportEvery = 100;

  // Without partners, neighbourhoods end at the border of a part.
  FitRules(const FitSettings &settings, const Surface &surface, const std::vector<int> *partners)
      : settings(settings), surface(surface), partners(partners) {}
  virtual ~FitRules() = default;

  virtual int range(int /*iteration*/, float ratio) const {
    return shrinkingRange(float(settings.search_resolution), ratio, 1);
  }
  // Before anything moves in a step.
  virtual void prepare(const Step &) {}
  virtual Schedule schedule(const Step &step) const = 0;
  virtual int sweepStep() const { return 1; }
  virtual bool visits(const Visit &visit, const Step &, const Schedule &schedule) const {
    return visit.mark == 0 || visit.visited < schedule.searchedNum;
  }
  virtual bool reports(const Visit &visit) const { return visit.vertex % reportEvery == 0; }
  virtual void reportProgress(const Visit &, float share) const {
    printf(" percent finished = %f\n", share);
  }
  virtual void reportRings(int /*rings*/, const Schedule &) const {}
  // Whether the vertex follows a force, and does not search.
  virtual bool force(int /*vertex*/, const Step &, Fvector3d & /*shift*/) const { return false; }

  virtual bool movesAnyway(const Step &) const { return false; }
  virtual float smoothing(int /*vertex*/) const { return settings.smoothFactor; }

  const FitSettings &settings;
  const Surface &surface;
  const std::vector<int> *const partners;

 protected:
  static int shrinkingRange(float first, float ratio, int least) {
    return std::max(least, limitToVoxel<int>(std::exp(-ratio * ratio / 2 / 0.16) * first));
  }
  int searchedNum(const Step &step, double part) const {
    return int((step.range / (settings.search_resolution + 5.0) / -part + 1) *
               surface.mesh.count());
  }
  int maxLevel(const Step &step) const { return std::min(maxLevel(step.ratio), step.range); }
  int maxLevel(float ratio) const {
    const double rings = 1 + (1 - ratio * ratio) * double(settings.MaxNeighborSize);
    return std::max(1, limitToVoxel<int>(rings));
  }
  bool linked(int vertex) const { return partners && (*partners)[vertex] >= 0; }
};

// The rules of programs that search an image for places that suit the vertices.
class ImageFitRules : public FitRules {
 public:
  static constexpr bool searches = true;
  static constexpr bool boundsCost = false;  // leave a shift once it is worse than the best one
  static constexpr int keepHalfWidth = 1;    // how near a surface must be for voxels to keep it,
  static constexpr float keepReach = 1;      // and the shifts along each axis that they allow

  // The ball of level t has the radius t + smallestBall.
  ImageFitRules(const FitSettings &settings, const Surface &surface,
                const std::vector<int> *partners, Targets places, int smallestBall)
      : FitRules(settings, surface, partners),
        targets(std::move(places)),
        kinds(surface.mesh.count()),
        smallestBall_(smallestBall) {}

  void startSearch(const Schedule &schedule, int keepHalfWidth) {
    if (settings.AddMthdOfAvoidingContraction)
      targets.DetermineSurfaceLocatingOnImageEdges(surface.mesh.positions, keepHalfWidth);
    prepareBall(schedule.t);
  }
  virtual void prepareBall(int level) {
    const int radius = level + smallestBall_;
    if (!degrees_ || degrees_->radius() != radius)
      degrees_.emplace(targets, radius, ownVoxelCountsMore());
  }
  virtual bool ownVoxelCountsMore() const { return false; }

  // How well a vertex of this kind would lie there.
  virtual float degree(const Fvector3d &point, int kind) { return (*degrees_)(point, kind); }
  virtual float score(float total, int count, int every) const { return total / count * every; }

  // A shift across the normal can slide a vertex along an edge that is not its own.
  virtual bool admits(const Fvector3d &shift, const Fvector3d &normal, int farthest) const {
    if (farthest < 6) return true;
    const float along = shift.x * normal.x + shift.y * normal.y + shift.z * normal.z;
    return along < farthest && Fvector3dmag(shift - normal * along) < farthest / 2.0;
  }
  // A tetrahedron without volume counts as one of volume 1 when there is a heading to report it by.
  virtual const char *headingWithoutVolume() const { return nullptr; }
  virtual double shapeChange(double before, double after) const {
    return std::fabs(after - before) / ((std::fabs(before) + std::fabs(after)) / 2);
  }

  // After the sweep all that is not affine in the movement is reduced to this share.
  virtual bool splits() const { return true; }
  virtual void reportLocalRatio(const Step &step) const {
    printf("\n\nLocalRatio=%f\n\n", localShare(0, step));
  }
  virtual float localShare(int /*vertex*/, const Step &) const { return 1; }
  virtual double localDivisor() const { return 1.2; }

  Targets targets;
  std::vector<unsigned char> kinds;  // of the vertices
  std::optional<ShapeCorrection> correction;

 private:
  const int smallestBall_;
  std::optional<BallDegrees> degrees_;
};
