// A search for use in your own deformation steps. Driving voxels of the subject look for a similar
// model voxel to pull. The neighbourhoods of the two voxels must be similar as well.
#pragma once

#include <algorithm>
#include <cmath>

#include "registration/engine/earlier_searches.h"

// Shrinks the search area as the run proceeds; `ratio` is the fraction of iterations done.
inline void narrow(SearchArea &area, float ratio) {
  const int offsets = area.MyHood.size();
  const int side = std::exp(-(ratio * ratio) / 2.0 / 0.36) * std::lround(std::cbrt(offsets));
  area.pixelNumIn_MyHood = std::max(side * side * side, offsets < 125 ? 0 : 125);
}

// Returns the model's attributes, moved by the field. Voxels that receive no attributes are 0.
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

// Agreement between the neighbourhood of s in the subject and that of q in the deformed model, each
// sampled at every second of 27 voxels. Stops early when the threshold is out of reach.
template <class Attribute, class Rules>
float localScore(const Rules &rules, const Volume<Attribute> &subject, const Ivector3d &s,
                 const Volume<Attribute> &deformed, const Ivector3d &q,
                 const std::vector<Ivector3d> &neighbours, float threshold) {
  float total = 0, weight = 0;
  for (int j = 0; j < 27; j += 2) {
    const Ivector3d &e = neighbours[j];
    if (subject.contains(s + e) && deformed.contains(q + e)) {
      const Attribute &model = deformed[q + e];
      const bool more = rules.countsMore(model);
      float h = rules.agreement(model, subject[s + e]);
      if (more) h = 1.2 * h;
      weight = rules.addWeight(weight, more);
      total += h;
    }
    const float rest = 26 - j;
    if (threshold > (rest + total) / (rest + weight)) break;
  }
  return weight > 0 ? total / weight : total;
}

// Lets driving voxels of the subject, at most 20000, each pull the nearest matching driving voxel
// of the model. Tries only every second offset of `area`. Two voxels match if rules.matches()
// accepts them and the agreement of their neighbourhoods exceeds `threshold`. With BigVN, any
// agreement above 0 is enough for subject voxels near ventricles.
template <class Attribute, class Rules>
void SearchTheNearestVertexForEachLandmark_NewFeb2002(Frame<Attribute> &frame, const Rules &rules,
                                                      const SearchArea &area, float threshold) {
  printf("Current pixelNumIn_MyHood=%d\n", area.pixelNumIn_MyHood);
  const std::vector<Ivector3d> neighbours = calculate_hood_byIncreasingRadius(3);
  const Volume<Attribute> deformed = deformedModel(frame);
  const auto accepts = [&](int k, int m, const Ivector3d &q) {
    const Attribute &subject = frame.ObjVer.attributes[k];
    float similarity;
    if (!rules.matches(frame.MdlVer.attributes[m], subject, threshold, similarity)) return false;
    const float score = localScore(rules, frame.subject, frame.ObjVer.voxels[k], deformed, q,
                                   neighbours, threshold);
    return score > threshold || (rules.settings.BigVN && subject.VNvlm != 0 && score > 0);
  };
  puts("image setting");
  const int n = frame.ObjVer.size();
  const std::vector<int> visited = everyFewVoxels(n);
  const auto pulls = nearestPulls(frame, area, visited, accepts, 2);
  for (size_t v = 0; v < visited.size(); v++) {
    if (visited[v] % 2000 == 0) printf("finished: %f\n", float(visited[v]) / n);
    if (visited[v] % 100 != 0 || pulls[v].empty()) continue;
    const Fvector3d back = Fvector3d{} - pulls[v][0].force;
    const auto offset = std::find_if(
        area.MyHood.begin(), area.MyHood.end(),
        [&](const Ivector3d &o) { return o.x == back.x && o.y == back.y && o.z == back.z; });
    printf("voxel searched in the %d-th neighbor\n", int(offset - area.MyHood.begin()));
  }
  const int pulled = averagePulls(pulls, frame.MdlVer.forces);
  const float share = frame.MdlVer.size() ? float(pulled) / frame.MdlVer.size() : 0;
  printf("\n\nTotal %f percent model vertices having forces from object.\n\n", share * 100);
}
