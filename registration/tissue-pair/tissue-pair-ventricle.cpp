// Registers a segmented subject volume to a segmented model volume. The model's ventricles are read
// from a separate volume.
#include <algorithm>

#include "lib/field/field_smoothing.h"
#include "registration/engine/pair_registration.h"
#include "registration/engine/similarity.h"
#include "registration/engine/tissue_attributes.h"

namespace {

// Codes for boundary voxels. Each name gives the voxel's own tissue and the one next to it.
enum Edge : unsigned char {
  // No code is 0, because edgeType() returns 0 for a voxel off the boundaries and Thresholds
  // rejects such voxels.
  whiteNextToGrey = 255,
  whiteNextToBackground = 220,
  whiteNextToFluid = 180,
  greyNextToBackground = 160,
  greyNextToFluid = 140
};

// The boundary code of a voxel. It depends on the most frequent label among the neighbours, not
// counting labels that form no boundary with the voxel. In a tie, the voxel is not on a boundary.
unsigned char edgeType(unsigned char label, const FaceNeighbours &neighbours) {
  const int grey = neighbours.count(tissue::greyMatter), fluid = neighbours.count(tissue::fluid),
            background = neighbours.count(tissue::background);
  if (label == tissue::whiteMatter) {
    // Each count must exceed the larger of the other two, so at most one test passes. With two
    // grey, two fluid and one background neighbour none does, and neither does any with white
    // neighbours only.
    if (grey > std::max(fluid, background)) return whiteNextToGrey;
    if (fluid > std::max(grey, background)) return whiteNextToFluid;
    if (background > std::max(grey, fluid)) return whiteNextToBackground;
  }
  // White neighbours are not looked at, so the border between white and grey matter is marked on
  // its white side only. A grey voxel with one fluid neighbour and five grey ones gets
  // greyNextToFluid.
  if (label == tissue::greyMatter) {
    if (background > fluid) return greyNextToBackground;
    if (fluid > background) return greyNextToFluid;
  }
  return 0;
}

// Maps a value to a label by ranges: 0 to 5, 6 to 53, 54 to 200 and 201 to 252. Both 10 and 50
// become fluid, and values from 253 up become 255.
unsigned char labelOfValue(unsigned char value) {
  if (value <= 5) return tissue::background;
  if (value <= 53) return tissue::fluid;
  if (value <= 200) return tissue::greyMatter;
  return value <= 252 ? tissue::whiteMatter : 255;
}

// The thresholds that select driving voxels by their attributes.
struct Thresholds {
  unsigned char geometric, band, fluid, background, ventricle;

  // Only the first two tests require white matter. With band = 102, the second takes Geom from 26
  // to 101, as int(25.5) is 25. The tests on band and fluid also need a BGvlm of 0.
  bool operator()(const HeadImgAttribute &a) const {
    const bool white = a.Tiss == tissue::whiteMatter;
    return a.Edge != 0 &&
           ((white && a.Geom > geometric) ||
            (white && a.Geom < band && a.Geom > int(band / 4.0) && a.BGvlm == 0) ||
            (a.CSFvlm > fluid && a.BGvlm == 0) || a.BGvlm > background || a.VNvlm > ventricle);
  }
};

}  // namespace

// readWithModel() must come before describe() for the model, which derives VNvlm from the
// ventricle volume and then frees it. The select methods pick driving voxels from the attributes
// that describe() returns, and similarity() compares them in pairs.
struct VentriclePair final : RasterSearch<PairProgram<HeadImgAttribute>> {
  VentriclePair() {
    describeInput(
        "the volumes must have one byte per voxel, with the labels 250 (white matter), 150 (grey "
        "matter), 10 (ventricles and CSF) and 0 (background)");
    files +=
        " Slices must have 256 x 256 voxels.\n\tAlso reads the file <model.segmented.image>.VN, in "
        "which the model's ventricles must be labelled 50.";
    settings.finerRun = "-F";
    focusRatio = 0.25;
  }
  OptionLines options() override { return without("XCU", basicOptions(settings)); }
  void printSettings() const override { printBasicSettings(settings); }

  Volume<unsigned char> read(const std::string &path) const override {
    // The labels are returned as they are, even after the warning. A voxel labelled 50 then counts
    // as not white in computeShares(), but not as fluid, and edgeType() ignores it as a neighbour.
    Volume<unsigned char> labels = RasterSearch::read(path);
    if (std::find(labels.begin(), labels.end(), tissue::ventricle) != labels.end())
      warn("%s: ventricles must be labelled 10, not 50, or they are not matched", path.c_str());
    return labels;
  }
  void readWithModel(const std::string &modelPath, int slices) override {
    const std::string path = modelPath + ".VN";
    printf("\n\nVentricle image of the model: %s\n", path.c_str());
    ventricles_ = ReadImg<unsigned char>(path, settings.Img_XY, settings.Img_XY, slices);
    puts("\n\n^^^^ Ventricle image of the modle has been input!");
  }

  Volume<HeadImgAttribute> describe(const Volume<unsigned char> &labels, Role role) override {
    auto attributes = attributesWith(&HeadImgAttribute::Tiss, labels);
    puts("\nfinding WM/WM/CSF/BG edges ...");
    markEdges(attributes, edgeType);
    const int radius = ballRadius(tissueBallRadius);
    printf("scale=%d\n", radius);
    computeShares(attributes, radius);
    // VNvlm is computed for the model only, so selectSubject() turns the test on it off.
    if (role == Role::model) {
      computeVentricleShares(attributes, radius);
      ventricles_ = {};
    }
    const std::string prefix = filePrefix(role);
    WriteImg(prefix + "_Tissue", byteOf(attributes, &HeadImgAttribute::Tiss));
    WriteImg(prefix + "_Edge", byteOf(attributes, &HeadImgAttribute::Edge));
    WriteImg(prefix + "_Geometric", byteOf(attributes, &HeadImgAttribute::Geom));
    WriteImg(prefix + "_CSFvolume", byteOf(attributes, &HeadImgAttribute::CSFvlm));
    WriteImg(prefix + "_BGvlm", byteOf(attributes, &HeadImgAttribute::BGvlm));
    WriteImg(prefix + "_VNvlm", byteOf(attributes, &HeadImgAttribute::VNvlm));
    return attributes;
  }

  void selectModel(Run &run) const override {
    // With r = 0.5, the thresholds are geometric 102, band 102, fluid 42, background 85 and
    // ventricle 5. All but band fall to 0 as r approaches 1. For r from 0 to 1 each product stays
    // within 0 to 255, which the cast to a byte needs.
    const float r = run.ratio_iteration, rest = 1 - r;
    auto byte = [](double value) { return static_cast<unsigned char>(value); };
    Thresholds thresholds;
    if (r > focusRatio) {
      thresholds.geometric = byte(rest * 0.8 * 255);
      thresholds.band = byte(r * 2 * 0.4 * 255);
      thresholds.fluid = byte(rest * 255 / 3);
      thresholds.background = byte(rest * 255 / 1.5);
      thresholds.ventricle = byte(rest * 255 / 25);
    } else {
      // These are the results of the formulas above for r = 0, except that band has its value for
      // r = 0.5.
      thresholds.geometric = 204;
      thresholds.band = 102;
      thresholds.fluid = 85;
      thresholds.background = 170;
      thresholds.ventricle = 10;
    }
    Select3DEdgePointsInModelTO1D(run, thresholds);
  }
  void selectSubject(Run &run) const override {
    Thresholds thresholds;
    // Unlike the model's, these stay fixed during the run. An edge voxel with CSFvlm 30 and BGvlm
    // 0 passes here, while the model's first fluid threshold asks for more than 85.
    thresholds.geometric = 204;
    thresholds.band = 102;
    thresholds.fluid = 21;
    thresholds.background = 102;
    thresholds.ventricle = 255;  // selects no voxels: no value is higher
    Select3DEdgePointsInObjectTO1D(run, thresholds);
  }
  void updateStart(Run &) const override {}

  bool computesForces(float ratio) const override { return ratio <= 0.65; }
  float weight(float distance, int sigma) const override { return bellCurve(distance, sigma); }
  Fvector3d displacementByForce(const Fvector3d &force, const Fvector3d &, const Fvector3d &,
                                float ratio, int) const override {
    return scaledForce(force, ratio);
  }

  bool attracts(const HeadImgAttribute &model, const HeadImgAttribute &subject,
                float threshold) const override {
    // similarity() takes the subject first, the reverse of the parameters of this method.
    return similarity(subject, model) > threshold;
  }
  float agreement(const HeadImgAttribute &model, const HeadImgAttribute &subject) const override {
    return similarity(subject, model);
  }

  void printSubvolume() const override {}
  void printSurroundings(const Surroundings &) const override {}

  void smoothField(Run &run) const override { SmoothDeformationField(run.field); }

  void saveWarped(const Run &run, const Stage &stage) const override {
    SaveCurrentWarpingResultOnSegmentedObj(byteOf(run.subject, &HeadImgAttribute::Tiss), run.field,
                                           stage, true, labelOfValue);
  }

 private:
  static void computeShares(Volume<HeadImgAttribute> &attributes, int radius) {
    puts("Compute geometric features for each edge voxel.");
    const std::vector<Fvector3d> ball = describingBall(radius);
    const int n = ball.size();
    // The counts overlap: a fluid voxel raises the first and the second, a background voxel the
    // first and the third. Geom therefore grows with everything in the ball that is not white
    // matter.
    auto count = [](const HeadImgAttribute &a) {
      return Counts{a.Tiss != tissue::whiteMatter, a.Tiss == tissue::fluid,
                    a.Tiss == tissue::background};
    };
    const BallCounts counts(attributes, ball, count, count({}));
    describeEdges(attributes, counts, {}, [n](HeadImgAttribute &a, const Counts &inBall) {
      a.Geom = roundedShare(inBall[0], n);
      a.CSFvlm = exactShare(inBall[1], n);
      a.BGvlm = exactShare(inBall[2], n);
    });
  }

  void computeVentricleShares(Volume<HeadImgAttribute> &attributes, int radius) const {
    puts("Compute ventricle features for each edge voxel.");
    const std::vector<Fvector3d> ball = describingBall(radius);
    const int n = ball.size();
    // The ventricle volume was read at the size of the input, so it is sampled to the grid of the
    // attributes first. Otherwise the counts could belong to other voxels than the attributes.
    const BallCounts counts(
        sampleVolume(ventricles_, settings.XYZres, attributes.rows(), attributes.slices()), ball,
        [](unsigned char label) { return Counts{label == tissue::ventricle}; });
    describeEdges(attributes, counts, {}, [n](HeadImgAttribute &a, const Counts &inBall) {
      a.VNvlm = exactShare(inBall[0], n);
    });
  }

  Volume<unsigned char> ventricles_;  // of the model
};

int main(int argc, char **argv) {
  PairRegistration<VentriclePair>().run(argc, argv);
}
