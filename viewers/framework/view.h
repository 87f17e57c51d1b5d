// How a scene lies in its window, and how dragging with the mouse turns and zooms it.
#pragma once

#include <array>

#include "lib/numeric/vectors.h"

// Element (row, column) at row + 4 * column, as OpenGL wants it.
using ViewMatrix = std::array<float, 16>;

// A viewer may draw less while the mouse moves than at rest.
enum class FaceList { moving, resting, none };

class View {
 public:
  float zoom() const { return zoom_; }
  const ViewMatrix &rotatematrix() const { return rotatematrix_; }

  // Half the window's size, in pixels.
  void setOrigin(float x, float y) { origin_ = {x, y}; }
  // Turns the scene about this point. Calls add up.
  void setCenter(float x, float y, float z);
  // Turns by a degrees about the y axis after b degrees about the x axis.
  void incrementRot(float a, float b);

  // Each says what is to be drawn now. Button 2 tumbles the scene, with 1 or 3 held as well it
  // spins it; button 3 zooms.
  FaceList press(int button, float x, float y);
  FaceList release(int button);
  FaceList move(float x, float y);

 private:
  void putInFront(const ViewMatrix &first);

  float zoom_ = 1;
  ViewMatrix rotatematrix_ = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
  Fvector2d origin_ = {0, 0}, start_ = {0, 0};
  int buttons_ = 0;  // the sum of their bits
};
