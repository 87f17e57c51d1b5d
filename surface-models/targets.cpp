/*
 * Marks the voxels that the surface has reached and warns about vertices outside the volume. The
 * marks are bits in the same bytes that ShiftSearch reads through line, where they restrict which
 * shifts are allowed.
 */
#include "surface-models/targets.h"

#include <algorithm>

#include "lib/mesh/mesh_files.h"
#include "lib/program/fail.h"

void Targets::DetermineSurfaceLocatingOnImageEdges(const std::vector<Fvector3d> &positions,
                                                   int halfWidth) {
  // Old marks are removed first, so that voxels the surface has left become free again.
  for (unsigned char &bits : bits_) bits &= ~taken;
  const auto indices = [&](float coordinate, int n) {
    std::vector<int> found;
    // For coordinate 0.5 and halfWidth 1, the indices are 0, 0 and 1; the repetition does no harm,
    // because setting a bit twice changes nothing.
    for (int offset = -halfWidth; offset <= halfWidth; offset++)
      if (const float at = offset + coordinate; at > -1 && at < n) found.push_back(int(at));
    return found;
  };
  for (const Fvector3d &p : positions) {
    const std::vector<int> columns = indices(p.y, this->columns()),
                           slices = indices(p.z, this->slices());
    for (int i : indices(p.x, rows()))
      for (int j : columns)
        for (int k : slices)
          if (bits_[i][j][k] & keeping) bits_[i][j][k] |= taken;
  }
}

void warnAboutOutside(const std::vector<Fvector3d> &vertices, const Targets &targets,
                      const char *advice) {
  const auto outside = std::count_if(vertices.begin(), vertices.end(),
                                     [&](const Fvector3d &p) { return !targets.contains(p); });
  if (outside > 0)
    warn("%s: %d of %d vertices lie outside the volume; %s", modelVertexFile, int(outside),
         int(vertices.size()), advice);
}
