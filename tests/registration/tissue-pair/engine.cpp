// Compares the engine's fast, parallel loops with a plain implementation of the same steps. Every
// bit must agree.
#include <cstring>
#include <random>

#include "guide/data/phantom.h"
#include "registration/tissue-pair/tissue_pair.h"
#include "tests/support/support.h"

namespace {

using Field = Volume<Fvector3d>;

// Stricter than comparing floats, since 0 and -0 count as different. Both fields must have the
// same size, because the length is taken from a.
bool sameBits(const Field &a, const Field &b) {
  return memcmp(a.data(), b.data(), a.size() * sizeof(Fvector3d)) == 0;
}

// The seed is fixed, so calls with equal arguments give equal fields. The tests rely on this to
// start the engine and the plain version from the same state.
Field randomField(int side, int slices, float size) {
  Field field(side, side, slices);
  std::mt19937 random(3);
  std::uniform_real_distribution<float> component(-size, size);
  // Braces fix the order of evaluation, so x, y and z take successive random numbers with any
  // compiler.
  for (Fvector3d &v : field) v = {component(random), component(random), component(random)};
  return field;
}

// A run with the attributes and driving voxels of two phantoms.
Registration<ImgAttribute> preparedRun(const TissuePair &rules, int side, int slices) {
  Registration<ImgAttribute> run;
  run.field = randomField(side, slices, 1.5);
  for (bool isModel : {true, false}) {
    Volume<ImgAttribute> &volume = isModel ? run.model : run.subject;
    volume = Volume<ImgAttribute>(side, side, slices);
    // The subject is shifted by half a column against the model, so that there is something to
    // match.
    const auto labels = phantom(side, slices, {0, isModel ? 0.0 : 0.5});
    for (size_t i = 0; i < labels.size(); i++) volume.data()[i].Tiss = labels[i];
    Get_WMedge_GmVnEdge_FromSegmentedImg(volume, 100);
    Compute_GeometricFeatures(volume, 3, {1, 1, 1.5});
  }
  const WorkingFolder folder;  // for the masks that the selection writes
  // The selection comes last because it picks voxels by the attributes computed in the loop above.
  rules.selectModel(run);
  rules.selectSubject(run);
  return run;
}

// Rounds half up for coordinates from -0.5 on. The cast cuts towards zero, so -1.4 becomes 0 as
// well and counts as inside the volume. Another rounding function would differ from the engine
// there.
int whole(double coordinate) {
  return int(coordinate + 0.5);
}

// The forces and visits of one step, in plain loops.
struct PlainStep {
  // Call forces before visit, which reads the forces of the model's voxels. Both change run:
  // forces replaces the forces, visit moves the field.
  const TissuePair &rules;
  Registration<ImgAttribute> &run;
  float threshold;

  bool inside(int x, int y, int z) const { return run.field.contains(z, x, y); }
  // A third of the city-block length: (1, -2, 0) gives 1.
  float distance(const Ivector3d &o) const {
    return (std::abs(o.x) + std::abs(o.y) + std::abs(o.z)) / 3.0;
  }

  // How well the neighbourhood of p agrees with the subject after a displacement by c. Sets `total`
  // to the dissimilarity, and stops when that exceeds `bound`.
  float degree(const Ivector3d &p, const Fvector3d &c, int side, float bound, float &total) const {
    const auto table = offsetsByShell(side);
    // Samples about 20 offsets, however large the table is. With 343 offsets the stride is 17,
    // which takes 21 samples from 0 to 340, while the total below is divided by 343 / 17 = 20.
    const int n = table.size(), stride = std::max(1, n / 20);
    float sum = 0, weight = 0;
    total = 0;
    for (int j = 0; j < n; j += stride) {
      const int x = p.x + table[j].x, y = p.y + table[j].y, z = p.z + table[j].z;
      if (!inside(x, y, z)) continue;
      const Fvector3d &u = run.field[z][x][y];
      // The displacement c fades with the distance from p and is added to what the field already
      // holds at the neighbour.
      const float g = GuassianWeight(distance(table[j]), side);
      const int qx = whole(x + u.x + g * c.x), qy = whole(y + u.y + g * c.y),
                qz = whole(z + u.z + g * c.z);
      // A neighbour that lands outside the subject keeps agreement 0. It adds the full amount to
      // the total but nothing to the weight.
      float agreement = 0, weighted = 0;
      if (inside(qx, qy, qz)) {
        weighted = agreement = similarity(run.subject[qz][qx][qy], run.model[z][x][y]);
        weight = weight + 1;
        // Edge voxels count 1.2 times, in the sum as well as in the weight.
        if (run.model[z][x][y].Edge != 0) {
          weighted = 1.2 * agreement;
          weight = weight + 0.2;
        }
      }
      total = total + (1 - agreement) / float(n / stride);
      // Stops before the agreement is added, although the weight already includes this sample. The
      // order matters for the value returned after an early stop.
      if (total > bound) break;
      sum = sum + weighted;
    }
    return weight > 0 ? sum / weight : sum;
  }

  void forces(int a) {
    // Maps a voxel to its driving voxel plus one, so that 0 means none. Where two share a voxel,
    // the later one wins.
    Volume<int> index(run.field.rows(), run.field.columns(), run.field.slices());
    for (int m = 0; m < run.MdlVer.size(); m++) {
      const Fvector3d &p = run.MdlVer.positions[m];
      const int x = whole(p.x), y = whole(p.y), z = whole(p.z);
      if (inside(x, y, z)) index[z][x][y] = m + 1;
    }
    std::vector<Fvector3d> sums(run.MdlVer.size());
    std::vector<int> multiple(run.MdlVer.size());
    const int n = run.ObjVer.size();
    // Spreads the samples evenly over the subject's voxels. With 500 model and 600 subject voxels
    // there are 250 samples at a step of 2.4, which visit 0, 2, 4, 7 and so on. The model needs at
    // least two driving voxels, or the divisor is 0.
    const float step = float(n) / std::min({run.MdlVer.size() / 2, n, 20000});
    for (float at = 0; int(at) < n; at += step) {
      const Ivector3d &s = run.ObjVer.voxels[int(at)];
      float best = 0;
      Ivector3d push = {};
      int chosen = 0;
      for (const Ivector3d &o : offsetsByShell(2 * a + 1)) {
        if (!inside(s.x + o.x, s.y + o.y, s.z + o.z)) continue;
        const int m = index[s + o] - 1;
        if (m < 0) continue;
        if (!(similarity(run.ObjVer.attributes[int(at)], run.MdlVer.attributes[m]) > threshold))
          continue;
        float total;
        // The offset o leads from the subject voxel to the model voxel, so the model has to move
        // by -o. An infinite bound means that the comparison runs to its end.
        const float fit = degree(run.MdlVer.voxels[m], {float(-o.x), float(-o.y), float(-o.z)},
                                 2 * a + 1, INFINITY, total);
        // On a tie the earlier offset stays, so the order of the table decides.
        if (fit > best) {
          best = fit;
          push = {-o.x, -o.y, -o.z};
          chosen = m;
        }
      }
      if (!(best > 0.1f)) continue;
      sums[chosen] = sums[chosen] + Fvector3d{float(push.x), float(push.y), float(push.z)};
      multiple[chosen]++;
    }
    // A model voxel chosen several times gets the mean: pushes of 2 and 1 rows make 1.5. One that
    // was not chosen gets a zero force, which tells visit to search by itself.
    for (int m = 0; m < run.MdlVer.size(); m++)
      run.MdlVer.forces[m] =
          multiple[m]
              ? Fvector3d{sums[m].x / multiple[m], sums[m].y / multiple[m], sums[m].z / multiple[m]}
              : Fvector3d{};
  }

  void visit(int i, int shift, const Field &start) {
    const Ivector3d &p = run.MdlVer.voxels[i];
    const int side = 2 * shift + 3;
    const Fvector3d &u = run.field[p], &f = run.MdlVer.forces[i];
    const float r = run.ratio_iteration;
    Fvector3d d = {};
    float m = 0, bound = 100000;
    // Without a force, tries the displacements in the window and keeps the best fit. The bound
    // shrinks to the dissimilarity of the best one so far, so that worse candidates are given up
    // early.
    if (f.x == 0 && f.y == 0 && f.z == 0) {
      for (const Ivector3d &c : offsetsByShell(2 * shift + 1)) {
        const int x = whole(p.x + u.x + c.x), y = whole(p.y + u.y + c.y),
                  z = whole(p.z + u.z + c.z);
        if (!inside(x, y, z)) continue;
        if (!(similarity(run.subject[z][x][y], run.MdlVer.attributes[i]) > threshold)) continue;
        float total;
        const Fvector3d displacement = {float(c.x), float(c.y), float(c.z)};
        const float fit = degree(p, displacement, side, bound, total);
        if (fit > m) {
          m = fit;
          d = displacement;
          bound = total;
        }
      }
    } else {
      // A force skips the search. Any value above the 0.1 tested below would do here.
      m = 10000;
      const Fvector3d &u0 = start[p];
      // Takes off what the voxel has already moved since the start of the step, then scales by (r
      // + 2) / 2, which is 1 for r = 0 and 1.2 for r = 0.4. The mix of float and double has to
      // stay as it is for the bits to agree.
      d = {float((f.x + (u0.x - u.x)) * ((r + 1) + 1.0) / 2),
           float((f.y + (u0.y - u.y)) * ((r + 1) + 1.0) / 2),
           float((f.z + (u0.z - u.z)) * ((r + 1) + 1.0) / 2)};
      const float length = Fvector3dmag(d);
      // Limits the length to shift + 1: with a shift of 2, a length of 6 is divided by 2 and
      // becomes 3.
      if (length > shift + 1) {
        const float excess = length / (shift + 1);
        d = {d.x / excess, d.y / excess, d.z / excess};
      }
    }
    if (!(m > 0.1f)) return;
    const float rate = 0.025f + float(0.005 * r);
    // Updates the field in place, so the mean for a later voxel includes neighbours that were just
    // moved. The order of the offsets is part of the result.
    for (const Ivector3d &o : offsetsByShell(side)) {
      const int x = p.x + o.x, y = p.y + o.y, z = p.z + o.z;
      if (!inside(x, y, z)) continue;
      const float w = GuassianWeight(distance(o), side);
      Fvector3d mean = {};
      int t = 0;
      for (const Ivector3d &q : offsetsByShell(3)) {
        if ((q.x || q.y || q.z) && inside(x + q.x, y + q.y, z + q.z)) {
          mean = mean + run.field[Ivector3d{x, y, z} + q];
          t++;
        }
      }
      mean = {mean.x / t, mean.y / t, mean.z / t};
      Fvector3d &v = run.field[z][x][y];
      // A small step along d, weighted by the distance from p, plus one percent of the way to the
      // neighbours' mean.
      v = {v.x + rate * (d.x * w + (mean.x - v.x) * 0.01f),
           v.y + rate * (d.y * w + (mean.y - v.y) * 0.01f),
           v.z + rate * (d.z * w + (mean.z - v.z) * 0.01f)};
    }
  }
};

struct Smoother {
  const Volume<ImgAttribute> &model;
  int times;  // number of edge-preserving passes in the settings
  float ratio;

  bool ventricleEdge(size_t voxel) const {
    return model.data()[voxel].Edge == 100 || model.data()[voxel].Edge == 180;
  }

  // One pass in place: a voxel sees the new values of neighbours before it and the old values of
  // those after it, so the loop order affects the result.
  void pass(Field &field, bool edgePreserving) const {
    const auto offsets = offsetsByShell(3);
    // For a ratio of 0.6 the factor is 0.75 - 0.25 * 0.36 = 0.66. The plain pass uses the 0.3 that
    // the test puts into the settings.
    const float factor = edgePreserving ? float(0.75 - 0.25 * ratio * ratio) : 0.3f;
    for (int k = 0; k < field.slices(); k++)
      for (int i = 0; i < field.rows(); i++)
        for (int j = 0; j < field.columns(); j++) {
          Fvector3d &u = field[k][i][j], mean = {};
          const size_t voxel = &u - field.data();
          if (edgePreserving && model.data()[voxel].Tiss == 0) continue;
          int weight = 0;
          // Starts at 1 because offset 0 is the voxel itself.
          for (int n = 1; n < 27; n++) {
            const Ivector3d p = Ivector3d{i, j, k} + offsets[n];
            if (!field.contains(p)) continue;
            const Fvector3d &v = field[p];
            mean = mean + v;
            weight++;
            // Such an edge voxel counts twice in the mean of its neighbours, provided the settings
            // ask for at least two passes.
            if (edgePreserving && times >= 2 && ventricleEdge(&v - field.data())) {
              mean = mean + v;
              weight++;
            }
          }
          mean = {mean.x / weight, mean.y / weight, mean.z / weight};
          Fvector3d step = (mean - u) * factor;
          if (times >= 2 && ventricleEdge(voxel)) {
            const float length = Fvector3dmag(step);
            // Edge voxels are held back: to a hundredth of the step when edges are preserved,
            // otherwise to a length of 3, so that a step of 6 is halved.
            const float divisor = edgePreserving ? 100 : length > 3 ? length / 3 : 1;
            step = {step.x / divisor, step.y / divisor, step.z / divisor};
          }
          u = u + step;
          clampToVolume(u, {i, j, k}, field.rows(), field.columns(), field.slices());
        }
  }
};

}  // namespace

TEST(Engine, StepEqualsThePlainImplementation) {
  TissuePair rules;
  for (const float ratio : {0.0f, 0.4f}) {
    // Two equal runs, one for the engine and one for the plain version.
    auto run = preparedRun(rules, 30, 22), plain = preparedRun(rules, 30, 22);
    ASSERT_GT(run.MdlVer.size(), 300);
    const int shift = 2;
    run.ratio_iteration = plain.ratio_iteration = ratio;
    run.Start_Search_Point = run.MdlVer.size() / 2;
    const float threshold = rules.threshold(ratio);
    // Has to be copied before the field moves, as both versions measure progress from it. One copy
    // serves both, since they start from equal fields.
    run.startField = run.field.copy();
    const Field &start = run.startField;

    SearchTheNearestVertexForEachLandmark_March2003(Frames<ImgAttribute>{&run}, rules, threshold,
                                                    shift + 1);
    PlainStep step{rules, plain, threshold};
    step.forces(shift + 1);
    int pulled = 0;
    for (int i = 0; i < run.MdlVer.size(); i++) {
      const Fvector3d &a = run.MdlVer.forces[i], &b = plain.MdlVer.forces[i];
      EXPECT_TRUE(a.x == b.x && a.y == b.y && a.z == b.z) << i;
      pulled += a.x != 0;
    }
    // Makes sure that the branch of visit that follows a force is exercised.
    EXPECT_GT(pulled, 50);

    const int n = run.MdlVer.size();
    // Takes every third voxel, beginning in the middle and wrapping round. With 301 voxels the
    // start is 150, and k = 153 leads to voxel 2.
    for (int k = 0; k < n; k += 3) step.visit((run.Start_Search_Point + k) % n, shift, start);
    const Surroundings around = surroundingsOf(2 * shift + 3, rules, run.field);
    const Candidates candidates = rules.candidates(shift, 1);
    visitDrivingVoxels(
        Frames<ImgAttribute>{&run},
        SearchPlan<TissuePair>{rules, around, candidates, threshold, shift, run.ratio_iteration},
        run.Start_Search_Point);
    // Two untouched fields would be equal as well, so the step must have moved something.
    EXPECT_FALSE(sameBits(run.field, start));
    EXPECT_TRUE(sameBits(run.field, plain.field)) << ratio;
  }
}

TEST(Engine, SmoothingEqualsThePlainImplementation) {
  const auto run = preparedRun({}, 20, 15);
  SmoothingSettings settings;
  settings.DfmSmthCoeff = 0.3f;
  settings.DfmSmthTimes = 2;
  for (int times : {0, 1, 2}) {
    settings.SmoothingTimes = times;
    // Components of up to 30 point beyond a volume of 20 x 20 x 15, which puts the clamping to
    // use.
    Field field = randomField(20, 15, 30), plain = field.copy();
    const Smoother smoother{run.model, times, 0.6f};
    SmoothDeformationField(field, run.model, settings);
    // The number of plain passes comes from DfmSmthTimes and stays 2. The other setting still
    // matters here, as two or more edge-preserving passes switch on the limit at edge voxels.
    for (int pass = 0; pass < 2; pass++) smoother.pass(plain, false);
    EXPECT_TRUE(sameBits(field, plain)) << times;

    field = randomField(20, 15, 30);
    plain = field.copy();
    SmoothDeformationFieldWithEdgePreserving(field, run.model, 0.6f, settings);
    // With 0 passes, the engine must leave the field as it is.
    for (int pass = 0; pass < times; pass++) smoother.pass(plain, true);
    EXPECT_TRUE(sameBits(field, plain)) << times;
  }
}
