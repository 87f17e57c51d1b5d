/*
 * Turns the labels of a segmented brain into codes for the boundaries between tissues, and warns
 * if the input does not look segmented. The warnings need the original labels, so they must come
 * before Get_WMedge_GmVnEdge_FromSegmentedImg, which replaces them.
 */
#include "lib/volume/tissue_edges.h"

#include <algorithm>
#include <cstdio>

#include "lib/program/fail.h"
#include "lib/volume/byte_values.h"

void warnWithoutLabel(const std::string &path, const Volume<unsigned char> &labels, int label,
                      const char *structure) {
  if (std::find(labels.begin(), labels.end(), label) == labels.end())
    warn("%s: no voxel has the value %d, the label of %s", path.c_str(), label, structure);
}

void warnWithoutTissue(const std::string &path, const Volume<unsigned char> &labels) {
  const ValueCounts counts = countValues(labels);
  const long long tissues =
      counts[tissue::whiteMatter] + counts[tissue::greyMatter] + counts[tissue::ventricle];
  // Of 1000 voxels that are not background, 100 tissue voxels still cause the warning and 101 do
  // not. An empty background-only volume also warns, as 0 <= 0.
  if (10 * tissues <= (long long)labels.size() - counts[tissue::background])
    warn("%s: hardly any voxel has the label of a tissue (250, 150 or 50); use a segmented brain",
         path.c_str());
}

unsigned char BoundaryCode::operator()(unsigned char label,
                                       const FaceNeighbours &neighbours) const {
  const int ventricles = neighbours.count(tissue::ventricle);
  if (label == tissue::whiteMatter) {
    // A tie goes to the ventricle: two neighbours of each kind give 180.
    if (neighbours.count(tissue::greyMatter) > ventricles) return tissue::whiteNextToGrey;
    return ventricles ? tissue::whiteNextToVentricle : 0;
  }
  if (label != tissue::greyMatter) return 0;
  if (ventricles) return greyNextToVentricle;
  // The minimum covers fluid and background in one test; a single such neighbour is enough.
  const unsigned char lowest = *std::min_element(neighbours.labels, neighbours.labels + 6);
  return lowest <= tissue::fluid ? tissue::greyNextToFluid : 0;
}

void Get_WMedge_GmVnEdge_FromSegmentedImg(Volume<unsigned char> &labels) {
  puts("\nfinding WM edges and GM+VN edges ...");
  // The codes go into a new volume, so every voxel is classified from unchanged labels.
  labels = classifyByFaceNeighbours(
      labels, [](unsigned char label) { return label; }, BoundaryCode{});
}
