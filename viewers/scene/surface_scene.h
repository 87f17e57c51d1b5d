// Surfaces as the viewers draw them: arrays, and what the display options do to these. A scene is
// complete before a window opens, so no display is needed for it.
#pragma once

#include <limits>
#include <string>
#include <vector>

#include "lib/mesh/mesh_files.h"
#include "lib/program/option_lines.h"

struct SurfaceScene {
  std::vector<Fvector3d> positions;
  std::vector<Fvector3d> normals;       // against the winding of the faces, as mesh files have them
  std::vector<float> red, green, blue;  // of each vertex, 1 is full
  Faces faces;                          // what is hidden has one vertex three times
  Fvector3d centre = {0, 0, 0};
  float rotation = 0;  // about the x axis, in degrees
  bool whiteBackground = false;
};

constexpr float unlimited = std::numeric_limits<float>::infinity();
constexpr Fvector3d unsetColour = {1, 1, 1};

struct SurfaceOptions {
  int max_nbr = 10;
  int FeaPointNum = 0;  // that many vertices are yellow
  int point = -1;       // this one is blue
  float ang = 0;
  float colorSurf = 1;  // grey level
  bool transparent = false, lightingInverse = false, whiteBackground = false;
  Fvector3d shift = {0, 0, 0}, ratio = {1, 1, 1};
  float zoom_ratio = 1;
  bool BoundaryStrongnessAsGreyValue = false, BoundaryStrongnessAsColor = false;
  float ColorThreshold = 0.7f;
  int ShowCertainSubSurface = -1;
  bool cut = false;
  Fvector3d cutMax = {unlimited, unlimited, unlimited};
  Fvector3d cutMin = {-unlimited, -unlimited, -unlimited};
  Fvector3d colour = unsetColour;  // of the whole surface
};

OptionLines surfaceOptions(SurfaceOptions &options);
void printSettings(const SurfaceOptions &options);

// The steps. Each does what one option asks for.

// Hides the faces first, first + step, first + 2 * step ..., rounded down.
void thinFaces(Faces &faces, double first, double step);
// Moves the vertices of all connected parts but the n-th, counted from 1, to the origin.
void showPart(std::vector<Fvector3d> &positions, const NeighbourRows &neighbours, int n);
// Hides the faces that have a vertex outside the box.
void cutFaces(Faces &faces, const std::vector<Fvector3d> &positions, const Fvector3d &max,
              const Fvector3d &min);
// Scales about a centre, along each axis by zoom * ratio, after a shift.
void scaleAbout(const Fvector3d &centre, std::vector<Fvector3d> &positions, const Fvector3d &shift,
                float zoom, const Fvector3d &ratio);
void paint(SurfaceScene &scene, int vertex, const Fvector3d &colour);
void computeNormals(SurfaceScene &scene, bool lightingInverse);
// The marked vertices and the vertex colour file's colours, on top of the colours so far.
void paintByOptions(SurfaceScene &scene, const SurfaceOptions &options);
// Thinning, choice of a part and cut box.
void hideByOptions(SurfaceScene &scene, const NeighbourRows &neighbours,
                   const SurfaceOptions &options);

// The mean, with every position divided before it is added.
Fvector3d meanOfShares(const std::vector<Fvector3d> &positions);

// One surface. The cut box is in scaled coordinates.
SurfaceScene meshScene(const MeshVertices &mesh, const Faces &faces, const SurfaceOptions &options);

struct PairOptions {
  int max_nbr[2] = {10, 10};
  bool reversedGreys = false, transparent = false, lightingInverse = false;
  bool whiteBackground = false;
  Fvector3d shift = {0, 0, 0};  // of the second surface
  float ang = 0, zoom_ratio = 1;
  Fvector3d ratio = {1, 1, 1};
  Fvector3d centerShift = {0, 0, 0};
  Fvector3d colour = unsetColour;  // of the second surface
};

struct Mesh {
  MeshVertices vertices;
  Faces faces;
};
SurfaceScene pairScene(const Mesh (&surfaces)[2], const PairOptions &options);
