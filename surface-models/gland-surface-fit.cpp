// Fits a model surface of two touching parts to a volume in which both parts of the organ are
// painted.
#include "lib/program/waiting_threads.h"
#include "lib/volume/tissue_edges.h"
#include "lib/volume/volume_files.h"
#include "surface-models/landmark_places.h"
#include "surface-models/landmarks.h"
#include "surface-models/surface_fit.h"

namespace {

constexpr int side = 256;

// Only 204 and 255 are looked for in the painting. GetEdgeFromPaintedImg writes 100 where the two
// parts touch; a voxel that already has 100 in the input comes out as 0.
enum Paint : unsigned char { unpainted = 0, interface = 100, grey = 204, white = 255 };
// The kinds of vertices, landmarks and boundary voxels. Only those of the same kind are matched.
enum Kind : unsigned char { insideKind, greyKind, whiteKind };

struct Settings {
  FitSettings fit;
  float xres = 0.2f, yres = 0.2f, zres = 1, zScale;
  bool DirectReadingEstimationOrNot = false;
};

Settings readSettings(int argc, char **argv) {
  Settings s;
  s.fit.Edge_threshold = 100;
  readOptionLines(
      argc, argv, 1,
      "<PaintedImg>" + fitFiles + slicesOf256 +
          " The part with the smaller row numbers must have the value 204, the other one 255. The "
          "model must also consist of two parts, with different numbers of vertices.\n\tCorrect "
          "the result with mesh-shift-rescale -s -0.5,-0.5,-0.1, or, for cubic voxels (-x 1), -s "
          "-0.5,-0.5,-0.5.",
      joined({without("et", searchOptions(s.fit)),
              {{'e',
                "first scale the whole model, and shift it by up to 15 voxel widths along each "
                "axis, to the best fit",
                &s.fit.EstimateTransformOrNot},
               pullOption(s.fit),
               {'x', "width of a voxel; only -z / -x matters (5 by default)", &s.xres},
               {'z', "slice spacing", &s.zres},
               smoothingOption(s.fit),
               {'n',
                "start from the surface in Tulv.ver.norm.nbr999; if there is none, place the model "
                "as -e does",
                &s.DirectReadingEstimationOrNot},
               Option('t', &s.fit.AddMthdOfAvoidingContraction),
               Option('y', &s.yres),
               Option('w', &s.fit.Edge_threshold)},
              ignoredOptions("f:s:dI")}));
  s.zScale = s.zres / s.xres;
  // The condition is negated so that NaN is refused too: -x 0 gives infinity, and -x 0 with -z 0
  // gives NaN, for which > is false. The defaults give 1 / 0.2 = 5.
  if (!(s.zScale > 0 && std::isfinite(s.zScale)))
    fail("options -x and -z: %g and %g are not valid sizes of a voxel", s.xres, s.zres);
  printSettings(s.fit);
  printf(" Edge_threshold=%f\n\nsmoothFactor=%f\n", s.fit.Edge_threshold, s.fit.smoothFactor);
  return s;
}

// Repeats or drops slices so that their spacing equals the width of a voxel.
Volume<unsigned char> ResampleImg(const Volume<unsigned char> &image, float zScale) {
  printf("scale on z dimension: %f\n", zScale);
  const int slices = image.slices(), newSlices = limitToVoxel<int>(slices * zScale);
  if (newSlices == 0) fail("options -x and -z: none of the %d slices is left", slices);
  Volume<unsigned char> result(side, side, newSlices);
  const auto copy = [&](int from, int to) {
    std::copy(image[from][0], image[from][0] + side * side, result[to][0]);
  };
  // Input slice n is centred on n * zScale, where main also moves a vertex with z = n. With a
  // scale of 5, new slices 0 to 2 copy slice 0 and 3 to 7 copy slice 1, since (2.5 + 3) / 5 = 1.1.
  // The half step can run past the end, so min repeats the final slice. When shrinking, the last
  // slice with the same target stays: at 0.5, slices 0 and 1 both go to 0, and slice 1 is kept.
  if (zScale > 1)
    for (int k = 0; k < newSlices; k++)
      copy(std::min(slices - 1, int((zScale / 2 + k) / zScale)), k);
  else
    for (int k = 0; k < slices; k++)
      if (const int to = int(k * zScale); to < newSlices) copy(k, to);
  return result;
}

// The contact is marked on the white side only: a white voxel with a grey neighbour becomes
// interface, while the grey voxel opposite gets 0 unless it also touches an unpainted voxel. This
// keeps the contact from being two voxels thick.
Volume<unsigned char> GetEdgeFromPaintedImg(const Volume<unsigned char> &painting) {
  return classifyByFaceNeighbours(
      painting, [](unsigned char paint) { return paint; },
      [](unsigned char paint, const FaceNeighbours &neighbours) {
        // The neighbours in the adjoining slices come first, so skipping two leaves the four in
        // the same slice. White lying above or below grey therefore does not count as contact.
        const unsigned char *const inSlice = neighbours.labels + 2;
        if (paint == white && std::count(inSlice, inSlice + 4, grey) > 0) return interface;
        // Only a neighbour of 0 makes a border; one with another unknown value, such as 50, does
        // not.
        const bool atBorder = neighbours.count(unpainted) > 0;
        return atBorder && (paint == white || paint == grey) ? Paint(paint) : unpainted;
      });
}

// Returns the number of vertices in the part with the smallest mean row.
int findGreyPart(const MeshParts &parts, const std::vector<Fvector3d> &positions) {
  // Parts are told apart by their vertex counts, because the table per vertex holds the size of
  // its part. Two parts of equal size could not be separated in the loop below.
  if (parts.VerNumInRegion.size() < 2)
    fail("%s: the model must have two parts with different numbers of vertices", modelVertexFile);
  int Grey_Vertices_Size = 0;
  float least = 100000;
  for (size_t part = 0; part < parts.VerNumInRegion.size(); part++) {
    const int size = parts.VerNumInRegion[part];
    float average = 0;
    for (size_t v = 0; v < positions.size(); v++)
      if (parts.VerNumInTheSameRegionOfCurrentVer[v] == size) average += positions[v].x;
    average /= size;
    printf("average x (%d)=%f\n", int(part), average);
    if (average >= least) continue;
    least = average;
    Grey_Vertices_Size = size;
  }
  printf("Grey_Vertices_Size=%d\n\n", Grey_Vertices_Size);
  return Grey_Vertices_Size;
}

std::vector<unsigned char> kindsOfVertices(const MeshParts &parts, const PartLinks &links,
                                           int Grey_Vertices_Size) {
  std::vector<unsigned char> kinds;
  // The link test comes first, so a vertex joined to the other part is an inside vertex whichever
  // part it belongs to. Unlinked vertices outside the grey part all count as white.
  for (size_t v = 0; v < links.New_nbr_BetweenRegions.size(); v++)
    kinds.push_back(links.New_nbr_BetweenRegions[v] >= 0                               ? insideKind
                    : parts.VerNumInTheSameRegionOfCurrentVer[v] == Grey_Vertices_Size ? greyKind
                                                                                       : whiteKind);
  printf("inside vertices: %d\n", int(std::count(kinds.begin(), kinds.end(), insideKind)));
  return kinds;
}

struct BoundaryLandmarks {
  Landmarks all;
  int insideBoundaryNum = 0, outsideBoundaryNum_Grey = 0, outsideBoundaryNum_White = 0;

  explicit BoundaryLandmarks(const Volume<unsigned char> &boundary) {
    for (int k = 0; k < boundary.slices(); k++)
      for (int i = 0; i < side; i++)
        for (int j = 0; j < side; j++) {
          const unsigned char value = boundary[k][i][j];
          if (value == unpainted) continue;
          all.add({float(i), float(j), float(k)}, value == interface ? insideKind
                                                  : value == grey    ? greyKind
                                                                     : whiteKind);
          ++(value == interface ? insideBoundaryNum
             : value == grey    ? outsideBoundaryNum_Grey
                                : outsideBoundaryNum_White);
        }
  }

  void print() const {
    for (int time = 0; time < 2; time++)  // the log has this line twice
      printf("insideBoundaryNum=%d, outsideBoundaryNum_Grey=%d, outsideBoundaryNum_White=%d\n",
             insideBoundaryNum, outsideBoundaryNum_Grey, outsideBoundaryNum_White);
  }

  // Returns all landmarks on the interface, and every n-th one of the others.
  Landmarks sampled(int every) const {
    Landmarks sample;
    // One counter per kind, so grey and white are thinned independently. Counting starts at 0,
    // which keeps the first of each: with every = 3 the 1st, 4th and 7th remain. Interface
    // landmarks pass before their counter is touched. `every` must not be 0.
    int seen[3] = {};
    for (int l = 0; l < all.count(); l++)
      if (all.kinds[l] == insideKind || seen[all.kinds[l]]++ % every == 0)
        sample.add(all.points[l], all.kinds[l]);
    return sample;
  }
};

// prepare fills forces_ and force reads them, so prepare has to run first in a step. rate is not
// an override and can be reached only through this type, not through the base class.
class GlandRules final : public ImageFitRules {
 public:
  using Real = double;
  static constexpr bool pullsAcross = true;

  GlandRules(const FitSettings &settings, const Surface &surface, const PartLinks &links,
             Targets targets, const std::vector<unsigned char> &vertexKinds,
             const BoundaryLandmarks &landmarks)
      : ImageFitRules(settings, surface, &links.New_nbr_BetweenRegions, std::move(targets), 1),
        landmarks_(landmarks),
        search_(landmarks.all),
        forces_(surface.mesh.count()) {
    kinds = vertexKinds;
  }

  int range(int, float ratio) const override {
    return shrinkingRange(float(settings.search_resolution), ratio, 4);
  }
  void prepare(const Step &step) override {
    // Thins the grey and white landmarks less as the ratio grows: 0.5 gives int(1 + 0.75 * 3) = 3,
    // and 1 gives 1, which uses all of them.
    const int SamplingLandmark = int(1 + (1 - step.ratio * step.ratio) * 3);
    printf("before insideNum=%d outsideNum_G=%d  outsideNum_W=%d SamplingLandmark=%d\n",
           landmarks_.insideBoundaryNum, landmarks_.outsideBoundaryNum_Grey,
           landmarks_.outsideBoundaryNum_White, SamplingLandmark);
    const std::vector<Fvector3d> &positions = surface.mesh.positions;
    // The limits are squared distances: 100000 is about 316 voxels. Interface landmarks pull
    // harder, with a factor that rises from 3 at distance 0 towards 6; at a squared length of 150
    // it is 3 * (2 - 0.37) = 4.9. Only this direction uses the thinned landmarks; the search below
    // takes the full set, indexed once in the constructor.
    SearchTheNearestVertexForEachLandmark(
        forces_, positions, kinds, landmarks_.sampled(SamplingLandmark), {100000},
        [](const Fvector3d &way, unsigned char kind) {
          return kind == insideKind ? float(3 * (2 - std::exp(-squaredLength(way) / 150.0))) : 1.0f;
        });
    SearchTheNearestLandmarkForEachVertex(forces_, positions, kinds, search_, {10000000},
                                          printWithoutLandmark);
  }
  Schedule schedule(const Step &step) const override {
    const int rings = maxLevel(step.ratio), level = step.range / 3;
    Schedule schedule;
    schedule.incre = std::max(1, step.shift() / 2);
    schedule.maxLevel = rings;
    schedule.searchedNum = searchedNum(step, 1);
    schedule.t = level > 3 ? 2 : level;
    schedule.STEPNBR = std::max(1, int((2 - step.ratio) * rings));
    return schedule;
  }
  int sweepStep() const override { return 2; }
  bool reports(const Visit &visit) const override {
    return visit.vertex % 100 == 0 || visit.place % 200 == 0;
  }
  void reportRings(int rings, const Schedule &schedule) const override {
    if (rings < schedule.maxLevel) printf("real max=%d\n", rings);
  }
  // Landmarks act only up to ratio 0.5. A vertex without a pull is also left out if its
  // displacement to the nearest landmark is shorter than 6, which includes the 0 of a vertex that
  // found none. With no pull and a nearest landmark at (8, 0, 0), the shift is (4, 0, 0).
  bool force(int s, const Step &step, Fvector3d &shift) const override {
    const Fvector3d &by = forces_.forceByLandmarks[s], &to = forces_.forceToLandmarks[s];
    if (step.ratio > 0.5 || (isZero(by) && Fvector3dmag(to) < 6)) return false;
    shift = (by + to) / 2;
    return true;
  }
  bool admits(const Fvector3d &, const Fvector3d &, int) const override { return true; }
  const char *headingWithoutVolume() const override { return ""; }

  bool movesAnyway(const Step &step) const override { return step.ratio > 0.95; }
  double rate(int, const Step &step) const { return settings.Deform_RATE + 0.025 * step.ratio; }
  float localShare(int, const Step &step) const override {
    const double rest = 1 - step.ratio;
    return float(0.45 * std::exp(-rest * rest / 2 / 3 / 3));
  }

 private:
  const BoundaryLandmarks &landmarks_;
  const PointsByKind search_;
  LandmarkForces forces_;
};

LinkRules linkRules(float zScale) {
  LinkRules rules;
  rules.distance = 1.2;
  rules.fillPasses = 3;
  rules.zScale = zScale;
  rules.summary = "Total num (new connections) ";
  rules.gap = "confirming vertex: ";
  return rules;
}

LandmarkPlacing placingOnBoundary() {
  LandmarkPlacing placing;
  placing.radius = 1;
  placing.every = 3;
  placing.scalings = scalingsPerAxis();
  placing.edge = 0;
  // Shifted by the kind of a vertex, this bit selects the boundary voxels of that kind.
  placing.landmark = 1;
  return placing;
}

}  // namespace

int main(int argc, char **argv) {
  letWaitingThreadsSleep(argv);
  Settings settings = readSettings(argc, argv);
  const auto painting = ReadImg<unsigned char>(argv[1], side, side);
  printf("z_size=%d\n", painting.slices());
  warnWithoutLabel(argv[1], painting, grey, "the part with the smaller row numbers");
  warnWithoutLabel(argv[1], painting, white, "the part with the larger row numbers");
  // Edges are sought after resampling. In the other order, repeated slices would also repeat the
  // border towards the slice above, and the caps of the organ would be several voxels thick.
  const Volume<unsigned char> boundary =
      GetEdgeFromPaintedImg(ResampleImg(painting, settings.zScale));
  printf("z_size=%d\n", boundary.slices());
  Surface surface = readModel("", settings.fit.max_nbr);
  std::vector<Fvector3d> &positions = surface.mesh.positions;

  const MeshParts parts = LabelRegionsInModel(surface.mesh.neighbours);
  const int Grey_Vertices_Size = findGreyPart(parts, positions);
  const PartLinks links = DetermineNewNeighborhoodsForCloseRegions(
      positions, surface.mesh.neighbours, parts, linkRules(settings.zScale));
  const std::vector<unsigned char> kinds = kindsOfVertices(parts, links, Grey_Vertices_Size);
  const BoundaryLandmarks landmarks(boundary);
  landmarks.print();
  // Each voxel gets the bit 1 << kind: 1 for interface, 2 for grey, 4 for white. The values of
  // Kind are therefore also bit positions, and the placement selects voxels by the same shift.
  Targets targets(side, side, boundary.slices(), [&](int k, int i, int j) {
    const unsigned char value = boundary[k][i][j];
    return (value == interface) << insideKind | (value == grey) << greyKind |
           (value == white) << whiteKind;
  });

  // Has to come before the test of EstimateTransformOrNot below, since the flag is passed along
  // for the case that no saved placement exists.
  if (settings.DirectReadingEstimationOrNot)
    readPlacement(surface, settings.fit.EstimateTransformOrNot);
  for (Fvector3d &p : positions) p.z *= settings.zScale;
  // Works on a copy: the saved z counts slices, while the fit goes on with the scaled positions.
  const auto save = [&](int number) {
    std::vector<Fvector3d> inInput = positions;
    for (Fvector3d &p : inInput) p.z /= settings.zScale;
    SaveResults(surface, inInput, number);
  };
  if (settings.fit.EstimateTransformOrNot) {
    EstimatingScalingAndShiftOf3DSurfaceFromImg(positions, targets, kinds, placingOnBoundary());
    save(afterPlacement);
  }
  // targets is moved from here, so the placement above is its last use in main.
  GlandRules rules(settings.fit, surface, links, std::move(targets), kinds, landmarks);
  if (settings.fit.Statistical_factor > 0)
    rules.correction = {settings.fit.max_nbr, settings.fit.Statistical_factor};
  SurfaceFit<GlandRules>(surface, rules).run(save);
  return 0;
}
