// Deforms a model surface of a bone to fit a patient's surface of the same bone.
#include "lib/mesh/text_surface.h"
#include "lib/program/waiting_threads.h"
#include "surface-models/landmarks.h"
#include "surface-models/surface_fit.h"

namespace {

struct Settings {
  FitSettings fit;
  int STEPPNT_UserInput = 1;
  bool Brenhal_Form = false, UseStatusOnVer = false;
};

Settings readSettings(int argc, char **argv) {
  Settings s;
  // A negative value means that the number is read from a file after the options, unless -h sets
  // it.
  s.fit.max_nbr = -1;
  s.fit.Edge_threshold = 160;
  readOptionLines(
      argc, argv, 1,
      "<patient_surf>" + fitFiles +
          "\n\tThe patient's surface must be a text isosurface (see guide/files.md).\n\tUse -R "
          "0.01: the default can flip triangles.",
      joined(
          {without("rh", fitOptions(s.fit)),
           {{'r', "upper limit for the number of rings (-v); decreases during the run",
             &s.fit.search_resolution, 0},
            {'h',
             "maximum number of neighbours per vertex in the model; a negative value reads it from "
             "Tulv.max_nbr.h",
             &s.fit.max_nbr},
            smoothingOption(s.fit),
            {'Y',
             "patient_surf starts with both the number of vertices and the number of triangles; "
             "this also skips the initial centring of the model",
             &s.Brenhal_Form},
            {'S',
             "use only every n-th vertex of both surfaces during the first 70% of the iterations",
             &s.STEPPNT_UserInput, 1},
            {'O', "both surfaces are open: match borders only with borders", &s.UseStatusOnVer},
            Option('a', &s.fit.Affine_Degree),
            Option('b', &s.fit.Statistical_factor),
            Option('m', &s.fit.MatchingDegreeOfMdlOnImgEdge),
            Option('t', &s.fit.AddMthdOfAvoidingContraction),
            Option('w', &s.fit.Edge_threshold)},
           ignoredOptions("ef:s:x:y:z:dIn")}));
  printSettings(s.fit);
  printf(" Edge_threshold=%f\n Step_UseInput=%d\n\nsmoothFactor=%f\nBrenhal_Form=%d\n",
         s.fit.Edge_threshold, s.STEPPNT_UserInput, s.fit.smoothFactor, s.Brenhal_Form);
  printf("UseStatusOnVer=%d\n", s.UseStatusOnVer);
  if (s.fit.max_nbr < 0) {
    s.fit.max_nbr = readMaxNbrSize();
    printf("max_nbr=%d\n", s.fit.max_nbr);
  }
  return s;
}

enum Status : unsigned char { onBorder = 0, within = 1 };

// Marks the vertices on the border of an open surface. An edge is on the border if it belongs to
// only one triangle.
void DetermineOpeningOrClosingStatusOnVertex(std::vector<unsigned char> &status,
                                             const Faces &faces) {
  // Expects status to be filled with within, since it only writes onBorder, and vertex numbers
  // from 0. For the triangles (0, 1, 2) and (0, 2, 3), the edge 0-2 occurs twice and the other
  // four once, so all four vertices are on the border.
  puts("test start");
  std::vector<std::pair<int, int>> edges;
  // minmax orders the ends of an edge, so that 2-0 and 0-2 from neighbouring triangles are equal
  // and end up side by side after sorting.
  for (const auto &[a, b, c] : faces)
    for (const auto &[p, q] : {std::minmax(a, b), std::minmax(b, c), std::minmax(c, a)})
      edges.push_back({p, q});
  std::sort(edges.begin(), edges.end());
  puts("test middle");
  for (size_t first = 0, next; first < edges.size(); first = next) {
    for (next = first + 1; next < edges.size() && edges[next] == edges[first];) next++;
    if (next == first + 1) status[edges[first].first] = status[edges[first].second] = onBorder;
  }
  puts("test end");
}

// The patient's surface. Triangles are only read if borders are matched (-O).
struct Patient {
  Landmarks landmarks;
  Faces faces;
};

// Reads the patient's surface and turns its vertices into landmarks, all marked as within. The
// borders are marked later, in main. With -O, the vertex numbers of the triangles are also
// converted to count from 0 and checked.
Patient Read3DlandmarksTO1D(const std::string &path, const Settings &settings) {
  const TextSurface surface =
      readTextSurface(path, settings.Brenhal_Form ? TextForm::countsFirst : TextForm::standard,
                      settings.UseStatusOnVer);
  const int landmarks = int(surface.vertices.size());
  printf("There are %d landmarks!\n", landmarks);
  if (landmarks == 0) fail("%s: the surface has no vertices", path.c_str());
  checkPositions(path, surface.vertices);
  if (settings.Brenhal_Form || settings.UseStatusOnVer)
    printf("landmark_faceNum=%5d\n", surface.faceCount);
  Patient patient = {{rowsFirst(surface.vertices), std::vector<unsigned char>(landmarks, within)},
                     surface.faces};
  if (!settings.UseStatusOnVer) return patient;

  // Finds out whether the file counts vertices from 0 or 1. A vertex 0 anywhere makes least -1, so
  // nothing is subtracted; otherwise 1 is.
  int least = 10000;
  for (const auto &[a, b, c] : surface.faces) least = std::min({least, a - 1, b - 1, c - 1});
  printf("face order min=%d\n", least);
  const int first = least < 0 ? 0 : 1;
  for (Ivector3d &face : patient.faces) {
    face = {face.x - first, face.y - first, face.z - first};
    const int last = std::max({face.x, face.y, face.z});
    // Checked here because the numbers later index the border marks. The message adds first again
    // to show the number as it is in the file.
    if (last >= landmarks)
      fail("%s: a triangle refers to vertex %d, but there are only %d vertices", path.c_str(),
           last + first, landmarks);
  }
  return patient;
}

// Steers SurfaceFit for bones. prepare matches landmarks and vertices in both directions and
// stores the pulls in forces_, from which visits and force then read. The class keeps references
// to the landmarks and the border marks, so both must outlive it.
class BoneRules final : public FitRules {
 public:
  BoneRules(const Settings &settings, const Surface &surface, const PartLinks &links,
            const Landmarks &landmarks, const std::vector<unsigned char> &status)
      : FitRules(settings.fit, surface, &links.New_nbr_BetweenRegions),
        STEPPNT_UserInput_(settings.STEPPNT_UserInput),
        landmarks_(landmarks),
        sampled_(everyNth(landmarks, settings.STEPPNT_UserInput)),
        search_(sampled_),
        status_(status),
        forces_(surface.mesh.count()) {}

  int range(int, float ratio) const override {
    return shrinkingRange(float(settings.search_resolution), ratio, 4);
  }
  void prepare(const Step &step) override {
    // After 70% of the run, all landmarks and vertices take part. Setting the step to 1 also keeps
    // this from happening again, and search_ has to be rebuilt because it was made from the
    // sample.
    if (step.ratio > 0.7 && STEPPNT_UserInput_ > 1) {
      STEPPNT_UserInput_ = 1;
      sampled_ = landmarks_;
      search_ = PointsByKind(sampled_);
    }
    printf("before landmark_verNum=%d\ncurrent_ver=%d\n", landmarks_.count(), surface.mesh.count());
    const std::vector<Fvector3d> &positions = surface.mesh.positions;
    SearchTheNearestVertexForEachLandmark(forces_, positions, status_, sampled_,
                                          {10000000, STEPPNT_UserInput_});
    constexpr float beyond = 1000000000;
    SearchTheNearestLandmarkForEachVertex(
        forces_, positions, status_, search_, {beyond, STEPPNT_UserInput_},
        [](int v) { printf("HERE!!! i=%d Selected=%d   min=%f\n", v, -1, beyond); });
  }
  Schedule schedule(const Step &step) const override {
    const int rings = maxLevel(step);
    Schedule schedule;
    schedule.incre = std::max(1, step.shift() / 10);
    schedule.maxLevel = rings;
    schedule.searchedNum = searchedNum(step, 2.5);
    // Becomes 1 from the middle of the run: a ratio of 0.4 gives int(0.8) = 0, and 0.5 gives 1.
    schedule.t = std::min(1, int(2 * step.ratio));
    // Falls from twice the rings to once as the ratio goes from 0 to 1: with 5 rings, 10 at first,
    // 7 at 0.5 and 5 at the end.
    schedule.STEPNBR = std::max(1, int((2 - step.ratio) * rings));
    return schedule;
  }
  int sweepStep() const override { return STEPPNT_UserInput_; }
  // A vertex that a landmark pulls is visited even if the general rules would leave it out.
  bool visits(const Visit &visit, const Step &step, const Schedule &schedule) const override {
    return FitRules::visits(visit, step, schedule) ||
           !isZero(forces_.forceByLandmarks[visit.vertex]);
  }
  // Averages the pulls of both directions. If only one of them is set, the vertex gets half of
  // that pull.
  bool force(int s, const Step &, Fvector3d &shift) const override {
    shift = (forces_.forceByLandmarks[s] + forces_.forceToLandmarks[s]) / 2;
    return true;
  }
  // Grows from Deform_RATE at ratio 0 to twice that at ratio 1.
  float rate(int, const Step &step) const {
    return settings.Deform_RATE + settings.Deform_RATE * step.ratio;
  }

 private:
  // Keeps landmarks 0, step, 2 * step and so on, with their kinds. The step must be positive, or
  // the loop would not end.
  static Landmarks everyNth(const Landmarks &landmarks, int step) {
    Landmarks sampled;
    for (int l = 0; l < landmarks.count(); l += step)
      sampled.add(landmarks.points[l], landmarks.kinds[l]);
    return sampled;
  }

  int STEPPNT_UserInput_;
  const Landmarks &landmarks_;
  // Declared before search_, because members are initialised in this order and search_ is built
  // from it.
  Landmarks sampled_;
  PointsByKind search_;
  const std::vector<unsigned char> &status_;
  LandmarkForces forces_;
};

}  // namespace

int main(int argc, char **argv) {
  letWaitingThreadsSleep(argv);
  const Settings settings = readSettings(argc, argv);
  Surface surface = readModel("", settings.fit.max_nbr);
  std::vector<Fvector3d> &positions = surface.mesh.positions;
  const MeshParts parts = LabelRegionsInModel(surface.mesh.neighbours);
  const PartLinks links = DetermineNewNeighborhoodsForCloseRegions(
      positions, surface.mesh.neighbours, parts, {/*distance*/ 3.8});
  Patient patient = Read3DlandmarksTO1D(argv[1], settings);
  Landmarks &landmarks = patient.landmarks;
  if (!settings.Brenhal_Form) MoveModel2CenterOfSubject(positions, landmarks);
  std::vector<unsigned char> status(positions.size(), within);
  // The borders must be marked before the rules are made, since those copy the landmarks with
  // their kinds into the sample.
  if (settings.UseStatusOnVer) {
    DetermineOpeningOrClosingStatusOnVertex(status, surface.faces);
    DetermineOpeningOrClosingStatusOnVertex(landmarks.kinds, patient.faces);
  }

  puts("main part!\n");
  BoneRules rules(settings, surface, links, landmarks, status);
  SurfaceFit<BoneRules>(surface, rules).run([&](int number) {
    SaveResults(surface, positions, number);
  });
  return 0;
}
