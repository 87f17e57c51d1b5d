/*
 * Keeps one matrix and a zoom factor, and turns mouse events into changes of them. Rotations are
 * multiplied on the left, so they act along the window's axes whatever the present orientation;
 * the centre is multiplied on the right, so it acts on scene coordinates first. A press records
 * the button and the start point, move measures from there and advances it, and release decides
 * whether the resting faces are due.
 */
#include "viewers/framework/view.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double degree = 3.14159265358979323846 / 180;

enum Button { left = 1, middle = 2, right = 4 };

int bitOf(int button) {
  return button >= 1 && button <= 3 ? 1 << (button - 1) : 0;
}

ViewMatrix product(const ViewMatrix &a, const ViewMatrix &b) {
  ViewMatrix c;
  for (int row = 0; row < 4; row++)
    for (int column = 0; column < 4; column++) {
      float sum = 0;
      for (int k = 0; k < 4; k++) sum += a[row + 4 * k] * b[k + 4 * column];
      c[row + 4 * column] = sum;
    }
  return c;
}

// Rotation about axis 0 (x: y towards z), 1 (y: z towards x) or 2 (z: x towards y).
ViewMatrix rotation(int axis, double degrees) {
  ViewMatrix m = {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1};
  const int from = (axis + 1) % 3, to = (axis + 2) % 3;
  const float c = float(std::cos(degrees * degree)), s = float(std::sin(degrees * degree));
  m[from + 4 * from] = m[to + 4 * to] = c;
  m[to + 4 * from] = s;
  m[from + 4 * to] = -s;
  return m;
}

}  // namespace

void View::putInFront(const ViewMatrix &first) {
  rotatematrix_ = product(first, rotatematrix_);
}

void View::setCenter(float x, float y, float z) {
  rotatematrix_ = product(rotatematrix_, {1, 0, 0, 0, 0, 1, 0, 0, 0, 0, 1, 0, -x, -y, -z, 1});
}

void View::incrementRot(float a, float b) {
  putInFront(product(rotation(1, std::fmod(a, 360.0f)), rotation(0, std::fmod(b, 360.0f))));
}

FaceList View::press(int button, float x, float y) {
  // A button pressed while left or right is held is ignored, so the drag keeps its mode.
  if (buttons_ == 0 || buttons_ == middle) {
    buttons_ |= bitOf(button);
    start_ = {x, y};
  }
  return FaceList::none;
}

FaceList View::release(int button) {
  const int bit = bitOf(button);
  const bool wasAlone = bit && buttons_ == bit;
  buttons_ &= ~bit;
  return wasAlone && bit != left ? FaceList::resting : FaceList::none;
}

FaceList View::move(float x, float y) {
  const int dx = int(x - start_.x), dy = int(y - start_.y);
  if (buttons_ == middle) {
    incrementRot(float(dx), float(dy));
  } else if (buttons_ & middle) {
    const auto angle = [&](float px, float py) {
      // Measured from the downward direction towards the right, as y grows downwards: around the
      // origin (200, 200), the point (200, 300) has angle 0 and (300, 200) a quarter turn,
      // counterclockwise on the screen.
      return std::atan2(double(int(px - origin_.x)), double(int(py - origin_.y)));
    };
    putInFront(rotation(2, int((angle(x, y) - angle(start_.x, start_.y)) / degree)));
  } else if (buttons_ == right) {
    // Dragging up by 50 pixels adds 0.5.
    zoom_ = std::clamp(zoom_ - 0.01f * dy, 0.0f, 10.0f);
    start_.y = y;
    return FaceList::moving;
  } else {
    return FaceList::none;
  }
  start_ = {x, y};
  return FaceList::moving;
}
