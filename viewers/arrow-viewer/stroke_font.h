// Draws text in an OpenGL scene with a stroke font. Each letter fits into 6 x 10 units; letters are
// 8 units apart. Only the characters in the viewer's labels are defined.
#pragma once

struct charpoint {
  enum Type { goOn = 1, liftPen = 2, end = 3 };
  float x, y;
  int type;
};

// Must be called after the window has been opened and before the functions below.
void fontInit();
// Draws one glyph and moves the origin to the next letter. Mode 0 uses 2-D vertices.
void drawLetter(const charpoint *glyph, int mode);
void prString3D(int x, int y, int z, const char *text);
// For your own programs; not used here. Draws text at (x, y), scaled by (sx, sy, sz).
void printString(float sx, float sy, float sz, int x, int y, const char *text);
