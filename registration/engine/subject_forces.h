// The subject's part of a deformation step: its driving voxels search nearby for matching driving
// voxels of the model and pull these towards themselves.
#pragma once

#include <cstdio>

#include "registration/engine/matching_rules.h"

// Returns a volume that holds the number of each driving voxel of the model, counted from 1, at the
// voxel nearest to its position, and 0 elsewhere. If several have the same nearest voxel, the last
// one is stored.
Volume<int> numbersAtPositions(const std::vector<Fvector3d> &positions, int rows, int columns,
                               int slices);

// Sets the force on every driving voxel of the model to the weighted mean of the pulls on it.
// Returns the number of voxels that are pulled.
int averagePulls(const std::vector<std::vector<Pull>> &pulls, std::vector<Fvector3d> &forces);

// Prints the number of pulls, also as a percentage of the subject's driving voxels, and the number
// of pulled model voxels, also as a percentage of the model's driving voxels.
void printPulls(int matches, int subjectVoxels, int pulled, int modelVoxels);

// Selects evenly spaced driving voxels from the subject's n and returns their numbers. There are at
// most `most`, and at most half as many as the model has, but rounding can add a few.
std::vector<int> spreadSample(int n, int modelVoxels, int most = 20000);

// How well the neighbourhood of model voxel p, moved by the field and by a further displacement,
// agrees with the subject. `reach` is the radius of the neighbourhood in voxels. `needed` and
// `bound` are passed to compare().
template <class Attribute, class Rules>
Agreement agreementAfter(const Fvector3d &displacement, const Ivector3d &p,
                         const Frame<Attribute> &frame, const Rules &rules,
                         const Surroundings &around, int reach, float needed,
                         float bound = INFINITY) {
  const bool inner = isInner(p, reach, frame.field);
  const Attribute *models = &frame.model[p];
  const Fvector3d *field = &frame.field[p];
  const Fvector3d centre = toFloat(p);
  auto sample = [&](int i, const Attribute *&modelVoxel, const Attribute *&subjectVoxel) {
    const Sample &s = around.samples[i];
    const Ivector3d &o = s.offset;
    const bool inside = inner || frame.model.contains(p + o);
    modelVoxel = inside ? models + s.place : nullptr;
    if (inside)
      subjectVoxel =
          nearestVoxel(frame.subject, centre + s.shift + field[s.place] + displacement * s.weight);
  };
  return compare<Attribute>(around, rules, bound, needed, sample);
}

// Returns the pulls exerted by the subject's driving voxels whose numbers are in `visited`. Each of
// them searches independently of the others.
template <class Attribute, class Rules>
std::vector<std::vector<Pull>> pullsOfSubject(const Frame<Attribute> &frame, const Rules &rules,
                                              const Surroundings &around,
                                              const Candidates &candidates, float threshold,
                                              int reach, const std::vector<int> &visited) {
  const auto &model = frame.MdlVer;
  const auto &subject = frame.ObjVer;
  const Volume<int> numbers = numbersAtPositions(model.positions, frame.field.rows(),
                                                 frame.field.columns(), frame.field.slices());

  std::vector<Ivector3d> offsets;
  std::vector<ptrdiff_t> places;
  for (const Ivector3d &e : candidates.order) {
    const Fvector3d o = candidates[e];
    offsets.push_back({int(o.x), int(o.y), int(o.z)});
    places.push_back(placeOf(offsets.back(), numbers));
  }
  const int farthest = std::abs(int(candidates.steps.front()));
  const float leastDegree = rules.settings.MatchingDegreeOfMdlOnImgEdge;
  std::vector<std::vector<Pull>> pulls(visited.size());
#pragma omp parallel for schedule(dynamic, 16)
  for (size_t v = 0; v < visited.size(); v++) {
    const Ivector3d &s = subject.voxels[visited[v]];
    const bool inner = isInner(s, farthest, numbers);
    const int *numbersHere = &numbers[s];
    const auto searchFor = [&](auto choice) {
      for (size_t c = 0; c < places.size(); c++) {
        const Ivector3d &o = offsets[c];
        if (!inner && !numbers.contains(s + o)) continue;
        const int m = numbersHere[places[c]] - 1;
        if (m < 0 ||
            !rules.attracts(model.attributes[m], subject.attributes[visited[v]], threshold))
          continue;
        const Fvector3d force = Fvector3d{} - toFloat(o);
        const Agreement fit =
            agreementAfter(force, model.voxels[m], frame, rules, around, reach, choice.needed());
        choice.offer(m, force, fit.degree);
        if (choice.done()) break;
      }
      return choice.pulls();
    };
    pulls[v] = rules.allCount ? searchFor(PullsOnAll(reach, leastDegree))
                              : searchFor(BestPull(leastDegree, rules.goodEnough));
  }
  return pulls;
}

template <class Attribute, class Rules>
void SearchTheNearestVertexForEachLandmark_March2003(const Frames<Attribute> &frames,
                                                     const Rules &rules, float threshold,
                                                     int reach) {
  const Surroundings around = surroundingsOf(2 * reach + 1, rules, frames[0]->field);
  printf("   nbr num:%d with rad %d <- sampling step=%d\n", int(around.offsets.size()), around.side,
         around.stride);
  puts(rules.imageSetting);
  const int subjectVoxels = countVoxels(frames, &Frame<Attribute>::ObjVer),
            modelVoxels = countVoxels(frames, &Frame<Attribute>::MdlVer);
  const auto visited =
      splitByFrame(spreadSample(subjectVoxels, modelVoxels, rules.mostSubjectVoxels), frames,
                   &Frame<Attribute>::ObjVer);
  const int increment = std::max(1, reach / 3);
  printf("   incre=%d\n", increment);
  const Candidates candidates = rules.candidates(reach, increment);
  int matches = 0, pulled = 0;
  for (size_t t = 0; t < frames.size(); t++) {
    const auto pulls =
        pullsOfSubject(*frames[t], rules, around, candidates, threshold, reach, visited[t]);
    for (const auto &ofOneVoxel : pulls) matches += ofOneVoxel.size();
    pulled += averagePulls(pulls, frames[t]->MdlVer.forces);
  }
  printPulls(matches, subjectVoxels, pulled, modelVoxels);
}
