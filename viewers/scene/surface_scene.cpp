/*
 * Builds scenes from one mesh or a pair of meshes, and holds the steps that shape them: hiding,
 * scaling, normals and painting. The steps change the scene in place and never remove a vertex or
 * a face; what is hidden shrinks to a point, so indices and the parallel arrays of positions,
 * normals and colours keep matching. Normals depend on the current positions and faces, so they
 * are computed after the steps that should affect them. Painting comes after the colour arrays
 * have been filled, and later paint replaces earlier paint.
 */
#include "viewers/scene/surface_scene.h"

#include <cstdio>

#include "lib/mesh/mesh_graph.h"
#include "lib/mesh/vertex_colours.h"
#include "lib/program/files.h"

// The table holds pointers into `o`, and the action of -C keeps a reference to it, so `o` must
// outlive the table. -C fills the upper limits first and also sets `cut`, without which the limits
// are ignored.
OptionLines surfaceOptions(SurfaceOptions &o) {
  return {{'h', "maximum number of neighbours per vertex in the mesh file", &o.max_nbr, 1},
          {'f', "paint the first n vertices yellow", &o.FeaPointNum},
          {'p', "paint the vertex with this index blue; the first vertex is 0", &o.point},
          {'r', "initial rotation about the horizontal axis, in degrees", &o.ang},
          {'c', "grey level of the surface, from 0 (black) to 1 (white)", &o.colorSurf},
          {'t', "hide two in five faces, so that you can see through the surface", &o.transparent},
          {'l', "light the surface from the other side; use it if the surface appears dark",
           &o.lightingInverse},
          {'s', "shift the surface by this many rows, columns and slices", &o.shift.x, &o.shift.y,
           &o.shift.z},
          {'b', "read the grey levels of the vertices, 0 to 1, from Boundary.Strong.Color",
           &o.BoundaryStrongnessAsGreyValue},
          {'B', "read the colours of the vertices from Boundary.Strong.Color",
           &o.BoundaryStrongnessAsColor},
          {'T',
           "with -B, if the file has one value per vertex: values below this are red to magenta, "
           "the others cyan to white",
           &o.ColorThreshold},
          {'w', "white background", &o.whiteBackground},
          {'z', "zoom factor; values below 1 make the surface smaller", &o.zoom_ratio},
          {'V',
           "scale factors for rows, columns and slices, such as the voxel size; negative ones "
           "mirror the surface",
           &o.ratio.x, &o.ratio.y, &o.ratio.z},
          {'S',
           "show only the n-th connected part of the surface, counted from 1; parts with the same "
           "number of vertices count as one, and -1 shows all parts",
           &o.ShowCertainSubSurface},
          {followedBy(partialOption('C', &o.cutMax.x, &o.cutMax.y, &o.cutMax.z, &o.cutMin.x,
                                    &o.cutMin.y, &o.cutMin.z),
                      [&o] { o.cut = true; }),
           "hide all faces beyond this row, column or slice; three more numbers set lower limits",
           {"<float,float,float>", ""}}};
}

void printSettings(const SurfaceOptions &o) {
  printf(
      "\n\nmax_nbr=%d\nFeaPointNum=%d\nang=%f\ncolorSurf=%f\nTransparentSecondSurf=%d\n"
      "shiftX=%f\nshiftY=%fshiftZ=%f\nBoundaryStrongnessAsGreyValue=%d\n"
      "BoundaryStrongnessAsColor=%d\nzoom_ratio=%f\nlightingInverse=%d\n",
      o.max_nbr, o.FeaPointNum, o.ang, o.colorSurf, o.transparent, o.shift.x, o.shift.y, o.shift.z,
      o.BoundaryStrongnessAsGreyValue, o.BoundaryStrongnessAsColor, o.zoom_ratio,
      o.lightingInverse);
  printf(" ratioX=%f\n ratioY=%f\n ratioZ=%f\n ColorThreshold=%f", o.ratio.x, o.ratio.y, o.ratio.z,
         o.ColorThreshold);
}

// Collapses the faces at the truncated values of `t`: from 0 with step 2.5 these are 0, 2, 5, 7,
// 10 and so on, two in every five. `step` must be positive, or the loop does not end.
void thinFaces(Faces &faces, double first, double step) {
  for (double t = first; t < faces.size(); t += step) {
    Ivector3d &face = faces[size_t(t)];
    face.y = face.z = face.x;
  }
}

// Parts are told apart only by their number of vertices. The vertices of the other parts all move
// to the origin, so their faces lose their area while the indices stay valid. If `n` is out of
// range, including 0, a message is printed and the mesh stays as it was.
void showPart(std::vector<Fvector3d> &positions, const NeighbourRows &neighbours, int n) {
  printf("ShowCertainSubSurface=%d\n", n);
  const MeshParts parts = LabelRegionsInModel(neighbours);
  if (n < 1 || n > int(parts.VerNumInRegion.size())) {
    printf(
        "the current order of the subsurface is bigger than the total number of subsurfaces, or "
        "smaller than 1!\n ");
    return;
  }
  for (int v = 0; v < neighbours.vertices(); v++)
    if (parts.VerNumInTheSameRegionOfCurrentVer[v] != parts.VerNumInRegion[n - 1])
      positions[v] = {0, 0, 0};
}

void cutFaces(Faces &faces, const std::vector<Fvector3d> &positions, const Fvector3d &max,
              const Fvector3d &min) {
  printf("Select view point max=(%f,%f,%f) min=(%f,%f,%f)\n", max.x, max.y, max.z, min.x, min.y,
         min.z);
  const auto outside = [&](const Fvector3d &p) {
    return p.x > max.x || p.y > max.y || p.z > max.z || p.x < min.x || p.y < min.y || p.z < min.z;
  };
  // One corner beyond a limit hides the whole face; nothing is clipped. With max.x = 50, a face
  // with rows 49, 50 and 51 goes, but one that only touches 50 stays. The inner loop runs over
  // copies of the indices, so the face can be overwritten inside it.
  for (Ivector3d &face : faces)
    for (int v : {face.x, face.y, face.z})
      if (outside(positions[v])) {
        face = {v, v, v};
        break;
      }
}

// The shift is added before scaling, so it is multiplied by zoom and ratio too. For one coordinate
// with centre 10, position 12, shift 1, zoom 2 and ratio -1, the distance is (12 + 1 - 10) * 2 = 6
// and the result 10 - 6 = 4.
void scaleAbout(const Fvector3d &c, std::vector<Fvector3d> &positions, const Fvector3d &shift,
                float zoom, const Fvector3d &ratio) {
  for (Fvector3d &p : positions) {
    const Fvector3d d = (p + shift - c) * zoom;
    p = c + Fvector3d{d.x * ratio.x, d.y * ratio.y, d.z * ratio.z};
  }
}

void paint(SurfaceScene &scene, int vertex, const Fvector3d &colour) {
  scene.red[vertex] = colour.x;
  scene.green[vertex] = colour.y;
  scene.blue[vertex] = colour.z;
}

void computeNormals(SurfaceScene &scene, bool lightingInverse) {
  scene.normals = find_norms_byFaces(scene.positions, scene.faces);
  if (lightingInverse) scene.normals = reversed(std::move(scene.normals));
}

namespace {

bool isSet(const Fvector3d &colour) {
  return colour.x != unsetColour.x || colour.y != unsetColour.y || colour.z != unsetColour.z;
}

// Reads one value per vertex from the vertex colour file, and paints the vertex with colour(value).
// If the file is too short, the remaining vertices keep their colours.
template <class Colour>
void paintByFile(SurfaceScene &scene, Colour colour) {
  const int vertices = int(scene.positions.size());
  const std::vector<float> values = readVertexValues(vertices);
  // The number of whole floats in the file, which ends the loop before values that the file does
  // not supply.
  const long long given = InputFile(vertexColourFile).length() / (long long)(sizeof(float));
  for (int v = 0; v < vertices && v < given; v++) paint(scene, v, colour(values[v]));
}

void paintByColourFile(SurfaceScene &scene, float threshold) {
  const int vertices = int(scene.positions.size());
  const int given = int(InputFile(vertexColourFile).length() / sizeof(Fvector3d));
  printf("Color Index Length=%d\n", given);
  const std::vector<Fvector3d> colours = readVertexColours(vertices);
  // No colour triples were read, so the file is taken as one value per vertex. With threshold 0.5,
  // 0.2 becomes (1, 0, 0.2) and 0.8 becomes (0.8, 1, 1).
  if (colours.empty()) {
    paintByFile(scene, [&](float s) {
      return s < threshold ? Fvector3d{1, 0, s} : Fvector3d{s, 1, 1};
    });
    return;
  }
  puts("R,G,B color index!");
  for (int v = 0; v < vertices && v < given; v++) paint(scene, v, colours[v]);
}

}  // namespace

// The order sets the priority: the blue point covers the yellow ones, and the file's greys cover
// both as far as the file reaches. The colours of -B come last; the single colour is used only
// without -B and then covers everything.
void paintByOptions(SurfaceScene &scene, const SurfaceOptions &options) {
  const int vertices = int(scene.positions.size());
  for (int v = 0; v < vertices && v < options.FeaPointNum; v++) paint(scene, v, {1, 1, 0.03f});
  if (options.point >= 0 && options.point < vertices) paint(scene, options.point, {0, 0, 1});
  if (options.point >= vertices)
    warn("option -p: there is no vertex %d; the last one is %d", options.point, vertices - 1);
  if (options.BoundaryStrongnessAsGreyValue)
    paintByFile(scene, [](float s) { return Fvector3d{s, s, s}; });

  if (options.BoundaryStrongnessAsColor)
    paintByColourFile(scene, options.ColorThreshold);
  else if (isSet(options.colour))
    for (int v = 0; v < vertices; v++) paint(scene, v, options.colour);
}

// `neighbours` must describe the mesh before thinning, so that collapsed faces do not split parts.
// The cut comes last and therefore tests vertices that showPart has moved to the origin at that
// place. A part number of -1 skips showPart.
void hideByOptions(SurfaceScene &scene, const NeighbourRows &neighbours,
                   const SurfaceOptions &options) {
  if (options.transparent) thinFaces(scene.faces, 0, 2.5);
  if (options.ShowCertainSubSurface >= 0)
    showPart(scene.positions, neighbours, options.ShowCertainSubSurface);
  if (options.cut) cutFaces(scene.faces, scene.positions, options.cutMax, options.cutMin);
}

// Dividing before adding keeps the partial sums no larger than the coordinates themselves. An
// empty list gives zero, since no division takes place.
Fvector3d meanOfShares(const std::vector<Fvector3d> &positions) {
  Fvector3d sum = {0, 0, 0};
  for (const Fvector3d &p : positions) sum = sum + p / positions.size();
  return sum;
}

SurfaceScene meshScene(const MeshVertices &mesh, const Faces &faces,
                       const SurfaceOptions &options) {
  SurfaceScene scene;
  scene.positions = mesh.positions;
  scene.faces = faces;
  scene.centre = meanOfShares(mesh.positions);
  scene.rotation = options.ang;
  scene.whiteBackground = options.whiteBackground;
  scaleAbout(scene.centre, scene.positions, options.shift, options.zoom_ratio, options.ratio);
  // Comes after scaling, so the limits of -C apply to the shifted and scaled coordinates, unlike
  // in latticeScene.
  hideByOptions(scene, mesh.neighbours, options);
  computeNormals(scene, options.lightingInverse);
  scene.red = scene.green = scene.blue = std::vector<float>(mesh.count(), options.colorSurf);
  paintByOptions(scene, options);
  return scene;
}

SurfaceScene pairScene(const Mesh (&surfaces)[2], const PairOptions &options) {
  SurfaceScene scene;
  for (int k : {0, 1}) {
    SurfaceScene part;
    part.positions = surfaces[k].vertices.positions;
    part.faces = surfaces[k].faces;
    computeNormals(part, options.lightingInverse);
    // The first and second surface get 0.5 and 1 if the greys are reversed, otherwise 1 and 0.625.
    // A set colour replaces the grey of the second surface only.
    const float grey = options.reversedGreys ? 0.5f * (k + 1) : 1 / (0.6f * k + 1);
    const Fvector3d colour =
        k == 1 && isSet(options.colour) ? options.colour : Fvector3d{grey, grey, grey};

    // Taken before this surface's vertices are added: if the first has 500, vertex 3 of the second
    // becomes 503.
    const int offset = int(scene.positions.size());
    for (const Fvector3d &p : part.positions) {
      // The factor k leaves the first surface in place. Moving the second does not change its
      // normals, which are already computed.
      scene.positions.push_back(p + options.shift * float(k));
      scene.red.push_back(colour.x);
      scene.green.push_back(colour.y);
      scene.blue.push_back(colour.z);
    }
    scene.normals.insert(scene.normals.end(), part.normals.begin(), part.normals.end());
    for (const Ivector3d &face : part.faces)
      scene.faces.push_back(face + Ivector3d{offset, offset, offset});
  }
  // Starts at the first face of the second surface, so the first stays whole. Step 4.5 collapses
  // faces 0, 4, 9, 13 and so on of the second, two in every nine.
  if (options.transparent) thinFaces(scene.faces, double(surfaces[0].faces.size()), 4.5);
  printf(" current_faces_T=%d\n current_vertices_T=%d\n\n", int(scene.faces.size()),
         int(scene.positions.size()));
  // The mean covers both surfaces after the shift, which is why the scaling below passes a zero
  // shift.
  scene.centre = meanOfShares(scene.positions) + options.centerShift;
  scene.rotation = options.ang;
  scene.whiteBackground = options.whiteBackground;
  scaleAbout(scene.centre, scene.positions, {0, 0, 0}, options.zoom_ratio, options.ratio);
  // Mirror the normals as well, so that the lighting stays the same.
  const auto side = [](float ratio) { return ratio < 0 ? -1.0f : 1.0f; };
  // Only the signs of the ratios are used, so the normals keep their length: ratio (-2, 1, 1) just
  // negates x.
  scaleAbout({0, 0, 0}, scene.normals, {0, 0, 0}, 1,
             {side(options.ratio.x), side(options.ratio.y), side(options.ratio.z)});
  return scene;
}
