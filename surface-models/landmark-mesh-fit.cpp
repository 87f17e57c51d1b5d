// Fits a model surface to a segmented structure: first to landmarks, then also to the structure's
// boundary.
#include "lib/program/waiting_threads.h"
#include "lib/volume/tissue_edges.h"
#include "lib/volume/volume_files.h"
#include "surface-models/landmark_places.h"
#include "surface-models/landmarks.h"
#include "surface-models/surface_fit.h"

namespace {

constexpr int side = 256;

struct Settings {
  FitSettings fit;
  bool NoImgEdgeForIntialization = false, centred = false;
  float SwithchSinceIterationRatio = 0.5f;
  std::string MdlDirtory = "./";
};

Settings readSettings(int argc, char **argv) {
  Settings s;
  readOptionLines(
      argc, argv, 2,
      "<segmented_img> <manual_mark_img>" + fitFiles + slicesOf256 +
          " The structure must have the label 150; all non-zero voxels of the second volume are "
          "landmarks. Spread about 100 of them over the whole surface.\n\tCorrect the result with "
          "mesh-shift-rescale -s -0.5,-0.5,-0.5, unless -S is 0.8 or more.",
      joined(
          {searchOptions(s.fit, "a landmark"),
           {pullOption(s.fit),
            {'w',
             "lowest value, above 0, of the landmarks that are used for -e and after the "
             "iterations of -S",
             &s.fit.Edge_threshold, [&] { requirePositive('w', s.fit.Edge_threshold); }},
            {'I', "with -e, use only the landmarks, not the edges", &s.NoImgEdgeForIntialization},
            {'n', "first move the centre of the model to that of the landmarks", &s.centred},
            {'S',
             "fraction of the iterations, from the start, in which all landmarks pull on the "
             "surface, 0 to 1",
             &s.SwithchSinceIterationRatio},
            {'D', "folder of the model, ending in /", &s.MdlDirtory}},
           ignoredOptions("f:s:x:y:z:d")}));
  printSettings(s.fit);
  printf(" Edge_threshold=%f\n SwithchSinceIterationRatio=%f\n\n", s.fit.Edge_threshold,
         s.SwithchSinceIterationRatio);
  printf("modle directory: %s\n\n", s.MdlDirtory.c_str());
  return s;
}

// Returns a volume that is 255 on the boundary of the structure and 0 elsewhere.
Volume<unsigned char> Get_EdgeFromTheSegmentedImg(const Volume<unsigned char> &labels) {
  // The label is first reduced to inside or outside, so all other labels count alike as outside.
  // The boundary lies on the structure's own voxels: one with at least one face neighbour outside
  // becomes 255.
  return classifyByFaceNeighbours(
      labels, [](unsigned char label) { return label == tissue::greyMatter; },
      [](bool inside, const FaceNeighbours &neighbours) {
        return inside && neighbours.count(false) > 0 ? 255 : 0;
      });
}

class LandmarkMeshRules final : public ImageFitRules {
 public:
  LandmarkMeshRules(const Settings &settings, const Surface &surface, const PartLinks &links,
                    Targets targets, const Landmarks &landmarks)
      : ImageFitRules(settings.fit, surface, &links.New_nbr_BetweenRegions, std::move(targets), 1),
        lastForced_(settings.SwithchSinceIterationRatio),
        landmarks_(landmarks),
        search_(landmarks),
        forces_(surface.mesh.count()) {}

  void prepare(const Step &step) override {
    printf("before LandmarkNum=%d\n", landmarks_.count());
    // Must stay the same test as in force. Past this ratio forces_ is no longer refreshed, and
    // force would otherwise go on using the values of an earlier step.
    if (step.ratio > lastForced_) return;
    const std::vector<Fvector3d> &positions = surface.mesh.positions;
    // This search can leave vertices without a pull; the second one gives each vertex the way to
    // its own nearest landmark. Both limits are squared, so 100000 stands for about 316 voxels.
    SearchTheNearestVertexForEachLandmark(forces_, positions, kinds, landmarks_, {100000});
    printf("selected=%d\n", int(std::count_if(forces_.multiple.begin(), forces_.multiple.end(),
                                              [](int landmarks) { return landmarks > 0; })));
    SearchTheNearestLandmarkForEachVertex(forces_, positions, kinds, search_, {10000000},
                                          printWithoutLandmark);
  }
  Schedule schedule(const Step &step) const override {
    const int rings = maxLevel(step);
    Schedule schedule;
    schedule.incre = std::max(1, step.shift() / 10);
    schedule.maxLevel = rings;
    schedule.searchedNum = searchedNum(step, 2.5);
    schedule.t = std::min(1, step.range / 40);
    schedule.STEPNBR = std::max(1, int((2 - step.ratio) * rings));
    return schedule;
  }
  bool force(int s, const Step &step, Fvector3d &shift) const override {
    const Fvector3d &by = forces_.forceByLandmarks[s], &to = forces_.forceToLandmarks[s];
    // Returning false leaves shift as it was. If only one of the two forces is 0, the mean halves
    // the other: a pull of (4, 0, 0) alone gives a shift of (2, 0, 0).
    if (step.ratio > lastForced_ || (isZero(by) && isZero(to))) return false;
    shift = (by + to) / 2;
    return true;
  }
  bool ownVoxelCountsMore() const override { return true; }
  // The product is formed first and in float, so nothing is cut off: a total of 30 with a count of
  // 10 and every = 2 gives 6.
  float score(float total, int count, int every) const override { return every * total / count; }

  float smoothing(int) const override { return 0; }
  float rate(int, const Step &) const { return settings.Deform_RATE; }
  float localShare(int, const Step &step) const override {
    // Converted to double first, so that the square is not computed in int. The share is about 0.2
    // for a tiny range, 0.025 + 0.175 * 0.607 = 0.13 at 20, and close to 0.025 for a large one.
    const double range = step.range;
    return float(0.025 + 0.175 * std::exp(-range * range / 2 / 20 / 20));
  }

 private:
  const float lastForced_;
  const Landmarks &landmarks_;
  const PointsByKind search_;
  LandmarkForces forces_;
};

}  // namespace

int main(int argc, char **argv) {
  letWaitingThreadsSleep(argv);
  const Settings settings = readSettings(argc, argv);
  const auto labels = ReadImg<unsigned char>(argv[1], side, side);
  // The marks must have as many slices as the labels, since edgesAndLandmarks reads both volumes
  // with the same indices.
  const auto marks = ReadImg<unsigned char>(argv[2], side, side, labels.slices());
  warnWithoutLabel(argv[1], labels, tissue::greyMatter, "the structure");
  // A voxel of 0 must not reach the threshold, or the whole volume would become a target; that is
  // why -w has to be above 0. Only marks above the threshold get the keeping bit, not the
  // structure's edges.
  Targets targets = edgesAndLandmarks(Get_EdgeFromTheSegmentedImg(labels), marks,
                                      settings.fit.Edge_threshold, place::strongLandmark);
  Surface surface = readModel(settings.MdlDirtory, settings.fit.max_nbr);
  std::vector<Fvector3d> &positions = surface.mesh.positions;
  const auto save = [&](int number) { SaveResults(surface, positions, number); };
  if (settings.fit.EstimateTransformOrNot) {
    LandmarkPlacing placing;
    placing.radius = 1;
    placing.every = 3;
    placing.scalings = scalingsPerAxis();
    placing.edge = settings.NoImgEdgeForIntialization ? 0 : place::edge;
    placing.landmark = place::landmark;
    // All kinds are 0 here, and they have to be: the search shifts the wanted bits by the kind,
    // and place::edge shifted by 1 would be place::landmark.
    EstimatingScalingAndShiftOf3DSurfaceFromImg(
        positions, targets, std::vector<unsigned char>(positions.size()), placing);
    save(afterPlacement);
  }

  const MeshParts parts = LabelRegionsInModel(surface.mesh.neighbours);
  // Found after the placement, so that the limit of 10.8 applies to the model as scaled by it.
  const PartLinks links = DetermineNewNeighborhoodsForCloseRegions(
      positions, surface.mesh.neighbours, parts, {/*distance*/ 10.8});
  // Takes every non-zero mark, also those below the threshold that the targets leave out.
  const Landmarks landmarks = Stack3DlandmarksTO1D(marks);
  if (landmarks.count() == 0 && settings.SwithchSinceIterationRatio > 0)
    warn("%s: contains no landmarks; mark them with the value 255", argv[2]);
  // A common shift leaves the distances between vertices unchanged, so the links found above still
  // fit.
  if (settings.centred) MoveModel2CenterOfSubject(positions, landmarks);
  // Keeps a reference to landmarks, which must live until the fit is over.
  LandmarkMeshRules rules(settings, surface, links, std::move(targets), landmarks);
  if (settings.fit.Statistical_factor > 0)
    rules.correction = {settings.fit.max_nbr, settings.fit.Statistical_factor, settings.MdlDirtory,
                        /*showsPath*/ true, "cannot open file TraningResults.3D"};
  SurfaceFit<LandmarkMeshRules>(surface, rules).run(save);
  return 0;
}
