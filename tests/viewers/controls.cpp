/*
 * Builds the reorientation window inside the test program and operates it without an event loop.
 * Widgets are found by name and their callbacks called directly, so the effect is complete when
 * press or click returns. Pictures are read back from the window's pixmaps.
 */
#include "tests/viewers/controls.h"

#include <X11/Xutil.h>
#include <Xm/DrawingA.h>
#include <Xm/ToggleBG.h>

#include "lib/program/fail.h"
#include "viewers/reorient/window.h"

struct Controls::Toolkit {
  XtAppContext context;
  std::unique_ptr<ReorientWindow> window;
};

namespace {

// Searches the widget itself, then its children depth first, and returns null if the name is not
// found. Only composite widgets have children; for others the count stays 0.
Widget findControl(Widget parent, const std::string &name) {
  if (XtName(parent) == name) return parent;
  WidgetList children = nullptr;
  Cardinal count = 0;
  if (XtIsComposite(parent))
    XtVaGetValues(parent, XmNchildren, &children, XmNnumChildren, &count, nullptr);
  for (Cardinal i = 0; i < count; i++)
    if (Widget found = findControl(children[i], name)) return found;
  return nullptr;
}

}  // namespace

Controls::Controls(Orientation &orientation, const std::string &input, const std::string &output)
    : toolkit_(new Toolkit) {
  DisplaySettings settings;
  settings.input = input;
  settings.output = output;
  int names = 1;
  char name[] = "test", *arguments[] = {name, nullptr};
  const Widget shell = XtVaOpenApplication(&toolkit_->context, name, nullptr, 0, &names, arguments,
                                           nullptr, applicationShellWidgetClass, nullptr);
  toolkit_->window = std::make_unique<ReorientWindow>(shell, orientation, settings);
  XtRealizeWidget(shell);
}

// Defined here because deleting a Toolkit needs its complete type, which the header does not have.
Controls::~Controls() = default;

void Controls::press(const std::string &name) {
  const Widget form = toolkit_->window->form();
  // Pulldown menus hang below popup shells, which are not among the children of a widget, so they
  // are searched separately.
  Widget control = findControl(form, name);
  for (const char *menu : {"*FilePullDown", "*OperPullDown", "*ViewPullDown", "*HelpPullDown"})
    if (!control) control = findControl(XtNameToWidget(form, menu), name);
  if (!control) fail("the window has no control named '%s'", name.c_str());
  // A toggle has to change its state as well; the last True makes it notify its callbacks. Other
  // controls get their activate callback.
  if (XmIsToggleButtonGadget(control))
    XmToggleButtonGadgetSetState(control, True, True);
  else
    XtCallCallbacks(control, XmNactivateCallback, nullptr);
}

void Controls::click(View view, int x, int y) {
  // Only the type and position are filled in, so a handler cannot rely on other fields of the
  // event.
  XEvent event = {};
  event.type = ButtonRelease;
  event.xbutton.x = x;
  event.xbutton.y = y;
  XmDrawingAreaCallbackStruct call = {XmCR_INPUT, &event, 0};
  XtCallCallbacks(toolkit_->window->drawingArea(view), XmNinputCallback, &call);
}

std::vector<unsigned char> Controls::picture(View view, int columns, int rows) const {
  Display *const display = XtDisplay(toolkit_->window->form());
  XImage *const image =
      XGetImage(display, toolkit_->window->pixmap(view), 0, 0, columns, rows, AllPlanes, ZPixmap);
  std::vector<unsigned char> levels;
  for (int y = 0; y < rows; y++)
    for (int x = 0; x < columns; x++) {
      XColor colour = {};
      colour.pixel = XGetPixel(image, x, y);
      XQueryColor(display, DefaultColormap(display, DefaultScreen(display)), &colour);
      // Red stands for the grey level. X colours have 16 bits per channel, of which the upper 8
      // are kept.
      levels.push_back(static_cast<unsigned char>(colour.red >> 8));
    }
  XDestroyImage(image);
  return levels;
}
