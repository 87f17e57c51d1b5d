// Removes duplicate layers of a surface. Where two remaining layers meet, the vertices along the
// seam become neighbours.
#include <algorithm>

#include "lib/mesh/mesh_graph.h"
#include "lib/program/option_lines.h"

namespace {

// For each vertex: whether it is deleted, and which neighbours it gains.
struct Cleaning {
  // One entry per vertex of the input mesh, by its old number.
  std::vector<char> deleted;
  std::vector<std::vector<int>> extraNeighbours;  // on the other layer
};

// Decides for each vertex with a partner on another layer whether it goes or is joined to that
// partner. `partners` is taken by value because the loop clears entries as it goes, and later
// decisions depend on this.
Cleaning cleanLayers(const MeshVertices &mesh, const MeshParts &parts, std::vector<int> partners,
                     int NunRequiredOnEachSurface) {
  const std::vector<int> &sizes = parts.VerNumInTheSameRegionOfCurrentVer;
  const int vertices = mesh.count();
  const size_t max_nbr = mesh.neighbours.max_nbr();
  Cleaning cleaning = {std::vector<char>(vertices), std::vector<std::vector<int>>(vertices)};
  // Small parts go first, so that their vertices can't cause deletions in the layers they touch.
  for (int v = 0; v < vertices; v++) cleaning.deleted[v] = sizes[v] < NunRequiredOnEachSurface;

  // Adds one direction only, so callers need two calls for a mutual link. Once v has gained
  // `max_nbr` neighbours, further ones are dropped.
  auto join = [&](int v, int u) {
    std::vector<int> &extra = cleaning.extraNeighbours[v];
    if (extra.size() < max_nbr) extra.push_back(u);
  };
  // The vertices of the last part are not deleted here, but they can become neighbours of others.
  for (size_t part = 0; part + 1 < parts.VerNumInRegion.size(); part++)
    for (int v = 0; v < vertices; v++) {
      const int partner = partners[v];
      // Parts are recognised by their vertex count, so parts of equal size are handled in the same
      // pass. A vertex whose partner is already deleted stays, or both layers would vanish there.
      if (sizes[v] != parts.VerNumInRegion[part] || partner < 0 || cleaning.deleted[partner])
        continue;
      const auto row = mesh.neighbours[v];
      // If all neighbours have partners too, v lies inside the overlap and is deleted. One
      // neighbour without a partner puts v on the seam. A vertex without neighbours counts as
      // inside, since `all_of` is true for an empty row.
      if (std::all_of(row.begin(), row.end(), [&](int u) { return partners[u] >= 0; })) {
        cleaning.deleted[v] = true;
        // The partner is now the only layer here, so it must not be deleted in its own turn. The
        // entry of v itself stays, so that its neighbours still see it as covered.
        partners[partner] = PartLinks::none;
      } else {
        join(v, partner);
        join(partner, v);
      }
    }
  return cleaning;
}

void RemoveOnePartOfOverlaidVertices_and_SaveNewModel(const MeshVertices &mesh, const Faces &faces,
                                                      const Cleaning &cleaning,
                                                      const char *vertexPath,
                                                      const char *facePath) {
  // Maps old to new vertex numbers, with -1 for deleted ones. If vertex 1 of 0 to 4 is deleted,
  // the new numbers are 0, -1, 1, 2, 3.
  std::vector<int> newIndex(mesh.count(), -1);
  std::vector<Fvector3d> positions;
  int max_nbr = 0;
  for (int v = 0; v < mesh.count(); v++) {
    // Counted before deleted vertices are skipped, and including deleted neighbours, so this is an
    // upper bound: 6 old and 2 gained neighbours need 8 places. The rows allocated below rely on
    // it.
    max_nbr =
        std::max(max_nbr, mesh.neighbours[v].size() + int(cleaning.extraNeighbours[v].size()));
    if (cleaning.deleted[v]) continue;
    newIndex[v] = int(positions.size());
    positions.push_back(mesh.positions[v]);
  }
  Faces remaining;
  for (const Ivector3d &face : faces) {
    const Ivector3d renamed = {newIndex[face.x], newIndex[face.y], newIndex[face.z]};
    // A triangle survives only with all three corners. No triangles are added along the seam; the
    // layers are linked there only through their neighbour rows.
    if (renamed.x >= 0 && renamed.y >= 0 && renamed.z >= 0) remaining.push_back(renamed);
  }
  const int vertices = int(positions.size());
  printf("UPDATE_current_ver=%d\nUPDATE_current_faces=%d\nUPDATE_max_nbr=%d\n", vertices,
         int(remaining.size()), max_nbr);
  if (vertices == 0)
    fail("option -n: every part has fewer vertices than this, so nothing would be left");

  NeighbourRows neighbours(vertices, max_nbr);
  // Takes old numbers and stores new ones, leaving out neighbours that were deleted.
  auto append = [&](int v, int neighbour) {
    if (newIndex[neighbour] >= 0) neighbours.append(newIndex[v], newIndex[neighbour]);
  };
  for (int v = 0; v < mesh.count(); v++) {
    if (newIndex[v] < 0) continue;
    for (int u : mesh.neighbours[v]) append(v, u);
    for (int u : cleaning.extraNeighbours[v]) append(v, u);
  }
  puts(vertexPath);
  writeMeshVertices(vertexPath, positions, std::vector<Fvector3d>(vertices), neighbours);
  puts(facePath);
  writeFaces(facePath, remaining);
}

}  // namespace

// Labels the connected parts, pairs vertices of parts that lie close together, decides what to
// delete or join, and then renumbers and saves what is left.
int main(int argc, char **argv) {
  // With this negative default no part is small enough to be removed.
  int max_nbr = 10, NunRequiredOnEachSurface = -100000;
  readOptionLines(argc, argv, 4,
                  "<MDL.ver.norm.nbr_input> <MDL.faces.hi_input> <output.ver.norm.nbr> "
                  "<output.faces.hi>\n\tPrograms that read the new mesh need the value printed as "
                  "UPDATE_max_nbr for their option -h. The new normals are all 0.\n\tWhere two "
                  "parts are less than 4.3 voxels apart, the first one in the file is cut away, "
                  "unless both have the same number of vertices.",
                  {{'h', "maximum number of neighbours per vertex in the mesh file", &max_nbr},
                   {Option('n', &NunRequiredOnEachSurface),
                    "first remove parts with fewer vertices than this; 1000, for example, prevents "
                    "small fragments from tearing holes in a closed surface that they touch",
                    {"<int>", ""}},
                   ignoredOption('x', true),
                   ignoredOption('y', true),
                   ignoredOption('z', true)});
  printf("\n\n max_nbr=%d\n \n\n", max_nbr);
  puts(argv[1]);
  const MeshVertices mesh = readMeshVertices(argv[1], max_nbr);
  puts(argv[2]);
  const Faces faces = readFaces(argv[2], mesh);
  printf("current_faces=%d\n current_vertices=%d\n\n", int(faces.size()), mesh.count());

  const MeshParts parts = LabelRegionsInModel(mesh.neighbours);
  for (int v = 0; v < mesh.count(); v += 3000) printf("s=%d\n", v);
  const PartLinks links = DetermineNewNeighborhoodsForCloseRegions(mesh.positions, mesh.neighbours,
                                                                   parts, {/*distance*/ 4.3});
  const Cleaning cleaning =
      cleanLayers(mesh, parts, links.New_nbr_BetweenRegions, NunRequiredOnEachSurface);
  RemoveOnePartOfOverlaidVertices_and_SaveNewModel(mesh, faces, cleaning, argv[3], argv[4]);
  return 0;
}
