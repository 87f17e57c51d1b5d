/*
 * Opens a Motif window with an OpenGL area and repaints it from a list of stored drawing
 * functions. xglInit builds the widgets, makes the context current and enters the event loop; the
 * first expose event then runs the program's body, which can use OpenGL because the context exists
 * by that time. Registering a mesh draws it at once and stores a closure. Later expose, mouse and
 * key events go through draw, which replays the closures between startPicture and endDraw. The
 * view, the window and the closures are variables shared by the whole module, so a program has one
 * such window.
 */
#include "viewers/framework/xgl.h"

#include <GL/glx.h>
#include <X11/XKBlib.h>
#include <X11/keysym.h>
#include <Xm/DrawingA.h>
#include <Xm/Form.h>
#include <Xm/Frame.h>

#include <cerrno>
#include <clocale>
#include <cstdlib>
#include <string>
#include <utility>
#include <vector>

#include "lib/numeric/vector_geometry.h"
#include "lib/program/fail.h"
#include "viewers/framework/view.h"

namespace {

constexpr size_t maxDrawings = 100;

View view;
float xyzmax;
Widget glx_area;
std::function<void()> body;  // called and cleared when the window first appears
std::vector<std::function<void(FaceList)>> drawings;
bool mesh_FLAG = false, viewportUpdateNeeded = true;
float lineBrightness = 1;

void updateViewport() {
  Dimension w, h;
  XtVaGetValues(glx_area, XmNwidth, &w, XmNheight, &h, nullptr);
  glViewport(0, 0, w, h);
  view.setOrigin(w / 2.0f, h / 2.0f);
  const double extent = xyzmax + 20;
  // The shorter side shows the full extent and the longer one more, which keeps the proportions.
  // With xyzmax = 90 and 800 x 400 pixels, y runs to 110 and x to 220.
  const double x = h < w ? extent * w / h : extent, y = h < w ? extent : extent * h / w;
  glMatrixMode(GL_PROJECTION);
  glLoadIdentity();
  // The depth range matches the maximum zoom of 10: points within xyzmax of the centre are not
  // clipped even then.
  glOrtho(-x, x, -y, y, -10 * xyzmax, 10 * xyzmax);
  glMatrixMode(GL_MODELVIEW);
  glLoadIdentity();
  viewportUpdateNeeded = false;
}

void startPicture() {
  if (viewportUpdateNeeded) updateViewport();
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
  // endDraw pops this matrix, so the two must be paired. The zoom is multiplied in first and
  // therefore acts after the rotation.
  glPushMatrix();
  glScalef(view.zoom(), view.zoom(), view.zoom());
  glMultMatrixf(view.rotatematrix().data());
}

void draw(FaceList list) {
  if (list == FaceList::none) return;
  startPicture();
  glPolygonMode(GL_FRONT_AND_BACK, mesh_FLAG ? GL_LINE : GL_FILL);
  for (const auto &drawing : drawings) drawing(list);
  endDraw();
}

void registerDrawing(std::function<void(FaceList)> drawing) {
  VerifyDisplayNumbers();
  // Draws into the picture that is open now; this must happen before the function is moved into
  // the list.
  drawing(FaceList::resting);
  drawings.push_back(std::move(drawing));
}

void expose(Widget, XtPointer, XtPointer) {
  draw(FaceList::resting);
  // The draw above has already set the viewport and cleared the picture. body is emptied before it
  // runs, so later expose events just redraw.
  if (body) std::exchange(body, nullptr)();
}

void resize(Widget, XtPointer, XtPointer) {
  if (XtIsRealized(glx_area))
    updateViewport();
  else
    viewportUpdateNeeded = true;
}

void keyReleased(XKeyEvent &event) {
  // Index 0 ignores Shift, so M works like m.
  switch (XLookupKeysym(&event, 0)) {
    case XK_m:
      mesh_FLAG = !mesh_FLAG;
      draw(FaceList::resting);
      break;
    case XK_q:
    case XK_Escape:
      exit(1);
  }
}

void input(Widget, XtPointer, XtPointer callData) {
  XEvent &event = *static_cast<XmDrawingAreaCallbackStruct *>(callData)->event;
  switch (event.type) {
    case KeyRelease:
      keyReleased(event.xkey);
      break;
    case ButtonPress:
      draw(view.press(event.xbutton.button, event.xbutton.x, event.xbutton.y));
      break;
    case ButtonRelease:
      draw(view.release(event.xbutton.button));
      break;
    case MotionNotify:
      draw(view.move(event.xmotion.x, event.xmotion.y));
      break;
  }
}

// DrawingAreaInput() triggers the input callback. This table replaces the widget's own, so an
// event missing here does not reach input; the motion lines are what makes dragging work.
constexpr char translations[] =
    "<Btn1Motion>: DrawingAreaInput() ManagerGadgetButtonMotion()\n"
    "<Btn2Motion>: DrawingAreaInput() ManagerGadgetButtonMotion()\n"
    "<Btn3Motion>: DrawingAreaInput() ManagerGadgetButtonMotion()\n"
    "<Btn1Down>: DrawingAreaInput() ManagerGadgetArm()\n"
    "<Btn1Up>: DrawingAreaInput() ManagerGadgetArm()\n"
    "<Btn2Down>: DrawingAreaInput() ManagerGadgetArm()\n"
    "<Btn2Up>: DrawingAreaInput() ManagerGadgetArm()\n"
    "<Btn3Down>: DrawingAreaInput() ManagerGadgetArm()\n"
    "<Btn3Up>: DrawingAreaInput() ManagerGadgetArm()\n"
    "<KeyDown>: DrawingAreaInput()\n"
    "<KeyUp>: DrawingAreaInput()";

void initialiseDrawing() {
  const GLfloat white[] = {1, 1, 1, 1}, black[] = {0, 0, 0, 0}, alongTheView[] = {0, 0, 1, 0};
  glMaterialfv(GL_FRONT_AND_BACK, GL_SPECULAR, white);
  glMaterialf(GL_FRONT_AND_BACK, GL_SHININESS, 50);
  // The last component, 0, makes the light directional. It is set while the model-view matrix is
  // still the identity, so the light stays fixed to the viewer and does not turn with the scene.
  glLightfv(GL_LIGHT0, GL_POSITION, alongTheView);
  glLightfv(GL_LIGHT0, GL_SPECULAR, black);
  glLightModeli(GL_LIGHT_MODEL_TWO_SIDE, GL_FALSE);
  // GL_COLOR_MATERIAL lets glColor3f set the lit colour, and GL_NORMALIZE undoes the effect of the
  // zoom on the length of the normals.
  for (GLenum feature : {GL_COLOR_MATERIAL, GL_LIGHTING, GL_LIGHT0, GL_DEPTH_TEST, GL_NORMALIZE})
    glEnable(feature);
  glDepthFunc(GL_LESS);
}

// Returns the window title: the names of the program and its input files.
std::string titleOf(int argc, char **argv) {
  std::string title = program_invocation_short_name;
  for (int i = 1; i < argc && argv[i][0] != '-'; i++) title += std::string(" ") + argv[i];
  return title;
}

}  // namespace

void xglInit(int width, int height, int argc, char **argv,
             const std::function<void(int argc, char **argv)> &programBody, float extent) {
  xyzmax = extent;
  // Copies the function, but of argv just the pointer; both are used later, from the event loop.
  body = [=] { programBody(argc, argv); };

  XtSetLanguageProc(nullptr, nullptr, nullptr);
  XtToolkitInitialize();
  const XtAppContext context = XtCreateApplicationContext();
  // The toolkit sees an empty command line, so it cannot take options meant for the program.
  int noArguments = 0;
  char *none[] = {nullptr};
  Display *const display =
      XtOpenDisplay(context, nullptr, nullptr, "proj", nullptr, 0, &noArguments, none);
  if (!display) fail("cannot open the display '%s'", XDisplayName(nullptr));
  setlocale(LC_NUMERIC, "C");  // the toolkit may have chosen decimal commas
  // Without this, X reports repeated releases while a key is held.
  XkbSetDetectableAutoRepeat(display, True, nullptr);

  int attributes[] = {GLX_RGBA, GLX_DEPTH_SIZE, 16, GLX_RED_SIZE,     1,   GLX_BLUE_SIZE,
                      1,        GLX_GREEN_SIZE, 1,  GLX_DOUBLEBUFFER, None};
  XVisualInfo *const visual = glXChooseVisual(display, DefaultScreen(display), attributes);
  if (!visual) fail("the display '%s' does not support OpenGL", XDisplayName(nullptr));
  const GLXContext gl = glXCreateContext(display, visual, nullptr, True);
  if (!gl) fail("cannot create an OpenGL context on the display '%s'", XDisplayName(nullptr));
  // A window's colormap must belong to its visual, and the chosen visual need not be the default
  // one.
  const Colormap colours =
      XCreateColormap(display, RootWindow(display, visual->screen), visual->visual, AllocNone);
  const Widget shell = XtVaAppCreateShell(
      nullptr, "proj", applicationShellWidgetClass, display, XmNvisual, visual->visual, XmNdepth,
      visual->depth, XmNcolormap, colours, XmNtitle, titleOf(argc, argv).c_str(), nullptr);

  const Widget form = XtVaCreateManagedWidget("form", xmFormWidgetClass, shell, XmNwidth, width,
                                              XmNheight, height, nullptr);
  const Widget frame = XtVaCreateManagedWidget(
      "frame", xmFrameWidgetClass, form, XmNtopAttachment, XmATTACH_FORM, XmNbottomAttachment,
      XmATTACH_FORM, XmNleftAttachment, XmATTACH_FORM, XmNrightAttachment, XmATTACH_FORM, nullptr);
  glx_area = XtVaCreateManagedWidget("glx_area", xmDrawingAreaWidgetClass, frame, XmNtranslations,
                                     XtParseTranslationTable(translations), nullptr);
  XtAddCallback(glx_area, XmNexposeCallback, expose, nullptr);
  XtAddCallback(glx_area, XmNresizeCallback, resize, nullptr);
  XtAddCallback(glx_area, XmNinputCallback, input, nullptr);
  // The order is fixed: XtWindow has no window before the shell is realised, and the expose
  // callback needs a current context once the loop runs.
  XtRealizeWidget(shell);
  glXMakeCurrent(display, XtWindow(glx_area), gl);
  initialiseDrawing();
  XtAppMainLoop(context);
  exit(0);
}

void setCenter(float x, float y, float z) {
  view.setCenter(x, y, z);
}

void incrementRot(float a, float b) {
  view.incrementRot(a, b);
}

void setWhiteBackground() {
  // Takes effect at the next glClear, so it must be set before beginDraw to show in the first
  // picture.
  glClearColor(1, 1, 1, 0);
  lineBrightness = 0.2f;  // white lines would be invisible
}

void beginDraw() {
  drawings.clear();
  startPicture();
}

void endDraw() {
  glPopMatrix();
  glFlush();
  glXSwapBuffers(XtDisplay(glx_area), XtWindow(glx_area));
}

void drawTriIrregMesh(const Fvector3d *vertices, const Fvector3d *normals, const float *red,
                      const float *green, const float *blue, const Ivector3d *movingFaces,
                      const Ivector3d *restingFaces, int movingCount, int restingCount) {
  const auto vertex = [=](int v) { glVertex3fv(&vertices[v].x); };
  const auto hasArea = [=](const Ivector3d &face) {
    const Fvector3d a = vertices[face.x];
    // The length is zero if corners coincide or lie on one line, such as (0,0,0), (1,0,0),
    // (2,0,0).
    return Fvector3dmag(crossProduct(vertices[face.y] - a, vertices[face.z] - a)) > 0;
  };
  registerDrawing([=](FaceList list) {
    const Ivector3d *const faces = list == FaceList::moving ? movingFaces : restingFaces;
    const int count = list == FaceList::moving ? movingCount : restingCount;
    glBegin(GL_TRIANGLES);
    for (int i = 0; i < count; i++) {
      if (!hasArea(faces[i])) continue;
      for (int v : {faces[i].x, faces[i].y, faces[i].z}) {
        glColor3f(red[v], green[v], blue[v]);
        // Lighting is one-sided and uses the normal as given, so it is turned to the side from
        // which the corners run counterclockwise.
        glNormal3f(-normals[v].x, -normals[v].y, -normals[v].z);
        vertex(v);
      }
    }
    glEnd();
    if (!mesh_FLAG) return;

    // Triangles without area are drawn as lines, because graphics drivers may drop them. Lighting
    // is off: it would make them almost black.
    glDisable(GL_LIGHTING);
    glBegin(GL_LINES);
    for (int i = 0; i < count; i++) {
      if (hasArea(faces[i])) continue;
      // The segments p-q and q-r join all three corners, so they cover the third side as well.
      for (int v : {faces[i].x, faces[i].y, faces[i].y, faces[i].z}) {
        glColor3f(lineBrightness * red[v], lineBrightness * green[v], lineBrightness * blue[v]);
        vertex(v);
      }
    }
    glEnd();
    glEnable(GL_LIGHTING);
  });
}

void drawQuadRegMesh(const Fvector3d *const *vertices, const Fvector3d *const *normals,
                     const float *const *greys, int N, int M) {
  registerDrawing([=](FaceList) {
    for (int i = 0; i + 1 < N; i++) {
      glBegin(GL_QUAD_STRIP);
      for (int j = 0; j < M; j++)
        for (int row : {i, i + 1}) {
          glColor3f(greys[i][j], greys[i][j], 1);
          glNormal3fv(&normals[row][j].x);
          glVertex3fv(&vertices[row][j].x);
        }
      glEnd();
    }
  });
}

void VerifyDisplayNumbers() {
  // With 100 drawings stored, the next registration starts again with an empty list.
  if (drawings.size() >= maxDrawings) drawings.clear();
}

void beginDrawContinue() {
  // Writing to the front buffer needs no swap to become visible. Nothing drawn this way is stored,
  // so the next redraw erases it.
  glDrawBuffer(GL_FRONT_AND_BACK);
  glDisable(GL_DEPTH_TEST);
}

void endDrawContinue() {
  glDrawBuffer(GL_BACK);
  glEnable(GL_DEPTH_TEST);
}

void showScene(const SurfaceScene &scene, int argc, char **argv) {
  const auto KoltMain = [&](int, char **) {
    if (scene.whiteBackground) setWhiteBackground();
    // The centre and the rotation are multiplied on opposite sides of the matrix, so the order of
    // these two calls does not matter.
    setCenter(scene.centre.x, scene.centre.y, scene.centre.z);
    incrementRot(0, scene.rotation);
    const int faces = int(scene.faces.size());
    beginDraw();
    drawTriIrregMesh(scene.positions.data(), scene.normals.data(), scene.red.data(),
                     scene.green.data(), scene.blue.data(), scene.faces.data(), scene.faces.data(),
                     faces, faces);
    VerifyDisplayNumbers();
    endDraw();
  };
  // xglInit does not return, so the references captured above stay valid. An extent of 90 shows
  // coordinates up to 110 along the shorter side.
  xglInit(400, 400, argc, argv, KoltMain, 90);
}
