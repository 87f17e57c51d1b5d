// Runs viewers on a virtual display and captures their pictures. Captures a picture as soon as it
// has stopped changing.
#pragma once

#include <sys/types.h>

#include <functional>
#include <string>
#include <vector>

#include "tests/support/support.h"

struct _XDisplay;  // declared here because the macros of the X headers break other headers

// A virtual display. All programs started during its lifetime appear on it.
class TestScreen {
 public:
  explicit TestScreen(int depth = 24);
  ~TestScreen();
  TestScreen(const TestScreen &) = delete;
  TestScreen &operator=(const TestScreen &) = delete;
  _XDisplay *display() const { return display_; }

 private:
  pid_t server_;
  _XDisplay *display_ = nullptr;
};

struct Colour {
  int red, green, blue;
  bool operator==(const Colour &other) const {
    return red == other.red && green == other.green && blue == other.blue;
  }
  int brightness() const { return red + green + blue; }
};

using ColourTest = std::function<bool(const Colour &)>;

// Number, bounding box and centre of the pixels that match a colour.
struct PixelArea {
  int count = 0;
  int left = 1 << 30, top = 1 << 30, right = -1, bottom = -1;
  double x = 0, y = 0;  // centre
};

struct Picture {
  int width = 0, height = 0;
  std::vector<Colour> pixels;
  bool operator==(const Picture &other) const { return pixels == other.pixels; }
  const Colour &at(int x, int y) const { return pixels[size_t(y) * width + x]; }
  bool blank() const;
  PixelArea area(const ColourTest &matches) const;
  // Saves the picture in the folder for temporary files, so that you can look at it after a
  // failure.
  void save(const std::string &name) const;
};

bool isLit(const Colour &colour);

// A running program with one window. The mouse pointer starts at the window's centre.
class Viewer {
 public:
  Viewer(const TestScreen &screen, const std::string &program,
         const std::vector<std::string> &arguments);
  // Runs `code` in a child process instead of a program.
  Viewer(const TestScreen &screen, const std::function<void()> &code);
  ~Viewer();
  Viewer(const Viewer &) = delete;
  Viewer &operator=(const Viewer &) = delete;

  // Waits until the drawing area shows something and no longer changes. With `blank`, a picture of
  // a single colour is accepted as well.
  Picture picture(bool blank = false);
  // Performs an action that changes the picture, and returns the new picture.
  Picture after(const std::function<void()> &action);

  void key(const std::string &name);   // an X key name: "m", "space", "Escape"
  void hold(const std::string &name);  // held down, with auto-repeat, until the next key(name)
  void press(int button);
  void release(int button);
  void moveBy(int dx, int dy);
  void resize(int width, int height);
  // Writes to the program's standard input, which remains open until typeEnd().
  void type(const std::string &text);
  void typeEnd();

  int exitStatus();  // waits until the program ends
  std::string output() const;
  std::string title() const;

 private:
  unsigned long findWindow(unsigned long parent) const;
  unsigned long topWindow() const;
  Picture capture() const;
  Picture settled(const std::function<bool(const Picture &)> &isNew);

  _XDisplay *display_;
  pid_t process_;
  int terminal_ = -1;
  unsigned long window_ = 0;
  Picture last_;
};
