// Colours the vertices of a mesh from three volumes: red, green and blue.
#include "lib/mesh/vertex_colours.h"
#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "mesh-tools/vertex_search.h"

namespace {

constexpr int side = 256;

}  // namespace

int main(int argc, char **argv) {
  std::string meshPath = modelVertexFile;
  int max_nbr = 13, NeigbSmall = 2;
  readOptionLines(argc, argv, 1,
                  "<name of the three volumes, without .r, .g and .b>" + slicesOf256 +
                      " The colours are written to Boundary.Strong.Color.\n\tRename the results "
                      "of deviation-rgb-split first, for example from NAME.red to NAME.r.",
                  {{'f', "mesh file", &meshPath},
                   {'h', "maximum number of neighbours per vertex in the mesh file", &max_nbr},
                   {'s',
                    "how far to search for a coloured voxel, in voxels; the search starts at the "
                    "vertex position rounded down, not at the nearest voxel",
                    &NeigbSmall, 0}});
  printf("neighbor size=%d\n", NeigbSmall);
  const std::string stem = argv[1];
  // The number of slices comes from the red volume and is passed on for the other two, since all
  // three are read at the same indices below.
  const auto red = ReadImg<unsigned char>(stem + ".r", side, side),
             green = ReadImg<unsigned char>(stem + ".g", side, side, red.slices()),
             blue = ReadImg<unsigned char>(stem + ".b", side, side, red.slices());
  printf("max_nbr=%d\n", max_nbr);

  std::vector<Fvector3d> colours;
  for (const Fvector3d &vertex : readMeshVertices(meshPath, max_nbr).positions) {
    // Each vertex gets its entry before the search, so a vertex without a coloured voxel in reach
    // stays black and the colours keep the order of the vertices. A voxel counts as coloured if at
    // least one of its three channels is not 0.
    colours.push_back({0, 0, 0});
    searchAround(
        vertex, NeigbSmall, red,
        [&](int k, int i, int j) { return red[k][i][j] || green[k][i][j] || blue[k][i][j]; },
        [&](int k, int i, int j) {
          // Scales bytes to the range 0 to 1: (255, 51, 0) becomes (1, 0.2, 0).
          colours.back() = {red[k][i][j] / 255.0f, green[k][i][j] / 255.0f, blue[k][i][j] / 255.0f};
        });
  }
  writeVertexColours(colours);
  return 0;
}
