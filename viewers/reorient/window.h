// The window of fiducial-reorient-gui. The user marks points in three views of the volume, each of
// which has a slider. Buttons and menus call the functions of Orientation.
#pragma once

#include <Xm/Xm.h>

#include <array>
#include <functional>
#include <string>

#include "viewers/reorient/orientation.h"

struct DisplaySettings {
  float gamma = 1;
  std::string colourMap;      // file name; if empty, the views are grey
  std::string input, output;  // file names for the external program angleresample
  std::string documentation;  // name of the file shown by Help > Show Usage
};

class ReorientWindow {
 public:
  // Builds the window in `shell`, which must not be realised yet. `orientation` must outlive the
  // window.
  ReorientWindow(Widget shell, Orientation &orientation, const DisplaySettings &settings);
  ReorientWindow(const ReorientWindow &) = delete;
  ReorientWindow &operator=(const ReorientWindow &) = delete;

  Widget form() const { return form_; }
  Widget drawingArea(View view) const { return areas_[view]; }
  Widget slider(View view) const { return sliders_[view]; }
  Pixmap pixmap(View view) const { return pixmaps_[view]; }

 private:
  enum MarkShape { cross, verticalLine, horizontalLine, noMark };

  void buildView(View view, const char *name);
  void buildPanel();
  void buildMenus();
  void attach(Widget widget, const char *side, Widget to = nullptr);

  int viewWidth(View view) const;
  void buildLookup();
  void show(View view);
  void showAll();
  void copyToWindow(View view);
  void drawLine(View view, const PixelLine &line);
  void pick(View view, int x, int y);
  void choose_gamma(Widget field);
  void help_cb();

  Orientation &orientation_;
  DisplaySettings settings_;
  Widget form_;
  std::array<Widget, 3> areas_, sliders_;
  std::array<Pixmap, 3> pixmaps_ = {};
  std::array<unsigned long, 256> pixel_ = {};
  MarkShape target_flag_ = noMark;
  Fvector2d target_ = {0, 0};
  View whichview_ = transverse;
};
