// The rules in which the fitting programs differ. SurfaceFit calls them in every iteration.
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
  int range;    // width of the search, in voxels: half on each side
  float ratio;  // fraction of the iterations completed
  int shift() const { return range / 2; }
};

struct Schedule {
  int incre;        // step between the shifts that are tried, in voxels
  int maxLevel;     // number of rings of neighbours that move along with a vertex
  int searchedNum;  // number of vertices that are visited regardless of their mark (see Visit)
  int t;            // level of the ball that is searched for matching voxels; determines its radius
  int STEPNBR = 0;  // only every STEPNBR-th vertex of a neighbourhood is evaluated
};

struct Visit {
  int vertex, place;  // `place` is the position in the sweep
  int mark;           // the last visited vertex whose neighbourhood contained this one, or -1
  int visited;        // number of vertices visited so far
};

// Each program has a final class with its rules, so that the compiler can inline them.
class FitRules {
 public:
  // The type in which displacements are computed. Each final class also defines rate(vertex, step),
  // which returns the fraction of a displacement to apply, in this type.
  using Real = float;
  static constexpr bool searches = false;
  static constexpr bool fixedRings = false;  // weight rings as if all requested rings existed
  // Whether a vertex is also pulled towards the neighbours of its partner.
  static constexpr bool pullsAcross = false;
  static constexpr bool showsRatio = true;
  static constexpr bool showsSampling = true;  // print STEPNBR and the size of neighbourhoods
  static constexpr int reportEvery = 100;

  // If `partners` is null, neighbourhoods end at the border of a part.
  FitRules(const FitSettings &settings, const Surface &surface, const std::vector<int> *partners)
      : settings(settings), surface(surface), partners(partners) {}
  virtual ~FitRules() = default;

  virtual int range(int /*iteration*/, float ratio) const {
    return shrinkingRange(float(settings.search_resolution), ratio, 1);
  }
  // Called in every iteration before the first vertex moves.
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
  // Whether a force displaces the vertex, so that no search is needed. Sets `shift` if so.
  virtual bool force(int /*vertex*/, const Step &, Fvector3d & /*shift*/) const { return false; }

  // Whether vertices move even if no position matches well enough.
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

// The rules of programs that search an image for positions that match the vertices.
class ImageFitRules : public FitRules {
 public:
  static constexpr bool searches = true;
  // Stop evaluating a shift once it is worse than the best one.
  static constexpr bool boundsCost = false;
  // With option -t, a `keeping` voxel is marked as taken if a vertex is at most keepHalfWidth
  // voxels away along each axis. Vertices can only move to a taken voxel if it is at most keepReach
  // voxels away along each axis.
  static constexpr int keepHalfWidth = 1;
  static constexpr float keepReach = 1;

  // A ball of level t has the radius t + smallestBall, in voxels.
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

  // How well the position matches a vertex of this kind.
  virtual float degree(const Fvector3d &point, int kind) { return (*degrees_)(point, kind); }
  virtual float score(float total, int count, int every) const { return total / count * every; }

  // Whether a shift may be tried. If the search range is large, the shift must roughly follow the
  // normal: otherwise the vertex could slide along an edge of another structure.
  virtual bool admits(const Fvector3d &shift, const Fvector3d &normal, int farthest) const {
    if (farthest < 6) return true;
    const float along = shift.x * normal.x + shift.y * normal.y + shift.z * normal.z;
    return along < farthest && Fvector3dmag(shift - normal * along) < farthest / 2.0;
  }
  // If this is not null, tetrahedra without volume are reported, after this text, and treated as if
  // their volume were 1.
  virtual const char *headingWithoutVolume() const { return nullptr; }
  virtual double shapeChange(double before, double after) const {
    return std::fabs(after - before) / ((std::fabs(before) + std::fabs(after)) / 2);
  }

  // Whether the local (non-affine) part of the displacements is reduced at the end of an iteration,
  // that is, multiplied by localShare and divided by localDivisor.
  virtual bool splits() const { return true; }
  virtual void reportLocalRatio(const Step &step) const {
    printf("\n\nLocalRatio=%f\n\n", localShare(0, step));
  }
  virtual float localShare(int /*vertex*/, const Step &) const { return 1; }
  virtual double localDivisor() const { return 1.2; }

  // Printed if vertices lie outside the volume.
  const char *placingAdvice = "first move the model to the structure, with mesh-shift-rescale";

  Targets targets;
  std::vector<unsigned char> kinds;  // the kind of each vertex
  std::optional<ShapeCorrection> correction;

 private:
  const int smallestBall_;
  std::optional<BallDegrees> degrees_;
};
