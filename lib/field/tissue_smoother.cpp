/*
 * Marks the voxels where labels meet in a corner or an uneven border, by comparing them with their
 * 26 neighbours.
 */
#include "lib/field/tissue_smoother.h"

#include <cstdio>

Volume<unsigned char> findTissueEdges(const Volume<unsigned char> &labels) {
  puts("\nfinding edges ...");
  auto edges = Volume<unsigned char>::like(labels);
#pragma omp parallel for
  for (int k = 1; k < labels.slices() - 1; k++)
    for (int i = 1; i < labels.rows() - 1; i++)
      for (int j = 1; j < labels.columns() - 1; j++) {
        int others = 0;
        for (int z = k - 1; z <= k + 1; z++)
          for (int x = i - 1; x <= i + 1; x++)
            for (int y = j - 1; y <= j + 1; y++) others += labels[z][x][y] != labels[k][i][j];
        // Beside a flat border exactly 9 neighbours differ, so it isn't marked.
        if (others > 9) edges[k][i][j] = 100;
      }
  return edges;
}
