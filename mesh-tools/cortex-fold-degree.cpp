// Maps the fold degree of each voxel on the white matter's boundary: how much of the ball around it
// is outside the white matter. It is high on crowns and low in fundi.
#include "lib/mesh/vertex_colours.h"
#include "lib/program/option_lines.h"
#include "lib/volume/ball.h"
#include "lib/volume/tissue_edges.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"
#include "mesh-tools/vertex_search.h"

namespace {

// Sorts voxels into outside, inside and boundary by their label and their six face neighbours,
// then gives each boundary voxel a value from the share of outside voxels in the ball around it.
// On request, that volume is also sampled near the vertices of a mesh, giving one value per
// vertex. The ball is walked with precomputed pointer offsets, which ties the code to slices of
// exactly `side` by `side` voxels.
constexpr int side = 256;

// `outside` must stay 0: the fold degrees are compared with it too, and there it stands for voxels
// that were left zeroed.
enum FoldClass : unsigned char { outside = 0, inside = 150, boundary = 255 };
constexpr unsigned char insideDegree = 8;  // marks white matter inside the boundary

Volume<unsigned char> Get_GreyMatterEdgeFromTheSegmentedImg(const Volume<unsigned char> &labels) {
  puts("finding corticalGM ...");
  return classifyByFaceNeighbours(
      labels, [](unsigned char label) { return label; },
      [](unsigned char label, const FaceNeighbours &neighbours) {
        if (label != tissue::whiteMatter) return outside;
        // One face neighbour with another label is enough to make a white matter voxel part of the
        // boundary.
        return neighbours.count(tissue::whiteMatter) == 6 ? inside : boundary;
      });
}

Volume<unsigned char> MeanVarianceCurvatureCalculation(const Volume<unsigned char> &classes,
                                                       int radius) {
  std::vector<ptrdiff_t> offsets;
  // Turns each offset into a distance within the volume's single block, where z steps over slices,
  // x over rows and y over columns. An offset of one row down and one column back becomes 1 * 256
  // - 1 = 255.
  for (const Ivector3d &o : ballOffsets(radius, side))
    offsets.push_back((ptrdiff_t(o.z) * side + o.x) * side + o.y);
  puts("mean\ncurvature");

  auto degrees = Volume<unsigned char>::like(classes);
#pragma omp parallel for schedule(dynamic)
  // The margin of `radius` on every axis keeps the ball inside the volume; nearer to the border an
  // offset would run into a neighbouring row or out of the block. Voxels in the margin keep the 0
  // they were allocated with, and with 2 * radius slices or fewer the loop does not run.
  for (int k = radius; k < classes.slices() - radius; k++)
    for (int i = radius; i < side - radius; i++)
      for (int j = radius; j < side - radius; j++) {
        const unsigned char *const voxel = &classes[k][i][j];
        // Boundary voxels get this mark too, but it is replaced below by their own degree.
        if (*voxel != outside) degrees[k][i][j] = insideDegree;
        if (*voxel != boundary) continue;
        int beyond = 0;
        for (ptrdiff_t offset : offsets) beyond += voxel[offset] == outside;
        // Half the ball outside gives 0.5 * 255 * 1.2 = 153. A share of 5/6 already reaches 255,
        // so larger ones depend on limitToVoxel.
        degrees[k][i][j] = limitToVoxel<unsigned char>(float(beyond) / offsets.size() * 255 * 1.2);
      }
  return degrees;
}

std::vector<float> LocalSearchingForCalculatingGyriSulcalDegrees(
    const std::vector<Fvector3d> &vertices, const Volume<unsigned char> &degrees) {
  std::vector<float> values;
  for (const Fvector3d &vertex : vertices) {
    // Adds the entry before the search, so a vertex with no suitable voxel nearby keeps 0 and the
    // values stay in step with the vertices. The search then overwrites this last entry.
    values.push_back(0);
    searchAround(
        vertex, 2, degrees,
        [&](int k, int i, int j) {
          // Leaves out untouched voxels and the mark for the inside, neither of which is a fold
          // degree.
          return degrees[k][i][j] != outside && degrees[k][i][j] != insideDegree;
        },
        [&](int k, int i, int j) { values.back() = degrees[k][i][j] / 255.0f; });
  }
  return values;
}

}  // namespace

int main(int argc, char **argv) {
  int scale = 3, max_nbr = 13;
  bool Calculate_GyriSulcal_Degrees = false;
  std::string meshPath = modelVertexFile;
  readOptionLines(
      argc, argv, 2,
      "<input_file> <output_file>" + slicesOf256 +
          " White matter must have the label 250.\n\tThe result is high on the crowns of folds and "
          "low in their fundi. It is 8 for white matter inside the boundary, and 0 elsewhere. "
          "Within -s voxels of the volume's border it is always 0, so the volume needs more than "
          "2 * s slices.",
      {{'s', "radius of the ball around each voxel, in voxels", &scale, 0},
       {'c',
        "also write the fold degree near each vertex of MDL.ver.norm.nbr to Boundary.Strong.Color",
        &Calculate_GyriSulcal_Degrees},
       {'f', "like -c, but for the vertices of this mesh file", &meshPath,
        [&] { Calculate_GyriSulcal_Degrees = true; }},
       {'h', "maximum number of neighbours per vertex in the mesh file", &max_nbr}});
  printf("scale=%d\n", scale);
  const auto labels = ReadImg<unsigned char>(argv[1], side, side);
  warnWithoutLabel(argv[1], labels, tissue::whiteMatter, "white matter");
  std::vector<Fvector3d> vertices;
  if (Calculate_GyriSulcal_Degrees) vertices = readMeshVertices(meshPath, max_nbr).positions;

  puts("filtering");
  const Volume<unsigned char> degrees =
      MeanVarianceCurvatureCalculation(Get_GreyMatterEdgeFromTheSegmentedImg(labels), scale);
  WriteImg(argv[2], degrees);
  if (Calculate_GyriSulcal_Degrees) {
    printf("Calculate_GyriSulcal_Degrees=%d\nmax_nbr=%d\n%s\npass\n", Calculate_GyriSulcal_Degrees,
           max_nbr, meshPath.c_str());
    writeVertexColours(LocalSearchingForCalculatingGyriSulcalDegrees(vertices, degrees));
  }
  return 0;
}
