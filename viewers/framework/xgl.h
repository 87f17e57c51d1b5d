// One window with an OpenGL drawing area, for viewers that draw meshes. A viewer hands over its
// meshes once, when the window first shows; from then on they are redrawn here as the user turns
// and zooms them. Key m toggles between surfaces and their edges, q and Escape end the program with
// status 1.
#pragma once

#include <functional>

#include "lib/numeric/vectors.h"
#include "viewers/scene/surface_scene.h"

// Opens the window and runs it. Scenes reach from -xyzmax to xyzmax about their centre.
[[noreturn]] void xglInit(int width, int height, int argc, char **argv,
                          const std::function<void(int argc, char **argv)> &body, float xyzmax);

// The body's calls: first these,
void setCenter(float x, float y, float z);
void incrementRot(float a, float b);
void setWhiteBackground();
// then the meshes between these two. Pointers must stay valid as long as the window. Normals point
// against the winding of the faces. Faces without area appear as lines among the edges.
void beginDraw();
void drawTriIrregMesh(const Fvector3d *vertices, const Fvector3d *normals, const float *red,
                      const float *green, const float *blue, const Ivector3d *movingFaces,
                      const Ivector3d *restingFaces, int movingCount, int restingCount);
// Forgets all meshes when there is no room for another one.
void VerifyDisplayNumbers();
void endDraw();

// A window of 400 x 400 pixels with one scene.
[[noreturn]] void showScene(const SurfaceScene &scene, int argc, char **argv);

// Offered: no viewer here calls the next three.

// Another kind of mesh for the body: a grid of N x M vertices.
void drawQuadRegMesh(const Fvector3d *const *vertices, const Fvector3d *const *normals,
                     const float *const *greys, int N, int M);
// Between these two what is drawn shows at once, on top of the picture.
void beginDrawContinue();
void endDrawContinue();
