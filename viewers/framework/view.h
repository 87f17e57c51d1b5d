// The rotation and zoom of a scene, and how the mouse changes them.
#pragma once

#include <array>

#include "lib/numeric/vectors.h"

// Element (row, column) has the index row + 4 * column, as in OpenGL.
using ViewMatrix = std::array<float, 16>;

// Each mesh has two lists of faces, because a viewer may draw fewer faces while the mouse is
// moving. `none` means that no redraw is needed.
enum class FaceList { moving, resting, none };

class View {
 public:
  float zoom() const { return zoom_; }
  const ViewMatrix &rotatematrix() const { return rotatematrix_; }

  // Sets the centre of the window, in pixels.
  void setOrigin(float x, float y) { origin_ = {x, y}; }
  // Makes the scene rotate about this point. The coordinates of repeated calls add up.
  void setCenter(float x, float y, float z);
  // Rotates the scene by b degrees about the x axis, then by a degrees about the y axis.
  void incrementRot(float a, float b);

  // Mouse events. Dragging with button 2 rotates the scene; with button 1 or 3 held as well, it
  // rotates about the line of sight. Dragging with button 3 zooms. Each function returns what must
  // be redrawn.
  FaceList press(int button, float x, float y);
  FaceList release(int button);
  FaceList move(float x, float y);

 private:
  void putInFront(const ViewMatrix &first);

  float zoom_ = 1;
  ViewMatrix rotatematrix_ = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
  Fvector2d origin_ = {0, 0}, start_ = {0, 0};
  int buttons_ = 0;  // one bit per button held
};
