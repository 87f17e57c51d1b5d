// Measures how far two meshes are from the edges in an image, and from each other.
#include <algorithm>
#include <cmath>
#include <optional>

#include "lib/mesh/triangle_samples.h"
#include "lib/numeric/vector_geometry.h"
#include "lib/program/option_lines.h"
#include "lib/program/progress.h"
#include "lib/volume/byte_values.h"
#include "lib/volume/neighbourhood.h"
#include "lib/volume/trilinear.h"
#include "lib/volume/volume_files.h"
#include "mesh-tools/box_around.h"

namespace {

constexpr int side = 256;
constexpr float notFound = 10000;

struct Scales {
  float Zscale = 2, WholeScale = 1.8;

  float length(const Fvector3d &d) const {
    return float(Fvector3dmag({d.x / WholeScale, d.y / WholeScale, d.z / WholeScale / Zscale}));
  }
};

// Finds the nearest marked voxel. `steps_` contains, per voxel, the number of straight or diagonal
// steps to the nearest mark in its slice, so that a search can skip voxels without marks.
class MarkSearch {
 public:
  MarkSearch(const Volume<unsigned char> &marks, const Scales &scales)
      : marks_(marks),
        scales_(scales),
        steps_(marks.rows() + 2, marks.columns() + 2, marks.slices()) {
    std::fill(steps_.begin(), steps_.end(), farthest);
#pragma omp parallel for
    for (int k = 0; k < marks.slices(); k++) {
      for (int i = 0; i < marks.rows(); i++)
        for (int j = 0; j < marks.columns(); j++)
          if (marks[k][i][j]) steps_[k][i + 1][j + 1] = 0;
      for (int i = 1; i <= marks.rows(); i++) spread(steps_[k][i], steps_[k][i - 1]);
      for (int i = marks.rows(); i >= 1; i--) spread(steps_[k][i], steps_[k][i + 1]);
    }
  }

  bool marked(const Fvector3d &p) const {
    const unsigned char *mark = truncatedVoxel(marks_, p);
    return mark && *mark;
  }

  // Returns the distance to the nearest mark, or `notFound`. Searches the faces and middle planes
  // of growing boxes. Their radius is at most `largest` within slices, and `sliceReach` times as
  // large across slices. Stops as soon as a mark is nearer than `enough`.
  float distance(const Fvector3d &p, float sliceReach, int largest, float enough) const {
    float nearest = notFound;
    for (int r = firstRadius(p, sliceReach); r <= largest && nearest >= enough; r++) {
      // Marks that no smaller box has reached are at least this far away, allowing for the
      // truncation of coordinates.
      const float newlyReached = std::min(r - 1.0f, (sliceReach * r - 2) / scales_.Zscale);
      if (newlyReached / scales_.WholeScale > nearest * 1.00001) break;
      const Range rows(p.x, r, marks_.rows()), columns(p.y, r, marks_.columns()),
          slices(p.z, sliceReach * r, marks_.slices());
      auto look = [&](int k, int i, int j) {
        const int steps = steps_[k][i + 1][j + 1];
        if (steps > 0) return steps;
        nearest = std::min(nearest, scales_.length({i - p.x, j - p.y, k - p.z}));
        return 1;
      };
      for (int k : slices.planes)
        for (int i = rows.first; i <= rows.last; i++)
          for (int j = columns.first; j <= columns.last;) j += look(k, i, j);
      for (int k = slices.first; k <= slices.last; k++) {
        for (int i : rows.planes)
          for (int j = columns.first; j <= columns.last;) j += look(k, i, j);
        for (int j : columns.planes)
          for (int i = rows.first; i <= rows.last;) i += look(k, i, j);
      }
    }
    return nearest;
  }

 private:
  static constexpr unsigned char farthest = 255;

  // The indices of a box along one axis. `planes` contains the indices of the two faces and the
  // middle plane.
  struct Range : AxisRange {
    Range(float at, float reach, int n) : AxisRange(at, reach, n) {
      for (int i = int(at - reach); i <= at + reach; i = std::max(i + 1, int(i + reach)))
        if (i >= 0 && i < n) planes.push_back(i);
    }
    std::vector<int> planes;
  };

  // Updates a line from the one next to it: a voxel is at most one step farther from a mark than
  // any of its neighbours.
  void spread(unsigned char *line, const unsigned char *before) const {
    const int columns = marks_.columns();
    for (int j = 1; j <= columns; j++)
      line[j] =
          std::min<int>(line[j], std::min(std::min(before[j - 1], before[j]), before[j + 1]) + 1);
    for (int j = 1; j <= columns; j++) line[j] = std::min<int>(line[j], line[j - 1] + 1);
    for (int j = columns; j >= 1; j--) line[j] = std::min<int>(line[j], line[j + 1] + 1);
  }

  // Returns the radius at which the search starts. Smaller boxes contain no mark.
  int firstRadius(const Fvector3d &p, float sliceReach) const {
    auto inside = [](float coordinate, int n) {
      return int(std::clamp(coordinate, 0.0f, float(n - 1)));
    };
    const int row = inside(p.x, marks_.rows()), column = inside(p.y, marks_.columns()),
              slice = inside(p.z, marks_.slices());
    float nearest = farthest;
    for (int away = 0; away < marks_.slices() && away / sliceReach < nearest; away++)
      for (int k : {slice - away, slice + away})
        if (k >= 0 && k < marks_.slices())
          nearest =
              std::min(nearest, std::max<float>(away / sliceReach, steps_[k][row + 1][column + 1]));
    return std::max(1, int(nearest - std::max(1.0f, 1 / sliceReach)));
  }

  const Volume<unsigned char> &marks_;
  const Scales scales_;
  Volume<unsigned char> steps_;
};

// Whether most voxels above 0 are surrounded by others, as in a scan or a mask.
bool isSolid(const Volume<unsigned char> &edges) {
  const ValueCounts counts = countValues(classifyByFaceNeighbours(
      edges, [](unsigned char voxel) { return voxel > 0; },
      [](unsigned char edge, const FaceNeighbours &neighbours) {
        return !edge ? 0 : neighbours.count(1) < 6 ? 1 : 2;
      }));
  return counts[2] > counts[1];
}

struct Distances {
  double sum = 0;
  float maximum = 0;
  void add(float distance) {
    maximum = std::max(maximum, distance);
    sum += distance;
  }
};

// Measures the distance from each vertex to the nearest edge voxel. Returns the mean.
float measureToEdges(const MeshVertices &mesh, const MarkSearch &edges, Distances &distances) {
  puts("surface to EdgeMap!");
  std::vector<float> found(mesh.count());
#pragma omp parallel for schedule(dynamic, 64)
  for (int v = 0; v < mesh.count(); v++) {
    const Fvector3d &p = mesh.positions[v];
    found[v] = edges.marked(p) ? 0 : edges.distance(p, 1, 99, notFound);
  }
  for (float distance : found) distances.add(distance);
  return distances.sum / mesh.count();
}

void CarveSurface2Image(const MeshVertices &mesh, Volume<unsigned char> &volume) {
  const auto &positions = mesh.positions;
#pragma omp parallel for schedule(dynamic, 64)
  for (int v = 0; v < mesh.count(); v++)
    forEachFanTriangle(mesh.neighbours, v, [&](int a, int b) {
      sampleTriangle(positions[v], positions[a], positions[b], 20, [&](const Fvector3d &p) {
        const int row = truncatedIndex(p.x, volume.rows()),
                  column = truncatedIndex(p.y, volume.columns()),
                  slice = truncatedIndex(p.z, volume.slices());
        if (row < 0 || column < 0 || slice < 0) return;
        unsigned char &voxel = volume[slice][row][column];
#pragma omp atomic write
        voxel = 255;
      });
    });
}

// Measures the distance from each edge voxel to the surface. Returns the mean.
float measureFromEdges(const MeshVertices &mesh, const Volume<unsigned char> &edges,
                       const Scales &scales, Distances &distances) {
  puts("EdgeMap to surface!");
  auto surface = Volume<unsigned char>::like(edges);
  CarveSurface2Image(mesh, surface);
  const MarkSearch search(surface, scales);
  std::vector<Ivector3d> voxels;
  for (int k = 0; k < edges.slices(); k++)
    for (int i = 0; i < edges.rows(); i++)
      for (int j = 0; j < edges.columns(); j++)
        if (edges[k][i][j]) voxels.push_back({i, j, k});
  const int PointNum = int(voxels.size());

  constexpr int largest = 49;
  std::vector<float> found(PointNum);
  Progress progress("measuring distances", PointNum);
#pragma omp parallel for schedule(dynamic, 64)
  for (int n = 0; n < PointNum; n++) {
    progress.step();
    const Fvector3d p = {float(voxels[n].x), float(voxels[n].y), float(voxels[n].z)};
    found[n] = search.marked(p) ? 0 : search.distance(p, scales.Zscale, largest, 3);
  }
  for (int n = 0; n < PointNum; n++) {
    if (found[n] > 9)
      printf("(x,y,z)=%d %d %d: %f NeigbSize=%d\n", voxels[n].x, voxels[n].y, voxels[n].z, found[n],
             largest + 1);
    distances.add(found[n]);
  }
  printf("PointNum=%d\n", PointNum);
  return distances.sum / PointNum;
}

}  // namespace

int main(int argc, char **argv) {
  int max_nbr = 10;
  Scales scales;
  bool fromEdges = false;
  readOptionLines(
      argc, argv, 3,
      "Tulv.ver.norm.nbr1 Tulv.ver.norm.nbr2 img.edg.bin" + slicesOf256 +
          " All voxels above 0 are edges.\n\tBoundary distances are estimates and can be 1.7 times "
          "too large, or 3 times with the default -p. They are 0 for a vertex inside an edge "
          "voxel, and 10000 if no edge is within 99 voxels. MaxBoundaryDis refers to the mesh that "
          "is printed last.\n\tCorrespondence distances are measured between vertices with the "
          "same number, so both meshes must come from one model.",
      {{'h', "maximum number of neighbours per vertex in the mesh files", &max_nbr},
       {'p',
        "divide distances across slices by the first number, then all distances by the second; 1,1 "
        "measures in voxels",
        &scales.Zscale, &scales.WholeScale},
       {'d',
        "measure from the vertices to the edges (default); the results of the second mesh are "
        "printed first",
        &fromEdges, false},
       {'s',
        "measure from the edges to the surfaces; edge voxels more than about 49 voxels away have "
        "the distance 10000; the results of the first mesh are printed first",
        &fromEdges}});
  requirePositive('p', scales.Zscale, scales.WholeScale);
  printf("\n\nmax_nbr=%d\nZscale=%f\nWholeScale=%f\n\n\n", max_nbr, scales.Zscale,
         scales.WholeScale);
  printf("%s\n%s\n", argv[1], argv[2]);
  const MeshVertices meshes[] = {readMeshVertices(argv[1], max_nbr),
                                 readMeshVertices(argv[2], max_nbr)};
  printf("Max_VerNum=%d\n%s\n%s\n", std::max(meshes[0].count(), meshes[1].count()), argv[1],
         argv[2]);
  const auto edges = ReadImg<unsigned char>(argv[3], side, side);
  if (std::all_of(edges.begin(), edges.end(), [](unsigned char voxel) { return voxel == 0; }))
    warn("%s: contains no edges, so the boundary distances mean nothing", argv[3]);
  if (isSolid(edges))
    warn("%s: seems to be a scan or a mask, but all voxels above 0 count as edges; use its edges",
         argv[3]);

  std::optional<MarkSearch> search;
  if (!fromEdges) search.emplace(edges, scales);
  float total = 0;
  Distances distances;
  for (int pass : {0, 1}) {
    distances = {};
    const float mean = fromEdges ? measureFromEdges(meshes[pass], edges, scales, distances)
                                 : measureToEdges(meshes[1 - pass], *search, distances);
    printf("boundary distance=%f\nMaximun distance=%f\n", mean, distances.maximum);
    total += mean;
  }
  printf("\n\nboundary average distance=%f\n\nMaxBoundaryDis=%f\n\n", total / 2, distances.maximum);

  Distances between;
  const int common = std::min(meshes[0].count(), meshes[1].count());
  if (meshes[0].count() != meshes[1].count())
    warn("%s and %s have different numbers of vertices; ignore the correspondence distances",
         argv[1], argv[2]);
  for (int v = 0; v < common; v++)
    between.add(scales.length(meshes[0].positions[v] - meshes[1].positions[v]));
  printf("correspondence average distance=%f\n\nMax Correspondence Distance=%f\n",
         between.sum / common, between.maximum);
  return 0;
}
