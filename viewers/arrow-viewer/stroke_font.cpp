/*
 * Turns point lists written as text into OpenGL display lists and draws strings by replaying them.
 * The glyph table is parsed when the program starts, and fontInit compiles each entry into the
 * list numbered base + character code. printString and prString3D pass the bytes of a string as
 * list numbers. A glyph's list ends with a shift to the next letter, so both functions save and
 * restore the matrix around a string. The list base belongs to the OpenGL context and must still
 * be set when text is drawn.
 */
#include "viewers/arrow-viewer/stroke_font.h"

#include <GL/gl.h>

#include <cstring>
#include <map>
#include <sstream>
#include <string>
#include <vector>

namespace {

// Parses lines such as "0,3 6,3; 0,6 6,6": points are separated by spaces, lines by semicolons.
std::vector<charpoint> glyph(const std::string &lines) {
  std::vector<charpoint> points;
  std::istringstream text(lines);
  charpoint point = {0, 0, charpoint::goOn};
  char comma;
  while (text >> point.x >> comma >> point.y) {
    points.push_back(point);
    // "0,3 6,3; 0,6 6,6" gives (0,3) goOn, (6,3) liftPen, (0,6) goOn and (6,6) end. A semicolon is
    // seen only directly after the y value.
    if (text.peek() != ';') continue;
    text.get();
    points.back().type = charpoint::liftPen;
  }
  // drawLetter has no count and stops at this mark. The text must hold at least one point.
  points.back().type = charpoint::end;
  return points;
}

const std::map<char, std::vector<charpoint>> glyphs = {
    {'=', glyph("0,3 6,3; 0,6 6,6")},
    {'A', glyph("0,0 0,9 1,10 4,10 5,9 5,0; 0,5 5,5")},
    {'C', glyph("5,7 5,9 4,10 1,10 0,9 0,1 1,0 4,0 5,1 5,3")},
    {'E', glyph("5,0 0,0 0,10 5,10; 0,5 4,5")},
    {'G', glyph("5,6 5,9 4,10 1,10 0,9 0,1 1,0 3,0 5,1; 5,0 5,4 3,4")},
    {'I', glyph("0,10 4,10; 2,10 2,0; 0,0 4,0")},
    {'L', glyph("0,10 0,0 5,0 5,2")},
    {'M', glyph("0,0 0,10 2,5 3,5 5,10 5,0")},
    {'O', glyph("1,0 4,0 5,1 5,9 4,10 1,10 0,9 0,1 1,0")},
    {'P', glyph("0,0 0,10 4,10 5,9 5,6 4,5 0,5")},
    {'R', glyph("0,0 0,10 4,10 5,9 5,6 4,5 0,5; 3,5 5,0")},
    {'S', glyph("0,1 1,0 4,0 5,1 5,4 4,5 1,5 0,6 0,9 1,10 4,10 5,9")},
    {'X', glyph("5,0 0,10; 5,10 0,0")},
    {'Y', glyph("0,10 3,5; 5,10 1,0")},
    {'Z', glyph("0,10 5,10 0,0 5,0")},
    {'.', glyph("2,0 2,1 3,1 3,0")},
    {'0', glyph("1,0 4,0 5,1 5,9 4,10 1,10 0,9 0,1 1,0; 5,7 0,3")},
    {'1', glyph("0,0 5,0; 3,0 3,10; 3,9 0,7")},
    {'2', glyph("5,2 5,0 0,0 0,3 5,6 5,9 4,10 1,10 0,9 0,6")},
    {'3', glyph("0,3 0,1 1,0 4,0 5,1 5,4 4,5 2,5 4,5 5,6 5,9 4,10 1,10 0,9 0,7")},
    {'4', glyph("4,10 0,2 5,2; 4,10 4,0")},
    {'5', glyph("5,10 0,10 0,6 4,6 5,5 5,1 4,0 1,0 0,2")},
    {'6', glyph("5,9 4,10 1,10 0,9 0,1 1,0 4,0 5,1 5,5 4,6 1,6 0,5")},
    {'7', glyph("0,7 0,10 5,10 4,7 3,3 3,0")},
    {'8', glyph("4,5 1,5 0,4 0,1 1,0 4,0 5,1 5,4 4,5 5,6 5,9 4,10 1,10 0,9 0,6 1,5")},
    {'9', glyph("0,1 1,0 4,0 5,1 5,9 4,10 1,10 0,9 0,5 1,4 4,4 5,5")},
};

constexpr float width = 8;

void callLists(const char *text) {
  glCallLists(GLsizei(strlen(text)), GL_UNSIGNED_BYTE, text);
}

}  // namespace

void fontInit() {
  glShadeModel(GL_FLAT);
  const GLuint first = glGenLists(256);
  glListBase(first);
  for (const auto &[character, points] : glyphs) {
    glNewList(first + character, GL_COMPILE);
    drawLetter(points.data(), 0);
    glEndList();
  }
  // A space is just the move. Characters without a glyph keep an empty list, so they draw nothing
  // and take no width.
  glNewList(first + ' ', GL_COMPILE);
  glTranslatef(width, 0, 0);
  glEndList();
}

void drawLetter(const charpoint *point, int mode) {
  glBegin(GL_LINE_STRIP);
  for (;; point++) {
    if (point->type < charpoint::goOn || point->type > charpoint::end) continue;
    if (mode)
      glVertex3f(point->x, point->y, 0);
    else
      glVertex2f(point->x, point->y);
    if (point->type == charpoint::goOn) continue;
    glEnd();
    if (point->type == charpoint::end) break;
    glBegin(GL_LINE_STRIP);
  }
  glTranslatef(width, 0, 0);
}

void printString(float sx, float sy, float sz, int x, int y, const char *text) {
  glPushMatrix();
  glScalef(sx, sy, sz);
  // The scale is already in the matrix, so the position is divided by it: with sx = 2 and x = 10,
  // a shift of 5 lands at 10. Neither sx nor sy may be 0.
  glTranslatef(x / sx, y / sy, 0);
  callLists(text);
  glPopMatrix();
}

void prString3D(int x, int y, int z, const char *text) {
  glPushMatrix();
  glTranslatef(float(x), float(y), float(z));
  callLists(text);
  glPopMatrix();
}
