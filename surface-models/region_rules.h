// The rules for a surface with a main region and other regions, which start to search later in the
// run.
#pragma once

#include <algorithm>

#include "surface-models/surface_fit.h"

struct RegionSettings {
  int Ventricle_Vertices_Size;  // number of vertices in the main region
  float iniPART;                // the other regions start after this fraction of the iterations
  float linkedSmoothing;
  float LinearRate;  // lower limit of localShare in the main region and in small ones
  // Linked vertices of the main region use the threshold of the other regions.
  bool linksFollowOthers;
  const char *delta = "";  // printed after the local ratio
};

class RegionRules final : public ImageFitRules {
 public:
  static constexpr bool boundsCost = true, showsSampling = false;
  static constexpr int keepHalfWidth = 5;
  static constexpr float keepReach = 5;

  // `edges` contains edge strengths from 0 to 255.
  RegionRules(const FitSettings &settings, const RegionSettings &region, const Surface &surface,
              const MeshParts &parts, const PartLinks &links, const Volume<unsigned char> &edges)
      : ImageFitRules(settings, surface, &links.New_nbr_BetweenRegions,
                      {edges.rows(), edges.columns(), edges.slices(),
                       [&](int k, int i, int j) {
                         const int strength = edges[k][i][j];
                         return (strength >= 250 ? 1 << mainKind : 0) |
                                (strength >= settings.Edge_threshold ? 1 << otherKind : 0) |
                                (strength > settings.Edge_threshold ? Targets::keeping : 0);
                       }},
                      3),
        region_(region),
        sizes_(parts.VerNumInTheSameRegionOfCurrentVer) {
    for (int v = 0; v < surface.mesh.count(); v++)
      kinds[v] = isMain(v) && !(region.linksFollowOthers && linked(v)) ? mainKind : otherKind;
  }

  bool isMain(int vertex) const { return sizes_[vertex] == region_.Ventricle_Vertices_Size; }
  bool hasMain() const {
    return std::count(sizes_.begin(), sizes_.end(), region_.Ventricle_Vertices_Size) > 0;
  }
  // Takes every n-th vertex of the mesh and returns those in the main region, for placing the
  // model.
  std::vector<int> sampleOfMain(int every) const {
    std::vector<int> sample;
    for (int v = 0; v < surface.mesh.count(); v += every)
      if (isMain(v)) sample.push_back(v);
    if (sample.empty())
      fail("option -e: the model has no part with %d vertices", region_.Ventricle_Vertices_Size);
    return sample;
  }

  Schedule schedule(const Step &step) const override {
    Schedule schedule;
    schedule.incre = std::max(1, step.shift() / 10);
    schedule.maxLevel = maxLevel(step);
    schedule.searchedNum = searchedNum(step, 2.5);
    schedule.t = std::min(2, step.range / 40);
    schedule.STEPNBR = 6;
    return schedule;
  }
  bool visits(const Visit &visit, const Step &step, const Schedule &schedule) const override {
    return FitRules::visits(visit, step, schedule) &&
           (isMain(visit.vertex) || othersTakePart(step));
  }
  void reportProgress(const Visit &visit, float share) const override {
    printf("     VerNumInTheSameRegionOfVer(%d)<-%d\npercent finished = %f\n", visit.vertex,
           sizes_[visit.vertex], share);
  }

  float smoothing(int vertex) const override {
    return linked(vertex) ? region_.linkedSmoothing : 0.05f;
  }
  float rate(int vertex, const Step &step) const {
    if (!othersTakePart(step) || isMain(vertex) || (linked(vertex) && isMain((*partners)[vertex])))
      return settings.Deform_RATE;
    return float(settings.Deform_RATE * std::exp(-squareOfRest(step) / 0.2));
  }

  void reportLocalRatio(const Step &step) const override {
    const double range = step.range;
    printf("\n\nLocalRatio=%f%s\n\n", 0.25 + 0.75 * std::exp(-range * range / 2 / 20 / 20),
           region_.delta);
  }
  float localShare(int vertex, const Step &step) const override {
    constexpr int Caudate_size = 380;  // regions up to this size move as freely as the main one
    const double rest = squareOfRest(step);
    if (sizes_[vertex] > Caudate_size && !isMain(vertex))
      return float(std::exp(-rest / 2 / 0.15 / 0.15));
    return float(std::exp(-rest / 2 / 0.25 / 0.25) * (0.9 - region_.LinearRate) +
                 region_.LinearRate);
  }

 private:
  static constexpr int mainKind = 0, otherKind = 1;

  static double squareOfRest(const Step &step) { return (step.ratio - 1) * (step.ratio - 1); }
  bool othersTakePart(const Step &step) const { return step.ratio >= region_.iniPART; }

  const RegionSettings region_;
  const std::vector<int> &sizes_;
};
