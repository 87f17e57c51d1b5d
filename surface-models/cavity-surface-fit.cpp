// Detects edges in a subject's volume and fits a model surface of the brain's ventricles to them.
#include "lib/program/waiting_threads.h"
#include "lib/volume/plane_edges.h"
#include "lib/volume/tissue_edges.h"
#include "lib/volume/volume_files.h"
#include "surface-models/pose_search.h"
#include "surface-models/region_rules.h"
#include "surface-models/zoomed_edges.h"

namespace {

// Rows and columns of a slice. The centre of 128 in halveModel and in the help text is half of
// this, so they have to change together.
constexpr int side = 256;

// The defaults enlarge 1.8 times within a slice and 1.8 x 2 = 3.6 times across slices, which gives
// the correction named in the help text: 0.5 / 1.8 = 0.28 and 0.5 / 3.6 = 0.14.
struct Settings {
  FitSettings fit;
  bool segmented = false, StatisticsEmployedOrNot = false;
  float CannyGuassianSigma = 2.5f, display_scale = 1, enlargeRate = 1.8f, Z_THICKINK = 2,
        LinearRate = 0.1f;
  int display_flashNum = 2, BinaryThreshold = 100;
  std::string MdlDirtory = "./";
};

// Sets this program's defaults first, then lets the options overwrite them through pointers into
// `s`. The checks come last, so they cover defaults and given values alike.
Settings readSettings(int argc, char **argv) {
  Settings s;
  s.fit.max_nbr = 10;
  s.fit.Statistical_factor = 0.1f;
  // Needs a callback instead of a plain pointer, because the text is parsed as a double and passes
  // through limitToVoxel before it is stored as an int.
  const Option threshold('k', [&](const char *value) {
    s.BinaryThreshold = limitToVoxel<int>(numberOrZero<double>('k', value));
  });
  // The shared -e is taken out and added again with a text for this program; both versions set the
  // same field. The letters x, y and z are accepted with a value that has no effect.
  readOptionLines(
      argc, argv, 1,
      "<data_file>" + fitFiles + slicesOf256 +
          " If there are fewer than 60, append zero-filled ones with volume-calc-byte -C 60.\n\tAt "
          "first, only the main part of the ventricles moves: the part of the model that has 2646 "
          "vertices. Other parts follow after half of the iterations.\n\tThe fit enlarges the scan "
          "by -g and -u, and moves the centre of all voxels above 10 to row 128, column 128 and "
          "the middle slice. Place the model in this enlarged scan.\n\tCorrect the result with "
          "mesh-shift-rescale -s -0.28,-0.28,-0.14, or, for other -g and -u, by -0.5 / g rows and "
          "columns and -0.5 / (g x u) slices.",
      joined(
          {without("e", searchOptions(s.fit)),
           shapeOptions(s.fit, s.StatisticsEmployedOrNot),
           {{'e',
             "only for models with a part of 2646 vertices: first scale the model by 0.9 to 1.2, "
             "and shift it by up to 6 rows and slices, to the best fit of this part",
             &s.fit.EstimateTransformOrNot},
            {'S', "the volume is segmented, and the ventricles have the label 50", &s.segmented},
            {'D', "folder of the model, ending in /", &s.MdlDirtory},
            {'g', "enlarge the volume by this factor for the fit", &s.enlargeRate},
            {'u',
             "also enlarge across slices by this factor; use 1 if voxels are cubes. The fit only "
             "sees 1 / (g x u) of the slices, those around the centre",
             &s.Z_THICKINK},
            {'c', "sigma of the Gaussian for edge detection, in voxels of the enlarged volume",
             &s.CannyGuassianSigma},
            {threshold, "use only edges that are stronger than this, 0 to 255",
             textOf(&s.BinaryThreshold)},
            {'j', "smallest fraction of the local (non-affine) displacements that is kept, 0 to 1",
             &s.LinearRate},
            Option('w', &s.fit.Edge_threshold),
            Option('f', &s.display_flashNum),
            Option('s', &s.display_scale)},
           ignoredOptions("x:y:z:")}));
  // Zero has to be refused for both factors, since the visible share of the slices, 1 / (g x u),
  // would have no value.
  requirePositive('g', s.enlargeRate);
  requirePositive('u', s.Z_THICKINK);
  requireEdgeSigma('c', s.CannyGuassianSigma);
  // Large enough for the longest text: a float printed with %f takes up to 47 characters and an
  // int 11, which makes less than 150 with the labels.
  char more[200];
  snprintf(more, sizeof more, " CannyGuassianSigma=%f\n flashNum=%d\n scale=%f\n",
           s.CannyGuassianSigma, s.display_flashNum, s.display_scale);
  printSettings(s.fit, more);
  printf(" Edge_threshold=%f\n Z_THICKINK=%f\nLinearRate=%f\nBinaryThreshold=%d\n\n",
         s.fit.Edge_threshold, s.Z_THICKINK, s.LinearRate, s.BinaryThreshold);
  printf("Model directory: %s\n\n", s.MdlDirtory.c_str());
  return s;
}

// The model was made for 124 slices. Adapts it to a volume with about half as many.
void halveModel(std::vector<Fvector3d> &positions, const char *path, int slices) {
  // This test only decides about the warning. The model is halved in either case.
  if (std::all_of(positions.begin(), positions.end(),
                  [&](const Fvector3d &p) { return p.z < slices; }))
    warn(
        "%s: the model would fit, but is halved along the slices, since there are fewer than 60; "
        "append zero-filled slices to prevent this",
        path);
  // Treats the model as if it lay in a volume enlarged twofold across slices, and maps it back.
  // With 56 slices, the middle of the model goes to slice 56 / 2 - 2 = 26, and distances from it
  // are halved; rows and columns keep their scale. Input and output are the same vector, so the
  // projection has to work in place.
  BackProject3Dver(positions, positions, {side, 124, {128, 128, float(slices / 2.0 - 2)}, 1, 2});
  puts("model halved in z direction!");
}

// Enlarges before it detects edges, so sigma counts voxels of the enlarged volume. A segmented
// volume takes its own path because labels can't be interpolated: halfway between 50 and 150 lies
// 100, which may be the label of something else.
Volume<unsigned char> findEdges(const Volume<unsigned char> &subject, const Zoom &zoom,
                                const Settings &settings) {
  const Volume<unsigned char> zoomed =
      settings.segmented ? Scale3DSegmentedImageAndGetEdgeMapOfVentricle(subject, zoom)
                         : Scale3DImageByLinearInterpolation(subject, zoom);
  Volume<unsigned char> edges =
      Cubic_edgeDetectionBy2DcannyMethod(zoomed, settings.CannyGuassianSigma);
  ThresholdingInput3DImage(edges, settings.BinaryThreshold);
  return edges;
}

// The main part is recognised by its number of vertices, so a model with a different main part
// needs another number here and in the help text. With iniPART at 0.5, the other parts join after
// about 12 of 25 iterations.
RegionSettings regionSettings(const Settings &settings) {
  RegionSettings region;
  region.Ventricle_Vertices_Size = 2646;
  region.iniPART = 0.5f;
  region.linkedSmoothing = 0.08f;
  region.LinearRate = settings.LinearRate;
  region.linksFollowOthers = false;
  return region;
}

// Tries a grid of at most 4 x 4 x 7 scalings and 5 x 1 x 5 shifts and changes the positions in
// place. Columns are not shifted, hence the single 0.
void placeModel(Surface &surface, const RegionRules &rules) {
  BallDegrees degrees(rules.targets, 6);
  const std::vector<float> inSlice = valuesFrom(0.9f, 0.1f, 1.2f), shifts = {-6, -3, 0, 3, 6};
  // Only a sample of the main part is scored, but the whole model is passed in to be moved. The
  // divisor is the same for every vertex and candidate, so it favours none of them.
  EstimatingScalingAndShiftOf3DSurfaceFromImg(
      surface.mesh.positions,
      {combinations(inSlice, inSlice, valuesFrom(0.9f, 0.05f, 1.2f)),
       combinations(shifts, {0}, shifts)},
      rules.sampleOfMain(10),
      [&](int v, const Fvector3d &p) { return degrees(p, rules.kinds[v]) / surface.mesh.count(); });
}

}  // namespace

// From the zoom on, edges and vertices share the coordinates of the enlarged scan. The model is
// expected to be placed there already, so it is not enlarged itself.
int main(int argc, char **argv) {
  letWaitingThreadsSleep(argv);
  const Settings settings = readSettings(argc, argv);
  const auto subject = ReadImg<unsigned char>(argv[1], side, side);
  if (settings.segmented) warnWithoutLabel(argv[1], subject, tissue::ventricle, "the ventricles");
  Surface surface = readModel(settings.MdlDirtory, settings.fit.max_nbr);
  // A reference, so halving and placing the model change the very surface that the rules and the
  // fit use.
  std::vector<Fvector3d> &positions = surface.mesh.positions;
  // Has to precede the search for links between close parts, which depends on the positions.
  if (subject.slices() < 60) halveModel(positions, argv[1], subject.slices());

  printf("enlarge rate=%f\n", settings.enlargeRate);
  // The enlarged volume keeps the number of slices, so its outer part is cut off: of 60 slices,
  // the default factors leave about 60 / 3.6 = 17 around the centre.
  const Zoom zoom = {side, subject.slices(), brightCentre(argv[1], subject), settings.enlargeRate,
                     settings.Z_THICKINK};
  const Volume<unsigned char> edges = findEdges(subject, zoom, settings);
  WriteImg("EdgeMap.bin", edges);
  const auto edgeVoxels = std::count(edges.begin(), edges.end(), 255);
  if (!settings.segmented && edgeVoxels < surface.mesh.count())
    warn("%s: only %d edge voxels were found for a model with %d vertices; try a smaller -k",
         argv[1], int(edgeVoxels), surface.mesh.count());
  printf("center.x=%f center.y=%f center.z=%f\n", zoom.center.x, zoom.center.y, zoom.center.z);

  // Comes before the rules and the fit, because shifts are judged by their direction along the
  // normals.
  surface.mesh.normals = reversed(std::move(surface.mesh.normals));
  const MeshParts parts = LabelRegionsInModel(surface.mesh.neighbours);
  const PartLinks links = DetermineNewNeighborhoodsForCloseRegions(
      positions, surface.mesh.neighbours, parts, smoothLinks);
  // The rules refer to the settings and the surface instead of copying them. Both must outlive the
  // rules, and a later placement is visible to them.
  RegionRules rules(settings.fit, regionSettings(settings), surface, parts, links, edges);
  rules.placingAdvice = "place the model as described in --help, or try a smaller -u";
  if (settings.StatisticsEmployedOrNot)
    rules.correction = {settings.fit.max_nbr, settings.fit.Statistical_factor, settings.MdlDirtory,
                        /*showsPath*/ true};
  // The placed model is saved in coordinates of the enlarged scan, without the projection that the
  // numbered results go through.
  if (settings.fit.EstimateTransformOrNot) {
    placeModel(surface, rules);
    SaveResults(surface, positions, afterPlacement);
  }
  // Projects into a separate vector, because the fit goes on with the enlarged positions;
  // overwriting them would shrink the model with each save. By default, 36 rows from the centre
  // become 36 / 1.8 = 20, and 36 slices become 10.
  SurfaceFit<RegionRules>(surface, rules).run([&](int number) {
    std::vector<Fvector3d> inInput;
    BackProject3Dver(positions, inInput, zoom);
    SaveResults(surface, inInput, number);
  });
  return 0;
}
