// Draws a mesh into a volume, so that their alignment can be checked slice by slice.
#include <algorithm>
#include <cmath>

#include "lib/mesh/triangle_samples.h"
#include "lib/mesh/vertex_colours.h"
#include "lib/numeric/vector_geometry.h"
#include "lib/program/option_lines.h"
#include "lib/volume/volume_files.h"
#include "lib/volume/voxel_value.h"
#include "lib/volume/zoom.h"
#include "mesh-tools/placement.h"

namespace {

// Marks the voxels that a mesh passes through in a copy of the image, either at its vertices or at
// points sampled from its triangles, which come from a face file or from the neighbours of each
// vertex. Image and mesh are first enlarged about the same centre, then the intensities are
// divided, and only then is the mesh drawn, so that the drawn values are not scaled themselves.
// The drawing routes end in one method that skips points outside the volume and remembers whether
// anything was set.
enum CarvingMode { byVertices = 0, byTriangles = 1, byFans = -1000 };

// SorV starts as byFans, so the triangles come from the neighbours unless -s or -f replaces it.
struct Settings {
  int SorV = byFans, max_nbr = 10, CarveValue = 255, image_size = 256;
  float reduce = 1, XY_Enlarge = 1, Z_THICKINK = 1;
  bool colours = false, removeJumps = false;
  std::string facePath;
};

// Keeps references to the volume, the mesh and the settings, so these must outlive it. An empty
// `colours_` means that triangles are drawn with CarveValue.
class Carver {
 public:
  Carver(Volume<unsigned char> &volume, const MeshVertices &mesh, const Settings &settings)
      : volume_(volume), mesh_(mesh), settings_(settings) {
    // One value per vertex is needed, because carveTriangle looks them up by vertex number.
    if (settings.colours) colours_ = readVertexValues(mesh.count());
  }

  bool hasDrawn() const { return hasDrawn_; }

  void carveVertices() {
    for (const Fvector3d &p : mesh_.positions) {
      const int slice = int(p.z);
      const float beyond = p.z - slice;
      // Vertices at z = 12.2 and 12.8 go to slices 12 and 13, while one at 12.5 is left out. Those
      // drawn are thus at most about 0.3 from their slice.
      if (beyond > 0.3 && beyond < 0.7) continue;  // about halfway between two slices
      set({nextAbove(p.x), nextAbove(p.y), nextAbove(p.z)}, (unsigned char)settings_.CarveValue);
    }
  }

  // The whole triangle gets the value of corner `a`, without blending towards `b` and `c`, so the
  // order of the corners matters when colours are used. `nearCentre` has an effect only together
  // with removeJumps.
  void carveTriangle(int a, int b, int c, double nearCentre) {
    const unsigned char value = colours_.empty() ? (unsigned char)settings_.CarveValue
                                                 : limitToVoxel<unsigned char>(255 * colours_[a]);
    // Written as a negation so that NaN is skipped too: normals of length zero make levelness 0 /
    // 0, and a comparison with NaN is false.
    if (settings_.removeJumps && !(levelness(a, b, c) < 1)) return;
    const auto &positions = mesh_.positions;
    sampleTriangle(positions[a], positions[b], positions[c], 10, [&](const Fvector3d &p) {
      const int row = sampledIndex(p.x), column = sampledIndex(p.y), slice = sampledIndex(p.z);
      // The largest distance along a single axis, not the straight-line distance. A point at row
      // 10.45 goes to row 10 at distance 0.45, which is too far for either limit that main passes.
      const float distance =
          std::max({std::fabs(row - p.x), std::fabs(column - p.y), std::fabs(slice - p.z)});
      if (!settings_.removeJumps || distance < nearCentre) set({row, column, slice}, value);
    });
  }

 private:
  // Moves up only from 0.7 onwards: 10.6 stays at 10, and 10.8 becomes 11.
  static int nextAbove(float coordinate) {
    const int below = int(coordinate);
    return coordinate - below > 0.7 ? below + 1 : below;
  }
  // Rounds coordinates from 0.5 up to the nearest index, with halves going up: 10.4 becomes 10,
  // 10.5 becomes 11.
  static int sampledIndex(float coordinate) { return int(coordinate - 0.5) + 1; }

  void set(const Ivector3d &p, unsigned char value) {
    if (!volume_.contains(p)) return;
    volume_[p] = value;
    // Set only after a real write, so that a mesh lying wholly outside the volume still leads to
    // the warning in main.
    hasDrawn_ = true;
  }

  // 1 for a triangle that is parallel to the slices, 0 for one at right angles to them.
  float levelness(int a, int b, int c) const {
    // Averages the normals stored for the three corners; the triangle's own plane is not computed.
    const Fvector3d n = (mesh_.normals[a] + mesh_.normals[b] + mesh_.normals[c]) / 3;
    return float(std::fabs(n.z) / Fvector3dmag(n));
  }

  Volume<unsigned char> &volume_;
  const MeshVertices &mesh_;
  const Settings &settings_;
  std::vector<float> colours_;
  bool hasDrawn_ = false;
};

}  // namespace

int main(int argc, char **argv) {
  Settings s;
  readOptionLines(
      argc, argv, 3, "<image> <Tulv.ver.norm.nbr file> <out file>",
      {{'s', "draw only the vertices, except those about halfway between two slices",
        [&] { s.SorV = byVertices; }},
       {'f',
        "face file of the mesh (*.faces.hi); by default the triangles are derived from the "
        "neighbours of each vertex",
        &s.facePath, [&] { s.SorV = byTriangles; }},
       {'h', "maximum number of neighbours per vertex in the mesh file", &s.max_nbr},
       {'r', "divide the intensities of the image by this number; results above 255 wrap around",
        &s.reduce},
       {'v', "intensity of the surface in the result, 0 to 255", &s.CarveValue},
       {'c',
        "draw the triangles with the vertex values in Boundary.Strong.Color, multiplied by 255",
        &s.colours},
       {'z',
        "enlarge the image and the mesh by these factors, within slices and across them; the "
        "mesh's centre is placed in the middle of the result, which has the size of the image",
        &s.XY_Enlarge, &s.Z_THICKINK},
       {'d',
        "leave out triangles that are parallel to the slices, and points about halfway between "
        "voxels",
        &s.removeJumps},
       {'x', "width and height of the slices, in voxels", &s.image_size}});
  warnIfWrapped<unsigned char>('v', s.CarveValue);
  requirePositive('r', s.reduce);
  requirePositive('z', s.XY_Enlarge, s.Z_THICKINK);
  printf("SorV=%d\nmax_nbr=%d\nreduce=%f\nCarveValue=%d\nXY_Enlarge=%f\nZ_THICKINK=%f\n", s.SorV,
         s.max_nbr, s.reduce, s.CarveValue, s.XY_Enlarge, s.Z_THICKINK);
  printf("image_size=%d\n", s.image_size);

  auto volume = ReadImg<unsigned char>(argv[1], s.image_size, s.image_size);
  puts(argv[2]);
  MeshVertices mesh = readMeshVertices(argv[2], s.max_nbr);
  printf("current_vertices=%d\n\n", mesh.count());
  if (s.XY_Enlarge != 1 || s.Z_THICKINK != 1) {
    // Taken before the positions are moved and then used for both mesh and image, as two different
    // centres would shift them against each other.
    const Fvector3d center = meanPosition(mesh.positions);
    placeInMiddle(argv[2], mesh.positions, center, volume, s.XY_Enlarge, s.Z_THICKINK);
    volume = Scale3DImageByLinearInterpolation(volume, center, s.XY_Enlarge, s.Z_THICKINK);
  } else if (!std::all_of(mesh.positions.begin(), mesh.positions.end(),
                          [&](const Fvector3d &p) { return truncatedVoxel(volume, p); })) {
    warn("%s: some vertices lie outside %s and are not drawn; check -x", argv[2], argv[1]);
  }
  // Must come before drawing, or the surface would be divided as well. Results above 255 wrap: 200
  // divided by 0.5 is 400, which is stored as 144.
  for (unsigned char &voxel : volume) voxel = truncateToVoxel<unsigned char>(voxel / s.reduce);

  Carver carver(volume, mesh, s);
  if (s.SorV == byVertices) {
    puts("By vertices!\nCarve surface by vertices!");
    carver.carveVertices();
  } else if (s.SorV == byTriangles) {
    printf("By triangles!\n%s\n", s.facePath.c_str());
    const Faces faces = readFaces(s.facePath, mesh);
    printf(" current_faces=%d\n current_vertices=%d\n\n", int(faces.size()), mesh.count());
    for (const auto &[a, b, c] : faces) carver.carveTriangle(a, b, c, 0.4);
  } else {
    puts("By nbr!");
    // Each triangle of a fan has v as its first corner and so takes v's colour. Where fans cover
    // the same voxel, the vertex with the higher number is drawn later and wins.
    for (int v = 0; v < mesh.count(); v++)
      forEachFanTriangle(mesh.neighbours, v,
                         [&, v](int b, int c) { carver.carveTriangle(v, b, c, 0.35); });
  }
  if (!carver.hasDrawn())
    warn("%s: nothing is drawn; the mesh may lie outside the volume%s", argv[2],
         s.removeJumps ? " or have no normals, which -d requires" : "");
  puts(argv[3]);
  WriteImg(argv[3], volume);
  return 0;
}
