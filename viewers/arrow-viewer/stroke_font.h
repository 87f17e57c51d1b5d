// Text of lines in an OpenGL scene: letters on a grid of 6 x 10 units, 8 units apart. There are
// only those that the viewer's labels need.
#pragma once

struct charpoint {
  enum Type { goOn = 1, liftPen = 2, end = 3 };
  float x, y;
  int type;
};

// Once a window is open, and before the others.
void fontInit();
// Draws one glyph and moves on by its width; mode 0 draws in the plane.
void drawLetter(const charpoint *glyph, int mode);
void prString3D(int x, int y, int z, const char *text);
// Offered: the viewer does not call it. At (x, y), with letters scaled by (sx, sy).
void printString(float sx, float sy, float sz, int x, int y, const char *text);
