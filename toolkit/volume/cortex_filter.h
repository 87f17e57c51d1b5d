// Keeps only those regions of a segmented brain that look like cortex.
#pragma once

#include "lib/numeric/vector_geometry.h"
#include "lib/volume/ball.h"
#include "lib/volume/tissue_edges.h"

// Examines the ball around each tissue voxel, if the ball lies inside the volume. Copies the whole
// ball to the output if less than half of its voxels are grey matter, more than 4 * radius are
// other tissues, and both groups are centred on the middle of the ball.
inline void FilterOut_NonCortex(const Volume<unsigned char> &labels, Volume<unsigned char> &output,
                                int radius) {
  const std::vector<Ivector3d> ball = ballOffsets(radius, labels.rows());
  struct Group {
    int count = 0;
    Fvector3d sum = {0, 0, 0};

    void add(const Ivector3d &o) {
      count++;
      sum = sum + Fvector3d{float(o.x), float(o.y), float(o.z)};
    }
    bool isCentred() const { return Fvector3dmag(count ? sum / count : sum) < 0.6; }
  };
  for (int k = radius; k < labels.slices() - radius; k++) {
    printf("k=%d\n", k);
    for (int i = radius; i < labels.rows() - radius; i++)
      for (int j = radius; j < labels.columns() - radius; j++) {
        if (labels[k][i][j] == tissue::background) continue;
        const Ivector3d centre = {i, j, k};
        Group grey, others;
        for (const Ivector3d &o : ball) {
          const unsigned char label = labels[centre + o];
          if (label != tissue::background) (label == tissue::greyMatter ? grey : others).add(o);
        }
        if (float(grey.count) / ball.size() < 0.5 && float(others.count) / radius / 8 > 0.5 &&
            grey.isCentred() && others.isCentred())
          for (const Ivector3d &o : ball) output[centre + o] = labels[centre + o];
      }
  }
}
