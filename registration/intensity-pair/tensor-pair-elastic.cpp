// Registers a subject volume of diffusion tensors to a model volume of diffusion tensors.
#include "lib/volume/tensors.h"
#include "registration/intensity-pair/edge_driven_pair.h"
#include "registration/intensity-pair/tensor_attributes.h"

namespace {

// Edges above this strength have a higher weight in comparisons.
constexpr unsigned char StrongLevel = 66;

// The tenth root of the agreement of two bytes, used for the nine eigenvalue attributes. Together
// they then have about as much weight as any one of the other attributes.
const std::array<double, 511> tenthRoots = [] {
  // The index is a difference of two bytes plus 255, as in byteLikeness. The table spares
  // tensorSimilarity nine calls of pow for each pair of voxels.
  std::array<double, 511> table;
  for (int d = 0; d < 511; d++) table[d] = std::pow(byteLikeness[d], 0.1);
  return table;
}();

float tensorSimilarity(const DTIattribute &a, const DTIattribute &b) {
  // Multiplies nine damped eigenvalue factors and three full ones. Adding 255 to a difference of
  // bytes keeps the index between 0 and 510.
  double similarity = 1;
  for (int n = 0; n < 3; n++)
    similarity *= tenthRoots[255 + a.Self[n] - b.Self[n]] *
                  tenthRoots[255 + a.Mean[n] - b.Mean[n]] * tenthRoots[255 + a.Vari[n] - b.Vari[n]];
  return similarity * likeness(a.Edge, b.Edge) * likeness(a.FAedge, b.FAedge) *
         likeness(a.FA, b.FA);
}

// Compares the edges first and returns 0 if either strength differs by the permitted amount or
// more. The costlier tensor comparison then runs only for plausible pairs, and a result of 0 fails
// the callers' test against any threshold that is not negative.
float drivingSimilarity(const DTIattribute &a, const DTIattribute &b, float threshold) {
  const float most = edgeDifference(threshold);
  return std::abs(a.Edge - b.Edge) < most && std::abs(a.FAedge - b.FAedge) < most
             ? tensorSimilarity(a, b)
             : 0;
}

// Two driving voxels match only if both or neither are on a tensor edge, or if both or neither are
// on an anisotropy edge.
bool sameEdgeClass(const DTIattribute &a, const DTIattribute &b) {
  // One agreement is enough: with Edge 0 and 50 but FAedge 0 in both voxels, the pair still
  // passes.
  return (a.Edge == 0) == (b.Edge == 0) || (a.FAedge == 0) == (b.FAedge == 0);
}

// Restricts smoothing to some of the voxels. It holds only a reference, so the model volume must
// outlive it.
struct VoxelsWithTensor : PlainSmoothing {
  const Volume<DTIattribute> &model;

  // The limit of 10 is the one that describeSurroundings and the threshold search use to decide
  // whether a voxel has a tensor. Keep them equal.
  bool changes(size_t voxel) const { return model.data()[voxel].Self[0] > 10; }
};

}  // namespace

// Fits diffusion tensors into the edge-driven registration: tensors are read and sampled, turned
// into byte attributes, and from then on compared only through these. The attribute work itself is
// delegated to the functions of tensor_attributes.h, and this type adds the rules for which voxels
// may match.
struct ElasticPair final : EdgeDrivenPair<DTIattribute, TensorThresholds, DTItensor> {
  // Scaled down by threshold() as the registration advances, and the option S replaces it.
  float RequiredSMRonDrivingVxl = 0.6f;

  ElasticPair() {
    files = "<model.DTI.image> <obj.DTI.image>";
    describeInput(
        "the volumes must have six floats per voxel: the tensor's xx, yy, zz, xy, xz and yz, in "
        "um^2/ms");
    // Appended after describeInput, so that this note follows the description of the files.
    files +=
        " warp-apply-* can only warp maps computed from the tensors, for example by "
        "tensor-anisotropy-image.";
    settings.edges.StartPercent = 0.36f;
    settings.edges.PercentOfLowCannyEdge = 0.5f;
    modelName = "model DTI";
    modelRead = "modle DTI";
    subjectRead = "object DTI";
    // Compute_RotationInvariantStatisticalFeatures has the same proportions written out for its
    // neighbourhoods, so a change here must be made there too.
    proportions = {1, 1, 1.5};
    similarityAtFirst = 0;
  }
  OptionLines options() override {
    return joined({searchOptions(settings),
                   without("A", edgePairOptions()),
                   {{'S',
                     "minimum similarity for two voxels to match: this value + 0.2 at the start, "
                     "falling to 0.2 at the end",
                     &RequiredSMRonDrivingVxl}}});
  }
  void printSettings() const override {
    printf(
        "\n\n search_resolution=%d\n iter=%d\n Deform_RATE=%f\n Affine_Degree=%f\n "
        "MatchingDegreeOfMdlOnImgEdge=%f\n ",
        settings.search_resolution, settings.iterations, settings.Deform_RATE,
        settings.Affine_Degree, settings.MatchingDegreeOfMdlOnImgEdge);
    printFileSettings(settings);
    printEdgePairSettings(false);
    printf(" Voxel size: %f(x), &%f(y), %f(z)\n", 1.0, 1.0, 1.0);
    printf(" RequiredSMRonDrivingVxl=%f\n", RequiredSMRonDrivingVxl);
    printf(" relative resolution ratio between xy plane and z direction: %f\n", 1.0);
  }

  Volume<DTItensor> read(const std::string &path) const override {
    auto tensors = EdgeDrivenPair::read(path);
    // The tensors are checked right after reading, before any sampling or eigenvalue computation
    // uses them.
    checkTensors(path, tensors);
    return tensors;
  }
  Volume<DTItensor> sample(const Volume<DTItensor> &tensors, int side, int slices) const override {
    return DownSampleDTI(tensors, side, slices, settings.XYZres);
  }
  Volume<DTIattribute> computeAttributes(const Volume<DTItensor> &tensors, int radius, Role,
                                         TensorThresholds &thresholds) override {
    // PercentOfLowCannyEdge arrives as weakEdges and StartPercent as drivingShare. The function
    // also fills in thresholds, which later steps depend on.
    const EdgeSettings &edges = settings.edges;
    return Compute_RotationInvariantStatisticalFeatures(
        tensors,
        {radius, edges.CannyGuassianSigma, edges.PercentOfLowCannyEdge, edges.StartPercent},
        thresholds);
  }
  void writeAttributes(const std::string &prefix,
                       const Volume<DTIattribute> &attributes) const override {
    WriteDTIattribute(prefix, attributes);
  }
  void printThresholds(Role role) const override {
    const bool isModel = role == Role::model;
    const char *const name = isModel ? "MdlThreshold" : "ObjThreshold";
    const TensorThresholds &t = isModel ? MdlThreshold : ObjThreshold;
    if (isModel) puts("");
    const std::pair<const char *, int> values[] = {
        {"FA_CurrentThreshold", t.FA_CurrentThreshold},
        {"CannyTensorEdge_CurrentThreshold", t.CannyTensorEdge_CurrentThreshold},
        {"CannyTensorEdge_MinimalRequiredStrongness", t.CannyTensorEdge_MinimalRequiredStrongness},
        {"CannyFAedge_CurrentThreshold", t.CannyFAedge_CurrentThreshold},
        {"CannyFAedge_MinimalRequiredStrongness", t.CannyFAedge_MinimalRequiredStrongness}};
    for (const auto &[field, value] : values) printf(" %s.%s=%d\n", name, field, value);
  }

  float shareOfEdges(const Volume<DTIattribute> &model) const override {
    return CannyEdgePercentInImg(model);
  }
  void lowerThresholds(const Volume<DTIattribute> &model, const TensorThresholds &atStart,
                       double share) override {
    // The minimum is derived from the value at the start and not from the present one, so repeated
    // calls do not compound. A share of 0.5 turns 40 into 20.
    MdlThreshold.CannyTensorEdge_MinimalRequiredStrongness =
        share * atStart.CannyTensorEdge_MinimalRequiredStrongness;
    MdlThreshold.CannyFAedge_MinimalRequiredStrongness =
        share * atStart.CannyFAedge_MinimalRequiredStrongness;
    // Must follow the two assignments above, because the search takes these minima as the lower
    // limits for the edge thresholds.
    SearchThresholdForObtainingTopXPercentOfDrivingVoxels(model, MdlThreshold,
                                                          CurrentRequirePercent);
  }
  void printSelection() const override {
    printf("CurrentRequirePercent=%f\n", CurrentRequirePercent);
    printf(
        "MdlThreshold.FA_CurrentThreshold=%d, MdlThreshold.CannyTensorEdge_CurrentThreshold=%d\n",
        MdlThreshold.FA_CurrentThreshold, MdlThreshold.CannyTensorEdge_CurrentThreshold);
  }

  float threshold(float ratio) const override {
    // With the default of 0.6 this gives 0.8 at ratio 0, 0.5 at 0.5 and 0.2 at ratio 1.
    return (1 - ratio) * RequiredSMRonDrivingVxl + 0.2;
  }
  // Applies the same two tests as matches, but returns only the decision and no similarity.
  bool attracts(const DTIattribute &model, const DTIattribute &subject,
                float threshold) const override {
    return sameEdgeClass(model, subject) &&
           drivingSimilarity(model, subject, threshold) > threshold;
  }
  // Reports the actual similarity, so closer matches can count more than those just above the
  // threshold. The output is written only on success; after a rejection the caller's value is
  // unchanged.
  bool matches(const DTIattribute &model, const DTIattribute &subject, float threshold,
               float &similarity) const override {
    if (!sameEdgeClass(model, subject)) return false;
    const float found = drivingSimilarity(model, subject, threshold);
    // Written as a negation so that a similarity that is not a number is rejected too.
    if (!(found > threshold)) return false;
    similarity = found;
    return true;
  }
  float agreement(const DTIattribute &model, const DTIattribute &subject) const override {
    // Uses the full comparison without the limit on edge differences, so the agreement changes
    // gradually instead of dropping to 0.
    return tensorSimilarity(model, subject);
  }
  bool countsMore(const DTIattribute &model) const override {
    // Either kind of edge is sufficient, and the strength must exceed StrongLevel, so weak edges
    // get no extra weight.
    return model.Edge > StrongLevel || model.FAedge > StrongLevel;
  }
  // Self[0] is the largest eigenvalue. A model voxel without a tensor is compared only with weak
  // tensors. A strong model tensor is not compared with a subject voxel without a tensor.
  bool comparable(const DTIattribute &model, const DTIattribute &subject) const override {
    // For a model value of 0, a subject value of 50 is compared but 0 and 200 are not. For a
    // subject value of 0, a model value of 100 is compared but 200 is not.
    const int m = model.Self[0], s = subject.Self[0];
    return !(m == 0 && (s == 0 || s > 128)) && !(m > 128 && s == 0);
  }

  void smoothAfterStep(Run &run) const override {
    // The braces fill the empty base first and then the reference, so smoothing changes only
    // voxels where the model has a tensor.
    smoothWithEdgePreserving(run, VoxelsWithTensor{{}, run.model});
  }
  void correctPositions(Run &) const override {}

  void saveWarped(const Run &run, const Stage &stage) const override {
    // Self is an array, and a pointer to a member cannot select one of its elements as it does for
    // FA. The first eigenvalue is therefore copied into a volume of its own before warping.
    auto self = Volume<unsigned char>::like(run.subject);
    std::transform(run.subject.begin(), run.subject.end(), self.begin(),
                   [](const DTIattribute &a) { return a.Self[0]; });
    WriteImg(resultName("Res.img.sample", stage),
             warpVolume(byteOf(run.subject, &DTIattribute::FA), run.field, true));
    WriteImg(resultName("1stSelf.img.sample", stage), warpVolume(self, run.field, true));
  }
};

int main(int argc, char **argv) {
  printMatricesInFull();
  PairRegistration<ElasticPair>().run(argc, argv);
}
