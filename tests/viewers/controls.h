// Operates the window of fiducial-reorient-gui in tests: presses controls by their names. Does not
// include the X headers, whose macros break other headers.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "viewers/reorient/orientation.h"

class Controls {
 public:
  Controls(Orientation &orientation, const std::string &input, const std::string &output);
  ~Controls();

  void press(const std::string &name);
  void click(View view, int x, int y);
  // Grey levels of a view's picture, row by row.
  std::vector<unsigned char> picture(View view, int columns, int rows) const;

 private:
  struct Toolkit;
  std::unique_ptr<Toolkit> toolkit_;
};
