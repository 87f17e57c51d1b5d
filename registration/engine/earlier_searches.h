// An older search for forces: a driving voxel of the subject pulls the nearest driving voxel of the
// model that is similar enough. Does not compare neighbourhoods.
#pragma once

#include <cstdio>

#include "registration/engine/subject_forces.h"

// The offsets to try, in cubic shells from the centre outwards. Within a shell, offsets are not
// sorted by distance: the first one is a corner, the farthest voxel of the shell.
struct SearchArea {
  // Sorts the offsets by distance. Equally distant ones keep their order.
  void sortByDistance();

  std::vector<Ivector3d> MyHood;
  int pixelNumIn_MyHood;  // number of offsets in use
};

SearchArea makeSearchArea(int search_resolution);
void printSearchArea(const std::vector<Ivector3d> &offsets);

// Returns the pulls exerted by the subject's driving voxels whose numbers are in `visited`. Tries
// every stride-th offset. accepts(k, m, q) decides whether driving voxel k of the subject pulls
// driving voxel m of the model, which is currently at voxel q.
template <class Attribute, class Accepts>
std::vector<std::vector<Pull>> nearestPulls(const Frame<Attribute> &frame, const SearchArea &area,
                                            const std::vector<int> &visited, Accepts accepts,
                                            int stride = 1) {
  const Volume<int> numbers = numbersAtPositions(frame.MdlVer.positions, frame.field.rows(),
                                                 frame.field.columns(), frame.field.slices());
  std::vector<std::vector<Pull>> pulls(visited.size());
#pragma omp parallel for schedule(dynamic, 16)
  for (size_t v = 0; v < visited.size(); v++) {
    const Ivector3d &s = frame.ObjVer.voxels[visited[v]];
    for (int n = 0; n < area.pixelNumIn_MyHood && pulls[v].empty(); n += stride) {
      const Ivector3d &o = area.MyHood[n], q = s + o;
      if (!numbers.contains(q) || numbers[q] == 0) continue;
      const int m = numbers[q] - 1;
      if (accepts(visited[v], m, q)) pulls[v] = {{m, {float(-o.x), float(-o.y), float(-o.z)}, 1}};
    }
  }
  return pulls;
}

// Returns at most 20000 evenly spaced numbers below n.
std::vector<int> everyFewVoxels(int n);

// Computes the forces on the driving voxels of all frames. `threshold` is the minimum similarity
// for two driving voxels to match.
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
    averagePulls(nearestPulls(frame, area, visited[t], accepts), frame.MdlVer.forces);
  }
}
