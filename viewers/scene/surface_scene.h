// Surfaces in the form in which the viewers draw them, and the display options that change them. A
// scene is built before the window opens, so tests can check it without a display.
#pragma once

#include <limits>
#include <string>
#include <vector>

#include "lib/mesh/mesh_files.h"
#include "lib/program/option_lines.h"

struct SurfaceScene {
  std::vector<Fvector3d> positions;
  std::vector<Fvector3d> normals;       // drawTriIrregMesh uses them reversed
  std::vector<float> red, green, blue;  // per vertex, 0 to 1
  Faces faces;                          // a face that names one vertex three times is invisible
  Fvector3d centre = {0, 0, 0};
  float rotation = 0;  // about the x axis, in degrees
  bool whiteBackground = false;
};

constexpr float unlimited = std::numeric_limits<float>::infinity();
constexpr Fvector3d unsetColour = {1, 1, 1};

struct SurfaceOptions {
  int max_nbr = 10;
  int FeaPointNum = 0;  // number of vertices painted yellow
  int point = -1;       // index of the vertex painted blue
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
  Fvector3d colour = unsetColour;  // for the whole surface
};

OptionLines surfaceOptions(SurfaceOptions &options);
void printSettings(const SurfaceOptions &options);

// The next functions apply the display options.

// Hides the faces with the indices first, first + step, first + 2 * step ..., rounded down.
void thinFaces(Faces &faces, double first, double step);
// Hides all connected parts except the n-th, counted from 1, by moving their vertices to the
// origin. Parts with the same number of vertices count as one.
void showPart(std::vector<Fvector3d> &positions, const NeighbourRows &neighbours, int n);
// Hides faces with at least one vertex outside the box.
void cutFaces(Faces &faces, const std::vector<Fvector3d> &positions, const Fvector3d &max,
              const Fvector3d &min);
// Shifts the positions, then scales them about `centre` by zoom * ratio along each axis.
void scaleAbout(const Fvector3d &centre, std::vector<Fvector3d> &positions, const Fvector3d &shift,
                float zoom, const Fvector3d &ratio);
void paint(SurfaceScene &scene, int vertex, const Fvector3d &colour);
void computeNormals(SurfaceScene &scene, bool lightingInverse);
// Paints the vertices chosen by FeaPointNum and `point`, then those in the vertex colour file if an
// option asks for it. If a colour for the whole surface is set, it replaces all others, unless
// BoundaryStrongnessAsColor is set.
void paintByOptions(SurfaceScene &scene, const SurfaceOptions &options);
// Applies thinFaces, showPart and cutFaces.
void hideByOptions(SurfaceScene &scene, const NeighbourRows &neighbours,
                   const SurfaceOptions &options);

// The mean position. Each position is divided by the number of positions before it is added, which
// affects the rounding.
Fvector3d meanOfShares(const std::vector<Fvector3d> &positions);

// Builds the scene for one surface. The cut box applies to the positions after shifting and
// scaling.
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
