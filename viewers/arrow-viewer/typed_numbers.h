// Reads numbers typed in the terminal without blocking, so that the window remains usable.
#pragma once

#include <string>

class TypedNumbers {
 public:
  TypedNumbers();

  enum Answer { nothingYet, numbers, somethingElse, endOfInput };
  // Reads `count` numbers, which may be spread over several lines. If something else is found,
  // skips the rest of the line and returns somethingElse.
  Answer take(float *values, int count);

 private:
  void read();

  std::string typed_;
  bool ended_ = false;
};
