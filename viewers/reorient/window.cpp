/*
 * Builds the Motif window and connects its widgets to an Orientation. The constructor fills the
 * colour table, creates a drawing area and a slider for each view, adds the panel and the menus,
 * and then draws the views. show fetches a picture from the Orientation, turns its grey levels
 * into pixels through pixel_ and keeps the result in a pixmap, which copyToWindow puts on the
 * screen, also on expose events. pick records a click in target_ and whichview_, which the buttons
 * for points then use.
 */
#include "viewers/reorient/window.h"

#include <X11/Xutil.h>
#include <Xm/CascadeB.h>
#include <Xm/DialogS.h>
#include <Xm/DrawingA.h>
#include <Xm/Form.h>
#include <Xm/Frame.h>
#include <Xm/Label.h>
#include <Xm/LabelG.h>
#include <Xm/PanedW.h>
#include <Xm/PushB.h>
#include <Xm/PushBG.h>
#include <Xm/RowColumn.h>
#include <Xm/Scale.h>
#include <Xm/Text.h>
#include <Xm/TextF.h>
#include <Xm/ToggleBG.h>

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <list>

#include "lib/program/files.h"
#include "viewers/reorient/display_colours.h"

namespace {

constexpr int sliderWidth = 40;  // for the vertical sliders, including the numbers they show

using Action = std::function<void(XtPointer callData)>;

// Lets a capturing lambda serve as a toolkit callback: the plain function receives the address of
// the stored action as its client data. A list is needed because its elements stay in place when
// others are added; a vector could move them and leave the toolkit with stale addresses.
void when(Widget widget, const char *callback, Action action) {
  static std::list<Action> actions;  // the toolkit keeps their addresses until the program ends
  actions.push_back(std::move(action));
  XtAddCallback(
      widget, callback,
      [](Widget, XtPointer data, XtPointer callData) { (*static_cast<Action *>(data))(callData); },
      &actions.back());
}

// Flushes the output after the action, so that its messages appear in the terminal at once.
void whenActivated(Widget button, const std::function<void()> &action) {
  // The action is captured by copy, since the caller's function object may be gone when the button
  // is pressed.
  when(button, XmNactivateCallback, [action](XtPointer) {
    action();
    fflush(stdout);
  });
}

// Climbs to the nearest shell that the window manager handles; the result is null if there is
// none.
Widget GetTopShell(Widget widget) {
  while (widget && !XtIsWMShell(widget)) widget = XtParent(widget);
  return widget;
}

void setLabel(Widget widget, const std::string &text) {
  const XmString label = XmStringCreateLocalized(const_cast<char *>(text.c_str()));
  XtVaSetValues(widget, XmNlabelString, label, nullptr);
  XmStringFree(label);
}

}  // namespace

ReorientWindow::ReorientWindow(Widget shell, Orientation &orientation,
                               const DisplaySettings &settings)
    : orientation_(orientation), settings_(settings) {
  const int width = orientation.width(), height = orientation.height();
  // Leave room for the views, and for the buttons below the sagittal view.
  const int windowWidth = std::max({552, 2 * width + 40, width + height + sliderWidth});
  const int windowHeight =
      std::max({542, 2 * height + 30, height + orientation.viewHeight(coronal) + 70,
                orientation.viewHeight(sagittal) + 290});
  form_ = XtVaCreateManagedWidget("main window", xmFormWidgetClass, shell, XmNwidth, windowWidth,
                                  XmNheight, windowHeight, nullptr);
  const bool mapped = !settings.colourMap.empty() && canOpen(settings.colourMap);
  if (!mapped && !settings.colourMap.empty()) perror(settings.colourMap.c_str());
  puts(mapped ? "colormap file opened successfully"
              : "Color map not specified or can not open. Using gray scale...");
  // The order counts: showAll needs the pixel table and the sliders, and an attachment can only
  // name a widget that already exists, so the views and sliders are created before the layout and
  // the panel.
  buildLookup();
  buildView(transverse, "drawing_a");
  buildView(sagittal, "drawing_asag");
  buildView(coronal, "drawing_acor");

  // Each slider is placed next to a view in which the slider's plane appears as a line.
  const Widget coronalRow = sliders_[coronal], sagittalColumn = sliders_[sagittal];
  attach(areas_[transverse], XmNtopAttachment);
  attach(areas_[transverse], XmNleftAttachment);
  attach(coronalRow, XmNtopAttachment);
  attach(coronalRow, XmNleftAttachment, areas_[transverse]);
  attach(areas_[sagittal], XmNtopAttachment);
  attach(areas_[sagittal], XmNleftAttachment, coronalRow);
  attach(sagittalColumn, XmNtopAttachment, areas_[transverse]);
  attach(sagittalColumn, XmNleftAttachment);
  attach(areas_[coronal], XmNtopAttachment, sagittalColumn);
  attach(areas_[coronal], XmNleftAttachment);
  attach(sliders_[transverse], XmNtopAttachment, sagittalColumn);
  attach(sliders_[transverse], XmNleftAttachment, areas_[coronal]);
  buildPanel();
  buildMenus();
  showAll();
}

// Attaches one side of a widget to another widget, or to the form if there is none.
void ReorientWindow::attach(Widget widget, const char *side, Widget to) {
  // Derives the matching resource name: "topAttachment" is cut before "Attachment" and becomes
  // "topWidget".
  const std::string name = std::string(side, std::string(side).find("Attachment")) + "Widget";
  XtVaSetValues(widget, side, to ? XmATTACH_WIDGET : XmATTACH_FORM, nullptr);
  if (to) XtVaSetValues(widget, name.c_str(), to, nullptr);
}

// Must agree with the number of columns in Orientation::picture, because copyToWindow copies this
// many.
int ReorientWindow::viewWidth(View view) const {
  return view == sagittal ? orientation_.height() : orientation_.width();
}

void ReorientWindow::buildView(View view, const char *name) {
  areas_[view] =
      XtVaCreateManagedWidget(name, xmDrawingAreaWidgetClass, form_, XmNwidth, viewWidth(view),
                              XmNheight, orientation_.viewHeight(view), nullptr);
  when(areas_[view], XmNexposeCallback, [=](XtPointer) { copyToWindow(view); });
  when(areas_[view], XmNinputCallback, [=](XtPointer callData) {
    const XEvent *event = static_cast<XmDrawingAreaCallbackStruct *>(callData)->event;
    // The area also reports button presses and keys; reacting to the release alone makes each
    // click count once.
    if (event->type == ButtonRelease) pick(view, event->xbutton.x, event->xbutton.y);
  });

  // Motif replaces a range from 0 to 0 with 0 to 100, so the maximum is at least 1.
  const int planes = orientation_.planes(view);
  const bool upright = view != sagittal;
  // Length and direction follow the neighbouring view. The transverse slider has its maximum on
  // top because the last slice is shown at the top; the coronal one has it at the bottom because
  // row numbers grow downwards.
  const int length = view == transverse ? orientation_.viewHeight(coronal)
                     : view == sagittal ? orientation_.width()
                                        : orientation_.height();
  // Sliders start at the middle plane. With a single plane the slider is disabled, and show limits
  // its value to the planes that exist.
  sliders_[view] = XtVaCreateManagedWidget(
      "scale", xmScaleWidgetClass, form_, XmNorientation, upright ? XmVERTICAL : XmHORIZONTAL,
      XmNprocessingDirection,
      view == transverse ? XmMAX_ON_TOP
      : view == coronal  ? XmMAX_ON_BOTTOM
                         : XmMAX_ON_RIGHT,
      upright ? XmNheight : XmNwidth, length, XmNmaximum, std::max(1, planes - 1), XmNvalue,
      planes / 2, XmNsensitive, planes > 1, XmNshowValue, True, XmNscaleMultiple, 1, nullptr);
  if (upright) XtVaSetValues(sliders_[view], XmNwidth, sliderWidth, nullptr);
  // This callback comes when a drag ends, not during it, so the view is computed once per move.
  when(sliders_[view], XmNvalueChangedCallback, [=](XtPointer) { show(view); });
}

void ReorientWindow::buildPanel() {
  const Widget subform = XtVaCreateManagedWidget("subform", xmFormWidgetClass, form_, nullptr);
  attach(subform, XmNtopAttachment, areas_[sagittal]);
  attach(subform, XmNleftAttachment, sliders_[transverse]);
  attach(subform, XmNrightAttachment);

  // `above` is the widget placed last. place hangs the next one below it, or at the top of the
  // panel while `above` is null, so the order of the calls is the order on the screen.
  Widget above = nullptr;
  const auto place = [&](Widget widget) {
    attach(widget, XmNtopAttachment, above);
    attach(widget, XmNleftAttachment);
    return above = widget;
  };
  const auto row = [&] {
    return place(XtVaCreateManagedWidget("rowcolumn", xmRowColumnWidgetClass, subform,
                                         XmNorientation, XmHORIZONTAL, nullptr));
  };
  const auto frame = [&](const char *name, const char *title) {
    const Widget frame = place(XtVaCreateManagedWidget(
        name, xmFrameWidgetClass, subform, XmNshadowType, XmSHADOW_ETCHED_OUT, nullptr));
    XtVaCreateManagedWidget(title, xmLabelGadgetClass, frame, XmNframeChildType,
                            XmFRAME_TITLE_CHILD, nullptr);
    return frame;
  };
  const auto button = [](const char *name, Widget parent, const std::function<void()> &action) {
    const Widget button = XtVaCreateManagedWidget(name, xmPushButtonGadgetClass, parent, nullptr);
    whenActivated(button, action);
    return button;
  };

  const int slices = orientation_.z_size();
  const Widget label = place(XtVaCreateManagedWidget("num_slices", xmLabelGadgetClass, subform,
                                                     XmNalignment, XmALIGNMENT_CENTER, nullptr));
  attach(label, XmNrightAttachment);
  setLabel(label, std::to_string(slices) + (slices < 2 ? " slice" : " slices"));

  const Widget gammaRow = row();
  XtVaCreateManagedWidget("gamma", xmLabelGadgetClass, gammaRow, nullptr);
  const Widget gammaField =
      XtVaCreateManagedWidget("gamma_text", xmTextFieldWidgetClass, gammaRow, XmNcolumns, 3,
                              XmNvalue, std::to_string(settings_.gamma).c_str(), nullptr);
  whenActivated(gammaField, [=] { choose_gamma(gammaField); });

  const Widget radioBox = XmCreateRadioBox(frame("radio_frame", "Drawing Option"),
                                           const_cast<char *>("radio_box"), nullptr, 0);
  const std::pair<const char *, MarkShape> options[] = {{"draw cross", cross},
                                                        {"draw vertical line", verticalLine},
                                                        {"draw horizontal line", horizontalLine}};
  for (const auto &[name, shape] : options) {
    const Widget toggle =
        XtVaCreateManagedWidget(name, xmToggleButtonGadgetClass, radioBox, XmNselectColor,
                                BlackPixel(XtDisplay(form_), 0), nullptr);
    // Switching options runs this for the toggle that is released and for the one that is set. The
    // second test makes their order irrelevant: if cross is released after verticalLine was set,
    // target_flag_ is no longer cross and stays as it is. The capture is written with an
    // initializer because C++17 lambdas cannot capture a structured binding directly.
    when(toggle, XmNvalueChangedCallback, [this, shape = shape](XtPointer callData) {
      const bool isSet = static_cast<XmToggleButtonCallbackStruct *>(callData)->set;
      if (isSet)
        target_flag_ = shape;
      else if (target_flag_ == shape)
        target_flag_ = noMark;
    });
  }
  XtManageChild(radioBox);

  frame("action_frame", "Action for Points");
  const Widget sets = row();
  // The buttons act on the last click, so the sequence is: click, Set1, click in the same view,
  // Set2, then Level or Plumb. Points are kept per view, and a click in another view makes all
  // these buttons apply to that view.
  for (int set : {0, 1})
    button(set ? "Set2" : "Set1", sets,
           [=] { orientation_.setLandmark(set, whichview_, target_); });
  const Widget levels = row();
  button("Level", levels, [=] { orientation_.level_plumb(whichview_, false); });
  button("Plumb", levels, [=] { orientation_.level_plumb(whichview_, true); });
  button("Draw Line", levels, [=] {
    if (orientation_.paired(whichview_))
      drawLine(whichview_,
               lineThrough(orientation_.landmark(0, whichview_),
                           orientation_.landmark(1, whichview_), viewWidth(whichview_)));
    else
      puts("Points not paired.");
  });
  // Applies the pending angles of all three views together, so several views can be levelled
  // before one rotation.
  place(button("Rotate", subform, [=] {
    orientation_.triplane_rotate();
    showAll();
  }));
}

void ReorientWindow::buildMenus() {
  const Widget bar = XmCreateMenuBar(form_, const_cast<char *>("MenuBar"), nullptr, 0);
  for (const char *side : {XmNbottomAttachment, XmNleftAttachment, XmNrightAttachment})
    attach(bar, side);
  using Entries = std::vector<std::pair<const char *, std::function<void()>>>;
  const auto menu = [&](const char *name, const char *pullDownName, const Entries &entries) {
    const Widget pullDown = XmCreatePulldownMenu(bar, const_cast<char *>(pullDownName), nullptr, 0);
    const Widget cascade =
        XtVaCreateManagedWidget(name, xmCascadeButtonWidgetClass, bar, XmNsubMenuId, pullDown,
                                XmNmnemonic, KeySym(name[0]), nullptr);
    // Motif sets the help entry apart at the far end of the bar.
    if (name == std::string("Help")) XtVaSetValues(bar, XmNmenuHelpWidget, cascade, nullptr);
    for (const auto &[entry, action] : entries)
      whenActivated(XtVaCreateManagedWidget(entry, xmPushButtonGadgetClass, pullDown, nullptr),
                    action);
  };
  menu("File", "FilePullDown",
       {{"Save Final Angles", [this] { orientation_.save_angles(); }},
        {"Save Resliced Image", [this] { orientation_.save2disk(); }},
        {"Quit", [] { exit(0); }}});
  menu("Operation", "OperPullDown",
       {{"Generate Matrix",
         [this] {
           // Unlike the Rotate button, this entry updates the rotation without redrawing the
           // views.
           orientation_.form_matrix();
           puts("Rotation Matrix generated.");
         }},
        {"Get Final Angles", [this] { orientation_.compute_angles(); }},
        {"Reslice Image (trilin.)", [this] { orientation_.alignImage(1); }},
        {"Reslice Image (no interp)", [this] { orientation_.alignImage(0); }},
        {"Angleresample (spline)",
         [this] { orientation_.angleresample_call(settings_.input, settings_.output); }},
        {"Restart", [this] {
           orientation_.restart();
           showAll();
         }}});
  menu("View", "ViewPullDown",
       {{"View Resliced Image",
         [this] {
           if (orientation_.viewReslicedImage()) showAll();
         }},
        {"View Original Image", [this] {
           orientation_.swapImageBack();
           showAll();
         }}});
  menu("Help", "HelpPullDown",
       {{"Show Angles", [this] { orientation_.show_angles(); }},
        {"Show Final Angles", [this] { orientation_.show_final_angles(); }},
        {"Show Matrix", [this] { orientation_.show_matrix(); }},
        {"Show Usage", [this] { help_cb(); }}});
  XtManageChild(bar);
}

// Allocates a display colour for each grey level. If the display has none left, the most similar
// allocated colour is used.
void ReorientWindow::buildLookup() {
  // Levels are requested in halving steps, so that if the display's colours run out, those
  // obtained are spread over the whole range. `given` and `pixels` grow together, so an index from
  // nearestColour fits both.
  Display *const display = XtDisplay(form_);
  Colormap colormap;
  XtVaGetValues(form_, XmNcolormap, &colormap, nullptr);
  const std::vector<UCvector3d> colours = displayColours(settings_.colourMap, settings_.gamma);
  std::vector<UCvector3d> given;
  std::vector<unsigned long> pixels;
  std::vector<int> missing;
  for (int level : levelsInHalvingSteps()) {
    // A colour map may have fewer than 256 lines; levels beyond its end keep the entry they had.
    if (level >= int(colours.size())) continue;
    const UCvector3d &c = colours[level];
    XColor colour = {};
    // X colour components have 16 bits; the factor 257 takes 255 exactly to 65535.
    colour.red = 257 * c.x;
    colour.green = 257 * c.y;
    colour.blue = 257 * c.z;
    if (!XAllocColor(display, colormap, &colour)) {
      missing.push_back(level);
      continue;
    }
    given.push_back(c);
    pixels.push_back(pixel_[level] = colour.pixel);
  }
  // This waits until all requests are made, so that a missing level can choose among all the
  // allocated colours. If there are none, its entry is left as it was.
  for (int level : missing)
    if (!given.empty()) pixel_[level] = pixels[nearestColour(given, colours[level])];
}

void ReorientWindow::choose_gamma(Widget field) {
  char *const text = XmTextFieldGetString(field);
  const float gamma = strtof(text, nullptr);
  XtFree(text);
  // Text that does not start with a number is read as 0 and refused here. Written this way, the
  // test also refuses NaN.
  if (!(gamma > 0 && std::isfinite(gamma))) {
    warn("gamma must be greater than 0");
    return;
  }
  settings_.gamma = gamma;
  // Pictures already drawn keep their colours; the new table is used the next time show runs.
  buildLookup();
}

void ReorientWindow::show(View view) {
  Display *const display = XtDisplay(form_);
  const int screen = DefaultScreen(display), depth = DefaultDepth(display, screen);
  int value;
  XmScaleGetValue(sliders_[view], &value);
  const GreyPicture picture =
      orientation_.picture(view, std::min(value, orientation_.planes(view) - 1));

  // With a line length of 0, Xlib works out bytes_per_line itself, and the buffer is then
  // allocated to fit.
  XImage *const image = XCreateImage(display, DefaultVisual(display, screen), depth, ZPixmap, 0,
                                     nullptr, picture.columns, picture.rows, 32, 0);
  std::vector<char> data(size_t(image->bytes_per_line) * picture.rows);
  image->data = data.data();
  // `i` follows the picture row by row, while XPutPixel takes care of the display's depth and byte
  // order.
  for (int y = 0, i = 0; y < picture.rows; y++)
    for (int x = 0; x < picture.columns; x++, i++)
      XPutPixel(image, x, y, pixel_[picture.levels[i]]);
  if (pixmaps_[view]) XFreePixmap(display, pixmaps_[view]);
  pixmaps_[view] =
      XCreatePixmap(display, DefaultRootWindow(display), picture.columns, picture.rows, depth);
  XPutImage(display, pixmaps_[view], DefaultGC(display, screen), image, 0, 0, 0, 0, picture.columns,
            picture.rows);
  // XDestroyImage would free the buffer, which belongs to the vector, so the pointer is cleared
  // first.
  image->data = nullptr;
  XDestroyImage(image);
  copyToWindow(view);
}

void ReorientWindow::showAll() {
  for (View view : {transverse, sagittal, coronal}) show(view);
}

void ReorientWindow::copyToWindow(View view) {
  // There is no window until the shell is realized. The constructor's showAll ends here, and the
  // first expose event does the copying.
  if (!XtIsRealized(areas_[view])) return;
  Display *const display = XtDisplay(form_);
  // A pixmap can have one row more than the view: 124 slices with a factor of 1.6 give 199 rows
  // from stretch but a viewHeight of 198. The surplus row is not copied. Copying also wipes out
  // marks and lines.
  XCopyArea(display, pixmaps_[view], XtWindow(areas_[view]),
            DefaultGC(display, DefaultScreen(display)), 0, 0, viewWidth(view),
            orientation_.viewHeight(view), 0, 0);
}

// Draws into the window only, so the line disappears when the view is redrawn.
void ReorientWindow::drawLine(View view, const PixelLine &line) {
  Display *const display = XtDisplay(form_);
  const GC gc = DefaultGC(display, DefaultScreen(display));
  Colormap colormap;
  XtVaGetValues(form_, XmNcolormap, &colormap, nullptr);
  XColor green, exact;
  // If green cannot be allocated, the line takes the current foreground. The default graphics
  // context is shared with show and copyToWindow, but their image copies do not use its
  // foreground.
  if (XAllocNamedColor(display, colormap, "green", &green, &exact))
    XSetForeground(display, gc, green.pixel);
  if (XtIsRealized(areas_[view]))
    XDrawLine(display, XtWindow(areas_[view]), gc, line.x1, line.y1, line.x2, line.y2);
}

// Without a drawing option a click does nothing, and the earlier target_ stays. Coordinates are
// kept in view pixels, as level_plumb and lineThrough expect.
void ReorientWindow::pick(View view, int x, int y) {
  if (target_flag_ == noMark) return;
  target_ = {float(x), float(y)};
  whichview_ = view;
  if (target_flag_ == cross) {
    drawLine(view, {x - 5, y, x + 5, y});
    drawLine(view, {x, y - 5, x, y + 5});
  } else if (target_flag_ == verticalLine) {
    drawLine(view, {x, 0, x, orientation_.viewHeight(view)});
  } else {
    drawLine(view, {0, y, viewWidth(view), y});
  }
}

namespace {

// Returns the icon of the help dialog: a disc with the letter i.
Pixmap informationBitmap(Widget widget) {
  constexpr int side = 64;
  char bits[side * side / 8] = {};
  for (int y = 0; y < side; y++)
    for (int x = 0; x < side; x++) {
      // The middle, 31.5, lies between pixels 31 and 32, which makes the disc symmetrical in its
      // 64 pixels.
      const double fromMiddle = std::hypot(x - 31.5, y - 31.5);
      const bool dot = std::hypot(x - 31.5, y - 17.5) < 5;
      const bool stem = std::abs(x - 31.5) < 4 && y >= 26 && y < 50;
      // The bitmap format keeps the leftmost pixel in the lowest bit of a byte: x = 10, y = 32
      // sets bit 2 of byte (32 * 64 + 10) / 8 = 257. Rows need no padding because the side is a
      // multiple of 8.
      if (fromMiddle < 30 && !dot && !stem) bits[(y * side + x) / 8] |= char(1 << x % 8);
    }
  Pixel foreground, background;
  XtVaGetValues(widget, XmNforeground, &foreground, XmNbackground, &background, nullptr);
  Display *const display = XtDisplay(widget);
  return XCreatePixmapFromBitmapData(display, DefaultRootWindow(display), bits, side, side,
                                     foreground, background,
                                     DefaultDepth(display, DefaultScreen(display)));
}

}  // namespace

// Each call builds a new dialog, which is destroyed by OK or by closing it. The containers are
// created unmanaged and managed from the inside outwards, so that the pane is laid out when its
// contents are known.
void ReorientWindow::help_cb() {
  if (!canOpen(settings_.documentation)) {
    puts("Can't find documentation file");
    return;
  }
  const std::vector<char> characters = readItems<char>(settings_.documentation);
  const std::string text(characters.begin(), characters.end());

  const Widget dialog = XtVaCreatePopupShell("Help", xmDialogShellWidgetClass, GetTopShell(form_),
                                             XmNdeleteResponse, XmDESTROY, nullptr);
  const Widget pane = XtVaCreateWidget("pane", xmPanedWindowWidgetClass, dialog, XmNsashWidth, 1,
                                       XmNsashHeight, 1, nullptr);
  const Widget upper =
      XtVaCreateWidget("form1", xmFormWidgetClass, pane, XmNwidth, 600, XmNheight, 200, nullptr);
  const Widget label =
      XtVaCreateManagedWidget("label", xmLabelGadgetClass, upper, XmNlabelType, XmPIXMAP,
                              XmNlabelPixmap, informationBitmap(upper), nullptr);
  for (const char *side : {XmNtopAttachment, XmNbottomAttachment, XmNleftAttachment})
    attach(label, side);
  Arg settings[] = {{const_cast<char *>(XmNscrollHorizontal), False},
                    {const_cast<char *>(XmNeditMode), XmMULTI_LINE_EDIT},
                    {const_cast<char *>(XmNeditable), False},
                    {const_cast<char *>(XmNcursorPositionVisible), False},
                    {const_cast<char *>(XmNwordWrap), True},
                    {const_cast<char *>(XmNrows), 5},
                    {const_cast<char *>(XmNvalue), XtArgVal(text.c_str())}};
  const Widget help =
      XmCreateScrolledText(upper, const_cast<char *>("help_text"), settings, XtNumber(settings));
  // The text sits inside a scrolled window. That window, not the text, is the child of the form
  // and can be attached.
  const Widget scrolled = XtParent(help);
  attach(scrolled, XmNleftAttachment, label);
  for (const char *side : {XmNtopAttachment, XmNbottomAttachment, XmNrightAttachment})
    attach(scrolled, side);
  XtManageChild(help);
  XtManageChild(upper);

  const Widget lower =
      XtVaCreateWidget("form2", xmFormWidgetClass, pane, XmNfractionBase, 5, nullptr);
  // The form is divided into five parts across: OK fills the second and More the fourth.
  const auto button = [&](const char *name, int position) {
    return XtVaCreateManagedWidget(
        name, xmPushButtonWidgetClass, lower, XmNleftAttachment, XmATTACH_POSITION, XmNleftPosition,
        position, XmNrightAttachment, XmATTACH_POSITION, XmNrightPosition, position + 1,
        XmNtopAttachment, XmATTACH_FORM, XmNbottomAttachment, XmATTACH_FORM, nullptr);
  };
  const Widget ok = button("OK", 1);
  XtVaSetValues(ok, XmNshowAsDefault, True, XmNdefaultButtonShadowThickness, 1, nullptr);
  whenActivated(ok, [=] { XtDestroyWidget(dialog); });
  XtSetSensitive(button("More", 3), False);
  XtManageChild(lower);
  Dimension height;
  // Equal minimum and maximum fix the button row at the height of OK, so that enlarging the dialog
  // benefits the text.
  XtVaGetValues(ok, XmNheight, &height, nullptr);
  XtVaSetValues(lower, XmNpaneMinimum, height, XmNpaneMaximum, height, nullptr);
  XtManageChild(pane);
  XtPopup(dialog, XtGrabNone);
}
