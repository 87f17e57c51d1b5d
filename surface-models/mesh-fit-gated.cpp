// Fits a model surface to an edge volume. The strength of an edge determines which parts of the
// surface it attracts.
#include <algorithm>

#include "lib/program/waiting_threads.h"
#include "surface-models/edge_volume_fit.h"
#include "surface-models/pose_search.h"
#include "surface-models/region_rules.h"

// The main region is found by its exact vertex count. If no part of the model has 2399 vertices,
// all vertices follow the rules of the other regions, and placeModel ends in a failure.
static RegionSettings regionSettings() {
  RegionSettings region;
  region.Ventricle_Vertices_Size = 2399;
  region.iniPART = 0.3f;
  region.linkedSmoothing = 0.15f;
  region.LinearRate = 0.25f;
  region.linksFollowOthers = true;
  region.delta = " Delta=0.000000";
  return region;
}

static void placeModel(Surface &surface, const RegionRules &rules) {
  BallDegrees degrees(rules.targets, 3);
  // Nominally ten values from 0.85 to 1.30, so about 1000 scalings are tried. The only shift is
  // zero, so the centre of the surface stays where it is.
  const std::vector<float> scalings = valuesFrom(0.85f, 0.05f, 1.35f);
  EstimatingScalingAndShiftOf3DSurfaceFromImg(
      surface.mesh.positions, {combinations(scalings, scalings, scalings), {{0, 0, 0}}},
      rules.sampleOfMain(3), [&](int v, const Fvector3d &p) {
        // Each vertex with a degree above 0.1 adds the same amount, so the scaling with the most
        // such vertices wins.
        return degrees(p, rules.kinds[v]) > 0.1 ? 1.0f / surface.mesh.count() : 0;
      });
}

int main(int argc, char **argv) {
  letWaitingThreadsSleep(argv);
  EdgeVolumeFit run(
      argc, argv,
      "how many rings of neighbours, besides the first, move along with a vertex at the start",
      "MaxNeighborSize", 8, true);
  Surface &surface = run.surface;
  const MeshParts parts = LabelRegionsInModel(surface.mesh.neighbours);
  const PartLinks links = DetermineNewNeighborhoodsForCloseRegions(
      surface.mesh.positions, surface.mesh.neighbours, parts, smoothLinks);
  RegionRules rules(run.fit, regionSettings(), surface, parts, links, run.edges);
  // 250 is also the strength from which RegionRules marks a voxel as a target for the main region.
  if (rules.hasMain() && *std::max_element(run.edges.begin(), run.edges.end()) < 250)
    warn("%s: no edge reaches 250, so the main part of the model does not move", argv[1]);
  if (run.StatisticsEmployedOrNot) rules.correction = run.correction();
  if (run.fit.EstimateTransformOrNot) {
    placeModel(surface, rules);
    run.save(afterPlacement);
  }
  SurfaceFit<RegionRules>(surface, rules).run([&](int number) { run.save(number); });
  return 0;
}
