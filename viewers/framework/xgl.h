// A window with an OpenGL drawing area, for viewers that show meshes. A viewer registers its meshes
// once, when the window first appears. After that, this module redraws them whenever the user
// rotates or zooms. The m key switches between surfaces and their edges; q and Escape end the
// program with status 1.
#pragma once

#include <functional>
#include <string>

#include "lib/numeric/vectors.h"
#include "viewers/scene/surface_scene.h"

// Opens the window, calls `body` when it first appears, and handles events until the program ends.
// The window shows coordinates from -xyzmax to xyzmax around the centre, plus a margin.
[[noreturn]] void xglInit(int width, int height, int argc, char **argv,
                          const std::function<void(int argc, char **argv)> &body, float xyzmax);

// `body` can first call these functions:
void setCenter(float x, float y, float z);
void incrementRot(float a, float b);
void setWhiteBackground();

// It then registers the meshes, between calls of beginDraw and endDraw. The arrays must remain
// valid until the program ends. Normals must be opposite to (q - p) x (r - p) for the faces (p, q,
// r), as find_norms_byFaces returns them. Faces without area are drawn as lines when edges are
// shown.
void beginDraw();
void drawTriIrregMesh(const Fvector3d *vertices, const Fvector3d *normals, const float *red,
                      const float *green, const float *blue, const Ivector3d *movingFaces,
                      const Ivector3d *restingFaces, int movingCount, int restingCount);
// If the maximum number of meshes is reached, removes all of them.
void VerifyDisplayNumbers();
void endDraw();

// Appended to the usage text of programs that call showScene.
inline const std::string sceneKeys =
    "\n\tDrag with the middle mouse button to rotate, and with the right one to zoom. 'm' switches "
    "between surfaces and their edges, and 'q' closes the program. At the start, row numbers "
    "increase to the right, and column numbers upwards.";

// Shows one scene in a window of 400 x 400 pixels.
[[noreturn]] void showScene(const SurfaceScene &scene, int argc, char **argv);

// For your own programs; the viewers here do not call the next three.

// Like drawTriIrregMesh, but for a grid of N x M vertices. The normals are not reversed, and
// `greys` sets colours from blue (0) to white (1).
void drawQuadRegMesh(const Fvector3d *const *vertices, const Fvector3d *const *normals,
                     const float *const *greys, int N, int M);
// Between these two calls, everything drawn appears immediately, on top of the picture.
void beginDrawContinue();
void endDrawContinue();
