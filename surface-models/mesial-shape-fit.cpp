// Fits a model surface to a small segmented structure with landmarks, in an enlarged part of the
// volume.
#include "lib/program/waiting_threads.h"
#include "lib/volume/extent.h"
#include "lib/volume/tissue_edges.h"
#include "lib/volume/volume_files.h"
#include "surface-models/landmark_places.h"
#include "surface-models/landmarks.h"
#include "surface-models/surface_fit.h"

namespace {

constexpr int side = 256;

struct Settings {
  FitSettings fit;
  float xres = 1, yres = 1, zres = 1, LandmarkForceStrongness = 1;
  Fvector3d testShift = {0, 0, 0};
  bool NoImgEdgeForIntialization = false, DirectReadingEstimationOrNot = false;
};

Settings readSettings(int argc, char **argv) {
  for (const char *line :
       {"*******", "A deformable surface for the mesial temporal lobe.",
        "Please name the method when you publish what it found.", "\n\n", "*******"})
    puts(line);
  Settings s;
  // Set before the options are read, so that -w can replace it. It equals the value of boundary,
  // so by default both kinds of boundary voxel can attract the surface, while inner voxels with
  // 150 cannot.
  s.fit.Edge_threshold = 160;
  readOptionLines(
      argc, argv, 2,
      "<segmented_img> <manual_mark_img>" + fitFiles + slicesOf256 +
          " The structure must have the label 150. Mark landmarks with 255 in the second "
          "volume.\n\tPlace the model in the space of the scan. Correct the result with "
          "mesh-shift-rescale -s -0.3,-0.3,-0.3.",
      joined(
          {without("r", searchOptions(s.fit, "a landmark")),
           {
               {'r',
                "initial search range in each direction, in voxels of the enlarged volume (2 x 2 x "
                "3 times the scan)",
                &s.fit.search_resolution, 0},
               pullOption(s.fit),
               {'w',
                "search only for edges and landmarks of at least this value, which must be above "
                "150; edges have the value 160, or 255 next to ventricles and CSF",
                &s.fit.Edge_threshold},
               smoothingOption(s.fit),
               {'L',
                "how strongly the landmarks pull on the surface; values above 1 can destroy it",
                &s.LandmarkForceStrongness},
               {'I', "with -e, use only the landmarks, not the edges",
                &s.NoImgEdgeForIntialization},
               {Option('T',
                       numbersFor<'_'>('T', 3, &s.testShift.x, &s.testShift.y, &s.testShift.z)),
                "shift the model after -e by this many rows, columns and slices",
                {"<float_float_float>", "0_0_0"}},
               {'n',
                "start from the surface in Tulv.ver.norm.nbr999; if there is none, place the model "
                "as -e does",
                &s.DirectReadingEstimationOrNot},
               {'x',
                "with -e, divide the row positions written to Tulv.ver.norm.nbr999 by this number",
                &s.xres},
               {'y', "like -x, but for the column positions", &s.yres},
               {'z', "like -x, but for the slice positions", &s.zres},
           },
           ignoredOptions("f:s:d")}));
  printSettings(s.fit);
  printf(" Edge_threshold=%f\n\nsmoothFactor=%f\nShifted by (%f,%f,%f)\n\n", s.fit.Edge_threshold,
         s.fit.smoothFactor, s.testShift.x, s.testShift.y, s.testShift.z);
  printf("LandmarkForceStrongness=%f (added on Sept. 7 2001)\n", s.LandmarkForceStrongness);
  return s;
}

enum Place : unsigned char { outside = 0, inside = 150, boundary = 160, boundaryToFluid = 255 };

// Works in passes, each on the finished result of an earlier one: grey voxels are split into inner
// and boundary, thin places are filled, boundaries get their final value from the fluid around
// them, and the last pass closes gaps.
Volume<unsigned char> Get_EdgeFromTheSegmentedImg(const Volume<unsigned char> &labels) {
  const auto itself = [](unsigned char value) { return value; };
  const auto structure = classifyByFaceNeighbours(
      labels, itself, [](unsigned char label, const FaceNeighbours &neighbours) {
        if (label != tissue::greyMatter) return outside;
        // boundaryToFluid is only a temporary mark here; the choice between 160 and 255 comes
        // later. A grey voxel with five grey neighbours already counts as boundary.
        return neighbours.count(tissue::greyMatter) == 6 ? inside : boundaryToFluid;
      });
  // A boundary voxel that has no inner voxel next to it becomes an inner voxel itself.
  const auto thick = classifyByFaceNeighbours(
      structure, itself, [](unsigned char place, const FaceNeighbours &neighbours) {
        return place == boundaryToFluid && neighbours.count(inside) == 0 ? inside : Place(place);
      });
  const auto byFluid =
      classifyByFaceNeighbours(labels, itself, [](unsigned char, const FaceNeighbours &neighbours) {
        // Computed for all voxels but used only where thick has a boundary. One ventricle
        // neighbour and one fluid neighbour make 2 and thus give 255; a single one gives 160.
        return neighbours.count(tissue::ventricle) + neighbours.count(tissue::fluid) < 2
                   ? boundary
                   : boundaryToFluid;
      });
  auto edges = Volume<unsigned char>::like(labels);
  for (size_t p = 0; p < edges.size(); p++)
    edges.data()[p] = thick.data()[p] == boundaryToFluid ? byFluid.data()[p] : thick.data()[p];
  return classifyByFaceNeighbours(
      edges, itself, [](unsigned char place, const FaceNeighbours &neighbours) {
        // Such inner voxels come from the filling step, because a voxel that was inner from the
        // start has six grey neighbours and so none outside. Without this pass the inside would
        // meet the outside there with no edge between them.
        const bool closesGap = place == inside && neighbours.count(outside) > 0 &&
                               neighbours.count(boundary) + neighbours.count(boundaryToFluid) > 0;
        return closesGap ? boundaryToFluid : Place(place);
      });
}

// The cropped part of the volume in which the fit works, enlarged by xres, yres and zres.
struct Crop {
  Fvector3d minVer, maxVer;
  float xres, yres, zres;

  // toInput undoes toCrop. With minVer.x = 40 and xres = 2, row 50 becomes 20, and 40 + 20 / 2
  // gives 50 again.
  Fvector3d toCrop(const Fvector3d &p) const {
    return {xres * (p.x - minVer.x), yres * (p.y - minVer.y), zres * (p.z - minVer.z)};
  }
  Fvector3d toInput(const Fvector3d &p) const {
    return {minVer.x + p.x / xres, minVer.y + p.y / yres, minVer.z + p.z / zres};
  }
};

// Returns the box around the model and the landmarks, with a margin of 10 voxels.
Crop findCrop(const std::vector<Fvector3d> &positions, const Landmarks &landmarks, int slices) {
  // The box starts inside out, so that the first point sets both limits; this is why include tests
  // them separately. The enlargement is 2 for rows and columns and 3 for slices.
  Crop crop = {{100000, 100000, 100000}, {-1, -1, -1}, 2, 2, 3};
  Fvector3d &min = crop.minVer, &max = crop.maxVer;
  const auto include = [](float coordinate, float &least, float &most) {
    if (coordinate > most) most = std::trunc(coordinate);
    if (coordinate < least) least = std::trunc(coordinate);
  };
  for (const std::vector<Fvector3d> *points : {&positions, &landmarks.points})
    for (const Fvector3d &p : *points) {
      include(p.x, min.x, max.x);
      include(p.y, min.y, max.y);
      include(p.z, min.z, max.z);
    }
  const auto print = [&](const char *name) {
    printf("%s min=(%f,%f,%f)  max=(%f,%f,%f)\n", name, min.x, min.y, min.z, max.x, max.y, max.z);
  };
  print("original: ");
  const auto widen = [](float &least, float &most, int n) {
    // Keeps the box within the volume: with n = 256, limits of 4 and 250 become 0 and 255. Points
    // far outside, such as 300 to 310, leave most below least.
    least = std::max(0.0f, least - 10);
    most = std::min(n - 1.0f, most + 10);
  };
  widen(min.x, max.x, side);
  widen(min.y, max.y, side);
  widen(min.z, max.z, slices);
  print("increased:");
  printf("\n");
  return crop;
}

struct CroppedImages {
  Volume<unsigned char> edges, landmarks;
};

CroppedImages CropZoomEdgeMapLandmark(const Crop &crop, const Volume<unsigned char> &edges,
                                      const Volume<unsigned char> &marks) {
  const Fvector3d &min = crop.minVer, Dcrop = crop.maxVer - min;
  printf("original size of the region to crop: %f %f %f\n", Dcrop.x, Dcrop.y, Dcrop.z);
  printf("scale on x,y, z dimension: %f %f %f\n", crop.xres, crop.yres, crop.zres);
  // The negated form also catches extents that are not a number, besides zero and negative ones.
  if (!(Dcrop.x > 0 && Dcrop.y > 0 && Dcrop.z > 0))
    fail("the model and the landmarks are outside the volume");
  // The enlarged slices are square and sized by the longer extent: 60 rows by 45 columns give 120,
  // and 20 slices give 60.
  const int zoomed = int(Dcrop.x < Dcrop.y ? crop.yres * Dcrop.y : crop.xres * Dcrop.x),
            slices = int(crop.zres * Dcrop.z);
  printf("zoomed size of the region to crop: %d %d %d\n\n", zoomed, zoomed, slices);

  // Smaller crops are filled up to 256 rows and columns. The extra voxels are mapped back to the
  // input like the others, so they show what lies beyond the box.
  const int newSide = std::max(side, zoomed);
  CroppedImages result = {{newSide, newSide, slices}, {newSide, newSide, slices}};
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < newSide; i++)
      for (int j = 0; j < newSide; j++)
        if (const unsigned char *edge =
                truncatedVoxel(edges, crop.toInput({float(i), float(j), float(k)})))
          result.edges[k][i][j] = *edge;
  // Boundaries become thicker when they are enlarged. Keep only the voxels that touch the outside.
  const auto surrounded = classifyByFaceNeighbours(
      result.edges, [](unsigned char place) { return place; },
      [](unsigned char place, const FaceNeighbours &neighbours) {
        // Enlarging turns one boundary voxel into about 2 x 2 x 3 voxels, of which only those with
        // a face towards the outside stay boundary. Contact across a corner does not count.
        return (place == boundary || place == boundaryToFluid) && neighbours.count(outside) == 0;
      });
  for (size_t p = 0; p < surrounded.size(); p++)
    if (surrounded.data()[p]) result.edges.data()[p] = inside;
  WriteImg("seg.img.edg.zoom.deprived", result.edges);

  int total = 0;
  // Walks over the input voxels of the box, so one landmark voxel gives one voxel in the enlarged
  // volume and not a block. The limits are inclusive, which findCrop allows for by ending the box
  // at the last row, column and slice.
  for (int k = int(min.z); k <= crop.maxVer.z; k++)
    for (int i = int(min.x); i <= crop.maxVer.x; i++)
      for (int j = int(min.y); j <= crop.maxVer.y; j++) {
        if (!marks[k][i][j]) continue;
        // If the box ends at the border of the volume, landmarks in the last row, column or slice
        // of the box may be outside the enlarged volume.
        const Fvector3d p = crop.toCrop({float(i), float(j), float(k)});
        const Ivector3d voxel = {int(p.x), int(p.y), int(p.z)};
        if (!result.landmarks.contains(voxel)) continue;
        result.landmarks[voxel] = marks[k][i][j];
        total++;
      }
  printf("total landmark: %d\n", total);
  return result;
}

// Rules for a surface that is drawn by edges and by landmarks. The order of calls matters: prepare
// fills forces_, which visits and force read, and prepareBall sets ball_ and radius_, which degree
// reads.
class MesialRules final : public ImageFitRules {
 public:
  using Real = double;

  MesialRules(const Settings &settings, const Surface &surface, const PartLinks &links,
              Targets targets, const Landmarks &landmarks)
      : ImageFitRules(settings.fit, surface, &links.New_nbr_BetweenRegions, std::move(targets), 1),
        strongness_(settings.LandmarkForceStrongness),
        landmarks_(landmarks),
        forces_(surface.mesh.count()) {}

  int range(int, float ratio) const override {
    return shrinkingRange(2.0f * settings.search_resolution, ratio, 4);
  }
  // The nearest vertex of a landmark can change as the surface moves, so each call finds the
  // forces anew from the current positions.
  void prepare(const Step &) override {
    printf("before LandmarkNum=%d\n", landmarks_.count());
    SearchTheNearestVertexForEachLandmark(forces_, surface.mesh.positions, kinds, landmarks_,
                                          {100000});
  }
  Schedule schedule(const Step &step) const override {
    const int rings = maxLevel(step);
    Schedule schedule;
    schedule.incre = std::max(1, step.shift() / 5);
    schedule.maxLevel = rings;
    schedule.searchedNum = searchedNum(step, 2.5);
    // t is 1 up to ratio 0.5 and 0 after it. With 8 rings, STEPNBR is 8 at ratio 0 and 2 at ratio
    // 0.75, and it never falls below 1.
    schedule.t = std::min(1, int((1 - step.ratio) * 2));
    schedule.STEPNBR = std::max(1, int((1 - step.ratio) * rings));
    return schedule;
  }
  // A vertex pulled by a landmark is visited even when the general rules would skip it; otherwise
  // its landmark force would have no effect in that step.
  bool visits(const Visit &visit, const Step &step, const Schedule &schedule) const override {
    return FitRules::visits(visit, step, schedule) ||
           !isZero(forces_.forceByLandmarks[visit.vertex]);
  }
  // Returns false and leaves shift unchanged for a vertex without a landmark force. With
  // strongness 1 the force is doubled at ratio 0 and tripled at ratio 1; with strongness 0 it
  // stays as it is.
  bool force(int s, const Step &step, Fvector3d &shift) const override {
    if (isZero(forces_.forceByLandmarks[s])) return false;
    shift = forces_.forceByLandmarks[s] * (1 + strongness_ * (step.ratio + 1));
    return true;
  }

  void prepareBall(int level) override {
    radius_ = level + 1;
    ball_ = calculate_hood_special(radius_, {0.973f, 0.973f, 1.5f});
  }
  // Searches an ellipsoid that is flatter across slices. Positions on an edge or a landmark above
  // the threshold (-w) get a higher score.
  float degree(const Fvector3d &point, int) override {
    // The bonuses add up: the weight is 1.6 on a strong landmark, 1.3 on a strong edge and 1.9 on
    // both. Only the place of the point itself decides this, not the ball around it.
    const unsigned char own = targets.at(point);
    float weight = 1;
    if (own & place::strongLandmark) weight += 0.6;
    if (own & place::strongEdge) weight += 0.3;
    int found = 0;
    Fvector3d sum = {0, 0, 0};
    for (const Fvector3d &offset : ball_)
      if (targets.atNearest(point + offset) & place::suitable) {
        found++;
        sum = sum + offset;
      }
    return BallDegrees::balance(sum, found, radius_) * weight;
  }
  float score(float total, int count, int every) const override { return every * total / count; }
  const char *headingWithoutVolume() const override { return "Wrong!!!  "; }

  bool movesAnyway(const Step &step) const override { return step.ratio > 0.95; }
  double rate(int, const Step &step) const { return settings.Deform_RATE + 0.035 * step.ratio; }
  bool splits() const override { return !correction; }
  // Range 0 gives 1, range 20 gives about 0.9990, and large ranges approach the lower limit of
  // 0.9975.
  float localShare(int, const Step &step) const override {
    const double range = step.range;
    return float(0.9975 + 0.0025 * std::exp(-range * range / 2 / 20 / 20));
  }

 private:
  const float strongness_;
  // Held by reference, so the landmarks must outlive the rules, and they must be in enlarged
  // coordinates before prepare runs.
  const Landmarks &landmarks_;
  LandmarkForces forces_;
  int radius_ = 1;
  std::vector<Fvector3d> ball_;
};

}  // namespace

// The placement works in input coordinates, the fit in the enlarged crop. Edges, landmarks and
// positions must therefore all change coordinates between the two, and save converts the positions
// back.
int main(int argc, char **argv) {
  letWaitingThreadsSleep(argv);
  Settings settings = readSettings(argc, argv);
  const auto labels = ReadImg<unsigned char>(argv[1], side, side);
  printf("z_size=%d\n", labels.slices());
  const auto marks = ReadImg<unsigned char>(argv[2], side, side, labels.slices());
  warnWithoutLabel(argv[1], labels, tissue::greyMatter, "the structure");
  const Volume<unsigned char> edges = Get_EdgeFromTheSegmentedImg(labels);
  Surface surface = readModel("", settings.fit.max_nbr);
  std::vector<Fvector3d> &positions = surface.mesh.positions;
  const Fvector3d center = contentCentroid(edges, 10).mean();
  printf("center.x=%f center.y=%f center.z=%f\n", center.x, center.y, center.z);

  // save holds crop by reference. During the placement it has origin 0 and the divisors from -x,
  // -y and -z; findCrop replaces it later, and the same save then turns enlarged coordinates into
  // input coordinates.
  Crop crop = {{0, 0, 0}, {0, 0, 0}, settings.xres, settings.yres, settings.zres};
  const auto save = [&](int number) {
    std::vector<Fvector3d> inInput;
    for (const Fvector3d &p : positions) inInput.push_back(crop.toInput(p));
    SaveResults(surface, inInput, number);
  };
  if (settings.DirectReadingEstimationOrNot)
    readPlacement(surface, settings.fit.EstimateTransformOrNot);
  if (settings.fit.EstimateTransformOrNot) {
    // toInput divides by these values when the placement is saved, so zero must be refused.
    // Without a placement they are not used, because findCrop sets its own.
    requirePositive('x', settings.xres);
    requirePositive('y', settings.yres);
    requirePositive('z', settings.zres);
    std::vector<Fvector3d> scalings;
    for (float scaling : valuesFrom(0.95f, 0.01f, 1.05f))
      scalings.push_back({scaling, scaling, scaling});
    LandmarkPlacing placing;
    placing.radius = 2;
    placing.every = 2;
    placing.scalings = scalings;
    placing.edge = settings.NoImgEdgeForIntialization ? 0 : place::edge;
    placing.landmark = place::landmark;
    EstimatingScalingAndShiftOf3DSurfaceFromImg(
        positions, edgesAndLandmarks(edges, marks, settings.fit.Edge_threshold, 0),
        std::vector<unsigned char>(positions.size()), placing);
    for (Fvector3d &p : positions) p = p + settings.testShift;
    save(afterPlacement);
  }

  const MeshParts parts = LabelRegionsInModel(surface.mesh.neighbours);
  // The distance is in input voxels, so this must run before the positions are enlarged;
  // afterwards the same gap would measure 2 to 3 times as much.
  const PartLinks links = DetermineNewNeighborhoodsForCloseRegions(
      positions, surface.mesh.neighbours, parts, {/*distance*/ 3.8});
  Landmarks landmarks = Stack3DlandmarksTO1D(marks);
  if (landmarks.count() == 0)
    warn("%s: contains no landmarks; mark them with the value 255", argv[2]);
  // Needs the model and the landmarks in input coordinates. Only after this may both be converted,
  // and both with the same crop.
  crop = findCrop(positions, landmarks, labels.slices());
  const CroppedImages images = CropZoomEdgeMapLandmark(crop, edges, marks);
  for (Fvector3d &p : landmarks.points) {
    p = crop.toCrop(p);
    // Truncates as CropZoomEdgeMapLandmark does, so that each point falls on the voxel that it
    // marks in the enlarged volume.
    p = {std::trunc(p.x), std::trunc(p.y), std::trunc(p.z)};
  }
  for (Fvector3d &p : positions) p = crop.toCrop(p);
  printf("image_size=%d z_size=%d\n", images.edges.rows(), images.edges.slices());
  save(-1);

  // Without landmarks a mask for landmarks would match nothing, so all suitable places are used
  // instead.
  const unsigned char keeping = landmarks.count() == 0 ? place::suitable : place::landmark;
  MesialRules rules(
      settings, surface, links,
      edgesAndLandmarks(images.edges, images.landmarks, settings.fit.Edge_threshold, keeping),
      landmarks);
  // Must be set before the fit runs, because splits tests it: a surface with a correction is not
  // split.
  if (settings.fit.Statistical_factor > 0)
    rules.correction = {settings.fit.max_nbr, settings.fit.Statistical_factor};
  SurfaceFit<MesialRules>(surface, rules).run(save);
  return 0;
}
