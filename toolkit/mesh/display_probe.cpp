/*
 * Reads two limits, then visits the vertices one by one: it collects the rings around a vertex,
 * shows them at each shift and puts them back before the next vertex.
 */
#include "toolkit/mesh/display_probe.h"

#include "lib/mesh/mesh_graph.h"
#include "lib/volume/neighbourhood.h"

void DisplayTheSelectPart(MeshVertices &mesh, std::vector<float> &brightness,
                          const std::function<void()> &show, std::istream &answers) {
  int max = 0, SHIFT = 0;
  puts("Display!!\nInput max:");
  answers >> max;
  puts("Input SHIFT:");
  answers >> SHIFT;

  std::vector<Fvector3d> &positions = mesh.positions;
  const std::vector<Fvector3d> before = positions;
  brightness.assign(positions.size(), 1);
  RingWalk walk(mesh.neighbours);
  for (int s = 0; s < int(positions.size()); s++) {
    printf("s=%d\n", s);
    walk.start(s);
    while (walk.rings() <= max && walk.recurse_curvature() > 0) {
    }
    for (const Ivector3d &offset : offsetsByShell(2 * SHIFT + 1)) {
      const Fvector3d shift = {float(offset.x), float(offset.y), float(offset.z)};
      for (int ring = 0; ring < walk.rings(); ring++)
        for (int i = walk.ringStart(ring); i < walk.ringStart(ring + 1); i++) {
          const int u = walk.vertices()[i];
          // Starts from the saved position, so that shifts do not add up from one frame to the
          // next. The limit keeps the second argument at 1 or more when no rings are requested.
          positions[u] = before[u] + shift * ExpWeight(ring, std::max(1, max));
          brightness[u] = 0.5f;
        }
      show();
    }
    for (int u : walk.vertices()) {
      positions[u] = before[u];
      brightness[u] = 1;
    }
  }
}
