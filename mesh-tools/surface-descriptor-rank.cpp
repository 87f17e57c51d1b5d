// Colours each vertex of the model by how closely the shape around it resembles the shape around a
// reference vertex.
#include <algorithm>
#include <cmath>

#include "lib/mesh/mesh_graph.h"
#include "lib/mesh/vertex_colours.h"
#include "lib/program/command_line.h"
#include "lib/program/program_start.h"
#include "mesh-tools/unit_range.h"

namespace {

const char usage[] = "USAGE: " PROGRAM
                     R"(
	Nearly all vertices of the mesh, MDL.ver.norm.nbr and MDL.faces.hi, must have six neighbours, listed in their order around the vertex (see guide/files.md).
	The colours are written to Boundary.Strong.Color; dark red means most similar. Mirrored shapes, such as left and right, count as different.
	 -h <int>               : maximum number of neighbours per vertex in MDL.ver.norm.nbr; default: 10
	 -l <int>               : number of rings of neighbours that are compared, including the vertex itself; default: 30
)";

constexpr int referenceVertex = 382;

// A table with one row per vertex.
struct Attributes {
  int vertices, length;
  std::vector<float> table;
  float *operator[](int v) { return &table[size_t(v) * length]; }
  const float *operator[](int v) const { return &table[size_t(v) * length]; }
};

// Computes the shape attributes of each vertex. There is one per ring: the volume of the
// tetrahedron formed by the vertex and three vertices of the ring, divided by the root mean square
// over all rings. An attribute is 0 if the surface has no such ring.
Attributes AttributeVectors(const MeshVertices &mesh, const std::vector<int> &partners,
                            int length) {
  printf("resolution=%d\n", length);
  const int vertices = mesh.count();
  Attributes attributes = {vertices, length, std::vector<float>(size_t(vertices) * length)};
#pragma omp parallel
  {
    RingWalk walk(mesh.neighbours, &partners);
#pragma omp for schedule(dynamic, 64)
    for (int v = 0; v < vertices; v++) {
      float *const row = attributes[v];
      walk.start(v);
      for (int ring = 1; ring < length; ring++) {
        const int size = walk.recurse_curvature();
        if (size == 0) break;
        auto member = [&](int nth) {
          return mesh.positions[walk.vertices()[walk.ringStart(ring) + nth]];
        };
        row[ring] = float(VolumeOFspaceByFourPoints(mesh.positions[v], member(0), member(size / 3),
                                                    member(2 * size / 3)));
      }
      float squares = 0;
      for (int i = 0; i < length; i++) squares += row[i] * row[i];
      const float rootMeanSquare = std::sqrt(squares / length);
      for (int i = 0; rootMeanSquare > 0 && i < length; i++) row[i] /= rootMeanSquare;
    }
  }
  return attributes;
}

// Returns the mean difference between the attributes of a vertex and those of all others.
double totalDifference(const Attributes &attributes, int vertex) {
  const int vertices = attributes.vertices, length = attributes.length;
  const float *const candidate = attributes[vertex];
  double total = 0;
  for (int v = 0; v < vertices; v++) {
    float difference = 0;
    for (int i = 0; i < length; i++) difference += std::fabs(attributes[v][i] - candidate[i]);
    total += difference / length / vertices;
  }
  return total;
}

// Computes totalDifference for all vertices at once, from the sorted values of each attribute. The
// results differ from those of totalDifference only in rounding.
std::vector<double> nearTotals(const Attributes &attributes) {
  const int vertices = attributes.vertices, length = attributes.length;
  std::vector<double> totals(vertices);
#pragma omp parallel
  {
    std::vector<std::pair<float, int>> values(vertices);
#pragma omp for ordered schedule(static, 1)
    for (int i = 0; i < length; i++) {
      double all = 0, below = 0;
      for (int v = 0; v < vertices; v++) {
        values[v] = {attributes[v][i], v};
        all += attributes[v][i];
      }
      std::sort(values.begin(), values.end());
#pragma omp ordered
      for (int rank = 0; rank < vertices; rank++) {
        const double value = values[rank].first;
        totals[values[rank].second] +=
            (value * (2.0 * rank - vertices) + all - 2 * below) / length / vertices;
        below += value;
      }
    }
  }
  return totals;
}

// Prints the vertex with the smallest total difference. Only vertices whose approximate total is
// close enough to the minimum are compared with all others.
void selectTypicalVertex(const Attributes &attributes) {
  const std::vector<double> near = nearTotals(attributes);
  const double rounding = 1e-7 * (attributes.length + 10),
               bound = *std::min_element(near.begin(), near.end()) * (1 + 3 * rounding) + 1e-9;
  std::vector<int> candidates;
  for (int v = 0; v < attributes.vertices; v++)
    if (near[v] <= bound) candidates.push_back(v);
  std::vector<double> totals(candidates.size());
#pragma omp parallel for schedule(dynamic)
  for (size_t c = 0; c < candidates.size(); c++)
    totals[c] = totalDifference(attributes, candidates[c]);
  const size_t selected = std::min_element(totals.begin(), totals.end()) - totals.begin();
  printf("selected vertex %d, with total difference %f\n", candidates[selected], totals[selected]);
}

// Returns the similarity of each vertex to the reference vertex: 1 if their attributes are
// identical, 0 for the least similar vertex.
std::vector<float> likeness(const Attributes &attributes) {
  const float *const reference = attributes[referenceVertex];
  std::vector<float> likeness;
  for (int v = 0; v < attributes.vertices; v++) {
    float difference = 0;
    for (int i = 0; i < attributes.length; i++)
      difference += std::fabs(attributes[v][i] - reference[i]);
    likeness.push_back(-difference);
  }
  stretchToUnitRange(likeness, 10000000);
  for (int v = 0; v < attributes.vertices; v++) {
    float &value = likeness[v];
    if (value > 0.9) value = std::sqrt(value);
    if (value > 0.6) printf("difference=%f s=%d\n", value, v);
  }
  return likeness;
}

// Colour scale from dark blue (0) through cyan, green and yellow to dark red (1).
Fvector3d colourOf(float value) {
  constexpr float step = 0.0625;
  const int c = int(64 * value);
  if (c < 8) return {0, 0, 0.5625f + step * c};
  if (c < 24) return {0, step + step * (c - 8), 1};
  if (c < 40) return {step + step * (c - 24), 1, 1 - step * (c - 24)};
  if (c < 56) return {1, 1 - step * (c - 40), 0};
  return {1 - step * (c - 56), 0, 0};
}

}  // namespace

int main(int argc, char **argv) {
  if (!isHelpWanted) fputs(usage, stdout);
  int max_nbr = 10, lengthofsurface = 30;
  readCommandLine(argc, argv, 0, usage, {{'h', &max_nbr}, {'l', &lengthofsurface, 2}});
  printf("\n\n max_nbr=%d\n lengthofsurface=%d\n\n", max_nbr, lengthofsurface);
  puts(modelVertexFile);
  const MeshVertices mesh = readMeshVertices(modelVertexFile, max_nbr);
  puts(modelFaceFile);
  const Faces faces = readFaces(modelFaceFile, mesh);
  printf("current_faces=%d\ncurrent_vertices=%d\n\n", int(faces.size()), mesh.count());
  if (mesh.count() <= referenceVertex)
    fail("%s: has only %d vertices, but all are compared with vertex %d", modelVertexFile,
         mesh.count(), referenceVertex);

  const MeshParts parts = LabelRegionsInModel(mesh.neighbours);
  const PartLinks links =
      DetermineNewNeighborhoodsForCloseRegions(mesh.positions, mesh.neighbours, parts, smoothLinks);
  const Attributes attributes =
      AttributeVectors(mesh, links.New_nbr_BetweenRegions, lengthofsurface);
  selectTypicalVertex(attributes);
  std::vector<Fvector3d> colours;
  for (float value : likeness(attributes)) colours.push_back(colourOf(value));
  writeVertexColours(colours);
  return 0;
}
