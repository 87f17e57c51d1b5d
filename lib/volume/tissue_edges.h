// The labels of segmented brain volumes, and the boundaries between their tissues.
#pragma once

#include "lib/volume/volume.h"

namespace tissue {
enum Label : unsigned char {
  background = 0,
  fluid = 10,
  ventricle = 50,
  greyMatter = 150,
  whiteMatter = 250
};
constexpr char expectedLabels[] =
    "; expected are the labels 250 (white matter), 150 (grey matter), 10 (fluid), 50 (ventricles) "
    "and 0 (outside), and without -X slices of 256 x 256";
// What boundary voxels carry; 0 elsewhere.
enum Edge : unsigned char {
  whiteNextToGrey = 255,
  whiteNextToVentricle = 180,
  greyNextToFluid = 120,  // or to background
  greyNextToVentricle = 100
};
}  // namespace tissue

// The labels of a voxel's six face neighbours.
struct FaceNeighbours {
  unsigned char labels[6];

  int count(unsigned char label) const {
    int n = 0;
    for (unsigned char neighbour : labels) n += neighbour == label;
    return n;
  }
};

// classify(label, neighbours) for every voxel, 0 on the volume's outer faces. label(voxel) is the
// label of a voxel.
template <class T, class Label, class Classify>
Volume<unsigned char> classifyByFaceNeighbours(const Volume<T> &volume, Label label,
                                               Classify classify) {
  auto classes = Volume<unsigned char>::like(volume);
#pragma omp parallel for
  for (int k = 1; k < volume.slices() - 1; k++)
    for (int i = 1; i < volume.rows() - 1; i++)
      for (int j = 1; j < volume.columns() - 1; j++)
        classes[k][i][j] =
            classify(label(volume[k][i][j]),
                     FaceNeighbours{{label(volume[k - 1][i][j]), label(volume[k + 1][i][j]),
                                     label(volume[k][i - 1][j]), label(volume[k][i + 1][j]),
                                     label(volume[k][i][j - 1]), label(volume[k][i][j + 1])}});
  return classes;
}

// The kind of tissue boundary on which a voxel lies.
struct BoundaryCode {
  unsigned char greyNextToVentricle = tissue::greyNextToVentricle;

  unsigned char operator()(unsigned char label, const FaceNeighbours &neighbours) const;
};

// Replaces the labels by the boundary codes.
void Get_WMedge_GmVnEdge_FromSegmentedImg(Volume<unsigned char> &labels);
