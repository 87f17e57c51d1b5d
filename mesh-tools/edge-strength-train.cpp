// Learns from training samples how strong the image's edges are around each vertex of a mesh.
#include <algorithm>

#include "lib/mesh/mesh_graph.h"
#include "lib/mesh/vertex_colours.h"
#include "lib/program/option_lines.h"
#include "lib/volume/trilinear.h"
#include "lib/volume/volume_files.h"
#include "mesh-tools/box_around.h"
#include "mesh-tools/unit_range.h"

namespace {

// Measures, for each vertex of each sample mesh, how far the strongest edge nearby stands out from
// the edges in a wider box, and averages this over the samples. `strengths` carries the running
// result from sample to sample, so vertex v must be the same point of the surface in each mesh.
// After the last sample the values are stretched to the unit range and written, and a summary by
// mesh part is printed from the stretched values, using the neighbours of the last mesh read.
constexpr int side = 256;

// Calls use(voxels, count) for each row of the box around `p`. In each direction, the box extends
// `inSlice` voxels within slices and `acrossSlices` voxels across them.
template <class Use>
void forEachRowAround(const Volume<unsigned char> &volume, const Fvector3d &p, int inSlice,
                      int acrossSlices, Use use) {
  const BoxAround box(volume, p, inSlice, acrossSlices);
  // Without this, `use` would get rows of length 0, and clearness would dereference the end
  // pointer that max_element returns for them. Empty slice or row ranges need no check, as their
  // loops do not run.
  if (box.columns.size() == 0) return;
  for (int k = box.slices.first; k <= box.slices.last; k++)
    for (int i = box.rows.first; i <= box.rows.last; i++)
      use(&volume[k][i][box.columns.first], box.columns.size());
}

// Returns the strongest edge near a vertex minus the mean edge strength in a larger box. The mean
// is the sum divided by 37^3, although the box has only 13 slices.
double clearness(const Volume<unsigned char> &edges, const Fvector3d &p) {
  constexpr double voxelsAround = 37 * 37 * 37;
  // Starting at 0 makes the result 0 for a vertex whose boxes lie wholly outside the volume.
  int strongest = 0, sum = 0;
  forEachRowAround(edges, p, 6, 2, [&](const unsigned char *row, int n) {
    strongest = std::max<int>(strongest, *std::max_element(row, row + n));
  });
  // An int is wide enough for the sum: at most 37 * 37 * 13 voxels of 255 come to about 4.5
  // million.
  forEachRowAround(edges, p, 18, 6, [&](const unsigned char *row, int n) {
    for (int j = 0; j < n; j++) sum += row[j];
  });
  // A strongest edge of 200 and a sum of 1,013,060 give 200 - 20 = 180. The result is negative if
  // the larger box has edges but the small one has none, so the values need the later stretching.
  return strongest - sum / voxelsAround;
}

// Adds one sample's share to the running mean. Dividing each share by TrainingNum makes the total
// a mean once the last sample is in: with two samples, 180 and 100 add 90 and 50, which gives 140.
// The loop can run in parallel because each vertex writes only its own entry.
void CalculateStatisticalBoundaryClearnessKnowlege(int TrainingNum, std::vector<float> &strengths,
                                                   const std::vector<Fvector3d> &positions,
                                                   const Volume<unsigned char> &edges) {
  const int vertices = int(positions.size());
  // Printed ahead of the parallel loop, so that the lines come out in order.
  for (int v = 0; v < vertices; v += 500) printf("s=%d\n", v);
#pragma omp parallel for
  for (int v = 0; v < vertices; v++)
    strengths[v] = float(strengths[v] + clearness(edges, positions[v]) / TrainingNum);
}

void CalculateAverageBoundaryStrongnessOnEachRegion(const std::vector<float> &strengths,
                                                    const NeighbourRows &neighbours) {
  const MeshParts parts = LabelRegionsInModel(neighbours);
  for (size_t k = 0; k < parts.VerNumInRegion.size(); k++) {
    float strongness = 0;
    for (size_t v = 0; v < strengths.size(); v++)
      if (parts.VerNumInTheSameRegionOfCurrentVer[v] == parts.VerNumInRegion[k])
        strongness += strengths[v] / parts.VerNumInRegion[k];
    printf("strongness[%d]=%f\n", int(k), strongness);
  }
}

}  // namespace

int main(int argc, char **argv) {
  int max_nbr = 10, TrainingNum = 1;
  readOptionLines(
      argc, argv, 2,
      "ver.norm.nbr img.cut.edg" + slicesOf256 +
          " The result, Boundary.Strong.Color, contains one value per vertex, from 0 for the "
          "weakest edges to 1 for the strongest.",
      {{'h', "maximum number of neighbours per vertex in the mesh files", &max_nbr},
       {'n',
        "number of samples: the first one is the mesh ver.norm.nbr0 and the edge volume "
        "img.cut.edg0, the second one ver.norm.nbr1 and img.cut.edg1",
        &TrainingNum, 1}});
  printf("\n\nmax_nbr=%d\nTrainingNum=%d\n\n\n\n", max_nbr, TrainingNum);

  std::vector<float> strengths;
  NeighbourRows neighbours;
  for (int sample = 0; sample < TrainingNum; sample++) {
    const std::string number = std::to_string(sample), meshPath = argv[1] + number,
                      edgePath = argv[2] + number;
    puts(meshPath.c_str());
    const MeshVertices mesh = readMeshVertices(meshPath, max_nbr);
    puts(edgePath.c_str());
    const auto edges = ReadImg<unsigned char>(edgePath, side, side);
    // The first sample fixes the number of vertices, and resize fills the entries with the zeros
    // that the running mean starts from.
    if (sample == 0) strengths.resize(mesh.count());
    if (mesh.count() != int(strengths.size()))
      fail("%s: has %d vertices, but the first sample has %d", meshPath.c_str(), mesh.count(),
           int(strengths.size()));
    const int outside =
        std::count_if(mesh.positions.begin(), mesh.positions.end(),
                      [&](const Fvector3d &p) { return !truncatedVoxel(edges, p); });
    // The division drops the remainder: with 95 vertices the limit is 9, so 10 outside vertices
    // already cause the warning.
    if (outside > mesh.count() / 10)  // a few can be outside if the scan ends there
      warn("%s: %d of %d vertices lie outside %s; check that both belong to the same scan",
           meshPath.c_str(), outside, mesh.count(), edgePath.c_str());
    CalculateStatisticalBoundaryClearnessKnowlege(TrainingNum, strengths, mesh.positions, edges);
    neighbours = mesh.neighbours;
  }
  // The extremes have to be compared here, before stretching overwrites the values they point to.
  const auto [weakest, strongest] = std::minmax_element(strengths.begin(), strengths.end());
  if (*weakest == *strongest)
    warn("%s0: no vertex has stronger edges than others, so the result is 1 everywhere", argv[2]);
  stretchToUnitRange(strengths, 10000);
  writeVertexColours(strengths);
  CalculateAverageBoundaryStrongnessOnEachRegion(strengths, neighbours);
  return 0;
}
