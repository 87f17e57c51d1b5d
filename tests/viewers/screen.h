// A display of its own for a test, and viewers that run on it. Nothing here waits for a fixed time:
// a picture counts once it has stood still.
#pragma once

#include <sys/types.h>

#include <functional>
#include <string>
#include <vector>

#include "tests/support/support.h"

struct _XDisplay;  // the X headers have macros that other headers don't survive

// A display that exists only in memory. Programs started from here on use it.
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

// The pixels of some colour.
struct PixelArea {
  int count = 0;
  int left = 1 << 30, top = 1 << 30, right = -1, bottom = -1;
  double x = 0, y = 0;  // their centre
};

struct Picture {
  int width = 0, height = 0;
  std::vector<Colour> pixels;
  bool operator==(const Picture &other) const { return pixels == other.pixels; }
  const Colour &at(int x, int y) const { return pixels[size_t(y) * width + x]; }
  bool blank() const;
  PixelArea area(const ColourTest &matches) const;
  // Into the folder of the system's temporary files, for a person to look at after a failure.
  void save(const std::string &name) const;
};

bool isLit(const Colour &colour);

// A program with one window, under whose middle the pointer stands.
class Viewer {
 public:
  Viewer(const TestScreen &screen, const std::string &program,
         const std::vector<std::string> &arguments);
  // One that this test program itself turns into.
  Viewer(const TestScreen &screen, const std::function<void()> &code);
  ~Viewer();
  Viewer(const Viewer &) = delete;
  Viewer &operator=(const Viewer &) = delete;

  // The drawing area once it shows something and stands still; with `blank` it may be empty.
  Picture picture(bool blank = false);
  // What it shows after an action that changes it.
  Picture after(const std::function<void()> &action);

  void key(const std::string &name);   // as X calls it: "m", "space", "Escape"
  void hold(const std::string &name);  // until its next key(); the keyboard repeats it
  void press(int button);
  void release(int button);
  void moveBy(int dx, int dy);
  void resize(int width, int height);
  // In the terminal, which stays open until its end is typed.
  void type(const std::string &text);
  void typeEnd();

  int exitStatus();  // waits for the end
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
