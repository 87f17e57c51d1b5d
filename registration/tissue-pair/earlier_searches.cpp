/*
 * Finds model driving voxels for the subject's driving voxels to pull, and stores the averaged
 * pulls as the model's forces. SearchArea supplies the offsets to try, and narrow can shorten that
 * list as a run proceeds. Both search functions give pullNearest a test for one pair of voxels.
 * The first compares just the attributes of the pair; the second also uses localScore to compare
 * their surroundings, with the model taken as deformedModel moves it. The field is read but not
 * changed.
 */
#include "registration/tissue-pair/earlier_searches.h"

#include <cstdio>

#include "registration/engine/similarity.h"
#include "registration/engine/subject_forces.h"

namespace {

// Tries every stride-th offset. accepts(k, m, q) decides whether the subject's driving voxel k
// pulls the model's m, which the field has moved to the voxel q; report(k, offset) follows each
// visit, with the accepted offset's number or -1. The result is how many model voxels are pulled.
template <class Accepts, class Report>
int pullNearest(Registration<ImgAttribute> &run, const SearchArea &area, int stride,
                Accepts accepts, Report report) {
  // Entries are one higher than the index into MdlVer, since 0 marks a voxel without a model
  // driving voxel: an entry of 7 means m = 6.
  const Volume<int> numbers = numbersAtPositions(run.MdlVer.positions, run.field.rows(),
                                                 run.field.columns(), run.field.slices());
  puts("image setting");
  // Keeps the visits to 20000 or fewer: 50000 driving voxels give a step of 3 and 16667 visits.
  const int step = run.ObjVer.size() / 20000 + 1;
  printf("StepDesign=%d\n", step);
  std::vector<std::vector<Pull>> pulls;
  for (int k = 0; k < run.ObjVer.size(); k += step) {
    const Ivector3d &s = run.ObjVer.voxels[k];
    int accepted = -1;
    for (int n = 0; n < area.pixelNumIn_MyHood && accepted < 0; n += stride) {
      const Ivector3d &o = area.MyHood[n], q = {s.x + o.x, s.y + o.y, s.z + o.z};
      if (!numbers.contains(q.z, q.x, q.y) || numbers[q.z][q.x][q.y] == 0) continue;
      const int m = numbers[q.z][q.x][q.y] - 1;
      if (!accepts(k, m, q)) continue;
      // The offset leads from the subject's voxel to the model's, so the pull is its negative: a
      // model voxel found at (2, 0, -1) is pulled by (-2, 0, 1).
      pulls.push_back({{m, {float(-o.x), float(-o.y), float(-o.z)}, 1}});
      accepted = n;
    }
    report(k, accepted);
  }
  return averagePulls(pulls, run.MdlVer.forces);
}

// The model's attributes at the voxels to which the field moves them; 0 where it moves none.
Volume<ImgAttribute> deformedModel(const Registration<ImgAttribute> &run) {
  const Volume<Fvector3d> &field = run.field;
  auto deformed = Volume<ImgAttribute>::like(field);
  for (int k = 0; k < field.slices(); k++)
    for (int i = 0; i < field.rows(); i++)
      for (int j = 0; j < field.columns(); j++) {
        const Fvector3d &u = field[k][i][j];
        // The pointer is null if the target lies outside, and otherwise serves to compute the
        // index to write to. If several voxels land on one target, the last in raster order stays.
        if (const ImgAttribute *to = nearestVoxel(deformed, {i + u.x, j + u.y, k + u.z}))
          deformed.data()[to - deformed.data()] = run.model[k][i][j];
      }
  return deformed;
}

// How well the voxels around s in the subject agree with those around q in the deformed model. It
// ends early when the threshold is out of reach.
float localScore(const Volume<ImgAttribute> &subject, const Ivector3d &s,
                 const Volume<ImgAttribute> &deformed, const Ivector3d &q,
                 const std::vector<Ivector3d> &neighbours, float threshold) {
  float total = 0, weight = 0;
  for (int j = 0; j < 27; j += 2) {
    const Ivector3d &e = neighbours[j];
    if (subject.contains(s.z + e.z, s.x + e.x, s.y + e.y) &&
        deformed.contains(q.z + e.z, q.x + e.x, q.y + e.y)) {
      const ImgAttribute &model = deformed[q.z + e.z][q.x + e.x][q.y + e.y];
      float h = similarity(subject[s.z + e.z][s.x + e.x][s.y + e.y], model);
      weight += 1;
      if (model.Edge != 0) {
        h = 1.2 * h;
        weight += 0.2;
      }
      total += h;
    }
    // Bounds the weight still to come: at most (26 - j) / 2 neighbours of weight 1.2 remain. With
    // j = 20, total = 5 and weight = 11, even perfect agreement gives at most 11 / 17 = 0.65, so a
    // threshold of 0.8 ends the loop.
    const float rest = 26 - j;
    if (threshold > (rest + total) / (rest + weight)) break;
  }
  return weight > 0 ? total / weight : total;
}

}  // namespace

// The side is odd, so the cube has a central voxel: 7 gives 6 + 13 = 19, and 8 gives 21.
SearchArea::SearchArea(int search_resolution) : side_(std::max(1, search_resolution / 2 * 2 + 13)) {
  MyHood = calculate_hood_byIncreasingRadius(side_);
  pixelNumIn_MyHood = MyHood.size();
}

void SearchArea::narrow(float ratio) {
  // Starts from side_ each time, so calls do not add up. For side_ = 19, a ratio of 0.5 gives 13
  // and 2197 offsets; a ratio of 1 gives 4, whose 64 offsets are raised to 125.
  const int side = std::exp(-(ratio * ratio) / 2.0 / 0.36) * side_;
  const int least = MyHood.size() < 125 ? 0 : 125;
  pixelNumIn_MyHood = std::max(side * side * side, least);
}

void SearchTheNearestVertexForEachLandmark(Registration<ImgAttribute> &run, const SearchArea &area,
                                           float threshold) {
  auto accepts = [&](int k, int m, const Ivector3d &) {
    return similarity(run.ObjVer.attributes[k], run.MdlVer.attributes[m]) > threshold;
  };
  pullNearest(run, area, 1, accepts, [](int, int) {});
}

void SearchTheNearestVertexForEachLandmark_NewFeb2002(Registration<ImgAttribute> &run,
                                                      const SearchArea &area, float threshold,
                                                      bool BigVN) {
  printf("Current pixelNumIn_MyHood=%d\n", area.pixelNumIn_MyHood);
  const std::vector<Ivector3d> neighbours = calculate_hood_byIncreasingRadius(3);
  // Built once per search, as the field stays the same throughout.
  const Volume<ImgAttribute> deformed = deformedModel(run);
  auto accepts = [&](int k, int m, const Ivector3d &q) {
    const ImgAttribute &subject = run.ObjVer.attributes[k], &model = run.MdlVer.attributes[m];
    const bool nearVentricle = BigVN && subject.VNvlm != 0;
    // The comparison of single voxels comes first because it spares most of the work of localScore
    // for unlike pairs.
    if (!(similarity(subject, model) > threshold || (nearVentricle && model.VNvlm != 0)))
      return false;
    const float score =
        localScore(run.subject, run.ObjVer.voxels[k], deformed, q, neighbours, threshold);
    return score > threshold || (nearVentricle && score > 0);
  };
  const int n = run.ObjVer.size();
  auto report = [n](int k, int offset) {
    // k grows by the step of pullNearest, so with a step of 3 this prints at every 6000th voxel.
    if (k % 2000 == 0) printf("finished: %f\n", float(k) / n);
    if (k % 100 == 0 && offset >= 0) printf("voxel searched in the %d-th neighbor\n", offset);
  };
  const int pulled = pullNearest(run, area, 2, accepts, report);
  const float share = run.MdlVer.size() ? float(pulled) / run.MdlVer.size() : 0;
  printf("\n\nTotal %f percent model vertices having forces from object.\n\n", share * 100);
}
