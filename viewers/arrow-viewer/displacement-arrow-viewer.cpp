// Shows a vector field plane by plane, as a deformed grid or as arrows.
#include <GL/freeglut.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>

#include "lib/field/field_files.h"
#include "lib/program/command_line.h"
#include "lib/volume/voxel_value.h"
#include "viewers/arrow-viewer/slice_drawing.h"
#include "viewers/arrow-viewer/stroke_font.h"
#include "viewers/arrow-viewer/typed_numbers.h"

namespace {

std::string fforwardVF = DEFAULT_FIELD;
// The first two are the columns and rows that -D gives; the slice count is not an option but comes
// from the field once it has been read.
int dX = 256, dY = 256, dZ;
Fvector3d voxelSize = {0.9766f, 0.9766f, 1.5f};
bool SWITCHXY = false;
PlaneSettings plane;

// Indexed vec[slice][row][column]. After readField, the x of each vector belongs to the column and
// y to the row, whichever order the file uses.
Volume<Fvector3d> vec;
Fvector2d visible = {300, 300};  // half the width and height of the visible scene
float scaleXYZ = 1;
bool VIEW_MESH = true, VIEW_BOX = true;
// Code that changes VIEW_MESH or a setting in `plane` must clear this, or the window keeps showing
// the old list.
bool planeIsCurrent = false;  // whether planeList matches the settings
GLuint planeList, boxList;

// Rotation in degrees that is added at every redraw while a mouse button is held.
Fvector3d turn = {0, 0, 0};
enum { noButton, left, middle, right } wBut = noButton;
// During a left drag this is the pointer position at the last movement; during a right drag it
// stays where the button was pressed.
int xCor, yCor;

constexpr char usage[] = "USAGE: " PROGRAM R"(
	 -I <string>            : field file; default: )" DEFAULT_FIELD R"(
	 -D <int,int>           : number of columns and rows in each slice; default: 256,256
	 -R <float,float,float> : voxel width, voxel height and slice spacing, in mm; default: 0.9766,0.9766,1.5
	 -T                     : the vectors are displacements, as in the fields of this collection, not positions
	 -S                     : the vectors are (row, column, slice), as in the fields of this collection, not (column, row, slice)
	 -U <float,float,float> : vector that marks voxels without a value; default: -5000,-5000,-5000
	 -G <int>               : grid spacing, in voxels; default: 5
	 -C <int,int,int>       : colour of the grid: red, green, blue, 0 to 255; default: 110,180,110
	 -Z <float>             : arrow length on either side of the voxel, as a multiple of the displacement; default: 1.5
	 -t <float>             : draw displacements shorter than this, in voxels, as points; default: 0
	 -H                     : print this help
Keys: the space bar switches between grid and arrows, 'b' shows or hides the box, '.' and ',' zoom in and
out, 'h' prints more keys, and Escape closes the program. Drag with the left mouse button to rotate the
volume, or with the right one to rotate it about the line of sight. Row 0 is at the bottom. Arrows
point towards their red end.
)";

constexpr char help[] =
    "\n------------------------------------------\n\n\n\n"
    "\n            key in the window \n"
    "\n------------------------------------------\n\n\n\n"
    " 'h' :  this Help information\n\n"
    " 'r' :  reverse the vector 180 degrees\n"
    " 'q' :  inquiry a voxel\n"
    " 't' :  set threshold value for viewing the vectors\n\n"
    " 'x'/'X'/'y'/'Y'/'z'/'Z': \n"
    "        change view to X/Y/Z direction\n"
    " 'Up'/'Down'    :  change volume slice\n"
    " 'Left'/'Rigth' :  chage grid\n\n"
    " ' ' :  toggle mesh / vector field\n"
    " 'm' :  toggle mesh background grid in mesh view mode\n"
    "\n------------------------------------------\n\n\n\n";

void readOptions(int argc, char **argv) {
  int red = 110, green = 180, blue = 110;
  Fvector3d &undefined = plane.undefined;
  // A value that is not a number leaves the setting unchanged.
  const auto number = [](char letter, float &target) {
    return Option(letter,
                  [letter, &target](const char *text) { readGivenNumbers(letter, text, &target); });
  };
  readCommandLine(argc, argv, 0, usage,
                  {{'I', &fforwardVF},
                   lenientOption('C', &red, &green, &blue),
                   lenientOption('D', &dX, &dY),
                   number('t', plane.THRESH_LEN),
                   lenientOption('R', &voxelSize.x, &voxelSize.y, &voxelSize.z),
                   lenientOption('G', &plane.GAP),
                   lenientOption('U', &undefined.x, &undefined.y, &undefined.z),
                   {'S', &SWITCHXY},
                   {'T', &plane.ABSOLUTE_POS, false},
                   number('Z', plane.ZOOMS),
                   {'H', [&] {
                      fputs(usage, stdout);
                      exit(0);
                    }}});
  requirePositive('D', dX, dY);
  // FieldPlane steps through rows and columns by GAP, so a spacing of 0 or less would keep its
  // loops from ending.
  plane.GAP = std::max(plane.GAP, 1);
  // Only the low 8 bits of a colour value count: 300 becomes 44, which gives a level of about
  // 0.17.
  const auto level = [](int value) { return static_cast<unsigned char>(value) / 255.0f; };
  plane.meshColour = {level(red), level(green), level(blue)};
  printf("Undefined value X is set to be = %g\n", undefined.x);
  printf("Undefined value Y is set to be = %g\n", undefined.y);
  printf("Undefined value Z is set to be = %g\n", undefined.z);
}

Volume<Fvector3d> readField(const std::string &path) {
  printf("--opening file: %s\n", path.c_str());
  announceOpenFailure(path, "rb", "\nWarpVoluem::loadVolume():file open ERROR: " + path + "\n");
  const long long length = InputFile(path).length(), vectors = length / sizeof(Fvector3d);
  printf("total= %lld\n", length);
  Volume<Fvector3d> field = ReadOblongField(path, dY, dX);
  printf("\n Got memory for vector volume data\n\n");
  printf("\n\n WarpVolume size = %lld; should read = %lld, while read =%lld\n", length, vectors,
         vectors);
  // With -S the file stores (row, column, slice). Swapping the first two gives the (column, row,
  // slice) order that the drawing code expects: (2, 7, 1) becomes (7, 2, 1).
  if (SWITCHXY) {
    printf("reorganize() ZZ = %d; XX, YY = %d,%d\n", field.slices(), dX, dY);
    for (Fvector3d &v : field) std::swap(v.x, v.y);
    printf(" At the end of reorganize()\n");
  }
  return field;
}

// Draws each stroke as a connected line. The colour is set before the vertex because OpenGL gives
// a vertex the colour that is current at that moment. Passing the address of x relies on x, y and
// z lying next to each other as floats.
void draw(const std::vector<Stroke> &strokes) {
  for (const Stroke &stroke : strokes) {
    glBegin(GL_LINE_STRIP);
    for (const ColouredPoint &point : stroke) {
      glColor3fv(&point.colour.x);
      glVertex3fv(&point.position.x);
    }
    glEnd();
  }
}

// Rebuilds the display list only if a setting has changed, so rotating and zooming replay the
// stored lines. Building it also moves plane.zSlice into the volume, which is why onDisplay calls
// this before drawPageNum.
void drawPlane() {
  if (!planeIsCurrent) {
    // Reusing the list number replaces the old contents. GL_COMPILE records without drawing, so
    // the glCallList below is needed in both cases.
    glNewList(planeList, GL_COMPILE);
    draw(VIEW_MESH ? meshStrokes(vec, plane) : arrowStrokes(vec, plane));
    glEndList();
    planeIsCurrent = true;
  }
  glCallList(planeList);
}

void drawBox() {
  glCallList(boxList);
  glColor3f(0.3f, 1, 1);
  prString3D(-30, -30, -10, "0");
  glColor3f(1, 0, 0);
  prString3D(280, -20, -10, "X");
  prString3D(-20, 280, -10, "Y");
  prString3D(0, 0, 78, "Z");
}

// Prints the plane number in the upper left corner of the window. It does not rotate with the
// volume.
void drawPageNum() {
  char text[40];
  snprintf(text, sizeof text, "%c SLICE = %d", plane.VIEW, plane.zSlice);
  glColor3f(1, 0.42f, 1);
  glPushMatrix();
  // Drops the rotation, zoom and centring, so the position is in scene units: 56 from the left
  // edge and 36 from the top. In a square window that is (-244, 264).
  glLoadIdentity();
  prString3D(int(56 - visible.x), int(visible.y - 36), 80, text);
  glPopMatrix();
}

void onDisplay() {
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  glDrawBuffer(GL_BACK);
  glShadeModel(GL_SMOOTH);
  glMatrixMode(GL_MODELVIEW);
  // Puts the new turn in front of the matrix so far, so the volume rotates about the axes of the
  // screen and not about its own. The product is left in the modelview matrix, where the next
  // redraw continues from it.
  GLfloat before[16];
  glGetFloatv(GL_MODELVIEW_MATRIX, before);
  glLoadIdentity();
  glRotatef(turn.x, 1, 0, 0);
  glRotatef(turn.y, 0, 1, 0);
  glRotatef(turn.z, 0, 0, 1);
  glMultMatrixf(before);

  // The zoom and the shift apply to this redraw only; without the push and pop they would pile up
  // in the accumulated rotation. Points are transformed in reverse order of the calls: first the
  // middle of the volume moves to the origin, then the zoom is applied, so both zoom and rotation
  // keep the centre in place.
  glPushMatrix();
  glScalef(scaleXYZ, scaleXYZ, scaleXYZ);
  glTranslatef(-dX / 2.0f, -dY / 2.0f, -dZ / 2.0f);
  glPolygonMode(GL_FRONT_AND_BACK, GL_LINE);
  drawPlane();
  if (VIEW_BOX) drawBox();
  drawPageNum();
  glutSwapBuffers();
  glPopMatrix();
}

// The shorter side of the window shows 600 units; the longer one is scaled to match.
void onReshape(int w, int h) {
  // A window of 1024 by 512 pixels gives 300 / 512 units per pixel, so visible becomes (600, 300).
  // The lower limit of 1 prevents a division by zero.
  const float unit = 300.0f / std::max(1, std::min(w, h));
  visible = {w * unit, h * unit};
  glViewport(0, 0, w, h);
  glMatrixMode(GL_PROJECTION);
  glLoadIdentity();
  glOrtho(-visible.x, visible.x, -visible.y, visible.y, -1e4, 1e4);
  // The camera is part of the projection matrix, so the modelview matrix holds just the voxel size
  // and the rotations.
  gluLookAt(0, 0, 240, 0, 0, 0, 0, 1, 0);
  glMatrixMode(GL_MODELVIEW);
  // Starts the modelview matrix afresh, so resizing the window undoes the rotation but keeps the
  // zoom, which is in scaleXYZ. The voxel size goes in before any rotation and therefore stretches
  // the volume along its own axes.
  glLoadIdentity();
  glScalef(voxelSize.x, voxelSize.y, voxelSize.z);
  glClearColor(0, 0, 0, 0);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
}

// A question asked in the terminal. The window remains usable while the program waits for the
// answer.
struct Question {
  const char *text;
  // At most 3, the size of the array in listen().
  int numbers;
  bool (*isSettledBy)(const float *numbers);  // if false, the question is repeated
  const char *end;
};

bool setThreshold(const float *numbers) {
  plane.THRESH_LEN = numbers[0];
  planeIsCurrent = false;
  glutPostRedisplay();
  return true;
}

// Prints the vector at a position given as column, row, slice: the input 2 51 33 reads
// vec[33][51][2]. Positions outside the volume print zeros. Returns false to have the question
// repeated, until 0 0 0 ends it.
bool printVector(const float *position) {
  if (position[0] == 0 && position[1] == 0 && position[2] == 0) return true;
  const int column = limitToVoxel<int>(position[0]), row = limitToVoxel<int>(position[1]),
            slice = limitToVoxel<int>(position[2]);
  const Fvector3d v =
      vec.contains(slice, row, column) ? vec[slice][row][column] : Fvector3d{0, 0, 0};
  printf("  --- the Vector is: (%g,%g,%g)\n", v.x, v.y, v.z);
  return false;
}

constexpr Question threshold = {"\n\nInput threshold length for display vector:\n", 1, setThreshold,
                                "\n"},
                   informationDesk = {
                       "\n-------------\n input grid location (X Y Z) : \n"
                       " (Example 2  51  33 , and 0 0 0 to finish)\n",
                       3, printVector, "\n\n"};

const Question *question = nullptr;  // the question that is still open, if any

// Processes the text typed in the terminal. Schedules the next call while a question is open.
void listen(int) {
  // Static, so that successive timer calls continue with the same reader.
  static TypedNumbers terminal;
  while (question) {
    float numbers[3];
    const TypedNumbers::Answer answer = terminal.take(numbers, question->numbers);
    // Returns to the GLUT main loop and tries again in 100 ms, which keeps the window responsive.
    if (answer == TypedNumbers::nothingYet) {
      glutTimerFunc(100, listen, 0);
      break;
    }
    // The end of the input settles any question, as no answer can follow. An answer that is not
    // made up of the expected numbers leaves the question open and prints it again.
    const bool settled = answer == TypedNumbers::endOfInput ||
                         (answer == TypedNumbers::numbers && question->isSettledBy(numbers));
    fputs(settled ? question->end : question->text, stdout);
    if (settled) question = nullptr;
  }
  fflush(stdout);
}

// Replaces a question that is still open. In that case a call of listen() is already scheduled and
// will pick up the new one; starting another would leave two timers running. Only the address is
// kept, so `next` must outlive its answer.
void ask(const Question &next) {
  const bool listening = question != nullptr;
  question = &next;
  fputs(next.text, stdout);
  fflush(stdout);
  if (!listening) listen(0);
}

void onKeyStroke(unsigned char key, int, int) {
  constexpr unsigned char escape = 27;
  switch (key) {
    case escape:
      printf("\n \nFeed back to " CONTACT " \n\n");
      exit(0);
    case ' ':
      VIEW_MESH = !VIEW_MESH;
      planeIsCurrent = false;
      break;
    case ',':
    case '<':
      // The zoom is applied at each redraw, outside the display list, so planeIsCurrent can stay
      // as it is.
      scaleXYZ /= 1.1f;
      break;
    case '.':
    case '>':
      scaleXYZ *= 1.1f;
      break;
    case 'b':
    case 'B':
      VIEW_BOX = !VIEW_BOX;
      break;
    case 'd':
      // The red background lasts until the window is next resized, when onReshape sets black
      // again.
      glClearColor(1, 0, 0, 0);
      break;
    case 'h':
      fputs(help, stdout);
      fflush(stdout);
      break;
    case 'q':
      printf("You've entered inquery mode\n\n");
      ask(informationDesk);
      break;
    case 'r':
      // A negative factor swaps the ends of the arrows within the plane. The grid does not use it.
      plane.ZOOMS = -plane.ZOOMS;
      planeIsCurrent = false;
      break;
    case 't':
      ask(threshold);
      break;
    case 'x':
    case 'X':
    case 'y':
    case 'Y':
    case 'z':
    case 'Z':
      // FieldPlane compares with capital letters. The slice number is kept and, if the new axis
      // has fewer planes, lowered to the last one at the next redraw.
      plane.VIEW = char(toupper(key));
      planeIsCurrent = false;
      break;
  }
  glutPostRedisplay();
}

void onSpecialKey(int key, int, int) {
  const PlaneSettings before = plane;
  if (key == GLUT_KEY_LEFT && plane.GAP > 1) plane.GAP--;
  // With 256 columns the spacing can grow to 25.
  if (key == GLUT_KEY_RIGHT && plane.GAP < dX / 10) plane.GAP++;
  // Has no upper limit here; the next rebuild of the plane brings it back to the last one.
  if (key == GLUT_KEY_UP) plane.zSlice++;
  if (key == GLUT_KEY_DOWN && plane.zSlice > 0) plane.zSlice--;
  if (plane.GAP != before.GAP || plane.zSlice != before.zSlice) planeIsCurrent = false;
  glutPostRedisplay();
}

void onMouseClick(int button, int state, int x, int y) {
  if (state == GLUT_UP) {
    wBut = noButton;
    turn = {0, 0, 0};
    return;
  }
  if (button == GLUT_LEFT_BUTTON) wBut = left;
  if (button == GLUT_MIDDLE_BUTTON) wBut = middle;
  if (button == GLUT_RIGHT_BUTTON) wBut = right;
  xCor = x;
  yCor = y;
}

void onMouseMove(int x, int y) {
  const int dx = x - xCor, dy = y - yCor;
  if (wBut == left) {
    // The pointer's movement since the last event, in pixels, becomes degrees: 5 pixels to the
    // right turn the volume by 5 degrees about the vertical axis at each redraw.
    turn = {float(dy), float(dx), 0};
    xCor = x;
    yCor = y;
  } else if (wBut == right) {
    // Rotates in the direction in which the pointer circles the window's centre. The speed grows
    // with the distance from the point where the button was pressed.
    const bool upright = abs(dx) <= abs(dy);
    const bool left = x <= glutGet(GLUT_WINDOW_WIDTH) / 2,
               above = y <= glutGet(GLUT_WINDOW_HEIGHT) / 2;
    // Dragging 40 pixels down in the right half gives -4 degrees, which is clockwise. The integer
    // division ignores movements below 10 pixels.
    turn = {0, 0, float(upright ? (left ? dy / 10 : -dy / 10) : (above ? -dx / 10 : dx / 10))};
  }
  glutPostRedisplay();
}

// Needs the window's OpenGL context, and dZ from the field, because the box is compiled here once
// and for all.
void InitEnvironment() {
  glEnable(GL_DEPTH_TEST);
  glDepthFunc(GL_LESS);
  glDisable(GL_CULL_FACE);
  glClearColor(0, 0, 0, 0);
  glClearDepth(1);
  glShadeModel(GL_SMOOTH);
  glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
  glEnable(GL_LINE_SMOOTH);
  glEnable(GL_POLYGON_SMOOTH);

  planeList = glGenLists(2);
  boxList = planeList + 1;
  glNewList(boxList, GL_COMPILE);
  draw(boxStrokes({float(dX), float(dY), float(dZ)}));
  glEndList();
}

}  // namespace

int main(int argc, char **argv) {
  // The options must come first: reading the field depends on the slice size and on -S.
  readOptions(argc, argv);
  if (argc == 1) printf("This is only a demo. \n  Type %s -H to get help \n\n\n", argv[0]);
  vec = readField(fforwardVF);
  dZ = vec.slices();
  plane.zSlice = dZ / 2;
  fflush(stdout);

  glutInit(&argc, argv);
  glutInitDisplayMode(GLUT_RGB | GLUT_DOUBLE | GLUT_DEPTH);
  glutInitWindowSize(512, 512);
  glutInitWindowPosition(600, 400);
  glutCreateWindow("Vector Field 3D Visualization");
  InitEnvironment();
  glutDisplayFunc(onDisplay);
  fontInit();
  glutReshapeFunc(onReshape);
  glutKeyboardFunc(onKeyStroke);
  glutSpecialFunc(onSpecialKey);
  glutMouseFunc(onMouseClick);
  glutMotionFunc(onMouseMove);
  glutMainLoop();
}
