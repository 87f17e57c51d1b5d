/*
 * Turns a closed triangle mesh into a solid byte volume in two steps that share nothing but that
 * volume. carveSurface places its own copy of the mesh about a given centre, samples each triangle
 * densely and sets the voxels it meets to 255, which leaves a hollow shell. fillInterior must come
 * second: it floods the outside with a temporary value, then clears what the flood reached and
 * sets everything else near the shell to 255. Coordinates x, y and z are row, column and slice,
 * while volumes are indexed by slice first.
 */
#include "mesh-tools/solid_surface.h"

#include <algorithm>
#include <cmath>

#include "lib/mesh/triangle_samples.h"
#include "lib/numeric/vector_geometry.h"
#include "lib/volume/flood.h"
#include "mesh-tools/placement.h"

OptionLines SolidSettings::options() {
  return {{'h', "maximum number of neighbours per vertex in the mesh file", &max_nbr},
          {'z', "enlarge everything by these factors, within slices and across them", &XY_Enlarge,
           &Z_THICKINK},
          {'c',
           "mark a voxel if the surface passes within this distance of its centre; keep 0.5, as "
           "lower values leave holes and higher ones shift the surface",
           &Compactness}};
}

void SolidSettings::check() const {
  requirePositive('z', XY_Enlarge, Z_THICKINK);
  printf("%s\n\n\nmax_nbr=%d\nCompactness=%f\n", std::string(42, '*').c_str(), max_nbr,
         Compactness);
}

ClosedSurface readClosedSurface(const char *vertexPath, const char *facePath,
                                const SolidSettings &settings) {
  puts(vertexPath);
  MeshVertices mesh = readMeshVertices(vertexPath, settings.max_nbr);
  puts(facePath);
  // Needs the whole mesh, so it comes before the positions are moved out of it.
  const Faces faces = readFaces(facePath, mesh);
  return {vertexPath, std::move(mesh.positions), faces};
}

// A whole-numbered centre moves an unenlarged mesh by whole voxels, so vertices keep their place
// within a voxel. Truncation is towards 0: 127.9 becomes 127.
Fvector3d centerOf(const ClosedSurface &surface) {
  const Fvector3d mean = meanPosition(surface.positions);
  return {std::trunc(mean.x), std::trunc(mean.y), std::trunc(mean.z)};
}

namespace {

// Returns the index of the voxel that a coordinate marks, or -1 if it is farther than Compactness
// from any voxel's centre.
int markedIndex(float coordinate, float Compactness) {
  // Voxel centres lie at whole coordinates. At a Compactness of 0.5, 7.3 marks voxel 7 and 7.5
  // marks voxel 8; at 0.3, 7.2 marks 7, 7.4 gives -1 and 7.8 marks 8.
  const int below = int(coordinate);
  const float beyond = coordinate - below;
  if (beyond > Compactness && beyond < 1 - Compactness) return -1;
  return beyond >= 1 - Compactness ? below + 1 : below;
}

// Whether a triangle is outside the volume along one axis. a, b and c are the coordinates of its
// corners, n is the number of voxels.
bool liesOutside(float a, float b, float c, int n) {
  // This test only saves time, since the samples of every triangle that passes it are still
  // checked one by one.
  return std::max({a, b, c}) < -2 || std::min({a, b, c}) > n + 1;
}

void CarveSurface2ImageByTriangles(const ClosedSurface &surface, Volume<unsigned char> &volume,
                                   float step, float Compactness) {
  // Longer edges would take too long: the number of samples grows with the square of the length.
  constexpr float longestPossible = 2000;
  for (const auto &[a, b, c] : surface.faces) {
    const Fvector3d &p = surface.positions[a], &q = surface.positions[b], &r = surface.positions[c];
    if (liesOutside(p.x, q.x, r.x, volume.rows()) || liesOutside(p.y, q.y, r.y, volume.columns()) ||
        liesOutside(p.z, q.z, r.z, volume.slices()))
      continue;
    const float longest = std::max(
        {float(Fvector3dmag(p - q)), float(Fvector3dmag(p - r)), float(Fvector3dmag(q - r))});
    if (longest > longestPossible)
      fail(
          "%s: when the surface is placed in the volume, a triangle has an edge of %g voxels, "
          "which is too long",
          surface.path.c_str(), longest);
    sampleTriangle(p, q, r, longest * step, [&](const Fvector3d &sample) {
      const int row = markedIndex(sample.x, Compactness),
                column = markedIndex(sample.y, Compactness),
                slice = markedIndex(sample.z, Compactness);
      // Rejects an index of -1 as well as samples beyond the border, so a triangle may lie partly
      // outside.
      if (volume.contains(slice, row, column)) volume[slice][row][column] = 255;
    });
  }
}

// A box wholly outside the volume comes out with min above max, such as rows 300 to 255, and loops
// over it do nothing.
Extent withinVolume(const Extent &box, const Volume<unsigned char> &volume) {
  return {{std::max(box.min.x, 0), std::max(box.min.y, 0), std::max(box.min.z, 0)},
          {std::min(box.max.x, volume.rows() - 1), std::min(box.max.y, volume.columns() - 1),
           std::min(box.max.z, volume.slices() - 1)}};
}

Extent vertexBox(const std::vector<Fvector3d> &positions) {
  constexpr int far = 500;
  Extent box = {{far, far, far}, {-far, -far, -far}};
  auto include = [](float coordinate, int &min, int &max) {
    if (coordinate < min) min = int(coordinate);
    if (coordinate > max) max = int(coordinate);
  };
  for (const Fvector3d &p : positions) {
    include(p.x, box.min.x, box.max.x);
    include(p.y, box.min.y, box.max.y);
    include(p.z, box.min.z, box.max.z);
  }
  return box;
}

}  // namespace

Solid carveSurface(ClosedSurface surface, const Fvector3d &center, const SolidSettings &settings,
                   int slices, float step) {
  Solid solid = {Volume<unsigned char>(solidSide, solidSide, slices), {}};
  placeInMiddle(surface.path, surface.positions, center, solid.volume, settings.XY_Enlarge,
                settings.Z_THICKINK);
  puts("\ncarve!");
  CarveSurface2ImageByTriangles(surface, solid.volume, step, settings.Compactness);
  const Extent box = vertexBox(surface.positions);
  if (std::find(solid.volume.begin(), solid.volume.end(), 255) == solid.volume.end())
    warn("%s: the surface marks no voxel; it may be outside the volume", surface.path.c_str());
  else if (!solid.volume.contains(box.min) || !solid.volume.contains(box.max))
    warn("%s: the surface extends beyond the volume and is cut off there", surface.path.c_str());
  // Clipped only after the warnings above, which need the full box to notice that the surface
  // extends beyond the volume.
  solid.box = withinVolume(box, solid.volume);
  const auto &[min, max] = solid.box;
  printf("minX=%d maxX=%d\nminY=%d maxY=%d\nminZ=%d maxZ=%d\n", min.x, max.x, min.y, max.y, min.z,
         max.z);
  return solid;
}

namespace {

// Temporary value for outside voxels; it must differ from both 0 and 255, or fillInterior could
// not tell them from unmarked and surface voxels.
constexpr unsigned char reached = 128;

template <class Use>
void forEachVoxel(const Extent &box, Use use) {
  for (int i = box.min.x; i <= box.max.x; i++)
    for (int j = box.min.y; j <= box.max.y; j++)
      for (int k = box.min.z; k <= box.max.z; k++) use(k, i, j);
}

// Marks the outside by flooding `box` from all voxels outside `carved`, the surface's bounding box.
// If the surface extends beyond the volume, the border of the volume closes it.
void region_growing(Volume<unsigned char> &volume, const Extent &carved, const Extent &box) {
  // The test reads the volume as it is at that moment, so voxels already set to reached no longer
  // pass it and are not flooded again from the next start.
  Flood flood(box.min, box.max, {}, [&](int k, int i, int j) { return volume[k][i][j] == 0; });
  size_t PointNum = 0;
  int firstSlice = 0;
  auto floodFrom = [&](int k, int i, int j) {
    const size_t voxels = flood.from(k, i, j);
    if (voxels > 0 && PointNum == 0) firstSlice = k;
    PointNum += voxels;
    flood.visit([&](int slice, int row, int column) { volume[slice][row][column] = reached; });
  };
  forEachVoxel(box, [&](int k, int i, int j) {
    if (i < carved.min.x || i > carved.max.x || j < carved.min.y || j > carved.max.y ||
        k < carved.min.z || k > carved.max.z)
      floodFrom(k, i, j);
  });
  // If the surface touches all borders of the volume, there are no voxels outside its bounding box.
  // Flood from the first unmarked voxel instead.
  if (PointNum == 0)
    forEachVoxel(box, [&](int k, int i, int j) {
      // No further flood starts after the first one that reaches anything, since other unmarked
      // regions may be the inside.
      if (PointNum == 0) floodFrom(k, i, j);
    });
  printf("PointNum=%zu\nk=%d\n", PointNum, firstSlice);
}

}  // namespace

void fillInterior(const std::string &path, Volume<unsigned char> &volume) {
  puts("\nregion growing!\nnbrSize=1");
  const Extent carved = contentExtent(volume, 0, 0, -1);
  // One voxel more on each side gives the flood a path around the surface: rows 100 to 140 become
  // 99 to 141. At the border of the volume there is no room for it, and the box ends there.
  const Extent box = withinVolume({{carved.min.x - 1, carved.min.y - 1, carved.min.z - 1},
                                   {carved.max.x + 1, carved.max.y + 1, carved.max.z + 1}},
                                  volume);
  region_growing(volume, carved, box);
  bool filled = false;
  forEachVoxel(box, [&](int k, int i, int j) {
    unsigned char &voxel = volume[k][i][j];
    // Must look for 0 before the voxel is overwritten: a 0 left now is neither surface nor
    // reached, hence enclosed. Then 128 becomes 0, while 0 and 255 become 255.
    filled |= voxel == 0;
    voxel = voxel == reached ? 0 : 255;
  });
  // If the surface marks no voxel, carveSurface has already said so.
  if (!filled && carved.min.x <= carved.max.x)
    warn("%s: the surface encloses no voxels, so nothing is filled", path.c_str());
}
