// Converts a text isosurface to the mesh files that other programs read as their model.
#include <algorithm>

#include "lib/mesh/mesh_graph.h"
#include "lib/mesh/text_surface.h"
#include "lib/program/option_lines.h"

namespace {

// Reads a text surface, checks that its triangles refer to existing vertices, and writes it as a
// vertex file with normals and neighbours plus a face file. Positions and faces travel together
// because the corners of a face are indices into the positions, so a change to the order of one
// must be carried into the other. Renumbering, if wanted, therefore comes before neighbours and
// normals are derived, as both depend on the numbers the vertices have in the written files.
struct Surface {
  std::vector<Fvector3d> positions;
  Faces faces;
};

Surface read_file(const std::string &path, TextForm form) {
  TextSurface text = readTextSurface(path, form);
  const int vertices = int(text.vertices.size());
  printf("current_ver=%d\ncurrent_faces=%5d\n", vertices, int(text.faces.size()));
  if (vertices < 3 || text.faces.empty())
    fail("%s: %d vertices and %d triangles do not make a surface", path.c_str(), vertices,
         int(text.faces.size()));
  printf("last face=%d\n", text.faces.back().z);
  const bool shifted = countCornersFromZero(text.faces) >= 0;
  int last = 0;
  for (const Ivector3d &face : text.faces) {
    // A running maximum over the triangles so far, so the loop stops at the first triangle that
    // takes it out of range. With 10 vertices the highest valid index is 9; a corner 10 in the
    // third triangle stops the program with the message naming triangle 3.
    last = std::max({last, face.x, face.y, face.z});
    if (last >= vertices)
      fail("%s: triangle %d refers to a vertex that does not exist; the file has %d", path.c_str(),
           int(&face - text.faces.data()) + 1, vertices);
  }
  // If the highest corner is below vertices - 1, the last vertex is in no triangle. With 5
  // vertices and a highest corner of 3, for example, vertex 4 is unused.
  if (shifted && last < vertices - 1)
    warn(
        "%s: some vertices belong to no triangle; remove unused vertices first, or all triangles "
        "may get wrong ones",
        path.c_str());
  checkPositions(path, text.vertices);
  puts("file read!");
  return {rowsFirst(text.vertices), text.faces};
}

// Returns the indices 0 ... n - 1 in bisection order: the first, the last, then the middle of each
// gap, and so on. Programs that use only the first n vertices of the mesh thus get points from the
// whole surface.
std::vector<int> bisectionOrder(int n) {
  // `order` collects the result while `placed` holds the same indices sorted. For n = 5 the passes
  // add 2, then 1 and 3, which gives 0, 4, 2, 1, 3. n must be at least 2, or 0 would be entered
  // twice; read_file guarantees 3.
  std::vector<int> order = {0, n - 1}, placed = order;
  while (int(order.size()) < n) {
    std::vector<int> next = {0};
    for (size_t gap = 1; gap < placed.size(); gap++) {
      const int middle = (placed[gap - 1] + placed[gap]) / 2;
      // For adjacent indices the middle rounds down to the left one, as (1 + 2) / 2 = 1, so there
      // is nothing to add. While indices are missing, some gap is wider than 1, so each pass adds
      // at least one and the loop ends.
      if (middle != placed[gap - 1]) {
        order.push_back(middle);
        next.push_back(middle);
      }
      next.push_back(placed[gap]);
    }
    placed.swap(next);
  }
  return order;
}

// Builds the inverse of the bisection order while copying the positions, then translates the
// corners with it. With five vertices, old vertex 4 becomes 1 and old vertex 1 becomes 3, so the
// triangle (0, 1, 4) turns into (0, 3, 1).
void ReOrderVerticesOfSurface(Surface &surface) {
  const int vertices = int(surface.positions.size());
  const std::vector<int> order = bisectionOrder(vertices);
  std::vector<Fvector3d> positions;
  std::vector<int> newIndex(vertices);
  for (int old : order) {
    newIndex[old] = int(positions.size());
    positions.push_back(surface.positions[old]);
  }
  surface.positions = positions;
  for (Ivector3d &face : surface.faces)
    face = {newIndex[face.x], newIndex[face.y], newIndex[face.z]};
}

}  // namespace

int main(int argc, char **argv) {
  bool ReverseOrder = true, Save_max_nbr = false, Brenhal_Form = false;
  readOptionLines(
      argc, argv, 1,
      "<isosurface_file>\n\tThe isosurface is a text file (see guide/files.md) with positions in "
      "voxels, not in mm.\n\tWrites the mesh to MDL.ver.norm.nbr and MDL.faces.hi. Give the value "
      "printed as max to option -h of the programs that read the mesh.",
      {{'u',
        "keep the order of the vertices; by default they are reordered so that the first ones are "
        "spread over the whole surface",
        &ReverseOrder, false},
       {'m', "also write the maximum number of neighbours per vertex to Tulv.max_nbr.h",
        &Save_max_nbr},
       {'y', "the file starts with both the number of vertices and the number of triangles",
        &Brenhal_Form}});
  printf(" ReverseOrder=%d\n Save_max_nbr=%d\n Brenhal_Form=%d\n", ReverseOrder, Save_max_nbr,
         Brenhal_Form);
  Surface surface = read_file(argv[1], Brenhal_Form ? TextForm::countsFirst : TextForm::standard);
  if (ReverseOrder) ReOrderVerticesOfSurface(surface);
  const int vertices = int(surface.positions.size());
  const NeighbourRows neighbours = Determine_nbr(surface.faces, vertices);
  printf("max=%d\nmax=%d\n", neighbours.max_nbr(), neighbours.max_nbr());
  if (ReverseOrder) printf("new_number=%d\n", vertices - 1);
  // A corner of a lone triangle has two neighbours, so a maximum of 2 is normal for one triangle
  // but suspicious for several.
  if (neighbours.max_nbr() == 2 && surface.faces.size() > 1)
    warn(
        "%s: the triangles share no vertices, so they are not connected; merge the vertices that "
        "lie at the same place first",
        argv[1]);

  writeMeshVertices(modelVertexFile, surface.positions,
                    reversed(find_norms_byFaces(surface.positions, surface.faces)), neighbours);
  writeFaces(modelFaceFile, surface.faces);
  if (Save_max_nbr) SaveMaxNbrSize(neighbourBoundFile, neighbours.max_nbr());
  return 0;
}
