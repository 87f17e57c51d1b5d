// Two earlier forms of the subject's search for model driving voxels to pull. Here a subject voxel
// pulls the nearest one that is similar enough, and looks no further.
#pragma once

#include <cstdio>

#include "registration/engine/subject_forces.h"

// The offsets that they try, the nearest first.
class SearchArea {
 public:
  explicit SearchArea(int search_resolution, const VoxelProportions &proportions = {});

  // Leaves fewer offsets in use the more of the iterations are done.
  void narrow(float ratio);

  std::vector<Ivector3d> MyHood;
  int pixelNumIn_MyHood;  // how many of them are in use

 private:
  int side_;
};

// What the visited driving voxels of the subject pull, trying every stride-th offset. accepts(k, m,
// q) decides whether the subject's driving voxel k pulls the model's m, which the field has moved
// to the voxel q; report(k, n) follows each visit, n being the number of the accepted offset or -1.
template <class Attribute, class Accepts, class Report>
std::vector<std::vector<Pull>> nearestPulls(const Frame<Attribute> &frame, const SearchArea &area,
                                            int stride, const std::vector<int> &visited,
                                            Accepts accepts, Report report) {
  const Volume<int> numbers = numbersAtPositions(frame.MdlVer.positions, frame.field.rows(),
                                                 frame.field.columns(), frame.field.slices());
  std::vector<std::vector<Pull>> pulls(visited.size());
  std::vector<int> accepted(visited.size(), -1);
#pragma omp parallel for schedule(dynamic, 16)
  for (size_t v = 0; v < visited.size(); v++) {
    const Ivector3d &s = frame.ObjVer.voxels[visited[v]];
    for (int n = 0; n < area.pixelNumIn_MyHood && accepted[v] < 0; n += stride) {
      const Ivector3d &o = area.MyHood[n], q = s + o;
      if (!numbers.contains(q.z, q.x, q.y) || numbers[q.z][q.x][q.y] == 0) continue;
      const int m = numbers[q.z][q.x][q.y] - 1;
      if (!accepts(visited[v], m, q)) continue;
      pulls[v] = {{m, {float(-o.x), float(-o.y), float(-o.z)}, 1}};
      accepted[v] = n;
    }
  }
  for (size_t v = 0; v < visited.size(); v++) report(visited[v], accepted[v]);
  return pulls;
}

// Evenly spread driving voxels of the subject, fewer than 20000 of n.
std::vector<int> everyFewVoxels(int n);

// The threshold is the least similarity of two driving voxels.
template <class Attribute, class Rules>
void SearchTheNearestVertexForEachLandmark(const Frames<Attribute> &frames, const Rules &rules,
                                           const SearchArea &area, float threshold) {
  puts("image setting");
  const auto visited = splitByFrame(everyFewVoxels(countVoxels(frames, &Frame<Attribute>::ObjVer)),
                                    frames, &Frame<Attribute>::ObjVer);
  for (size_t t = 0; t < frames.size(); t++) {
    Frame<Attribute> &frame = *frames[t];
    auto accepts = [&](int k, int m, const Ivector3d &) {
      return rules.attracts(frame.MdlVer.attributes[m], frame.ObjVer.attributes[k], threshold);
    };
    averagePulls(nearestPulls(frame, area, 1, visited[t], accepts, [](int, int) {}),
                 frame.MdlVer.forces);
  }
}

// The model's attributes at the voxels to which the field moves them; 0 where it moves none.
template <class Attribute>
Volume<Attribute> deformedModel(const Frame<Attribute> &frame) {
  const Volume<Fvector3d> &field = frame.field;
  auto deformed = Volume<Attribute>::like(field);
  for (int k = 0; k < field.slices(); k++)
    for (int i = 0; i < field.rows(); i++)
      for (int j = 0; j < field.columns(); j++) {
        const Fvector3d &u = field[k][i][j];
        if (const Attribute *to = nearestVoxel(deformed, {i + u.x, j + u.y, k + u.z}))
          deformed.data()[to - deformed.data()] = frame.model[k][i][j];
      }
  return deformed;
}

// How well the voxels around s in the subject agree with those around q in the deformed model. It
// ends early when the threshold is out of reach.
template <class Attribute, class Rules>
float localScore(const Rules &rules, const Volume<Attribute> &subject, const Ivector3d &s,
                 const Volume<Attribute> &deformed, const Ivector3d &q,
                 const std::vector<Ivector3d> &neighbours, float threshold) {
  float total = 0, weight = 0;
  for (int j = 0; j < 27; j += 2) {
    const Ivector3d &e = neighbours[j];
    if (subject.contains(s.z + e.z, s.x + e.x, s.y + e.y) &&
        deformed.contains(q.z + e.z, q.x + e.x, q.y + e.y)) {
      const Attribute &model = deformed[q.z + e.z][q.x + e.x][q.y + e.y];
      const bool more = rules.countsMore(model);
      float h = rules.agreement(model, subject[s.z + e.z][s.x + e.x][s.y + e.y]);
      if (more) h = 1.2 * h;
      weight = rules.addWeight(weight, more);
      total += h;
    }
    const float rest = 26 - j;
    if (threshold > (rest + total) / (rest + weight)) break;
  }
  return weight > 0 ? total / weight : total;
}

// Also compares the voxels around them. With large ventricles, voxels near them match whatever else
// they look like.
template <class Attribute, class Rules>
void SearchTheNearestVertexForEachLandmark_NewFeb2002(Frame<Attribute> &frame, const Rules &rules,
                                                      const SearchArea &area, float threshold) {
  printf("Current pixelNumIn_MyHood=%d\n", area.pixelNumIn_MyHood);
  const std::vector<Ivector3d> neighbours = calculate_hood_byIncreasingRadius(3);
  const Volume<Attribute> deformed = deformedModel(frame);
  auto accepts = [&](int k, int m, const Ivector3d &q) {
    const Attribute &subject = frame.ObjVer.attributes[k];
    float remark;
    if (!rules.matches(frame.MdlVer.attributes[m], subject, threshold, remark)) return false;
    const float score = localScore(rules, frame.subject, frame.ObjVer.voxels[k], deformed, q,
                                   neighbours, threshold);
    return score > threshold || (rules.settings.BigVN && subject.VNvlm != 0 && score > 0);
  };
  const int n = frame.ObjVer.size();
  auto report = [n](int k, int offset) {
    if (k % 2000 == 0) printf("finished: %f\n", float(k) / n);
    if (k % 100 == 0 && offset >= 0) printf("voxel searched in the %d-th neighbor\n", offset);
  };
  puts("image setting");
  const int pulled = averagePulls(nearestPulls(frame, area, 2, everyFewVoxels(n), accepts, report),
                                  frame.MdlVer.forces);
  const float share = frame.MdlVer.size() ? float(pulled) / frame.MdlVer.size() : 0;
  printf("\n\nTotal %f percent model vertices having forces from object.\n\n", share * 100);
}
