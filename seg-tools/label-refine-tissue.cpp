// Fits region labels to a tissue segmentation. Labels outside the tissue are removed, and
// unlabelled tissue other than CSF takes the most frequent label of its neighbours, layer by layer.
#include <algorithm>
#include <vector>

#include "lib/program/option_lines.h"
#include "lib/program/waiting_threads.h"
#include "lib/volume/neighbourhood.h"
#include "lib/volume/volume_files.h"

using Labels = Volume<unsigned char>;
constexpr int csf = 10;

// Returns the most frequent label among the neighbours of p within the first `slices` slices. Ties
// go to the lowest label. Returns 0 if no neighbour has a label.
unsigned char labelOfMost(const Labels &labels, int slices, const Ivector3d &p,
                          const std::vector<Ivector3d> &neighbours) {
  // There is room for 26 labels, a 3x3x3 cube without its centre. n is not compared with this
  // size, so callers must not pass more neighbours.
  unsigned char found[26];
  int n = 0;
  for (const Ivector3d &offset : neighbours) {
    const Ivector3d q = p + offset;
    // Labels from slice `slices` on do not count, because MappingLabels does not fit them to the
    // tissue.
    if (q.z < slices && labels.contains(q) && labels[q]) found[n++] = labels[q];
  }
  std::sort(found, found + n);
  int winner = 0, most = 0;
  // After sorting, equal labels form a run that starts at `first`. Only a longer run replaces the
  // winner: for 3, 5, 5, 7, 7 the 5 wins with a run of 2.
  for (int first = 0, i = 0; i < n; i++) {
    if (found[i] != found[first]) first = i;
    if (i - first + 1 > most) {
      most = i - first + 1;
      winner = found[i];
    }
  }
  return winner;
}

void MappingLabels(Labels &labels, const Labels &tissues, bool SmoothAll) {
  std::vector<Ivector3d> neighbours = calculate_hood_byIncreasingRadius(3);
  neighbours.erase(neighbours.begin());  // the voxel itself
  puts("start!");

  // If there are more label slices than tissue slices, the surplus ones stay as they are.
  const int slices = std::min(labels.slices(), tissues.slices());
  std::vector<Ivector3d> unlabelled;
  for (int k = 0; k < slices; k++)
    for (int i = 0; i < labels.rows(); i++)
      for (int j = 0; j < labels.columns(); j++) {
        unsigned char &label = labels[k][i][j];
        const int tissue = tissues[k][i][j];
        if (!tissue) label = 0;
        // CSF is normally not listed, so labels do not spread through it. Labels that CSF already
        // has are kept and count as neighbours.
        if (tissue && !label && (SmoothAll || tissue != csf)) unlabelled.push_back({i, j, k});
      }

  int VoxelsUpdated;
  // Each round computes all new labels before it stores any. Otherwise a label could advance
  // several voxels in one round, and the result would depend on the timing of the threads.
  do {
    std::vector<unsigned char> found(unlabelled.size());
#pragma omp parallel for
    for (size_t n = 0; n < unlabelled.size(); n++)
      found[n] = labelOfMost(labels, slices, unlabelled[n], neighbours);
    size_t left = 0;
    for (size_t n = 0; n < unlabelled.size(); n++) {
      const Ivector3d p = unlabelled[n];
      labels[p] = found[n];
      // Voxels that are still unlabelled move to the front of the list for the next round. As left
      // never exceeds n, no unread entry is overwritten.
      if (!found[n]) unlabelled[left++] = p;
    }
    // A round without updates ends the loop, so tissue that no label can reach stays 0.
    VoxelsUpdated = unlabelled.size() - left;
    unlabelled.resize(left);
    printf("VoxelsUpdated=%d\n", VoxelsUpdated);
  } while (VoxelsUpdated > 0 && !SmoothAll);
}

int main(int argc, char **argv) {
  letWaitingThreadsSleep(argv);
  int image_size = 256;
  bool SmoothAll = false;
  readOptionLines(
      argc, argv, 3,
      "<Label_Img> <Segmented_img> <output_Refined_Label_image>\n\tClears labels where the "
      "segmentation is 0, and extends the others to all connected tissue except CSF (10).",
      {{'X', "width and height of the slices, in voxels", &image_size},
       {'S', "extend the labels by one layer of voxels only, but also into CSF (10)", &SmoothAll}});
  printf(" image_size=%d\n SmoothAll=%d\n", image_size, SmoothAll);
  auto labels = ReadImg<unsigned char>(argv[1], image_size, image_size);
  printf("z_sizeLabel=%d\n", labels.slices());
  const auto tissues = ReadImg<unsigned char>(argv[2], image_size, image_size);
  printf("z_sizeSeg=%d\n", tissues.slices());
  warnIfSlicesDiffer(argv[2], tissues.slices(), labels.slices());

  MappingLabels(labels, tissues, SmoothAll);
  printf("completed!\n%s\n", argv[3]);
  WriteImg(argv[3], labels);
}
